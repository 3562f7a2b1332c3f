#include "erp/foundation/cloud/StorageClient.h"

#include "platform/net/XmlTree.h"

#include <QUrl>

namespace {

EStorageError RefusalOf(const EHttpError& error)
{
    QString code = error.Response().Headers.Value("x-ms-error-code");
    QString message = error.Message();
    if (error.Body().contains("<Error>")) {
        const TXmlElement details = ParseXml(error.Body(), "Error");
        code = details["Code"].Text;
        // The lines after the first only identify the request.
        if (const QString text = details["Message"].Text.section('\n', 0, 0); !text.isEmpty())
            message = text;
    }
    return {code, message};
}

} // namespace

QByteArray TStorageRequest::EncodedQuery() const
{
    QByteArrayList pairs;
    for (const auto& [name, value] : Query.asKeyValueRange())
        pairs.append(name + '=' + QUrl::toPercentEncoding(value));
    return pairs.join('&');
}

TStorageClient::TStorageClient(TCloudConnection account, const QString& endpoint, TSigner sign)
    : FAccount(std::move(account)), FEndpoint(endpoint), FSign(sign)
{
    if (FEndpoint.endsWith('/'))
        FEndpoint.chop(1);
    if (!FEndpoint.isEmpty() && !FEndpoint.contains("://"))
        FEndpoint.prepend("https://");
}

THttpResponse TStorageClient::Execute(TStorageRequest request)
{
    THttpResponse response;
    WithConnection([&](THttpClient& client) {
        response = client.Send(Signed(std::move(request)));
        if (!response.IsSuccess())
            throw EHttpError(response);
    });
    return response;
}

void TStorageClient::Download(TStorageRequest request, const QString& fileName)
{
    WithConnection([&](THttpClient& client) { client.Download(Signed(std::move(request)), fileName); });
}

void TStorageClient::Download(TStorageRequest request, const TBodyHandler& onBody)
{
    WithConnection([&](THttpClient& client) { client.Download(Signed(std::move(request)), onBody); });
}

THttpRequest TStorageClient::Signed(TStorageRequest request) const
{
    if (FEndpoint.isEmpty() || FAccount.AccountName.isEmpty() || FAccount.AccountKey.isEmpty())
        throw ENetError(
            QString("The name, key or address of the storage account %1 is not set").arg(FAccount.DisplayName));
    FSign(request, QUrl(FEndpoint), FAccount);
    const QByteArray query = request.Query.isEmpty() ? QByteArray() : '?' + request.EncodedQuery();
    return {request.Method, FEndpoint + '/' + request.Path + query, request.Headers, request.Body};
}

void TStorageClient::WithConnection(const std::function<void(THttpClient&)>& use)
{
    std::unique_ptr<THttpClient> client;
    if (const std::lock_guard lock(FMutex); !FIdle.empty()) {
        client = std::move(FIdle.back());
        FIdle.pop_back();
    } else {
        client = std::make_unique<THttpClient>(FAccount.Transfer);
        // A signature holds for one address only.
        client->HandleRedirects = false;
    }

    try {
        use(*client);
    } catch (const EHttpError& error) {
        throw RefusalOf(error);
    }
    const std::lock_guard lock(FMutex);
    FIdle.push_back(std::move(client));
}
