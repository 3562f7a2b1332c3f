#pragma once

#include "erp/foundation/cloud/StorageClient.h"

#include <QDateTime>

/// Who may read a container without the account's key: nobody, anybody, or anybody who knows a blob's name.
enum TBlobAccess { baPrivate, baContainer, baBlob };

enum class TListingDepth {
    /// Names with a further "/" are summed up as folders.
    OneLevel,
    Recursive,
};

struct TBlob {
    /// The whole name. A folder's ends in "/".
    QString Name;
    bool IsFolder = false;
    qint64 Size = 0;
    /// Invalid when the storage does not tell.
    QDateTime LastModified = {};
    /// Of the content; empty when the storage does not tell.
    QByteArray MD5 = {};
};

/// The requests that every kind of blob storage offers. A container may be given as "container/folder"; the blob's
/// name then counts from that folder. Several threads may call one service; failures raise as in TStorageClient.
class TBlobService {
public:
    virtual ~TBlobService() = default;

    virtual QStringList ListContainers() = 0;
    /// All pages of the listing. Only a container that does not exist gives an empty one without raising.
    QList<TBlob> ListBlobs(const QString& container, const QString& prefix, TListingDepth depth);
    virtual void CreateContainer(const QString& container, TBlobAccess access) = 0;
    virtual void DeleteContainer(const QString& container) = 0;

    /// An empty content type leaves the choice to the storage.
    virtual void PutBlob(const QString& container, const QString& name, const QByteArray& content,
                         const QByteArray& contentType) = 0;
    /// The file appears only when it is complete.
    void GetBlob(const QString& container, const QString& name, const QString& fileName);
    void GetBlob(const QString& container, const QString& name, const TBodyHandler& onBody);
    /// A blob that is gone already counts as deleted.
    void DeleteBlob(const QString& container, const QString& name);

protected:
    struct TPage {
        QList<TBlob> Blobs;
        /// Empty on the last page.
        QString NextMarker;
    };

    TBlobService(const TCloudConnection& account, TStorageClient::TSigner sign)
        : FClient(account, account.BlobEndpoint, sign)
    {}

    /// `request` has the container, the prefix and the delimiter already.
    virtual TPage ListPage(TStorageRequest request, const QString& marker) = 0;

    /// The container alone, without a folder, in the lower case in which it was created.
    static QByteArray ContainerPath(const QString& container);
    static QByteArray BlobPath(const QString& container, const QString& name);

    TStorageClient FClient;
};
