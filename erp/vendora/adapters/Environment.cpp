#include "erp/vendora/adapters/Environment.h"

#include "erp/foundation/LanGroup.h"
#include "erp/foundation/Sistema.h"

TUrl ChooseEnvironment(const TSettings& settings, Qt::CaseSensitivity groupCase)
{
    using enum TAmbiente;
    const QString group = settings.Get(Setting::LanGroup);
    const TAmbiente ambiente = TSistema::GetInstance().GetSetorDesenvolvimento() ? asDesenvolvimento
                               : group.contains("TORVALE", groupCase)            ? asTeste
                                                                                 : asProducao;
    return {.urlImageAzure = settings.Get(ambiente == asProducao ? Setting::StoreImages : Setting::StoreTestImages),
            .Ambiente = ambiente,
            .Dominio = group.toUpper()};
}

QString RequireAddress(const TSettings& settings, const TSettingKey& key)
{
    const QString address = settings.Get(key);
    if (address.isEmpty())
        throw ESettingError("Não foi possível definir a url\rFalta " + key.Name + " em [" + key.Section + ']');
    return address.endsWith('/') ? address.chopped(1) : address;
}
