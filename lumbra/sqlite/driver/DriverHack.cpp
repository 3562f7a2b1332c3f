#include "lumbra/sqlite/driver/DriverHack.h"

#include "lumbra/sqlite/driver/RawConnection.h"
#include "platform/rtl/Guard.h"

#include <QScopeGuard>

namespace {

/// An entry point has no room for an argument of ours. Guarded by the driver lock.
const sqlite3_api_routines* CapturedRoutines = nullptr;

int CaptureCallback(sqlite3*, char**, const sqlite3_api_routines* routines) noexcept
{
    CapturedRoutines = routines;
    return SQLITE_OK;
}

} // namespace

std::unique_lock<std::recursive_mutex> TSQLite3DriverHack::Lock()
{
    static std::recursive_mutex mutex;
    return std::unique_lock(mutex);
}

void TSQLite3DriverHack::AfterLoad()
{
    TSQLite3Driver::AfterLoad();
    const auto lock = Lock();
    CaptureApiRoutines();
}

void TSQLite3DriverHack::BeforeUnload()
{
    sqlite3_api_routines = nullptr;
    TSQLite3Driver::BeforeUnload();
}

void TSQLite3DriverHack::CaptureApiRoutines()
{
    CapturedRoutines = nullptr;
    sqlite3_auto_extension(reinterpret_cast<void (*)()>(CaptureCallback));
    const auto unregister = qScopeGuard([this] { sqlite3_reset_auto_extension(); });
    const TRawConnection runsTheCallback(*this, {":memory:"});
    sqlite3_api_routines = CapturedRoutines;
    Assert(sqlite3_api_routines != nullptr, "The SQLite library does not run automatic extensions");
}

void TSQLite3DriverHackExtensions::sqlite3drv_auto_load_extension(const QString& fileName, const QString& entryPoint)
{
    const TExtensionModule module = RegisterAutoExtension(fileName, entryPoint);
    auto extension = std::make_unique<TSQLiteExtension>(fileName, entryPoint);
    extension->SetAuto(true);
    extension->ExtensionHandle = module.Handle;
    extension->EntryPointAddr = module.EntryPoint;
    FAutoExtensions.Add(std::move(extension));
    DoAutoExtensionsChanged();
}

void TSQLite3DriverHackExtensions::sqlite3drv_reset_auto_extension()
{
    FAutoExtensions.Clear();
    TSQLite3DriverHack::sqlite3drv_reset_auto_extension();
}

void TSQLite3DriverHackExtensions::BeforeUnload()
{
    // The destructor comes here too.
    Guard([this] { TSQLite3DriverHackExtensions::sqlite3drv_reset_auto_extension(); });
    TSQLite3DriverHack::BeforeUnload();
}
