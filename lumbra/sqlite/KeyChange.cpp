#include "lumbra/sqlite/KeyChange.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

namespace {

template <class WithSchema, class WithoutSchema>
int CallWithKey(WithSchema withSchema, WithoutSchema withoutSchema, sqlite3* db, const QString& schema,
                const QByteArray& key)
{
    const char* bytes = key.isEmpty() ? nullptr : key.constData();
    return withSchema ? withSchema(db, schema.toUtf8().constData(), bytes, int(key.size()))
                      : withoutSchema(db, bytes, int(key.size()));
}

} // namespace

TKeyChange::TKeyChange(TDLSQLiteDatabase& database, const TOpenSchema& schema)
    : FDatabase(database), FDriver(*database.GetSQLite3Driver()), FSchema(schema),
      FFormerKey(database.GetEncryptionKeys(schema.Name))
{}

void TKeyChange::Rekey(const QByteArray& key)
{
    CheckNoTransaction();
    if (FFormerKey.isEmpty() && key.isEmpty())
        return;
    if (IsEmpty())
        return SetKey(key);
    CheckWayBack();
    EncryptAnew(key);
    const int witness = ReadAsOther(key);
    if (HasTaken(key, witness))
        return;
    // SQLCipher does not even begin to add or to remove encryption.
    if (!key.isEmpty() && !FFormerKey.isEmpty()) {
        const ESQLiteException failure = NotChanged(witness);
        // A row that is stored while the connection closes would be written with the new key.
        Run("pragma query_only = on");
        throw EKeyLeftBehind(failure);
    }
    UseKey(FFormerKey);
    throw NotChanged(witness);
}

void TKeyChange::SetKey(const QByteArray& key)
{
    if (key == FFormerKey && (key.isEmpty() || FDatabase.GetInTransaction()))
        return;
    CheckNoTransaction();
    // An empty file opens with any key.
    if (const int result = IsEmpty() ? SQLITE_OK : ReadAsOther(key); result != SQLITE_OK)
        throw NotChanged(result);
    if (const int result = UseKey(key); result != SQLITE_OK)
        throw NotChanged(result);
}

void TKeyChange::SetCipher(const QString& setting, const QString& value)
{
    if (!IsEmpty())
        throw FDatabase.CreateError(Localize("The settings of the cipher can only be changed in an empty file."));
    FDatabase.CheckError(Run(Format("pragma %s.%s = %s", QuoteName(FSchema.Name), setting, QuotedStr(value))));
}

bool TKeyChange::IsEmpty()
{
    return FDatabase.ReadValue("pragma " + QuoteName(FSchema.Name) + ".page_count").toLongLong() == 0;
}

void TKeyChange::CheckNoTransaction() const
{
    // It would be committed behind the back of whoever began it.
    if (FDatabase.GetInTransaction())
        throw FDatabase.CreateError(Localize("The encryption key cannot be changed while a transaction is open."));
}

/// After a failure the file must still open with the former key, and somebody must be able to look.
void TKeyChange::CheckWayBack() const
{
    if (FSchema.FileName.isEmpty())
        return;
    if (FDatabase.ReadValue("pragma " + QuoteName(FSchema.Name) + ".locking_mode") == "exclusive")
        throw FDatabase.CreateError(
            Localize("The encryption key cannot be changed while \"locking_mode\" is \"exclusive\"."));
    if (const int result = ReadAsOther(FFormerKey); result != SQLITE_OK)
        throw FDatabase.CreateError(
            Localize("The encryption key was not changed: the file cannot be read with its present one."), result);
}

void TKeyChange::EncryptAnew(const QByteArray& key)
{
    // Whoever is in the way shows now, and not in the middle.
    FDatabase.CheckError(Run("begin exclusive"));
    CallWithKey(FDriver.sqlite3_rekey_v2, FDriver.sqlite3_rekey, FDatabase.GetHandle(), FSchema.Name, key);
    if (Run("commit") != SQLITE_OK)
        Run("rollback");
}

bool TKeyChange::HasTaken(const QByteArray& key, int witness)
{
    if (witness == SQLITE_OK)
        return true;
    if (witness == SQLITE_NOTADB || key.isEmpty() || FFormerKey.isEmpty())
        return false;
    // Another program keeps the witness out. With one key for reading and writing no harm can come of either answer.
    UseKey(key);
    return Run("select name from " + QuoteName(FSchema.Name, "sqlite_master") + " limit 0, 0") != SQLITE_NOTADB;
}

int TKeyChange::UseKey(const QByteArray& key)
{
    const int result =
        CallWithKey(FDriver.sqlite3_key_v2, FDriver.sqlite3_key, FDatabase.GetHandle(), FSchema.Name, key);
    // Pages that were read with another key would be written back with this one.
    Run("pragma shrink_memory");
    return result;
}

/// What another connection is told that tries to read the file with the key.
int TKeyChange::ReadAsOther(const QByteArray& key) const
{
    if (FSchema.FileName.isEmpty())
        return SQLITE_OK;
    try {
        const TRawConnection witness(FDriver, {FSchema.FileName, SQLITE_OPEN_READONLY, key});
        FDriver.sqlite3_busy_timeout(witness.Handle(), BusyTimeoutMs);
        return FDriver.sqlite3_exec(witness.Handle(), ProbeSQL, nullptr, nullptr, nullptr);
    } catch (const ESQLiteException& failure) {
        return std::max(failure.ErrorCode(), SQLITE_ERROR);
    }
}

int TKeyChange::Run(const QString& sql) const
{
    return FDriver.sqlite3_exec(FDatabase.GetHandle(), sql.toUtf8().constData(), nullptr, nullptr, nullptr);
}

ESQLiteException TKeyChange::NotChanged(int result) const
{
    return FDatabase.CreateError(Localize("The encryption key was not changed: the file cannot be read with it."),
                                 result);
}
