#pragma once

// The storage accounts as the settings of an installation describe them.

#include "erp/foundation/Container.h"
#include "erp/foundation/Settings.h"
#include "erp/foundation/cloud/CloudConnection.h"

namespace Setting {
/// For all accounts: "{account}" stands for the account's name, as in "https://{account}.blob.core.windows.net".
inline const TSettingKey BlobEndpoint{"Storage", "BlobEndpoint"};
inline const TSettingKey TableEndpoint{"Storage", "TableEndpoint"};
/// "BackupContrato2019.Account" and "BackupContrato2019.Key" in the same section.
TSettingKey StorageAccountName(TContainer container);
TSettingKey StorageAccountKey(TContainer container);
} // namespace Setting

/// When a setting is missing, each request to the account fails.
TCloudConnection StorageAccount(const TSettings& settings, TContainer container);
