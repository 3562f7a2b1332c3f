#include "erp/foundation/cloud/StorageSettings.h"

TSettingKey Setting::StorageAccountName(TContainer container)
{
    return {"Storage", ContainerName(container) + ".Account"};
}

TSettingKey Setting::StorageAccountKey(TContainer container)
{
    return {"Storage", ContainerName(container) + ".Key"};
}

TCloudConnection StorageAccount(const TSettings& settings, TContainer container)
{
    const QString name = settings.Get(Setting::StorageAccountName(container));
    return {.DisplayName = ContainerName(container),
            .AccountName = name,
            .AccountKey = settings.Get(Setting::StorageAccountKey(container)),
            .BlobEndpoint = settings.Get(Setting::BlobEndpoint).replace("{account}", name),
            .TableEndpoint = settings.Get(Setting::TableEndpoint).replace("{account}", name)};
}
