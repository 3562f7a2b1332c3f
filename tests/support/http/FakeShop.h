#pragma once

#include "platform/net/Http.h"
#include "tests/support/http/RawServer.h"

/// A request as the shop received it.
struct TShopRequest {
    /// Method, path and query: "GET /orders?page=1".
    QByteArray Line;
    THttpHeaders Headers = {};
    /// Of a multipart form, the fields as "name=value&name=value".
    QByteArray Body = {};

    /// The line, followed by a blank and the body if there is one.
    QString Text() const { return Body.isEmpty() ? Line : Line + ' ' + Body; }
};

/// Plays any shop, or any other HTTP peer, from a text of replies:
///
///     # A comment.
///     > PUT /products/90/variations/*
///     ~ "stock_quantity":10
///     < 200
///     x-wp-totalpages: 3
///
///     {"id":901}
///
/// ">" must fit the whole request line, "*" standing for anything; each "~" must occur in the body. Headers, a blank
/// line and the answer follow the status. Fitting replies are used in turn, and the last one stays. "< cut" closes
/// the connection (on one that was kept open, libcurl asks once more by itself), and "< wait" never answers.
/// A request without a reply fails the test.
class TFakeShop {
public:
    explicit TFakeShop(const QByteArray& replies = {});

    /// Where one of these fits, it goes before all that were given earlier.
    void Play(const QByteArray& replies);
    /// Runs on the shop's thread, before a request whose line fits is answered.
    void OnRequest(const QByteArray& pattern, std::function<void()> action);

    /// "http://127.0.0.1:port" and the path.
    QString Url(const QString& path = "/") const { return FServer.Url().chopped(1) + path; }
    QList<TShopRequest> Requests() const;
    /// The texts of the requests so far, which are then forgotten.
    QStringList TakeRequests();

private:
    struct TReply {
        QByteArray Pattern;
        QByteArrayList InBody = {};
        QByteArray Status = {};
        QByteArray Headers = {};
        QByteArray Body = {};
        bool Used = false;
    };

    static QList<TReply> Parse(const QByteArray& replies);
    void Serve(TRawServer::TConnection& peer);
    void RunActions(const TShopRequest& request) const;
    TReply Answer(const TShopRequest& request);

    mutable std::mutex FMutex;
    /// The newest first.
    QList<QList<TReply>> FScripts;
    QList<std::pair<QByteArray, std::function<void()>>> FActions;
    QList<TShopRequest> FRequests;
    TRawServer FServer;
};
