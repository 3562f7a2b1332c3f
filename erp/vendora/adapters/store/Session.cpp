#include "erp/vendora/adapters/store/Session.h"

#include "erp/foundation/Sistema.h"
#include "erp/foundation/Textos.h"
#include "erp/vendora/values/Pedido.h"
#include "platform/rtl/Text.h"

namespace Store {
namespace {

struct TToken {
    QString token;

    JSON_MESSAGE(token)
};

const TSettingKey& ServerOf(TAmbienteStore ambiente)
{
    if (ambiente == TAmbienteStore::asDesenvolvimento)
        return TSistema::GetInstance().GetStoreLocalHost() ? Setting::StoreLocalAddress
                                                           : Setting::StoreDevelopmentAddress;
    return ambiente == TAmbienteStore::asTeste ? Setting::StoreTestAddress : Setting::StoreAddress;
}

} // namespace

TUrl CanAcessStore(const TSettings& settings)
{
    TUrl url = ChooseEnvironment(settings);
    const QString server = RequireAddress(settings, ServerOf(url.Ambiente));
    url.url = server + "/integracao";
    url.urlAdmin = server + "/admin";
    return url;
}

TStoreSession::TStoreSession(const TIntegrationRow& row)
    : TShopSession(row), Url(CanAcessStore(row.Frame.GetSettings()))
{
    // The store's orders never become sales, whatever the row says.
    Settings.TipoImportacao = TEnumTipoImportacao::Pedido;
    Secrets << row.Frame.GetSettings().Get(Setting::StorePassword).toUtf8();
}

TStoreSession& TStoreSession::LoggedIn(TShopSession& session)
{
    auto& store = dynamic_cast<TStoreSession&>(session);
    store.CriaIdHTTP(store.Marca.url);
    return store;
}

void TStoreSession::CriaIdHTTP(const QString& marca)
{
    if (Trim(marca).isEmpty())
        throw Exception("Marca não pode ser vazia.");
    const TSettings& settings = Row.Frame.GetSettings();
    const QByteArray body =
        BodyOfLines({"{", "\"username\": " + AsJson(settings.Require(Setting::StoreUser)) + ',',
                     "\"password\": " + AsJson(settings.Require(Setting::StorePassword)) + ' ', "}"});
    Http.Headers = {{"Content-Type", "application/json"}};
    const THttpResponse response =
        Ask({.Method = "POST", .Url = URLEncode(Url.urlAdmin + "/usuarios/login"), .Body = body});

    const QByteArray token = ReadAnswer<TToken>(response).token.toUtf8();
    Secrets << token;
    Http.Headers.Add("marca", marca.toUtf8());
    Http.Headers.Add("authorization", token);
}

THttpResponse TStoreSession::Ask(const THttpRequest& request)
{
    THttpResponse response = Send(request);
    if (!response.IsSuccess())
        throw EHttpError(std::move(response));
    return response;
}

THttpResponse TStoreSession::Get(const QString& path, const QStringList& lines)
{
    return Ask({.Method = "GET", .Url = Url.url + path, .Body = lines.isEmpty() ? QByteArray() : BodyOfLines(lines)});
}

THttpResponse TStoreSession::Put(const QString& url, const QByteArray& body)
{
    THttpResponse response = Send({.Method = "PUT", .Url = url, .Body = body});
    if (response.Status != 200)
        throw EHttpError(std::move(response));
    return response;
}

Currency FormataValorStr(const QString& valor)
{
    return ReadAmount(QString(valor).replace(',', '.'));
}

} // namespace Store
