#pragma once

#include "erp/services/agentor/Agentor.h"
#include "platform/net/HttpClient.h"
#include "tests/support/erp/TestHome.h"
#include "tests/support/http/JsonLines.h"

/// A head office whose representative 3 has the password "pw", device 12 and price list 1, and sells in SP and PR.
/// The server starts with the first call.
class Agentor : public testing::Test {
protected:
    Agentor();

    void Run(const QString& script) { RunScript(*Erp, script); }
    QStringList Select(const QString& sql) { return SelectLines(*Erp, sql); }

    void Start();
    QString Url(const QString& call) const;
    /// With the app's login. Any thread may call.
    THttpResponse Send(const QString& call, const QByteArray& body = {}, const THttpHeaders& headers = {}) const;
    /// The outputs of a call: "GetEstado/3". With a body it is a POST.
    QJsonValue Call(const QString& call, const QByteArray& body = {});
    /// The rows of a call's table, each as its values in the given columns, or in all; its `Erro` when it has no table.
    QStringList Rows(const QString& call, const QString& columns = {});

    TTestFirebird Firebird;
    const QString Path = Firebird.Create(TTestDatabase::Lantix);
    std::unique_ptr<TFirebirdConnection> Erp = Firebird.Connect(Path);
    int Port = FreeLoopbackPort();
    TTestHome Home;

private:
    std::unique_ptr<TServiceFrame> FFrame;
    std::optional<TServiceThread> FThread;
    std::optional<TTorvaleAgentor> FService;
};

/// One item of an upload, with the quantities of the first sizes.
QString ItemPairs(int produto, const QString& price, const QList<int>& quantities);
/// An upload of representative 3. `pairs` come last, so they replace those before them.
QByteArray Upload(int number, const QString& pairs);
