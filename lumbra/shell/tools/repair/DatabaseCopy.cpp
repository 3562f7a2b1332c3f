#include "lumbra/shell/tools/repair/DatabaseCopy.h"

#include "lumbra/shell/tools/DatabaseFiles.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Streams.h"

#include <QFile>
#include <QRegularExpression>
#include <QScopeGuard>

#include <algorithm>

namespace {

bool IsShadowOf(const QByteArray& table, const QByteArray& virtualTable)
{
    const qsizetype suffix = table.lastIndexOf('_');
    return suffix >= 0 && table.first(suffix).compare(virtualTable, Qt::CaseInsensitive) == 0;
}

bool IsFullText(const QByteArray& createSQL)
{
    static const QRegularExpression module(R"(\busing\W+fts[345]\b)", QRegularExpression::CaseInsensitiveOption);
    return QString::fromUtf8(createSQL).contains(module);
}

/// The table is the one whose rows a full-text table indexes without holding them itself.
bool IsContentOf(const QByteArray& table, const QByteArray& createSQL)
{
    const QRegularExpression option(R"([(,]\s*content\s*=\s*['"`[]?)" +
                                        QRegularExpression::escape(QString::fromUtf8(table)) + R"(['"`\]]?\s*[,)])",
                                    QRegularExpression::CaseInsensitiveOption);
    return QString::fromUtf8(createSQL).contains(option);
}

/// A check that fails is a finding too.
QStringList FindDamage(TRawFile& file, const QByteArray& check)
{
    QStringList findings;
    try {
        for (const QByteArrayList& row : file.Query("pragma " + check))
            findings += QString::fromUtf8(row[0]).split(u'\n', Qt::SkipEmptyParts);
    } catch (const ESQLiteException& failure) {
        findings.append(failure.Message());
    }
    findings.removeIf([](const QString& line) { return line == "ok" || line.startsWith("*** in database"); });
    return findings;
}

} // namespace

TDatabaseCopy::TDatabaseCopy(TRawFile& source, const QString& destFileName, const TRawFileOptions& options,
                             TRepairLog& log)
    : FSource(source), FDestFileName(destFileName), FOptions(options), FLog(log)
{}

void TDatabaseCopy::Run(bool preserveRowID)
{
    // All tables are read as of one moment, whoever writes meanwhile.
    FSource.Execute("begin");
    ReadSchema();
    const bool usesWal = FSource.Value("pragma journal_mode") == "wal";

    FLog.Line("Creating database " + FDestFileName);
    if (QFile::exists(FDestFileName))
        throw Exception(Localize("File %s already exists", FDestFileName));
    QFile file(FDestFileName);
    OpenFile(file, QIODevice::WriteOnly | QIODevice::NewOnly);
    file.setPermissions(PrivateToUser);
    file.close();
    auto removeUnlessComplete = qScopeGuard([this] {
        FDestination.reset();
        RemoveDatabaseFiles(FDestFileName);
    });
    CreateDestination();

    FLog.Line("Opening transaction");
    FDestination->Execute("PRAGMA foreign_keys=OFF;");
    FDestination->Execute("BEGIN TRANSACTION");
    CopySchemaAndData(preserveRowID);
    FLog.Line("Closing transaction");
    FDestination->Execute("COMMIT TRANSACTION");

    // Only a new connection knows the virtual tables.
    FDestination.emplace(FDestFileName, FOptions);
    MendVirtualTables();
    if (usesWal && FDestination->Value("pragma journal_mode = wal") != "wal")
        FLog.Loss(Localize("Could not switch the new file to WAL mode."));
    removeUnlessComplete.dismiss();
    if (FLog.LossCount == 0) {
        CheckForHiddenRows();
        CheckIntegrity();
    }
}

void TDatabaseCopy::ReadSchema()
{
    // The copy of an empty file has no losses, and would replace whatever an earlier repair has saved.
    if (FSource.Value("pragma page_count") == "0")
        throw Exception(Localize("The file is empty: there is nothing to repair."));
    for (const QByteArrayList& row : FSource.Query("select type, name, tbl_name, sql, rootpage from sqlite_master"))
        FSchema.append({row[0], row[1], row[2], row[3], row[0] == "table" && row[4].toLongLong() == 0});
}

void TDatabaseCopy::CreateDestination()
{
    FDestination.emplace(FDestFileName, FOptions);
    // Auto-vacuum writes the first page, which fixes the other two. A cipher has fixed its page size already.
    for (const QByteArray pragma : {"page_size", "encoding", "auto_vacuum"}) {
        if (pragma != "page_size" || !FSource.IsEncrypted())
            FDestination->Execute("pragma " + pragma + " = '" + FSource.Value("pragma " + pragma) + '\'');
    }
    // A row that the old file holds against a CHECK is worth keeping all the same.
    FDestination->Execute("pragma ignore_check_constraints = on");
    FOptions.Driver->sqlite3_db_config(FDestination->Handle(), SQLITE_DBCONFIG_DEFENSIVE, 0,
                                       static_cast<int*>(nullptr));
}

void TDatabaseCopy::CopySchemaAndData(bool preserveRowID)
{
    for (const QByteArray pragma : {"user_version", "application_id"})
        FDestination->Execute("pragma " + pragma + " = " + FSource.Value("pragma " + pragma));
    for (const TSchemaRow& object : std::as_const(FSchema)) {
        if (object.SQL.isEmpty() || object.TableName.toLower().startsWith("sqlite_"))
            continue;
        const qint64 lossesBefore = FLog.LossCount;
        Attempt(QString::fromUtf8(object.Type + ' ' + object.Name), [&] { CopyObject(object, preserveRowID); });
        if (object.Type == "table" && FLog.LossCount > lossesBefore)
            FDamagedTables.append(object.Name);
    }
    if (std::ranges::count(FSchema, "sqlite_sequence", &TSchemaRow::Name) > 0)
        Attempt("table sqlite_sequence", [this] { CopyCounters(); });
}

void TDatabaseCopy::CopyObject(const TSchemaRow& object, bool preserveRowID)
{
    if (object.IsVirtual)
        return AddVirtualTable(object);
    FDestination->Execute(object.SQL);
    if (object.Type != "table")
        return;
    FLog.Line("Copying table " + QString::fromUtf8(object.Name));
    TTableCopy(FSource, *FDestination, object.Name, FLog).Run(preserveRowID);
}

/// Its CREATE would make the shadow tables, which are copied like any other, and needs a module that may be missing.
void TDatabaseCopy::AddVirtualTable(const TSchemaRow& table)
{
    FDestination->Execute("pragma writable_schema = on");
    TRawStatement insert(*FDestination, "insert into sqlite_master values ('table', ?1, ?1, 0, ?2)");
    insert.Bind(1, table.Name);
    insert.Bind(2, table.SQL);
    insert.Run();
    FDestination->Execute("pragma writable_schema = off");
}

/// Without them, the ids of rows that were deleted last would be given out again.
void TDatabaseCopy::CopyCounters()
{
    QList<QByteArrayList> counters;
    try {
        counters = FSource.Query("select name, seq from sqlite_sequence");
    } catch (const ESQLiteException& failure) {
        LogNotCopied("table sqlite_sequence", failure);
    }
    for (const QByteArrayList& counter : std::as_const(counters)) {
        for (const char* sql : {"update sqlite_sequence set seq = max(seq, ?2) where name = ?1",
                                "insert into sqlite_sequence select ?1, ?2 where changes() = 0"}) {
            TRawStatement write(*FDestination, sql);
            write.Bind(1, counter[0]);
            write.Bind(2, counter[1].toLongLong());
            write.Run();
        }
    }
}

/// A module trusts its shadow tables and its content: with rows missing there, the file passes every check and fails
/// at MATCH.
void TDatabaseCopy::MendVirtualTables()
{
    for (const TSchemaRow& table : std::as_const(FSchema)) {
        const auto isNeeded = [&](const QByteArray& name) {
            return IsShadowOf(name, table.Name) || IsContentOf(name, table.SQL);
        };
        if (!table.IsVirtual || std::ranges::none_of(FDamagedTables, isNeeded))
            continue;
        const QString stillDamaged = Localize("Virtual table %s is still damaged", QString::fromUtf8(table.Name));
        if (!IsFullText(table.SQL)) {
            FLog.Loss(stillDamaged + u'.');
            continue;
        }
        FLog.Line(Localize("Rebuilding full-text table %s", QString::fromUtf8(table.Name)));
        try {
            const QByteArray name = QuoteRawName(table.Name);
            FDestination->Execute("insert into " + name + '(' + name + ") values ('rebuild')");
        } catch (const ESQLiteException& failure) {
            if (failure.ErrorCode() == SQLITE_FULL || failure.ErrorCode() == SQLITE_IOERR)
                throw;
            FLog.Loss(stillDamaged + ": " + failure.Message());
        }
    }
}

void TDatabaseCopy::Attempt(const QString& what, const std::function<void()>& step)
{
    try {
        step();
    } catch (const ESQLiteException& failure) {
        CheckDestination(*FDestination, failure.ErrorCode(), failure.Message());
        LogNotCopied(what, failure);
    }
}

void TDatabaseCopy::LogNotCopied(const QString& what, const Exception& failure)
{
    FLog.Loss(Localize("Could not copy %s: %s", what, failure.Message().simplified()));
}

/// Some damage hides rows, or makes some up, without making any read fail.
void TDatabaseCopy::CheckForHiddenRows()
{
    QStringList findings = FindDamage(FSource, "quick_check(100000)");
    // Such a page of a table has failed while it was copied, and an index holds nothing of its own. How SQLite words
    // all else depends on its version.
    findings.removeIf([](const QString& finding) {
        return finding.contains("btreeInitPage() returns error code") ||
               finding.startsWith("wrong # of entries in index");
    });
    if (!findings.isEmpty())
        FLog.Loss(Localize("The old file may hold rows that could not be reached: %s", findings[0]));
}

void TDatabaseCopy::CheckIntegrity()
{
    FLog.Line(Localize("Checking the repaired database"));
    for (const QString& finding : FindDamage(*FDestination, "integrity_check"))
        FLog.Loss(finding);
}
