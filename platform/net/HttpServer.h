#pragma once

#include "platform/net/Http.h"

#include <functional>
#include <memory>
#include <optional>

/// A request as the server received it.
struct TServerRequest {
    QByteArray Method;
    /// Path and query as they were sent, still percent-encoded.
    QByteArray Target;
    /// Decoded, without the query.
    QString Path;
    THttpHeaders Headers;
    /// Empty for a multipart form, whose parts are in Form.
    QByteArray Body;
    QList<TFormField> Form;
};

/// Whether the request carries exactly this login, by Basic authentication.
bool IsLoggedIn(const TServerRequest& request, const TCredentials& expected);

/// A small HTTP server that listens from its construction to its destruction, which waits for running requests.
/// The handler is called on the server's own threads, for several requests at once. When it raises, the client gets
/// status 500 and OnError the cause. A port that cannot be had raises ENetError.
class THttpServer {
public:
    using THandler = std::function<THttpResponse(const TServerRequest&)>;

    struct TOptions {
        QString Host = "127.0.0.1";
        /// 0 takes any free port.
        int Port = 0;
        /// When set, other requests get status 401 and never reach the handler.
        std::optional<TCredentials> BasicAuthentication = {};
        std::function<void(const QString& message)> OnError = {};
        /// Decides from a request's head, before its body is read: the reply to one that is not admitted.
        std::function<std::optional<THttpResponse>(const TServerRequest&)> Refusal = {};
        /// A larger body, packed or unpacked, gets status 413 and never reaches the handler.
        std::optional<qint64> MaxBodyBytes = {};
        /// How many requests are served at once; 0 leaves that to the library, which takes 8 on most machines.
        int Threads = 0;
    };

    THttpServer(TOptions options, THandler handler);
    ~THttpServer();

    int GetPort() const;

private:
    class TListener;

    std::unique_ptr<TListener> FListener;
};
