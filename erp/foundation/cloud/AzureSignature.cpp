#include "erp/foundation/cloud/AzureSignature.h"

#include <QDateTime>
#include <QLocale>
#include <QMessageAuthenticationCode>
#include <QUrl>

namespace {

constexpr const char* ProtocolVersion = "2019-12-12";

void Stamp(TStorageRequest& request)
{
    const QString now = QLocale::c().toString(QDateTime::currentDateTimeUtc(), u"ddd, dd MMM yyyy HH:mm:ss 'GMT'");
    request.Headers.Set("x-ms-date", now.toLatin1());
    if (!request.Headers.Contains("x-ms-version"))
        request.Headers.Set("x-ms-version", ProtocolVersion);
}

QByteArray Resource(const TStorageRequest& request, const QUrl& endpoint, const TCloudConnection& account)
{
    return '/' + account.AccountName.toUtf8() + endpoint.path(QUrl::FullyEncoded).toUtf8() + '/' + request.Path;
}

void Authorise(TStorageRequest& request, const char* scheme, const QByteArrayList& lines,
               const TCloudConnection& account)
{
    const QByteArray key = QByteArray::fromBase64(account.AccountKey.toLatin1());
    const QByteArray signature = QMessageAuthenticationCode::hash(lines.join('\n'), key, QCryptographicHash::Sha256);
    request.Headers.Set("Authorization", scheme + (' ' + account.AccountName.toUtf8()) + ':' + signature.toBase64());
}

} // namespace

void SignAzureBlobRequest(TStorageRequest& request, const QUrl& endpoint, const TCloudConnection& account)
{
    Stamp(request);
    THttpHeaders sent = request.Headers;
    if (!request.Body.isEmpty())
        sent.Set("Content-Length", QByteArray::number(request.Body.size()));

    QByteArrayList lines = {request.Method};
    for (const char* name : {"Content-Encoding", "Content-Language", "Content-Length", "Content-MD5", "Content-Type",
                             "Date", "If-Modified-Since", "If-Match", "If-None-Match", "If-Unmodified-Since", "Range"})
        lines.append(sent.Value(name));

    QMap<QByteArray, QByteArray> ownHeaders;
    for (const auto& [name, value] : sent)
        if (name.startsWith("x-ms-"))
            ownHeaders[name] = name + ':' + value;
    lines += ownHeaders.values();

    lines.append(Resource(request, endpoint, account));
    for (const auto& [name, value] : request.Query.asKeyValueRange())
        lines.append(name + ':' + value.toUtf8());
    Authorise(request, "SharedKey", lines, account);
}

void SignAzureTableRequest(TStorageRequest& request, const QUrl& endpoint, const TCloudConnection& account)
{
    Stamp(request);
    Authorise(request, "SharedKeyLite", {request.Headers.Value("x-ms-date"), Resource(request, endpoint, account)},
              account);
}
