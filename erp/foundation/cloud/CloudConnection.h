#pragma once

#include "platform/net/Transfer.h"

enum TCloudConnectionType { cctAmazon, cctAzure };

/// "Amazon" in any case gives cctAmazon, every other text cctAzure.
TCloudConnectionType CloudTypeOf(const QString& name);

/// One storage account and the way to it.
struct TCloudConnection {
    TCloudConnectionType CloudType = cctAzure;
    QString DisplayName = {};
    /// For Amazon, the id of the access key.
    QString AccountName = {};
    QString AccountKey = {};
    /// The address before a container's name, and the one before a table's. Without a protocol it is "https".
    QString BlobEndpoint = {};
    QString TableEndpoint = {};
    /// Callers wait for their transfers, so a silent peer must not hold one for ever.
    TTransferOptions Transfer = {.Timeout = std::chrono::minutes(2)};
};
