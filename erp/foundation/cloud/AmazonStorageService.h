#pragma once

#include "erp/foundation/cloud/BlobService.h"

/// Amazon's S3 in the region US East 1, with a bucket as the container.
class TAmazonStorageService : public TBlobService {
public:
    explicit TAmazonStorageService(const TCloudConnection& account);

    QStringList ListContainers() override;
    /// Buckets are always private.
    void CreateContainer(const QString& container, TBlobAccess access) override;
    void DeleteContainer(const QString& container) override;
    void PutBlob(const QString& container, const QString& name, const QByteArray& content,
                 const QByteArray& contentType) override;

protected:
    TPage ListPage(TStorageRequest request, const QString& marker) override;
};

/// Amazon's "Signature Version 4". It dates the request, unless that has its "x-amz-date" already.
void SignAmazonRequest(TStorageRequest& request, const QUrl& endpoint, const TCloudConnection& account);
