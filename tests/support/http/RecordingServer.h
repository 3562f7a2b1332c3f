#pragma once

#include "platform/net/HttpServer.h"

#include <mutex>

/// A real HTTP server on a free loopback port that keeps every request. It answers 200 without a body until it is
/// given a handler, which runs on the server's threads; a handler that raises fails the test.
class TRecordingServer {
public:
    explicit TRecordingServer(THttpServer::THandler handler = {});

    void SetHandler(THttpServer::THandler handler);
    void SetReply(const THttpResponse& reply);

    /// "http://127.0.0.1:port" and the path.
    QString Url(const QString& path = {}) const;
    QList<TServerRequest> Requests() const;
    void ForgetRequests();

private:
    THttpResponse Answer(const TServerRequest& request);

    mutable std::mutex FMutex;
    THttpServer::THandler FHandler;
    QList<TServerRequest> FRequests;
    THttpServer FServer;
};

/// An address on this machine at which nothing listens.
inline const QString UnreachableUrl = "http://127.0.0.1:1";
