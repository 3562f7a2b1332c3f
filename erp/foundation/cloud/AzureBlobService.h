#pragma once

#include "erp/foundation/cloud/BlobService.h"
#include "platform/net/XmlTree.h"

/// Azure's blob storage. Every blob is a block blob.
class TAzureBlobService : public TBlobService {
public:
    explicit TAzureBlobService(const TCloudConnection& account);

    QStringList ListContainers() override;
    void CreateContainer(const QString& container, TBlobAccess access) override;
    void DeleteContainer(const QString& container) override;
    void PutBlob(const QString& container, const QString& name, const QByteArray& content,
                 const QByteArray& contentType) override;

    /// Brings a blob's next content to the storage. Readers go on seeing the old one until CommitBlob.
    void StageBlob(const QString& container, const QString& name, const QByteArray& content);
    void CommitBlob(const QString& container, const QString& name);

protected:
    TPage ListPage(TStorageRequest request, const QString& marker) override;

private:
    TXmlElement List(TStorageRequest request, const QString& marker);
};
