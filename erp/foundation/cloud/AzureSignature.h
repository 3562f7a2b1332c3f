#pragma once

// Azure's "Shared Key" authorisation. Both functions date the request and name the protocol version, unless the
// request names one itself.

#include "erp/foundation/cloud/StorageClient.h"

void SignAzureBlobRequest(TStorageRequest& request, const QUrl& endpoint, const TCloudConnection& account);
void SignAzureTableRequest(TStorageRequest& request, const QUrl& endpoint, const TCloudConnection& account);
