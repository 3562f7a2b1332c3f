#include "lumbra/sqlite/driver/Driver.h"

#include "lumbra/core/AppFolders.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <QDir>
#include <QFileInfo>
#include <QSet>

#include <dlfcn.h>

#include <array>

namespace {

// A library must call its own functions, whatever other SQLite the process holds. The sanitizers refuse that.
#ifdef SANITIZED_BUILD
constexpr int LibraryFlags = RTLD_NOW | RTLD_LOCAL;
#else
constexpr int LibraryFlags = RTLD_NOW | RTLD_LOCAL | RTLD_DEEPBIND;
#endif

constexpr std::array SystemLibraries = {"libsqlite3.so.0", "libsqlcipher.so.0", "libsqlcipher.so.1"};

/// By result code.
constexpr std::array ErrorTexts = {
    "",
    "SQL error or missing database",
    "An internal logic error in SQLite",
    "Access permission denied",
    "Callback routine requested an abort",
    "The database file is locked",
    "A table in the database is locked",
    "A malloc() failed",
    "Attempt to write a readonly database",
    "Operation terminated by sqlite_interrupt()",
    "Some kind of disk I/O error occurred",
    "The database disk image is malformed",
    "Table or record not found",
    "Insertion failed because database is full",
    "Unable to open the database file",
    "Database lock protocol error",
    "Database is empty",
    "The database schema changed",
    "String or BLOB exceeds size limit",
    "Abort due to constraint violation",
    "Data type mismatch",
    "Library used incorrectly",
    "Uses OS features not supported on host",
    "Authorization denied",
    "Auxiliary database format error",
    "Second parameter to sqlite3_bind out of range",
    "File is encrypted or not a database",
};

/// The drivers that have a library loaded. Two of them get the same code for the same file, so only the
/// last one to leave may shut it down.
QList<const TSQLite3Driver*>& LoadedDrivers()
{
    // Never freed: drivers may end after the other static objects.
    static auto& drivers = *new QList<const TSQLite3Driver*>;
    return drivers;
}

const TSQLite3Driver* FindLoadedDriver(const QString& canonicalPath)
{
    for (const TSQLite3Driver* driver : LoadedDrivers()) {
        if (driver->GetLibraryPath() == canonicalPath)
            return driver;
    }
    return nullptr;
}

void* OpenModule(const QString& name, int flags)
{
    const QString besideProgram = GetProgramFolder() + name;
    const bool isBeside = !name.contains(u'/') && QFileInfo(besideProgram).isFile();
    return dlopen(QFile::encodeName(isBeside ? besideProgram : name).constData(), flags);
}

template <class Function>
bool Bind(void* module, const char* name, Function& entryPoint)
{
    entryPoint = reinterpret_cast<Function>(dlsym(module, name));
    return entryPoint != nullptr;
}

/// The path by which the system found the file that holds the function.
QString ModuleFileOf(const void* function)
{
    Dl_info info{};
    return function && dladdr(function, &info) ? QFile::decodeName(info.dli_fname) : QString();
}

class TLibraryScan {
public:
    void AddFile(const QFileInfo& file, const QString& name)
    {
        const QString path = file.canonicalFilePath();
        if (const TSQLite3Driver* inUse = FindLoadedDriver(path))
            return Add(*inUse, inUse->GetDLLFileName());
        // A library that merely links SQLite hands out that one's functions.
        TSQLite3Driver driver;
        if (driver.sqlite3drv_load_library(file.filePath()) && driver.GetLibraryPath() == path)
            Add(driver, name);
    }

    void AddSystemLibrary(const char* name)
    {
        void* module = dlopen(name, LibraryFlags);
        if (!module)
            return;
        const QString path = ModuleFileOf(dlsym(module, "sqlite3_libversion"));
        AddFile(QFileInfo(path), path);
        dlclose(module);
    }

    const QList<TSQLiteLibrary>& Libraries() const { return FLibraries; }

private:
    void Add(const TSQLite3Driver& driver, const QString& name)
    {
        if (FPaths.contains(driver.GetLibraryPath()))
            return;
        FPaths.insert(driver.GetLibraryPath());
        FLibraries.append({name, driver.GetDescription()});
    }

    QList<TSQLiteLibrary> FLibraries;
    QSet<QString> FPaths;
};

} // namespace

void TSQLite3Driver::TModuleCloser::operator()(void* module) const
{
    dlclose(module);
}

TSQLite3Driver::~TSQLite3Driver()
{
    TSQLite3Driver::UnloadLibrary();
}

bool TSQLite3Driver::sqlite3drv_load_library(const QString& libraryName)
{
    if (FDriverLoaded && libraryName == FDLLFileName)
        return true;
    UnloadLibrary();
    // To dlopen the empty name means the program itself.
    if (!libraryName.isEmpty())
        FLibrary.reset(OpenModule(libraryName, LibraryFlags));
    if (!FLibrary || !BindEntryPoints()) {
        UnloadLibrary();
        return false;
    }
    FDLLFileName = libraryName;
    sqlite3_initialize();
    FDriverLoaded = true;
    LoadedDrivers().append(this);
    AfterLoad();
    return true;
}

bool TSQLite3Driver::BindEntryPoints()
{
    bool complete = true;
#define BIND_OPTIONAL(name) Bind(FLibrary.get(), "sqlite3_" #name, sqlite3_##name);
#define BIND_REQUIRED(name) complete &= BIND_OPTIONAL(name)
    SQLITE_REQUIRED_ENTRY_POINTS(BIND_REQUIRED)
    SQLITE_OPTIONAL_ENTRY_POINTS(BIND_OPTIONAL)
#undef BIND_REQUIRED
#undef BIND_OPTIONAL
    return complete;
}

void TSQLite3Driver::UnloadLibrary()
{
    if (FDriverLoaded) {
        BeforeUnload();
        LoadedDrivers().removeOne(this);
        if (!FindLoadedDriver(GetLibraryPath()))
            sqlite3_shutdown();
        else if (!FExtensionModules.empty())
            sqlite3_reset_auto_extension();
    }
    FExtensionModules.clear();
    FLibrary.reset();
    static_cast<TSQLite3EntryPoints&>(*this) = {};
    FDriverLoaded = false;
}

QString TSQLite3Driver::GetLibraryPath() const
{
    return QFileInfo(ModuleFileOf(reinterpret_cast<const void*>(sqlite3_libversion))).canonicalFilePath();
}

TSQLite3Driver::TExtensionModule TSQLite3Driver::RegisterAutoExtension(const QString& fileName,
                                                                       const QString& entryPoint)
{
    if (!FDriverLoaded)
        throw ESQLiteException(Localize("SQLite Library not loaded"));
    TModule module(OpenModule(fileName, RTLD_NOW | RTLD_LOCAL));
    if (!module)
        throw Exception(Localize("Could not load library: ") + fileName + CrLf + QString::fromLocal8Bit(dlerror()));
    const TExtensionModule extension{module.get(), dlsym(module.get(), entryPoint.toUtf8().constData())};
    if (!extension.EntryPoint)
        throw Exception(Localize("Entry point %s not found in library: %s", entryPoint, fileName));
    sqlite3drv_check_error_msg(nullptr, sqlite3_auto_extension(reinterpret_cast<void (*)()>(extension.EntryPoint)));
    FExtensionModules.push_back(std::move(module));
    return extension;
}

void TSQLite3Driver::sqlite3drv_auto_load_extension(const QString& fileName, const QString& entryPoint)
{
    RegisterAutoExtension(fileName, entryPoint);
    DoAutoExtensionsChanged();
}

void TSQLite3Driver::sqlite3drv_reset_auto_extension()
{
    if (FDriverLoaded)
        sqlite3_reset_auto_extension();
    DoAutoExtensionsChanged();
}

bool TSQLite3Driver::sqlite3drv_can_execute(const QString& sql) const
{
    if (!FDriverLoaded)
        return false;
    sqlite3* db = nullptr;
    const bool succeeded = sqlite3_open(":memory:", &db) == SQLITE_OK &&
                           sqlite3_exec(db, sql.toUtf8().constData(), nullptr, nullptr, nullptr) == SQLITE_OK;
    sqlite3_close(db);
    return succeeded;
}

bool TSQLite3Driver::sqlite3drv_supports_fts3() const
{
    return sqlite3drv_can_execute("create virtual table test using fts3(a, b, c)");
}

bool TSQLite3Driver::sqlite3drv_supports_fts4() const
{
    return sqlite3drv_can_execute("create virtual table test using fts4(a, b, c)");
}

bool TSQLite3Driver::sqlite3drv_supports_fts5() const
{
    return sqlite3drv_can_execute("create virtual table test using fts5(a, b, c)");
}

bool TSQLite3Driver::sqlite3drv_supports_rtree() const
{
    return sqlite3drv_can_execute("create virtual table test using rtree(a, b, c)");
}

bool TSQLite3Driver::sqlite3drv_supports_icu() const
{
    return sqlite3drv_can_execute("SELECT icu_load_collation('pl_PL', 'POLISH')");
}

bool TSQLite3Driver::sqlite3drv_supports_backup() const
{
    return sqlite3_backup_init && sqlite3_backup_step && sqlite3_backup_finish && sqlite3_backup_remaining &&
           sqlite3_backup_pagecount;
}

QString TSQLite3Driver::sqlite3drv_libversion() const
{
    return sqlite3_libversion ? QString::fromUtf8(sqlite3_libversion()) : QString();
}

TSQLiteCapabilities TSQLite3Driver::GetCapabilities() const
{
    Assert(FDriverLoaded, "SQLite Library not loaded");
    return {.Version = sqlite3drv_libversion(),
            .FTS3 = sqlite3drv_supports_fts3(),
            .FTS4 = sqlite3drv_supports_fts4(),
            .FTS5 = sqlite3drv_supports_fts5(),
            .RTREE = sqlite3drv_supports_rtree(),
            .ICU = sqlite3drv_supports_icu(),
            .Encryption = sqlite3drv_supports_encryption(),
            .EncryptionV2 = sqlite3drv_supports_encryption_v2(),
            .ThreadSafe = sqlite3_threadsafe()};
}

QString TSQLite3Driver::GetDescription() const
{
    const TSQLiteCapabilities can = GetCapabilities();
    const std::pair<bool, const char*> features[] = {{can.FTS3, "FTS3"},
                                                     {can.FTS4, "FTS4"},
                                                     {can.FTS5, "FTS5"},
                                                     {can.RTREE, "RTREE"},
                                                     {can.ICU, "ICU"},
                                                     {can.EncryptionV2, "ENC2"},
                                                     {can.Encryption && !can.EncryptionV2, "ENC"}};
    QStringList flags;
    for (const auto& [present, flag] : features) {
        if (present)
            flags.append(flag);
    }
    return Format("%s %s [%s]", QFileInfo(FDLLFileName).fileName(), can.Version, flags.join(u' '));
}

QString TSQLite3Driver::sqlite3drv_get_error_msg(sqlite3* db, int errorCode) const
{
    if (errorCode == SQLITE_ROW || errorCode == SQLITE_DONE)
        return {};
    const QString message = db ? QString::fromUtf8(sqlite3_errmsg(db)) : QString();
    if (!message.isEmpty() && !SameText(message, "not an error"))
        return message;
    if (errorCode < 0 || errorCode >= std::ssize(ErrorTexts))
        return Localize("Unknown error, code %d", errorCode);
    return Localize(ErrorTexts[size_t(errorCode)]);
}

void TSQLite3Driver::sqlite3drv_check_error_msg(sqlite3* db, int errorCode, char* errorMessage) const
{
    const QString given = QString::fromUtf8(errorMessage);
    if (errorMessage)
        sqlite3_free(errorMessage);
    if (errorCode == SQLITE_OK || errorCode == SQLITE_ROW || errorCode == SQLITE_DONE)
        return;
    ESQLiteException failure(given.isEmpty() ? sqlite3drv_get_error_msg(db, errorCode) : given);
    failure.SetParam("ErrorCode", QString::number(errorCode));
    throw failure;
}

void TSQLite3DriverList::SetDriverClass(TSQLite3DriverClass driverClass)
{
    Assert(!FInstance, "Cannot change driver class: at least one driver is already loaded");
    FDriverClass = std::move(driverClass);
}

TSQLite3Driver* TSQLite3DriverList::SQLite3Driver()
{
    if (!FInstance)
        FInstance = FDriverClass();
    return FInstance.get();
}

TSQLite3DriverList& SQLite3Drivers()
{
    static TSQLite3DriverList drivers;
    return drivers;
}

QList<TSQLiteLibrary> GetSQLiteLibraries(const QString& folder)
{
    const QDir programFolder(GetProgramFolder());
    const QDir searched = folder.isEmpty() ? programFolder : QDir(folder);
    TLibraryScan scan;
    // Only beside the program is a bare name found again; that keeps the settings of a portable copy valid.
    for (const QFileInfo& file : searched.entryInfoList({"*.so*"}, QDir::Files, QDir::Name))
        scan.AddFile(file, searched == programFolder ? file.fileName() : file.absoluteFilePath());
    for (const char* name : SystemLibraries)
        scan.AddSystemLibrary(name);
    return scan.Libraries();
}
