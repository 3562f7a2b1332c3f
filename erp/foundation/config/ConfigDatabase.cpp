#include "erp/foundation/config/ConfigDatabase.h"

#include "platform/rtl/Format.h"
#include "platform/system/Files.h"

#include <QDeadlineTimer>
#include <QScopeGuard>
#include <QScopedValueRollback>
#include <QSqlDatabase>
#include <QSqlError>
#include <QSqlQuery>
#include <QThread>
#include <QUuid>

namespace {

constexpr int BusyTimeoutMs = 30'000;
/// Where somebody is asked whether to go on: so long does the end of a program take at most.
constexpr int ShortBusyTimeoutMs = 500;
constexpr int RetryPauseMs = 10;

/// The driver would store a text that was never assigned as NULL.
QVariant Bindable(const QVariant& value)
{
    return value.typeId() == QMetaType::QString && value.toString().isNull() ? QVariant(QString("")) : value;
}

bool IsLocked(const QSqlError& error)
{
    constexpr int SqliteBusy = 5;
    constexpr int PrimaryCode = 0xFF;
    return (error.nativeErrorCode().toInt() & PrimaryCode) == SqliteBusy;
}

[[noreturn]] void Raise(const QString& fileName, const QSqlError& error)
{
    throw EDatabaseError(
        Format("%s: %s", fileName, error.databaseText().isEmpty() ? error.text() : error.databaseText()));
}

} // namespace

TConfigDatabase::TRegistration::TRegistration() : Name(QUuid::createUuid().toString())
{
    QSqlDatabase::addDatabase("QSQLITE", Name);
}

TConfigDatabase::TRegistration::~TRegistration()
{
    QSqlDatabase::removeDatabase(Name);
}

TConfigDatabase::TConfigDatabase(TSettings settings, TErrorEvent onError, TLockedEvent onLocked)
    : FSettings(std::move(settings)), FOnError(std::move(onError)), FOnLocked(std::move(onLocked)),
      FFileName(FSettings.GetHome() + "overseer.sqlite")
{
    // SQLite would create it without write access for the group; its side files follow this one's mode.
    CreateFileForGroup(FFileName);
    QSqlDatabase database = QSqlDatabase::database(FConnection.Name, /*open=*/false);
    database.setDatabaseName(FFileName);
    database.setConnectOptions(Format("QSQLITE_BUSY_TIMEOUT=%d", FOnLocked ? ShortBusyTimeoutMs : BusyTimeoutMs));
    if (!database.open())
        Raise(FFileName, database.lastError());
    SwitchToWal();
    // Schedules are stored under platform 1 for stations of any platform.
    Run("PRAGMA foreign_keys = OFF");
}

// When two programs switch a new file together, one is refused at once, whatever the time-out.
void TConfigDatabase::SwitchToWal() const
{
    const QDeadlineTimer deadline(BusyTimeoutMs);
    QSqlQuery query(QSqlDatabase::database(FConnection.Name));
    while (!query.exec("PRAGMA journal_mode = WAL")) {
        if (!IsLocked(query.lastError()) || !(FOnLocked ? FOnLocked() : !deadline.hasExpired()))
            Raise(FFileName, query.lastError());
        QThread::msleep(RetryPauseMs);
    }
}

QList<QSqlRecord> TConfigDatabase::Run(const QString& sql, const TSqlParams& params) const
{
    QSqlQuery query(QSqlDatabase::database(FConnection.Name));
    query.setForwardOnly(true);
    QList<QSqlRecord> rows;
    do {
        rows.clear();
        if (!query.prepare(sql))
            continue;
        for (const auto& [name, value] : params)
            query.bindValue(':' + name, Bindable(value));
        for (query.exec(); query.next();)
            rows << query.record();
    } while (IsLocked(query.lastError()) && FOnLocked && FOnLocked());
    if (query.lastError().isValid())
        Raise(FFileName, query.lastError());
    return rows;
}

QVariant TConfigDatabase::Value(const QString& sql, const TSqlParams& params) const
{
    const QList<QSqlRecord> rows = Run(sql, params);
    return rows.isEmpty() ? QVariant() : rows.first().value(0);
}

bool TConfigDatabase::Write(const std::function<void()>& work) const
{
    if (FWriting) {
        work();
        return true;
    }
    try {
        const QScopedValueRollback writing(FWriting, true);
        Run("BEGIN IMMEDIATE");
        // Unchecked, because after some failures SQLite has rolled back by itself.
        auto rollback = qScopeGuard([&] { QSqlDatabase::database(FConnection.Name).rollback(); });
        work();
        Run("COMMIT");
        rollback.dismiss();
        return true;
    } catch (const Exception& failure) {
        ReportError("Erro ao gravar a configuração --> " + failure.Message());
        return false;
    }
}

bool TConfigDatabase::Write(const QString& sql, const TSqlParams& params) const
{
    return Write([&] { Run(sql, params); });
}

bool TConfigDatabase::Insert(const QString& table, const QVariantMap& values) const
{
    const QStringList columns = values.keys();
    return Write(Format("INSERT INTO %s (%s) VALUES (:%s)", table, columns.join(", "), columns.join(", :")),
                 TSqlParams(values.keyValueBegin(), values.keyValueEnd()));
}

bool TConfigDatabase::Update(const QString& table, const TSqlParams& key, const QVariantMap& before,
                             const QVariantMap& after) const
{
    QStringList conditions;
    for (const auto& part : key)
        conditions << part.first + " = :" + part.first;
    const QString where = " WHERE " + conditions.join(" and ");

    QStringList assignments;
    TSqlParams params = key;
    for (const auto& [column, value] : after.asKeyValueRange()) {
        if (value == before.value(column))
            continue;
        assignments << column + " = :NEW_" + column;
        params.append({"NEW_" + column, value});
    }
    return Write([&] {
        if (!Value("SELECT 1 FROM " + table + where, key).isValid())
            throw EDatabaseError(Format("O registro de %s foi excluído por outro programa", table));
        if (!assignments.isEmpty())
            Run("UPDATE " + table + " SET " + assignments.join(", ") + where, params);
    });
}
