#include "lumbra/sqlite/Database.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sqlite/UndoScope.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/SharedFile.h"
#include "platform/rtl/Text.h"

#include <QFileInfo>

bool TDLSQLiteDatabase::GetInTransaction() const
{
    return GetConnected() && FSQLite3Driver->sqlite3_get_autocommit(GetHandle()) == 0;
}

bool TDLSQLiteDatabase::IsTransactionUntouched(const QString& schema) const
{
    const TOpenSchema* open = GetInTransaction() ? FindSchema(schema) : nullptr;
    if (!open || open->FileName.isEmpty())
        return false;
    if (!FSQLite3Driver->sqlite3_txn_state)
        return !FTransactionUsed;
    return FSQLite3Driver->sqlite3_txn_state(GetHandle(), open->Name.toUtf8().constData()) == SQLITE_TXN_NONE;
}

void TDLSQLiteDatabase::RunInSavepoint(const std::function<void()>& work, TOnFailure onFailure)
{
    const bool nested = GetInTransaction();
    const QString keep = nested ? "RELEASE lumbra_work" : "COMMIT";
    const TUndoScope undoUnlessKept(*this);
    // A transaction that reads first would not wait for another writer, but fail.
    Execute(nested ? "SAVEPOINT lumbra_work" : "BEGIN IMMEDIATE");
    try {
        work();
    } catch (const EAbort&) {
        throw; // the user has taken it back, which is no failure to keep changes after
    } catch (...) {
        if (onFailure == TOnFailure::KeepChanges && GetInTransaction())
            Execute(keep);
        throw;
    }
    Execute(keep);
}

/// True turns the commit into a rollback.
int TDLSQLiteDatabase::CommitCallback(void* self) noexcept
{
    auto& database = *static_cast<TDLSQLiteDatabase*>(self);
    try {
        for (const TOpenSchema& schema : std::as_const(database.FDatabases)) {
            if (database.MayHaveWritten(schema))
                database.CheckInPlace(schema);
        }
        return false;
    } catch (...) {
        database.FCallbackFailure = std::current_exception();
        return true;
    }
}

bool TDLSQLiteDatabase::MayHaveWritten(const TOpenSchema& schema) const
{
    return !FSQLite3Driver->sqlite3_txn_state ||
           FSQLite3Driver->sqlite3_txn_state(GetHandle(), schema.Name.toUtf8().constData()) == SQLITE_TXN_WRITE;
}

/// A restore or a sync program puts another file in the place of ours, which then has no name any more. With a journal
/// SQLite refuses to write there; in WAL mode it would report a success, and all that is written would be lost.
void TDLSQLiteDatabase::CheckInPlace(const TOpenSchema& schema) const
{
    int hasMoved = 0;
    if (!schema.FileName.isEmpty() && FSQLite3Driver->sqlite3_file_control)
        FSQLite3Driver->sqlite3_file_control(GetHandle(), schema.Name.toUtf8().constData(), SQLITE_FCNTL_HAS_MOVED,
                                             &hasMoved);
    if (!hasMoved)
        return;
    QString message = Localize("The file %s has been replaced, moved or deleted since it was opened, so nothing was "
                               "written. Close the database and open it again to go on.",
                               schema.FileName);
    // The WAL has kept its name, and SQLite would play the old rows into whatever file stands beside it next.
    if (const QFileInfo wal(schema.FileName + "-wal"); !GetOpenDescriptors(wal.filePath()).isEmpty())
        message += u' ' + Localize("If %s is older than the new file, delete it first.", wal.fileName());
    throw CreateError(message, SQLITE_READONLY);
}

void TDLSQLiteDatabase::CheckNoTransaction() const
{
    if (GetInTransaction())
        throw CreateError(Localize("Transaction already open"));
}

void TDLSQLiteDatabase::BeginTransaction()
{
    CheckNoTransaction();
    Execute("BEGIN TRANSACTION");
}

void TDLSQLiteDatabase::EndTransaction(const QString& sql)
{
    CheckConnected();
    if (!GetInTransaction())
        throw CreateError(Localize("No open transaction"));
    Execute(sql);
}

QString TDLSQLiteDatabase::GetSavepoint(int index) const
{
    CheckIndex(index, GetSavepointCount());
    return FSavepoints.Names()[index];
}

void TDLSQLiteDatabase::Attach(const QString& fileName, const QString& alias, const QByteArray& encryptionKey)
{
    const QString attach = Format("attach %s as %s", QuotedStr(fileName), QuoteIdentifier(alias));
    if (!encryptionKey.isEmpty()) {
        // Bound, the key never is part of a text that could be logged or shown.
        Execute(attach + " key ?", QVariantList{encryptionKey});
        FEncryptionKeys.insert(UnquoteIdentifier(alias), encryptionKey);
        return;
    }
    const qsizetype attachedBefore = FDatabases.size();
    try {
        Execute(attach);
    } catch (const ESQLiteException&) {
        if (FDatabases.size() != attachedBefore)
            throw;
        // An encrypted main database lends the attachment its own key unless it is told not to.
        Execute(attach + " key ''");
    }
}

void TDLSQLiteDatabase::Detach(const QString& alias)
{
    Execute("detach " + QuoteIdentifier(alias));
}

void TDLSQLiteDatabase::RefreshDatabaseList()
{
    QList<TOpenSchema> schemas;
    if (GetConnected()) {
        const TRecordSet rows = GetRecordSet("pragma database_list");
        for (qsizetype row = 0; row < rows.GetRecordCount(); ++row)
            schemas.append({rows.GetValueByName(row, "name"), rows.GetValueByName(row, "file")});
    }
    FDatabases = std::move(schemas);
}

QStringList TDLSQLiteDatabase::GetDatabaseNames() const
{
    QStringList names;
    for (const TOpenSchema& schema : FDatabases)
        names.append(schema.Name);
    return names;
}

const TOpenSchema* TDLSQLiteDatabase::FindSchema(const QString& name) const
{
    for (const TOpenSchema& schema : FDatabases) {
        if (SameText(schema.Name, SchemaOrMain(name)))
            return &schema;
    }
    return nullptr;
}

bool TDLSQLiteDatabase::IsKnownDatabase(const QString& name) const
{
    return name.isEmpty() || FindSchema(name) || FindSchema(UnquoteIdentifier(name));
}

bool TDLSQLiteDatabase::GetDatabaseReadOnly(const QString& schema) const
{
    return GetConnected() && FSQLite3Driver->sqlite3_db_readonly(GetHandle(), schema.toUtf8().constData()) == 1;
}

QStringList TDLSQLiteDatabase::GetCollations(const QString& schema)
{
    const QString prefix = schema.isEmpty() ? QString() : QuoteName(schema) + '.';
    QStringList names = GetRecordSet("pragma " + prefix + "collation_list").GetColumn("name");
    names.sort(Qt::CaseInsensitive);
    return names;
}
