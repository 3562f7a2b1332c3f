#include "lumbra/sqlite/Database.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sql/KeyMasking.h"
#include "lumbra/sqlite/KeyChange.h"
#include "lumbra/sqlite/WorkerConnections.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/MainThread.h"
#include "platform/rtl/Text.h"

#include <QFileInfo>
#include <QScopedValueRollback>

namespace {

constexpr int InstructionsPerProgress = 100;
constexpr std::chrono::milliseconds LockTimerInterval(100);

/// Only the main file takes the whole connection with it, and what that held in memory, such as temporary tables.
void Reopen(TDLSQLiteDatabase& database, const TOpenSchema& file)
{
    if (file.Name != u"main") {
        const QByteArray key = database.GetEncryptionKeys(file.Name);
        database.Detach(QuoteName(file.Name));
        database.Execute("pragma query_only = off");
        return database.Attach(file.FileName, QuoteName(file.Name), key);
    }
    const QList<TOpenSchema> schemas = database.GetDatabases();
    database.Close();
    database.Open();
    for (const TOpenSchema& schema : schemas) {
        const QByteArray key = database.GetEncryptionKeys(schema.Name);
        if (!schema.FileName.isEmpty() && !database.IsKnownDatabase(schema.Name))
            Guard([&] { database.Attach(schema.FileName, QuoteName(schema.Name), key); });
    }
}

} // namespace

TDLSQLiteDatabase::TDLSQLiteDatabase(QObject* owner) : TBaseDatabase(owner)
{
    FLockTimer.setInterval(LockTimerInterval);
    ConnectGuarded(&FLockTimer, &QTimer::timeout, this, [this] { ReleaseIdleLocks(); });
    FCheckTimer.setSingleShot(true);
    ConnectGuarded(&FCheckTimer, &QTimer::timeout, this, [this] { CheckChanges(); });
}

TDLSQLiteDatabase::~TDLSQLiteDatabase()
{
    Shutdown();
    for (TSQLHandle* handle : std::as_const(FSQLHandles))
        handle->FDatabase = nullptr;
}

void TDLSQLiteDatabase::SetSQLite3Driver(TSQLite3Driver* driver)
{
    Assert(driver == FSQLite3Driver || !GetConnected(), "Cannot change SQLite3Driver while connected");
    FSQLite3Driver = driver;
}

void TDLSQLiteDatabase::SetFileName(const QString& fileName)
{
    if (GetConnected())
        throw CreateError(Localize("Cannot change FileName while connected"));
    FFileName = fileName;
}

void TDLSQLiteDatabase::SetOpenReadOnly(bool value)
{
    if (GetConnected())
        throw Exception(Localize("Cannot set ReadOnly while connected"));
    FOpenReadOnly = value;
}

void TDLSQLiteDatabase::SetAutoInstallGenericCollations(bool value)
{
    FAutoInstallGenericCollations = value;
    if (FConnection)
        FConnection->SetGenericCollations(value);
}

void TDLSQLiteDatabase::SetLoadExtensionEnabled(bool value)
{
    if (!GetConnected())
        return;
    CheckError(FSQLite3Driver->sqlite3_enable_load_extension(GetHandle(), value));
    FLoadExtensionEnabled = value;
}

int TDLSQLiteDatabase::WithExtensionLoading(const std::function<int()>& call)
{
    FSQLite3Driver->sqlite3_enable_load_extension(GetHandle(), 1);
    const auto restore =
        qScopeGuard([this] { FSQLite3Driver->sqlite3_enable_load_extension(GetHandle(), FLoadExtensionEnabled); });
    return call();
}

TDatabaseStatus TDLSQLiteDatabase::GetStatus() const
{
    if (GetConnected())
        return dsConnected;
    if (!QFileInfo::exists(FFileName))
        return dsUnavailable;
    return FCorruptedFile ? dsAccessError : dsDisconnected;
}

bool TDLSQLiteDatabase::Exists() const
{
    return IsMemoryDatabase(FFileName) || QFileInfo::exists(FFileName);
}

void TDLSQLiteDatabase::CheckConnected() const
{
    if (!GetConnected())
        throw CreateError(Localize("Database not connected."));
}

void TDLSQLiteDatabase::DoConnect()
{
    FCorruptedFile = true;
    OpenFile(TOpenMode::Existing);
    FCorruptedFile = false;
    MarkCommitted();
    CheckChanges();
}

void TDLSQLiteDatabase::CreateDatabase(int autoVacuum, int pageSize, const QString& encoding,
                                       const QByteArray& encryptionKey)
{
    if (GetConnected())
        throw CreateError(Localize("Already connected"));
    if (!IsMemoryDatabase(FFileName) && Exists())
        throw CreateError(Localize("File %s already exists", FFileName));
    SetEncryptionKeys("main", encryptionKey);
    OpenFile(TOpenMode::Create);
    try {
        const QScopedValueRollback opening(FOpening, true);
        // Auto-vacuum writes the first page, which fixes the size. A cipher has fixed its own already.
        if (encryptionKey.isEmpty())
            FDatabaseParams.SetPageSize(pageSize);
        if (!encoding.isEmpty())
            FDatabaseParams.SetEncoding(encoding);
        FDatabaseParams.SetAutoVacuum(autoVacuum);
        // SQLite writes the encoding only with the first object, and would forget it when the file is closed.
        Execute("begin; create view placeholder as select 1; drop view placeholder; commit");
    } catch (...) {
        DoDisconnect();
        // It was not there before, and half made it would only stand in the way of the next attempt.
        if (!IsMemoryDatabase(FFileName))
            QFile::remove(FFileName);
        throw;
    }
    FCorruptedFile = false;
    CheckChanges();
}

void TDLSQLiteDatabase::OpenFile(TOpenMode mode)
{
    if (!FSQLite3Driver || !FSQLite3Driver->sqlite3drv_driver_present())
        throw CreateError(Localize("SQLite Library not loaded"));
    if (mode == TOpenMode::Existing && !Exists())
        throw CreateError(Localize("File %s does not exist", FFileName));
    try {
        const QScopedValueRollback opening(FOpening, true);
        InternalOpen(mode);
    } catch (...) {
        DoDisconnect();
        throw;
    }
}

void TDLSQLiteDatabase::InternalOpen(TOpenMode mode)
{
    const TSQLite3Driver& driver = *FSQLite3Driver;
    int flags = FOpenReadOnly ? SQLITE_OPEN_READONLY : SQLITE_OPEN_READWRITE;
    if (mode == TOpenMode::Create)
        flags = SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE;
    try {
        FConnection = std::make_unique<TRawConnection>(
            driver, TOpenRequest{FFileName, flags, GetEncryptionKeys("main"), FAutoInstallGenericCollations});
    } catch (const ESQLiteException& failure) {
        throw CreateError(failure.Message(), failure.ErrorCode());
    }
    FLoadExtensionEnabled = false;
    FBusyTimeout = BusyTimeoutMs;
    driver.sqlite3_busy_timeout(GetHandle(), FBusyTimeout);
    CheckIsDatabase();

    driver.sqlite3_progress_handler(GetHandle(), InstructionsPerProgress, ProgressCallback, this);
    if (driver.sqlite3drv_supports_profile())
        driver.sqlite3_profile(GetHandle(), ProfileCallback, this);
    if (driver.sqlite3_commit_hook)
        driver.sqlite3_commit_hook(GetHandle(), CommitCallback, this);
    Execute("pragma full_column_names = 0");
    Execute("pragma foreign_keys = ON");
    if (!IsValidSQL("savepoint test"))
        throw CreateError(Localize("SQLite versions prior to 3.6.8 are not supported"));
    RefreshDatabaseList();
}

void TDLSQLiteDatabase::CheckIsDatabase()
{
    try {
        Execute(ProbeSQL);
    } catch (const ESQLiteException& failure) {
        if (failure.ErrorCode() != SQLITE_NOTADB)
            throw;
        ESQLiteException fatal = failure;
        if (!GetEncryptionKeys("main").isEmpty())
            fatal =
                CreateError(Localize("File is encrypted or not a SQLite3 database or encryption key does not match"),
                            SQLITE_NOTADB);
        else if (GetSQLiteFileVersion(FFileName) == 2)
            fatal = CreateError(Localize("Database version is not supported"), SQLITE_NOTADB);
        fatal.SetIsFatal(true);
        throw fatal;
    }
}

void TDLSQLiteDatabase::CheckCanDisconnect() const
{
    CheckReady();
    if (FBackupRunning)
        throw CreateError(Localize("The database cannot be closed while it is being backed up."), SQLITE_LOCKED);
}

void TDLSQLiteDatabase::DoDisconnect() noexcept
{
    if (GetInTransaction()) {
        // Nobody needs to hear of changes to a database that is about to be gone.
        const QScopedValueRollback quiet(FChangeLockCount, FChangeLockCount + 1);
        Guard([this] { Rollback(); });
    }
    if (GetConnected() && FSQLite3Driver->sqlite3drv_supports_profile())
        FSQLite3Driver->sqlite3_profile(GetHandle(), nullptr, nullptr);
    FCachedHandles.clear();
    for (TSQLHandle* handle : std::as_const(FSQLHandles))
        handle->Finalize();
    FinalizeOrphans();
    FConnection.reset();

    FLockTimer.stop();
    FCheckTimer.stop();
    FSavepoints.Clear();
    FDatabases.clear();
    ForgetSchema();
}

TEncoding TDLSQLiteDatabase::GetEncoding()
{
    if (FEncoding)
        return *FEncoding;
    const QString name = FDatabaseParams.GetEncoding();
    TEncoding encoding = TEncoding::UTF16BE();
    if (name == u"UTF-8")
        encoding = TEncoding::UTF8();
    else if (name == u"UTF-16" || name == u"UTF-16le")
        encoding = TEncoding::UTF16LE();
    if (GetConnected())
        FEncoding = encoding;
    return encoding;
}

void TDLSQLiteDatabase::SetEncryptionKeys(const QString& schema, const QByteArray& value)
{
    if (!GetConnected()) {
        FEncryptionKeys.insert(SchemaOrMain(schema), value);
        return;
    }
    if (value == GetEncryptionKeys(SchemaOrMain(schema)))
        return;
    ObeyKeyPragma({TKeyPragma::TKind::Rekey, schema, value});
}

void TDLSQLiteDatabase::ObeyKeyPragma(const TKeyPragma& pragma)
{
    const bool hasSchemas = FSQLite3Driver->sqlite3drv_supports_encryption_v2();
    if (!hasSchemas && !FSQLite3Driver->sqlite3drv_supports_encryption()) {
        // Any other library ignores these pragmas. But nobody may believe that his file is encrypted now.
        if (pragma.Kind == TKeyPragma::TKind::Rekey && !pragma.Key.isEmpty())
            throw CreateError(Localize("Encryption is not supported by the SQLite library."));
        return;
    }
    if (!hasSchemas && !SameText(SchemaOrMain(pragma.Schema), "main"))
        throw CreateError(Localize("Encryption v2 is not supported by the SQLite library."));
    const TOpenSchema* open = FindSchema(pragma.Schema);
    if (!open)
        throw CreateError(Localize("Unknown database %s", pragma.Schema));
    CheckReady();
    ResetHandles();
    const TOpenSchema schema = *open;
    try {
        const TWorkerConnections::TPause pause(GetWorkerConnections());
        ChangeKey(schema, pragma);
    } catch (const EKeyLeftBehind&) {
        Guard([&] { Reopen(*this, schema); });
        throw;
    }
}

void TDLSQLiteDatabase::ChangeKey(const TOpenSchema& schema, const TKeyPragma& pragma)
{
    TKeyChange change(*this, schema);
    switch (pragma.Kind) {
    case TKeyPragma::TKind::CipherSetting: return change.SetCipher(pragma.Setting, pragma.Value);
    case TKeyPragma::TKind::Key: change.SetKey(pragma.Key); break;
    case TKeyPragma::TKind::Rekey: change.Rekey(pragma.Key); break;
    }
    FEncryptionKeys.insert(schema.Name, pragma.Key);
    EncryptionKeyChanged();
}

int TDLSQLiteDatabase::ProgressCallback(void* self) noexcept
{
    auto& database = *static_cast<TDLSQLiteDatabase*>(self);
    // Only marked calls are prepared for whatever a handler may do; the others (re-keying) go on undisturbed.
    if (!MainThread::IsCurrent() || !database.FRunning || !database.OnProgress)
        return 0;
    try {
        bool goOn = true;
        database.OnProgress(&database, goOn);
        return goOn ? 0 : 1;
    } catch (...) {
        database.FCallbackFailure = std::current_exception();
        return 1;
    }
}

void TDLSQLiteDatabase::ProfileCallback(void* self, const char* sql, sqlite3_uint64 nanoseconds) noexcept
{
    auto& database = *static_cast<TDLSQLiteDatabase*>(self);
    if (!MainThread::IsCurrent() || !database.OnProfile || !database.FProfiling)
        return;
    nanoseconds -= std::min(nanoseconds, database.FIdleNanoseconds);
    // The statement has run: a failure of the listener must not make it look as if it had not.
    const QScopedValueRollback running(database.FRunning, true);
    Guard([&] { database.OnProfile(&database, MaskKeys(QString::fromUtf8(sql)), nanoseconds); });
}
