#pragma once

#include "platform/net/HttpClient.h"
#include "platform/net/SoapReader.h"
#include "platform/net/SoapWriter.h"

#include <array>

/// Where a SOAP service is, and how it wants to be spoken to.
struct TSoapBinding {
    /// A port in a service description.
    struct TWsdlPort {
        QString Service;
        QString Port;
    };

    TSoapStyle Style = TSoapStyle::DocumentLiteral;
    QString Namespace;
    /// "%operationName%" stands for the operation.
    QString ActionPattern;
    QString Url;
    /// When set, Url is that of the service description, and the first call looks this port's address up there.
    std::optional<TWsdlPort> Wsdl = {};
};

/// Carries the calls of one SOAP port, each as one HTTP request that is neither repeated nor logged. It serves one
/// thread at a time. A fault raises ESoapFault, also inside an HTTP error; other failures raise ENetError.
class TSoapClient {
public:
    TSoapClient(TSoapBinding binding, TTransferOptions options);

    TSoapWriter BeginCall(const QString& operation) const;
    TSoapReader Call(const QString& operation, const QByteArray& request);
    /// Null when the response holds no result, which is how services say "nothing".
    const TXmlElement* FindResult(const QString& operation, const TSoapReader& reply) const;

private:
    const QString& Address();

    TSoapBinding FBinding;
    THttpClient FHttp;
};

template <class TSignature>
class TSoapOperation;

/// The descriptor of an operation, which is called like a function. A port is a class with one such member for each
/// operation: its signature, its name and the names that its parameters have on the wire.
template <class TResult, class... TParameters>
class TSoapOperation<TResult(TParameters...)> {
public:
    template <class... TNames>
    TSoapOperation(TSoapClient& client, const char* name, TNames... parameterNames)
        : FClient(client), FName(name), FParameterNames{parameterNames...}
    {
        static_assert(sizeof...(TNames) == sizeof...(TParameters), "Every parameter needs one name");
    }

    TResult operator()(const TParameters&... parameters) const
    {
        TSoapWriter request = FClient.BeginCall(FName);
        [[maybe_unused]] auto name = FParameterNames.begin();
        (request.Write(*name++, parameters), ...);

        const TSoapReader reply = FClient.Call(FName, request.Finish());
        if constexpr (!std::is_void_v<TResult>) {
            TResult result{};
            reply.Read(FClient.FindResult(FName, reply), result);
            return result;
        }
    }

private:
    TSoapClient& FClient;
    const char* FName;
    std::array<const char*, sizeof...(TParameters)> FParameterNames;
};
