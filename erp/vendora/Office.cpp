#include "erp/vendora/Office.h"

#include "erp/foundation/webservice/CentralService.h"
#include "platform/rtl/Text.h"

bool UrlContains(const QString& url, const TSettings& settings, const TSettingKey& key)
{
    const QString part = settings.Get(key);
    return !part.isEmpty() && url.contains(part);
}

bool NaoEhDominioParceiro(const QString& url, const TSettings& settings)
{
    return !UrlContains(url, settings, Setting::PartnerDomain);
}

QString BuscaIPInternet(TServiceFrame& frame)
{
    THttpClient http(SideRequestOptions(frame));
    http.Headers = {{"Accept", "text/html, */*"}, {"User-Agent", "Mozilla/3.0 (compatible; Indy Library)"}};
    const QString page = http.Execute({"GET", frame.GetSettings().Require(Setting::PublicAddressPage)}).Body;
    return Trim(page.section("LblIP\">", 1).section("</span", 0, 0));
}

bool IsAmbienteTrabalho(TServiceFrame& frame, const QString& url)
{
    const TSettings& settings = frame.GetSettings();
    const QStringList offices = settings.Get(Setting::OfficeAddresses).remove(' ').split(',', Qt::SkipEmptyParts);
    if (offices.isEmpty() || !NaoEhDominioParceiro(url, settings))
        return false;
    QString address;
    if (!frame.GetLog().Attempt([&] { address = BuscaIPInternet(frame); }, "Não foi possível obter o IP!\r"))
        return false;
    return address.isEmpty() || offices.contains(address);
}

TTransferOptions SideRequestOptions(TServiceFrame& frame)
{
    return {.Timeout = ShortWebServiceTimeout, .IsCancelled = [&frame] { return frame.GetStop().IsSet(); }};
}
