#include "tests/support/central/FakeCentralService.h"

namespace {

THttpResponse Fault(const QString& text)
{
    const QString envelope = R"(<s:Envelope xmlns:s="http://schemas.xmlsoap.org/soap/envelope/"><s:Body><s:Fault>)"
                             "<faultcode>s:Server</faultcode><faultstring>%1</faultstring>"
                             "</s:Fault></s:Body></s:Envelope>";
    return {500, envelope.arg(text.toHtmlEscaped()).toUtf8()};
}

} // namespace

TFakeCentralService::TFakeCentralService() : FServer([this](const TServerRequest& request) { return Serve(request); })
{}

void TFakeCentralService::StoreIn(TSettings settings) const
{
    settings.Store(Setting::WebServiceHost, Host);
    settings.Store(Setting::WebServiceAddress, ClientSettings().Address);
    settings.StoreSecret(Setting::WebServiceToken, Token);
}

void TFakeCentralService::Fail(const QString& operation, const QString& faultText)
{
    SetAnswer(operation, [faultText](const TCentralCall&, TSoapWriter&) { throw Exception(faultText); });
}

void TFakeCentralService::SetAnswer(const QString& operation, TAnswer answer)
{
    const std::lock_guard lock(FMutex);
    FAnswers[operation] = std::move(answer);
}

QList<TCentralCall> TFakeCentralService::Calls(const QString& operation) const
{
    const std::lock_guard lock(FMutex);
    QList<TCentralCall> calls = FCalls;
    calls.removeIf([&](const TCentralCall& call) { return call.Operation() != operation; });
    return calls;
}

THttpResponse TFakeCentralService::Serve(const TServerRequest& request)
{
    if (FAway)
        return {503};
    const TCentralCall call(request.Body);
    std::unique_lock lock(FMutex);
    FCalls.append(call);
    const TAnswer answer = FAnswers.value(call.Operation());
    lock.unlock();

    TSoapWriter response(TSoapStyle::DocumentLiteral, "http://" + Host, call.Operation() + "Response");
    try {
        if (answer)
            answer(call, response);
    } catch (const Exception& failure) {
        return Fault(failure.Message());
    }
    return {.Body = response.Finish(), .Headers = {{"Content-Type", "text/xml; charset=utf-8"}}};
}
