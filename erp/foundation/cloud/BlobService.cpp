#include "erp/foundation/cloud/BlobService.h"

#include <QUrl>

namespace {

/// What blob names begin with in "container/folder".
QString FolderOf(const QString& container)
{
    const QString folder = container.section('/', 1);
    return folder.isEmpty() || folder.endsWith('/') ? folder : folder + '/';
}

bool MeansNoSuchContainer(const EStorageError& error)
{
    return error.Code() == "ContainerNotFound" || error.Code() == "NoSuchBucket";
}

} // namespace

QList<TBlob> TBlobService::ListBlobs(const QString& container, const QString& prefix, TListingDepth depth)
{
    const QString folder = FolderOf(container);
    TStorageRequest request{"GET", ContainerPath(container)};
    if (!(folder + prefix).isEmpty())
        request.Query["prefix"] = folder + prefix;
    if (depth == TListingDepth::OneLevel)
        request.Query["delimiter"] = "/";

    QList<TBlob> blobs;
    QString marker;
    try {
        do {
            const TPage page = ListPage(request, marker);
            blobs += page.Blobs;
            marker = page.NextMarker;
        } while (!marker.isEmpty());
    } catch (const EStorageError& error) {
        if (!MeansNoSuchContainer(error) || !marker.isEmpty())
            throw;
    }
    for (TBlob& blob : blobs)
        blob.Name.remove(0, folder.size());
    return blobs;
}

void TBlobService::GetBlob(const QString& container, const QString& name, const QString& fileName)
{
    FClient.Download({"GET", BlobPath(container, name)}, fileName);
}

void TBlobService::GetBlob(const QString& container, const QString& name, const TBodyHandler& onBody)
{
    FClient.Download({"GET", BlobPath(container, name)}, onBody);
}

void TBlobService::DeleteBlob(const QString& container, const QString& name)
{
    try {
        FClient.Execute({"DELETE", BlobPath(container, name)});
    } catch (const EStorageError& error) {
        if (error.Code() != "BlobNotFound")
            throw;
    }
}

QByteArray TBlobService::ContainerPath(const QString& container)
{
    return QUrl::toPercentEncoding(container.section('/', 0, 0).toLower(), "$");
}

QByteArray TBlobService::BlobPath(const QString& container, const QString& name)
{
    // Without a name the request would be about the container itself.
    Assert(!name.isEmpty(), "A blob needs a name");
    return ContainerPath(container) + '/' + QUrl::toPercentEncoding(FolderOf(container) + name, "/");
}
