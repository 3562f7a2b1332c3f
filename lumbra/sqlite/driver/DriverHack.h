#pragma once

#include "lumbra/sql/Extensions.h"
#include "lumbra/sqlite/driver/Driver.h"

#include <mutex>

/// A driver that also knows the table of routines which its library hands to extensions.
class TSQLite3DriverHack : public TSQLite3Driver {
    Q_OBJECT
public:
    /// Null while nothing is loaded.
    const ::sqlite3_api_routines* sqlite3_api_routines = nullptr;

    /// One lock for the process: held while the table is captured, and by whoever watches an extension use it.
    [[nodiscard]] static std::unique_lock<std::recursive_mutex> Lock();

protected:
    void AfterLoad() override;
    void BeforeUnload() override;
    virtual void CaptureApiRoutines();
};

/// A driver that keeps the list of its automatic extensions, for the settings and the connections to show.
class TSQLite3DriverHackExtensions : public TSQLite3DriverHack {
    Q_OBJECT
public:
    ~TSQLite3DriverHackExtensions() override { UnloadLibrary(); }

    const TExtensionList& GetAutoExtensions() const { return FAutoExtensions; }
    void sqlite3drv_auto_load_extension(const QString& fileName, const QString& entryPoint) override;
    void sqlite3drv_reset_auto_extension() override;

protected:
    void BeforeUnload() override;

private:
    TExtensionList FAutoExtensions;
};
