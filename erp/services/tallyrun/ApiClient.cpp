#include "erp/services/tallyrun/ApiClient.h"

#include "erp/foundation/Textos.h"
#include "erp/foundation/json/JsonDTO.h"
#include "erp/services/tallyrun/Ambiente.h"
#include "platform/net/HttpClient.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

namespace {

constexpr int Ok = 200;

/// A fresh connection each time: on a kept one that breaks, libcurl would repeat the request by itself.
THttpResponse Send(THttpRequest request, const TTransferOptions& options)
{
    THttpClient client(options);
    // A redirect would carry the password, or a shop's data, to wherever it points.
    client.HandleRedirects = false;
    request.Headers.Set("Content-Type", "application/json");
    THttpResponse answer = client.Send(request);
    if (!answer.IsSuccess())
        throw EHttpError(std::move(answer));
    return answer;
}

QByteArray LoginBody(const TSettings& settings)
{
    return "{\r\n    \"email\":" + AsJson(settings.Require(Setting::ReceivablesEmail)) +
           ",\r\n    \"password\":" + AsJson(settings.Require(Setting::ReceivablesPassword)) + "\r\n}\r\n";
}

} // namespace

QByteArray TStoreIdHTTP::Request(const TApiRequest& request) const
{
    if (Trim(FRun.Contrato).isEmpty())
        throw Exception("Contrato não pode ser vazia.");
    const QString url = TLibAcessTorvaleAPI(FRun.Frame.GetSettings()).CanAcess().url;
    const QString token = Login(url);
    const THttpHeaders headers{{"contrato", FRun.Contrato.toUtf8()}, {"authorization", token.toUtf8()}};

    QByteArray body;
    const auto start = std::chrono::steady_clock::now();
    try {
        Logged(request.Operation, token, [&](THttpResponse& answer) {
            answer =
                Send({request.Method, url + request.Path, headers, request.Body}, {.Timeout = FRun.Options.ApiTimeout});
            if (answer.Status != Ok) {
                const QString refusal = "Servidor não retornou código 200.";
                FRun.Log(refusal);
                throw Exception(refusal);
            }
            body = answer.Body;
        });
    } catch (const ENetError& failure) {
        if (std::chrono::steady_clock::now() - start >= FRun.Options.ApiTimeout)
            throw EApiUnavailable(failure.Message());
        throw;
    }
    return body;
}

QString TStoreIdHTTP::Login(const QString& url) const
{
    const TTransferOptions options{.Timeout = FRun.Options.ApiTimeout,
                                   .IsCancelled = [this] { return FRun.Frame.GetStop().IsSet(); }};
    TToken login;
    try {
        Logged(ReadFailure, {}, [&](THttpResponse& answer) {
            answer = Send(
                {.Method = "POST", .Url = URLEncode(url + "/auth/login"), .Body = LoginBody(FRun.Frame.GetSettings())},
                options);
            if (answer.Status == Ok)
                login = FromJson<TToken>(answer.Body);
        });
    } catch (const Exception& failure) {
        throw EApiUnavailable(failure.Message());
    }
    return login.token;
}

void TStoreIdHTTP::Logged(const QString& operation, const QString& token,
                          const std::function<void(THttpResponse&)>& exchange) const
{
    THttpResponse answer{.Status = 0};
    try {
        exchange(answer);
    } catch (const EHttpError& failure) {
        // A refused login or token may be quoted in the answer.
        QString said = QString::fromUtf8(failure.Body());
        for (const QString& secret : {FRun.Frame.GetSettings().Get(Setting::ReceivablesPassword), token}) {
            if (!secret.isEmpty())
                said.replace(QString::fromUtf8(AsJson(secret)), "\"***\"").replace(secret, "***");
        }
        FRun.Log(Format("Error code: %d\r Error message : %s\rError : %s", failure.Status(), failure.Message(), said));
        throw;
    } catch (const Exception& failure) {
        FRun.Log(Format("%s\r%d - %s\rErro: %s", operation, answer.Status, answer.Reason, failure.Message()));
        throw;
    }
}
