#include "erp/foundation/LanGroup.h"

#include "erp/foundation/Sistema.h"
#include "platform/rtl/Text.h"

QString GrupoDaRede(const TSettings& settings)
{
    return UpperCase(settings.Get(Setting::LanGroup));
}

TAmbienteStore AmbienteDaMaquina(const TSettings& settings)
{
    using enum TAmbienteStore;
    if (TSistema::GetInstance().GetSetorDesenvolvimento())
        return asDesenvolvimento;
    return GrupoDaRede(settings).contains(MakersDomain) ? asTeste : asProducao;
}
