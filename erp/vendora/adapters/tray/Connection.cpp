#include "erp/vendora/adapters/tray/Connection.h"

#include "erp/foundation/Textos.h"

namespace Tray {
namespace {

struct TTokenDTO {
    QString consumer_key, consumer_secret, code;

    JSON_MESSAGE(consumer_key, consumer_secret, code)
};

struct TAuthDTO {
    QString access_token;

    JSON_MESSAGE(access_token)
};

void KeepSecret(TShopSession& session, const QString& secret)
{
    for (const QByteArray& form : {secret.toUtf8(), secret.toUtf8().toPercentEncoding()}) {
        if (!session.Secrets.contains(form))
            session.Secrets << form;
    }
}

THttpResponse Authenticate(TShopSession& session, const QString& address, const QString& code)
{
    const TSettings& settings = session.Row.Frame.GetSettings();
    const TTokenDTO body{settings.Require(Setting::TrayConsumerKey), settings.Require(Setting::TrayConsumerSecret),
                         code};
    for (const QString& secret : {body.consumer_key, body.consumer_secret, body.code})
        KeepSecret(session, secret);
    return RequireAccepted(session.Send({.Method = "POST", .Url = URLEncode(address + "/auth"), .Body = BodyOf(body)}));
}

} // namespace

TUrl CanAcessTray(const TSettings& settings)
{
    TUrl url = ChooseEnvironment(settings);
    url.urlAdmin = url.url = RequireAddress(settings, Setting::TrayPartnerAddress);
    return url;
}

QString CriaToken(TShopSession& session)
{
    const QString refused = "O Tray recusou o acesso: ";
    QString token;
    try {
        token = ReadAnswer<TAuthDTO>(Authenticate(session, session.Settings.URL, session.Settings.Token)).access_token;
    } catch (const EHttpError& refusal) {
        throw Exception(refused + refusal.Message() + ' ' + refusal.Body());
    }
    if (token.isEmpty())
        throw Exception(refused + "a resposta não tem token");
    KeepSecret(session, token);
    return token;
}

void LogInAsPartner(TShopSession& session)
{
    const TSettings& settings = session.Row.Frame.GetSettings();
    try {
        const QString address = CanAcessTray(settings).urlAdmin;
        Authenticate(session, address, settings.Require(Setting::TrayPartnerCode));
    } catch (const Exception& failure) {
        session.LogEcommerce.Log("Autenticação de parceiro ignorada -> " + failure.Message());
    }
}

QString WithToken(const TShopSession& session, const QString& path)
{
    return session.Settings.URL + path + "?access_token=" + session.Settings.Token.toUtf8().toPercentEncoding();
}

} // namespace Tray
