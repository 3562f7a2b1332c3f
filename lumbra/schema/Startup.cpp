#include "lumbra/schema/Startup.h"

#include "lumbra/core/Startup.h"
#include "lumbra/schema/items/SQLiteParts.h"

void StartSchema(TStartup& startup)
{
    RegisterClass<TSQLiteIndexFieldInfo>();
    TPropertyComparer::RegisterComparer(std::make_unique<TIdentifierPropertyComparer>());
    startup.OnShutdown([] { TPropertyComparer::UnregisterComparer(QMetaType::fromType<TIdentString>()); });
}
