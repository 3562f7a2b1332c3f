#pragma once

#include "lumbra/sqlite/Exceptions.h"
#include "lumbra/sqlite/driver/EntryPoints.h"
#include "platform/rtl/Method.h"

#include <QList>

#include <functional>
#include <memory>
#include <vector>

struct TSQLiteCapabilities {
    QString Version;
    bool FTS3 = false;
    bool FTS4 = false;
    bool FTS5 = false;
    bool RTREE = false;
    bool ICU = false;
    bool Encryption = false;
    bool EncryptionV2 = false;
    int ThreadSafe = 0;
};

/// An SQLite library, loaded at run time; everything reaches SQLite through its members.
/// It is loaded and unloaded on the main thread while no connection is open; in between any thread may
/// call it. A class that overrides BeforeUnload calls UnloadLibrary in its own destructor.
class TSQLite3Driver : public TObject, public TSQLite3EntryPoints {
    Q_OBJECT
    Q_PROPERTY(TNotifyEvent OnAutoExtensionsChanged MEMBER OnAutoExtensionsChanged)
public:
    TSQLite3Driver() = default;
    ~TSQLite3Driver() override;

    TNotifyEvent OnAutoExtensionsChanged;

    /// A bare name is looked for beside the program first. False, with nothing loaded, for anything
    /// that is not a usable SQLite library.
    virtual bool sqlite3drv_load_library(const QString& libraryName);
    virtual void UnloadLibrary();
    bool GetDriverLoaded() const { return FDriverLoaded; }
    /// The name that the last successful load was given.
    QString GetDLLFileName() const { return FDLLFileName; }
    /// The canonical path of the file that the entry points lie in.
    QString GetLibraryPath() const;

    /// Every connection opened from now on runs the extension.
    virtual void sqlite3drv_auto_load_extension(const QString& fileName, const QString& entryPoint);
    virtual void sqlite3drv_reset_auto_extension();

    /// Tries the statement in a database of its own, in memory.
    bool sqlite3drv_can_execute(const QString& sql) const;
    bool sqlite3drv_supports_fts3() const;
    bool sqlite3drv_supports_fts4() const;
    bool sqlite3drv_supports_fts5() const;
    bool sqlite3drv_supports_rtree() const;
    bool sqlite3drv_supports_icu() const;
    bool sqlite3drv_supports_encryption() const { return sqlite3_key && sqlite3_rekey; }
    bool sqlite3drv_supports_encryption_v2() const { return sqlite3_key_v2 && sqlite3_rekey_v2; }
    bool sqlite3drv_supports_backup() const;
    bool sqlite3drv_supports_profile() const { return sqlite3_profile != nullptr; }
    QString sqlite3drv_libversion() const;
    QString sqlite3drv_filename() const { return FDLLFileName; }
    bool sqlite3drv_driver_present() const { return !sqlite3drv_libversion().isEmpty(); }
    TSQLiteCapabilities GetCapabilities() const;
    /// File name, version and capabilities in one line.
    QString GetDescription() const;

    /// Empty for the codes that are no failures. The connection may be null.
    QString sqlite3drv_get_error_msg(sqlite3* db, int errorCode) const;
    /// Raises ESQLiteException for a failure. A message that SQLite allocated is used and freed.
    void sqlite3drv_check_error_msg(sqlite3* db, int errorCode, char* errorMessage = nullptr) const;

protected:
    struct TExtensionModule {
        void* Handle;
        void* EntryPoint;
    };

    virtual void AfterLoad() {}
    virtual void BeforeUnload() {}
    void DoAutoExtensionsChanged() { OnAutoExtensionsChanged(this); }
    /// The module stays until the SQLite library goes: open connections may be running its code.
    TExtensionModule RegisterAutoExtension(const QString& fileName, const QString& entryPoint);

private:
    struct TModuleCloser {
        void operator()(void* module) const;
    };
    using TModule = std::unique_ptr<void, TModuleCloser>;

    bool BindEntryPoints();

    TModule FLibrary;
    std::vector<TModule> FExtensionModules;
    QString FDLLFileName;
    bool FDriverLoaded = false;
};

using TSQLite3DriverClass = std::function<std::unique_ptr<TSQLite3Driver>()>;

/// Holds the one driver that the program's connections share. Start-up chooses its class before the first
/// use and calls Clear at the end, once all connections are gone. Main thread only.
class TSQLite3DriverList {
public:
    void SetDriverClass(TSQLite3DriverClass driverClass);
    template <class Driver>
    void SetDriverClass()
    {
        SetDriverClass([] { return std::make_unique<Driver>(); });
    }

    /// Never null. Creating the driver loads no library.
    TSQLite3Driver* SQLite3Driver();
    void Clear() { FInstance.reset(); }

private:
    TSQLite3DriverClass FDriverClass = [] { return std::make_unique<TSQLite3Driver>(); };
    std::unique_ptr<TSQLite3Driver> FInstance;
};

TSQLite3DriverList& SQLite3Drivers();

struct TSQLiteLibrary {
    /// What sqlite3drv_load_library takes.
    QString Name;
    QString Description;
};

/// The SQLite libraries of a folder, by default the program's, followed by those of the system.
QList<TSQLiteLibrary> GetSQLiteLibraries(const QString& folder = {});
