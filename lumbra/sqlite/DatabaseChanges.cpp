#include "lumbra/sqlite/Database.h"

#include "lumbra/core/Identifiers.h"

#include <QScopedValueRollback>

namespace {

constexpr std::chrono::seconds RecheckDelay(1);
constexpr std::chrono::milliseconds IdleLockTime(1000);

} // namespace

qint64 TDLSQLiteDatabase::GetTotalChanges() const
{
    // SQLite counts in 32 bits here and wraps around; unsigned, it lasts twice as long.
    return GetConnected() ? quint32(FSQLite3Driver->sqlite3_total_changes(GetHandle())) : 0;
}

qint64 TDLSQLiteDatabase::GetChanges() const
{
    return GetConnected() ? quint32(FSQLite3Driver->sqlite3_changes(GetHandle())) : 0;
}

qint64 TDLSQLiteDatabase::GetLastInsertRowID() const
{
    return GetConnected() ? FSQLite3Driver->sqlite3_last_insert_rowid(GetHandle()) : 0;
}

QString TDLSQLiteDatabase::ReadVersion(const QString& schema, const QString& pragma)
{
    return ReadValue("pragma " + QuoteName(schema) + '.' + pragma).toString();
}

/// Given an earlier answer, it repeats that for the files that an open transaction has not touched.
QString TDLSQLiteDatabase::ReadVersions(const QString& pragma, const std::optional<QString>& known)
{
    QStringList versions;
    for (const QString& schema : GetDatabaseNames()) {
        versions.append(known && IsTransactionUntouched(schema) ? known->split(u',').value(versions.size())
                                                                : ReadVersion(schema, pragma));
    }
    return versions.join(u',');
}

QString TDLSQLiteDatabase::ReadDataVersions(const std::optional<QString>& known)
{
    // A rollback changes none of SQLite's counters, yet what is on show may have been undone.
    return ReadVersions("data_version", known) + ',' + QString::number(FRollbackCount);
}

QString TDLSQLiteDatabase::GetVersionsOf(const QString& schema)
{
    return GetSchemaVersionOf(schema) + ',' + ReadVersion(schema, "data_version") + ',' +
           QString::number(FRollbackCount);
}

std::optional<TDLSQLiteDatabase::TVersions> TDLSQLiteDatabase::TryReadVersions()
{
    try {
        const TNoWaiting noWaiting(*this);
        return TVersions{ReadVersions("schema_version", FChecked.SchemaVersion), ReadDataVersions(FChecked.DataVersion),
                         GetTotalChanges()};
    } catch (const ESQLiteException& failure) {
        if (!IsLockedCode(failure.ErrorCode()))
            throw;
        return std::nullopt;
    }
}

void TDLSQLiteDatabase::CheckChanges()
{
    if (FOpening || FChangeLockCount > 0 || !GetConnected())
        return;
    const std::optional<TVersions> versions = TryReadVersions();
    // An open statement goes on seeing the file as it was when it began.
    const auto isUnread = [this](const TOpenSchema& schema) { return IsTransactionUntouched(schema.Name); };
    if (!versions || HoldsReadLock() || std::ranges::any_of(FDatabases, isUnread))
        CheckChangesAfter(RecheckDelay);
    if (versions)
        SetChecked(*versions);
}

void TDLSQLiteDatabase::SetChecked(const TVersions& versions)
{
    if (versions.SchemaVersion != FChecked.SchemaVersion)
        ForgetSchema();
    if (std::exchange(FChecked, versions) != versions)
        OnChange(this);
}

void TDLSQLiteDatabase::CheckChangesAfter(std::chrono::milliseconds delay)
{
    if (!FCheckTimer.isActive())
        FCheckTimer.start(delay);
}

void TDLSQLiteDatabase::EnableChangeNotifications()
{
    if (--FChangeLockCount == 0)
        CheckChanges();
}

void TDLSQLiteDatabase::MarkCommitted()
{
    FCommitted = TryReadVersions().value_or(TVersions{FChecked.SchemaVersion, {}, GetTotalChanges()});
}

bool TDLSQLiteDatabase::HasPendingChanges()
{
    return GetConnected() && (GetTotalChanges() > FCommitted.TotalChanges ||
                              ReadVersions("schema_version", FCommitted.SchemaVersion) != FCommitted.SchemaVersion);
}

void TDLSQLiteDatabase::NoteRollback()
{
    ++FRollbackCount;
    // The schema version goes back too, and may later reach the same number for another schema.
    ForgetSchema();
}

void TDLSQLiteDatabase::ForgetSchema()
{
    FCachedSchemaVersion.clear();
    FDDLCache.clear();
    FTableShapes.clear();
    FLastInsert.reset();
    FEncoding.reset();
}

void TDLSQLiteDatabase::ForgetStaleSchema()
{
    const QString versions = GetSchemaVersions();
    if (versions == FCachedSchemaVersion)
        return;
    ForgetSchema();
    // SQLite prepares against the schema as it last read it, until a statement that runs finds it outdated.
    for (const QString& schema : GetDatabaseNames())
        QueryCatalog(schema, "1", "1 limit 1", {});
    FCachedSchemaVersion = versions;
}

void TDLSQLiteDatabase::DoBeforeExecute(const TSQLHandle& handle)
{
    if (handle.Info().Command != scSelect)
        ResetHandlesBefore(handle);
    BeforeExecute(this, handle.Info().MaskedSQL);
}

void TDLSQLiteDatabase::DoAfterExecute(const TStatementInfo& info)
{
    TrackStatement(info);
    AfterExecute(this, info.MaskedSQL);
    if (info.Command == scSelect || info.Command == scPragma || FChangeLockCount > 0)
        return;
    // Bulk changes need not ask for the versions after every row: the end of the transaction will.
    if (info.ChangesRows() && GetInTransaction())
        SetChecked({FChecked.SchemaVersion, FChecked.DataVersion, GetTotalChanges()});
    else
        CheckChanges();
}

void TDLSQLiteDatabase::TrackStatement(const TStatementInfo& info)
{
    switch (info.Command) {
    case scSelect:
    case scExplain:
    case scInsert:
    case scUpdate:
    case scDelete:
    case scBegin:
    case scEnd: break;
    case scCommit: MarkCommitted(); break;
    case scSavepoint: FSavepoints.Savepoint(info.SavepointName); break;
    case scRelease: FSavepoints.Release(info.SavepointName); break;
    case scRollback:
        FSavepoints.Rollback(info.SavepointName);
        NoteRollback();
        break;
    case scPragma: TrackPragma(info); break;
    default: TrackSchemaList(info);
    }
    if (!GetInTransaction())
        FSavepoints.Clear();
}

void TDLSQLiteDatabase::TrackSchemaList(const TStatementInfo& info)
{
    ForgetSchema();
    // SQLite knows the alias best: the statement may have computed or bound it.
    const QStringList before = GetDatabaseNames();
    RefreshDatabaseList();
    const QStringList after = GetDatabaseNames();
    for (const QString& name : before) {
        if (!after.contains(name))
            FEncryptionKeys.remove(name);
    }
    // Whoever is attached without a word on keys gets that of the main database.
    for (const QString& name : after) {
        if (!before.contains(name))
            FEncryptionKeys.insert(name, info.AttachKey.value_or(GetEncryptionKeys("main")));
    }
}

void TDLSQLiteDatabase::TrackPragma(const TStatementInfo& info)
{
    if (info.SetsPragma(u"encoding"))
        FEncoding.reset();
    if (info.SetsPragma(u"busy_timeout"))
        FBusyTimeout = GetStringValue("pragma busy_timeout").toInt();
}

std::unique_ptr<TSQLHandle> TDLSQLiteDatabase::LockForReading(const QString& schema)
{
    std::unique_ptr<TSQLHandle> lock = TryPrepareSQL("select max(rowid) from " + QuoteName(schema, "sqlite_master"));
    if (lock)
        lock->Step();
    return lock;
}

bool TDLSQLiteDatabase::HoldsReadLock() const
{
    return std::any_of(FSQLHandles.begin(), FSQLHandles.end(), std::mem_fn(&TSQLHandle::IsActive));
}

void TDLSQLiteDatabase::ResetHandles()
{
    if (FRunning)
        return;
    FinalizeOrphans();
    for (TSQLHandle* handle : QList(FSQLHandles))
        handle->Reset();
    FLockTimer.stop();
}

void TDLSQLiteDatabase::ResetHandlesBefore(const TSQLHandle& next)
{
    const bool spareReaders = next.Info().ChangesRows() && GetInTransaction();
    FinalizeOrphans();
    for (const QList handles = FSQLHandles; TSQLHandle * handle : handles) {
        if (handle != &next && handle->IsActive() && !(spareReaders && handle->FKeptAcrossRowChanges))
            handle->Reset();
    }
}

void TDLSQLiteDatabase::ReleaseIdleLocks()
{
    // A reader whose visitor lets the window breathe is between two steps, and would start from its first row again.
    if (FReaderCount > 0 || !FSinceLastRead.hasExpired(IdleLockTime.count()))
        return;
    // SQLite's clock runs until a statement is reset, but the time that it stood idle is not the statement's.
    const QScopedValueRollback idle(FIdleNanoseconds, sqlite3_uint64(FSinceLastRead.nsecsElapsed()));
    ResetHandles();
}

TDateTime TDLSQLiteDatabase::GetLastLockTime() const
{
    return FLockTimer.isActive() ? TDateTime(Now() - double(FSinceLastRead.elapsed()) / MSecsPerDay) : TDateTime();
}
