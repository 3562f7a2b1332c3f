#include "platform/net/SoapClient.h"

namespace {

/// An error status without a fault, such as a proxy's page, is reported as the HTTP error that it is.
TSoapReader ReadReply(const THttpResponse& response)
{
    std::optional<TSoapReader> reply;
    try {
        reply.emplace(response.Body);
    } catch (const ENetError&) {
        if (response.IsSuccess())
            throw;
    }
    if (reply && reply->Content().Name == "Fault")
        throw ESoapFault(reply->Content()["faultstring"].Text);
    if (!response.IsSuccess())
        throw EHttpError(response);
    return std::move(*reply);
}

const TXmlElement& Declared(const TXmlElement& parent, const char* kind, const QString& name)
{
    for (const TXmlElement& child : parent.Children)
        if (child.Name == kind && child.Attribute("name") == name)
            return child;
    throw ESoapError(QString("The service description has no %1 \"%2\"").arg(kind, name));
}

} // namespace

TSoapClient::TSoapClient(TSoapBinding binding, TTransferOptions options)
    : FBinding(std::move(binding)), FHttp(std::move(options))
{
    FHttp.Headers.Set("Content-Type", "text/xml; charset=utf-8");
}

TSoapWriter TSoapClient::BeginCall(const QString& operation) const
{
    return TSoapWriter(FBinding.Style, FBinding.Namespace, operation);
}

TSoapReader TSoapClient::Call(const QString& operation, const QByteArray& request)
{
    const QString action = QString(FBinding.ActionPattern).replace("%operationName%", operation);
    TSoapReader reply =
        ReadReply(FHttp.Send({"POST", Address(), {{"SOAPAction", '"' + action.toUtf8() + '"'}}, request}));
    if (FBinding.Style == TSoapStyle::DocumentLiteral && reply.Content().Name != operation + "Response")
        throw ESoapError(QString("%1 was answered with \"%2\"").arg(operation, reply.Content().Name));
    return reply;
}

const TXmlElement* TSoapClient::FindResult(const QString& operation, const TSoapReader& reply) const
{
    const TXmlElement& response = reply.Content();
    if (FBinding.Style == TSoapStyle::DocumentLiteral)
        return response.Find(operation + "Result");
    return response.Children.isEmpty() ? nullptr : &response.Children.first();
}

const QString& TSoapClient::Address()
{
    if (FBinding.Url.isEmpty())
        throw ESoapError("The address of the web service is not set");
    if (FBinding.Wsdl) {
        const TXmlElement description = ParseXml(FHttp.Execute({"GET", FBinding.Url}).Body, "definitions");
        const TXmlElement& service = Declared(description, "service", FBinding.Wsdl->Service);
        FBinding.Url = Declared(service, "port", FBinding.Wsdl->Port)["address"].Attribute("location");
        FBinding.Wsdl.reset();
    }
    return FBinding.Url;
}
