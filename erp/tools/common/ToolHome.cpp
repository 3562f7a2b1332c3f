#include "erp/tools/common/ToolHome.h"

TToolHome::TToolHome(TSettings settings, TEnumSistema sistema)
    : Settings(std::move(settings)), Log(Settings.GetHome(), sistema), DM(Settings, [this](const QString& message) {
          FLastError = message;
          Log.Registra(message);
      })
{
    Check(DM.VersaoSistema.AtualizarBancoDados());
}

void TToolHome::Check(bool stored) const
{
    if (!stored)
        throw EDatabaseError(FLastError);
}
