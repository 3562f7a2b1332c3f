#pragma once

#include "platform/net/HttpServer.h"
#include "platform/net/rest/RestInputs.h"
#include "platform/net/rest/RestResult.h"
#include "platform/net/rest/RestSessions.h"

/// One call of a method: the values of its inputs, the client's session, and the result to be filled.
struct TRestCall {
    QVariantList Inputs;
    TRestSession& Session;
    TRestResult Result = {};
};

struct TRestMethod {
    QString Name;
    QList<TRestInput> Inputs;
    /// Its failure reaches the client as {"error":"message"}.
    std::function<void(TRestCall&)> Run;
};

/// Serves the methods of one class by the DataSnap REST convention, "/datasnap/rest/CLASS/METHOD/value/value…", to
/// clients that bring the login or the number of a session. It listens from its construction to its destruction, and
/// runs the methods on its own threads, several at once. A port that cannot be had raises ENetError.
/// An address may hold a password, so none is ever logged or named in an error.
class TRestServer {
public:
    struct TOptions {
        QString ClassName;
        TCredentials Login;
        QString Host = "127.0.0.1";
        /// 0 takes any free port.
        int Port = 0;
        int Threads = 0;
        std::chrono::milliseconds SessionLifetime = std::chrono::minutes(20);
    };

    TRestServer(TOptions options, QList<TRestMethod> methods);

    int GetPort() const { return FServer.GetPort(); }

private:
    THttpServer::TOptions HttpOptions();
    std::optional<THttpResponse> Refusal(const TServerRequest& head);
    THttpResponse Answer(const TServerRequest& request);
    QByteArray Invoke(const TServerRequest& request, TRestSession& session) const;
    const TRestMethod& FindMethod(const QByteArray& verb, const QString& name) const;

    const TOptions FOptions;
    const QList<TRestMethod> FMethods;
    TRestSessions FSessions;
    THttpServer FServer;
};
