#include "lumbra/shell/tools/Startup.h"

#include "lumbra/shell/tools/extensions/DetailDriver.h"
#include "lumbra/shell/tools/extensions/ExtensionOptions.h"
#include "lumbra/shell/tools/extensions/ExtensionsViewModel.h"
#include "lumbra/shell/tools/properties/DbItems.h"

void StartTools(TStartup& startup)
{
    SQLite3Drivers().SetDriverClass<TSQLite3DriverHackExtensionDetail>();
    RegisterObjectViewModel<TExtensionOptions, TExtensionOptionsViewModel>(startup);
    RegisterExtensionColumns(startup);
    RegisterDbPropertiesColumns(startup);
}
