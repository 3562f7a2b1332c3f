#include "erp/foundation/cloud/AmazonStorageService.h"

#include "platform/net/XmlTree.h"

#include <QMessageAuthenticationCode>
#include <QUrl>

namespace {

const QByteArray Algorithm = "AWS4-HMAC-SHA256";

QByteArray HexDigest(const QByteArray& data)
{
    return QCryptographicHash::hash(data, QCryptographicHash::Sha256).toHex();
}

/// Each text is signed with the signature of the one before it.
QByteArray ChainedSignature(QByteArray key, const QByteArrayList& texts)
{
    for (const QByteArray& text : texts)
        key = QMessageAuthenticationCode::hash(text, key, QCryptographicHash::Sha256);
    return key.toHex();
}

} // namespace

void SignAmazonRequest(TStorageRequest& request, const QUrl& endpoint, const TCloudConnection& account)
{
    if (!request.Headers.Contains("x-amz-date"))
        request.Headers.Set("x-amz-date", QDateTime::currentDateTimeUtc().toString("yyyyMMdd'T'HHmmss'Z'").toLatin1());
    const QByteArray moment = request.Headers.Value("x-amz-date");
    const QByteArray bodyDigest = HexDigest(request.Body);
    request.Headers.Set("x-amz-content-sha256", bodyDigest);
    request.Headers.Set("Host", endpoint.authority().toUtf8());

    QMap<QByteArray, QByteArray> headerLines;
    for (const auto& [name, value] : request.Headers)
        headerLines[name.toLower()] = name.toLower() + ':' + value + '\n';
    const QByteArray headerNames = headerLines.keys().join(';');
    const QByteArray path = endpoint.path(QUrl::FullyEncoded).toUtf8() + '/' + request.Path;
    const QByteArrayList canonicalRequest = {
        request.Method, path, request.EncodedQuery(), headerLines.values().join(), headerNames, bodyDigest};

    const QByteArrayList scope = {moment.left(moment.indexOf('T')), "us-east-1", "s3", "aws4_request"};
    const QByteArrayList toSign = {Algorithm, moment, scope.join('/'), HexDigest(canonicalRequest.join('\n'))};
    const QByteArray signature =
        ChainedSignature("AWS4" + account.AccountKey.toUtf8(), scope + QByteArrayList{toSign.join('\n')});
    request.Headers.Set("Authorization", Algorithm + " Credential=" + account.AccountName.toUtf8() + '/' +
                                             scope.join('/') + ",SignedHeaders=" + headerNames +
                                             ",Signature=" + signature);
}

TAmazonStorageService::TAmazonStorageService(const TCloudConnection& account) : TBlobService(account, SignAmazonRequest)
{}

QStringList TAmazonStorageService::ListContainers()
{
    const TXmlElement reply = ParseXml(FClient.Execute({"GET", ""}).Body, "ListAllMyBucketsResult");
    QStringList names;
    for (const TXmlElement& bucket : reply["Buckets"].Children)
        names.append(bucket["Name"].Text);
    return names;
}

TBlobService::TPage TAmazonStorageService::ListPage(TStorageRequest request, const QString& marker)
{
    request.Query["list-type"] = "2";
    if (!marker.isEmpty())
        request.Query["continuation-token"] = marker;
    const TXmlElement reply = ParseXml(FClient.Execute(std::move(request)).Body, "ListBucketResult");

    TPage page{{}, reply["NextContinuationToken"].Text};
    for (const TXmlElement& entry : reply.Children) {
        // Some tools keep an empty object with this ending to stand for a folder.
        if (entry.Name == "Contents" && !entry["Key"].Text.endsWith("_$folder$"))
            page.Blobs.append({.Name = entry["Key"].Text,
                               .Size = entry["Size"].Text.toLongLong(),
                               .LastModified = QDateTime::fromString(entry["LastModified"].Text, Qt::ISODateWithMs)});
        else if (entry.Name == "CommonPrefixes")
            page.Blobs.append({.Name = entry["Prefix"].Text, .IsFolder = true});
    }
    return page;
}

void TAmazonStorageService::CreateContainer(const QString& container, TBlobAccess)
{
    FClient.Execute({"PUT", ContainerPath(container)});
}

void TAmazonStorageService::DeleteContainer(const QString& container)
{
    FClient.Execute({"DELETE", ContainerPath(container)});
}

void TAmazonStorageService::PutBlob(const QString& container, const QString& name, const QByteArray& content,
                                    const QByteArray& contentType)
{
    TStorageRequest request{.Method = "PUT", .Path = BlobPath(container, name), .Body = content};
    if (!contentType.isEmpty())
        request.Headers.Set("Content-Type", contentType);
    FClient.Execute(request);
}
