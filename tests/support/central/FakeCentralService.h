#pragma once

#include "erp/foundation/webservice/CentralService.h"
#include "tests/support/http/RecordingServer.h"

#include <QMap>

/// One call that the central service received.
class TCentralCall {
public:
    explicit TCentralCall(const QByteArray& request) : FRequest(request) {}

    const QString& Operation() const { return FRequest.Content().Name; }

    template <class T = QString>
    T Parameter(const QString& name) const
    {
        T value{};
        FRequest.Read(FRequest.Content().Find(name), value);
        return value;
    }

private:
    TSoapReader FRequest;
};

/// Stands for the central web service, over real HTTP on a loopback port. An operation answers without a result until
/// the test gives it one. Handlers run on the server's threads.
class TFakeCentralService {
public:
    static inline const QString Host = "central.example";
    static inline const QString Token = "token-of-the-test";

    TFakeCentralService();

    TWebServiceSettings ClientSettings() const { return {.Host = Host, .Address = FServer.Url("/servicoweb.asmx")}; }
    /// Stores this service's address and token in the settings file of an installation.
    void StoreIn(TSettings settings) const;

    /// `handler` takes the TCentralCall and gives the result; an Exception that it raises becomes a fault.
    template <class THandler>
    void Handle(const QString& operation, THandler handler)
    {
        SetAnswer(operation, [handler](const TCentralCall& call, TSoapWriter& response) {
            response.Write(call.Operation() + "Result", handler(call));
        });
    }

    /// A text must be given as a QString.
    template <class T>
    void Answer(const QString& operation, T result)
    {
        Handle(operation, [result](const TCentralCall&) { return result; });
    }

    void Fail(const QString& operation, const QString& faultText);
    /// While it is away, every request gets status 503 and does not count as a call.
    void SetAway(bool away) { FAway = away; }

    QList<TCentralCall> Calls(const QString& operation) const;
    const TRecordingServer& Server() const { return FServer; }

private:
    using TAnswer = std::function<void(const TCentralCall&, TSoapWriter& response)>;

    void SetAnswer(const QString& operation, TAnswer answer);
    THttpResponse Serve(const TServerRequest& request);

    mutable std::mutex FMutex;
    QMap<QString, TAnswer> FAnswers;
    QList<TCentralCall> FCalls;
    std::atomic<bool> FAway = false;
    TRecordingServer FServer;
};
