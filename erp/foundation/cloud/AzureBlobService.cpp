#include "erp/foundation/cloud/AzureBlobService.h"

#include "erp/foundation/cloud/AzureSignature.h"

#include <QCryptographicHash>

namespace {

// A staged content is a single block, so that one id serves for all.
constexpr const char* BlockId = "MDAwMA==";

QDateTime ParseHttpDate(QString text)
{
    return QDateTime::fromString(text.replace("GMT", "+0000"), Qt::RFC2822Date);
}

/// The storage then refuses a body that was damaged on its way.
TStorageRequest WithChecksum(TStorageRequest request)
{
    request.Headers.Set("Content-MD5", QCryptographicHash::hash(request.Body, QCryptographicHash::Md5).toBase64());
    return request;
}

} // namespace

TAzureBlobService::TAzureBlobService(const TCloudConnection& account) : TBlobService(account, SignAzureBlobRequest) {}

QStringList TAzureBlobService::ListContainers()
{
    QStringList names;
    QString marker;
    do {
        const TXmlElement page = List({"GET", ""}, marker);
        for (const TXmlElement& container : page["Containers"].Children)
            names.append(container["Name"].Text);
        marker = page["NextMarker"].Text;
    } while (!marker.isEmpty());
    return names;
}

TBlobService::TPage TAzureBlobService::ListPage(TStorageRequest request, const QString& marker)
{
    request.Query["restype"] = "container";
    const TXmlElement reply = List(std::move(request), marker);
    TPage page{{}, reply["NextMarker"].Text};
    for (const TXmlElement& entry : reply["Blobs"].Children) {
        const TXmlElement& properties = entry["Properties"];
        page.Blobs.append({entry["Name"].Text, entry.Name == "BlobPrefix",
                           properties["Content-Length"].Text.toLongLong(),
                           ParseHttpDate(properties["Last-Modified"].Text),
                           QByteArray::fromBase64(properties["Content-MD5"].Text.toLatin1())});
    }
    return page;
}

TXmlElement TAzureBlobService::List(TStorageRequest request, const QString& marker)
{
    request.Query["comp"] = "list";
    if (!marker.isEmpty())
        request.Query["marker"] = marker;
    return ParseXml(FClient.Execute(std::move(request)).Body, "EnumerationResults");
}

void TAzureBlobService::CreateContainer(const QString& container, TBlobAccess access)
{
    TStorageRequest request{"PUT", ContainerPath(container), {{"restype", "container"}}};
    if (access != baPrivate)
        request.Headers.Set("x-ms-blob-public-access", access == baContainer ? "container" : "blob");
    FClient.Execute(request);
}

void TAzureBlobService::DeleteContainer(const QString& container)
{
    FClient.Execute({"DELETE", ContainerPath(container), {{"restype", "container"}}});
}

void TAzureBlobService::PutBlob(const QString& container, const QString& name, const QByteArray& content,
                                const QByteArray& contentType)
{
    TStorageRequest request{"PUT", BlobPath(container, name), {}, {{"x-ms-blob-type", "BlockBlob"}}, content};
    if (!contentType.isEmpty())
        request.Headers.Set("x-ms-blob-content-type", contentType);
    FClient.Execute(WithChecksum(request));
}

void TAzureBlobService::StageBlob(const QString& container, const QString& name, const QByteArray& content)
{
    FClient.Execute(
        WithChecksum({"PUT", BlobPath(container, name), {{"comp", "block"}, {"blockid", BlockId}}, {}, content}));
}

void TAzureBlobService::CommitBlob(const QString& container, const QString& name)
{
    const QByteArray blocks =
        R"(<?xml version="1.0" encoding="utf-8"?><BlockList><Latest>)" + QByteArray(BlockId) + "</Latest></BlockList>";
    FClient.Execute({"PUT", BlobPath(container, name), {{"comp", "blocklist"}}, {}, blocks});
}
