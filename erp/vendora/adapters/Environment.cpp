#include "erp/vendora/adapters/Environment.h"

TUrl ChooseEnvironment(const TSettings& settings)
{
    const TAmbienteStore ambiente = AmbienteDaMaquina(settings);
    const bool isProduction = ambiente == TAmbienteStore::asProducao;
    return {.urlImageAzure = settings.Get(isProduction ? Setting::StoreImages : Setting::StoreTestImages),
            .Ambiente = ambiente,
            .Dominio = GrupoDaRede(settings)};
}

QString RequireAddress(const TSettings& settings, const TSettingKey& key)
{
    const QString address = settings.Get(key);
    if (address.isEmpty())
        throw ESettingError("Não foi possível definir a url\rFalta " + key.Name + " em [" + key.Section + ']');
    return address.endsWith('/') ? address.chopped(1) : address;
}
