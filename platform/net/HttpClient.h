#pragma once

#include "platform/net/Http.h"
#include "platform/net/Transfer.h"

#include <memory>
#include <optional>

class TCurl;

struct THttpRequest {
    QByteArray Method;
    /// Sent as it stands: whoever puts a name into it encodes that name.
    QString Url;
    /// They replace the client's headers of the same name.
    THttpHeaders Headers = {};
    QByteArray Body = {};
    /// When there are fields, they are the body, as "multipart/form-data" in this order.
    QList<TFormField> Form = {};
};

/// Takes the next piece of a reply's body.
using TBodyHandler = std::function<void(QByteArrayView bytes)>;

/// A synchronous HTTP and HTTPS client that keeps its connections open between requests. It serves one thread at a
/// time. When no complete answer arrives, a request raises ENoAnswer.
class THttpClient {
public:
    explicit THttpClient(TTransferOptions options = {});
    ~THttpClient();

    TTransferOptions Options;
    /// Sent with every request.
    THttpHeaders Headers;
    /// Sent with the first request already, without waiting to be asked; never to another host after a redirect.
    std::optional<TCredentials> BasicAuthentication;
    /// A redirect is followed with the same method and body.
    bool HandleRedirects = true;

    /// The reply, whatever its status.
    THttpResponse Send(const THttpRequest& request);
    /// Raises EHttpError from status 400 up.
    THttpResponse Execute(const THttpRequest& request);
    /// Writes the reply's body into a file, which appears only when it is complete. Any status but a success raises
    /// EHttpError and leaves an older file of that name as it was.
    void Download(const THttpRequest& request, const QString& fileName);
    /// The same, with the body handed on as it arrives. An exception of `onBody` ends the transfer.
    void Download(const THttpRequest& request, const TBodyHandler& onBody);

private:
    class TExchange;

    std::unique_ptr<TCurl> FCurl;
};
