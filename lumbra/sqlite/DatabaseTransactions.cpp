#include "lumbra/sqlite/Database.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sqlite/UndoScope.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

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
