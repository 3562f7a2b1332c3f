#include "lumbra/sqlite/Startup.h"

#include "lumbra/core/Startup.h"
#include "lumbra/sqlite/Database.h"
#include "lumbra/sqlite/TypeMappingExt.h"
#include "lumbra/sqlite/driver/DriverHack.h"
#include "platform/rtl/Rtti.h"

void StartSQLite(TStartup& startup)
{
    RegisterExtensionClasses();
    RegisterClass<TDLTypeMappingExt>();
    RegisterClass<TDLSQLiteDatabase>();
    SQLite3Drivers().SetDriverClass<TSQLite3DriverHackExtensions>();
    startup.OnShutdown([] { SQLite3Drivers().Clear(); });
}
