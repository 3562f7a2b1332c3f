#pragma once

#include "erp/foundation/cloud/CloudConnection.h"
#include "platform/net/HttpClient.h"

#include <QMap>
#include <QUrl>

#include <mutex>
#include <vector>

/// The storage refused a request. The message is the storage's own.
class EStorageError : public ENetError {
public:
    EStorageError(QString code, const QString& message) : ENetError(message), FCode(std::move(code)) {}

    /// The storage's name for the cause, such as "ContainerNotFound".
    const QString& Code() const { return FCode; }

private:
    QString FCode;
};

struct TStorageRequest {
    QByteArray Method;
    /// Below the endpoint, already percent-encoded.
    QByteArray Path;
    /// Not encoded; sorted by name, as signatures need them.
    QMap<QByteArray, QString> Query = {};
    THttpHeaders Headers = {};
    QByteArray Body = {};

    QByteArray EncodedQuery() const;
};

/// Signs and sends the requests to one endpoint of a storage account. Several threads may call it at once; their
/// connections stay open for the next request, which spares every part of a backup its own TLS handshake.
/// A refusal raises EStorageError, every other failure ENetError.
class TStorageClient {
public:
    /// Adds the headers that authorise a request.
    using TSigner = void (*)(TStorageRequest& request, const QUrl& endpoint, const TCloudConnection& account);

    TStorageClient(TCloudConnection account, const QString& endpoint, TSigner sign);

    THttpResponse Execute(TStorageRequest request);
    void Download(TStorageRequest request, const QString& fileName);
    void Download(TStorageRequest request, const TBodyHandler& onBody);

private:
    THttpRequest Signed(TStorageRequest request) const;
    void WithConnection(const std::function<void(THttpClient&)>& use);

    const TCloudConnection FAccount;
    QString FEndpoint;
    const TSigner FSign;
    std::mutex FMutex;
    std::vector<std::unique_ptr<THttpClient>> FIdle;
};
