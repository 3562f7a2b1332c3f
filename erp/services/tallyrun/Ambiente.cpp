#include "erp/services/tallyrun/Ambiente.h"

#include "erp/foundation/Sistema.h"
#include "platform/rtl/Text.h"

using enum TAmbienteStore;

namespace {

QString AddressOf(const TSettings& settings, const TSettingKey& key)
{
    const QString address = Trim(settings.Get(key));
    return address.endsWith('/') ? address.chopped(1) : address;
}

} // namespace

TUrl TLibAcessTorvaleAPI::CanAcess() const
{
    const TAmbienteStore ambiente = AmbienteDaMaquina(FSettings);
    const bool hasLanServer = TSistema::GetInstance().GetLedgerwebLocalHost();
    const TSettingKey& key = ambiente == asProducao ? Setting::ReceivablesProductionAddress
                             : hasLanServer         ? Setting::ReceivablesLanAddress
                             : ambiente == asTeste  ? Setting::ReceivablesTestAddress
                                                    : Setting::ReceivablesLocalAddress;
    const QString url = AddressOf(FSettings, key);
    if (url.isEmpty())
        throw ESettingError("Não foi possível definir a url");
    return {url, GrupoDaRede(FSettings), ambiente};
}

bool TLibAcessTorvaleAPI::CanAcessMongo(const QString& contrato) const
{
    if (contrato.isEmpty())
        throw Exception("FContrato não definido!");
    // The maker's own contracts are of the year 2000.
    if (UpperCase(FSettings.Get(Setting::AccountDomain)) != MakersDomain || contrato.mid(4) == "2000")
        return true;
    const auto inUse = [&, url = CanAcess().url](const TSettingKey& key) {
        const QString address = AddressOf(FSettings, key);
        return !address.isEmpty() && url.contains(address);
    };
    return inUse(Setting::ReceivablesLocalAddress) || inUse(Setting::ReceivablesLanAddress);
}

QString TLibAcessTorvaleAPI::GetDescricaoAmbiente(TAmbienteStore ambiente)
{
    return ambiente == asDesenvolvimento ? "Desenvolvimento" : ambiente == asTeste ? "Teste" : "Produção";
}
