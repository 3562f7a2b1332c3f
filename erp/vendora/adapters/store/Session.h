#pragma once

#include "erp/vendora/adapters/Endpoint.h"
#include "erp/vendora/adapters/Environment.h"

namespace Setting {
inline const TSettingKey StoreUser{"Store", "User"};
inline const TSettingKey StorePassword{"Store", "Password"};
// The servers, above "/integracao" and "/admin".
inline const TSettingKey StoreAddress{"Store", "Address"};
inline const TSettingKey StoreTestAddress{"Store", "TestAddress"};
inline const TSettingKey StoreDevelopmentAddress{"Store", "DevelopmentAddress"};
inline const TSettingKey StoreLocalAddress{"Store", "LocalAddress"};
} // namespace Setting

namespace Store {

/// The store's addresses for this machine's environment. Raises when they are not set.
TUrl CanAcessStore(const TSettings& settings);

/// A brand.
struct TMarcas {
    int id = 0;
    /// The name by which requests choose it.
    QString url;

    JSON_MESSAGE(id, url)
};

/// A run with the store's addresses, and the brand that is being served. Failures raise.
class TStoreSession : public TShopSession {
public:
    explicit TStoreSession(const TIntegrationRow& row);

    /// Begins a step: logs in for the brand. The steps get no other kind of session.
    static TStoreSession& LoggedIn(TShopSession& session);

    const TUrl Url;
    TMarcas Marca;

    /// Logs in; the requests that follow are those of that brand.
    void CriaIdHTTP(const QString& marca);

    /// Any status but a success raises EHttpError.
    THttpResponse Ask(const THttpRequest& request);
    /// The store wants its questions in the body of a GET.
    THttpResponse Get(const QString& path, const QStringList& lines = {});
    /// Only status 200 says that the store has taken the body; any other raises EHttpError.
    THttpResponse Put(const QString& url, const QByteArray& body);
};

/// A success other than 200 has nothing to tell.
template <class TMessage>
TMessage ReadAnswer(const THttpResponse& response)
{
    return response.Status == 200 ? FromJson<TMessage>(response.Body, {.Keys = TJsonKeyCase::Any}) : TMessage();
}

/// The store's money travels as text. Raises EConvertError for one that is no number.
Currency FormataValorStr(const QString& valor);

} // namespace Store
