#include "erp/desktop/StartUp.h"

#include "erp/foundation/Sistema.h"
#include "platform/rtl/Format.h"
#include "platform/system/Machine.h"
#include "platform/ui/Display.h"

#include <QDir>

#include <iostream>
#include <unistd.h>

bool RequireDisplay()
{
    if (!HasDisplay())
        std::cerr << TSistema::GetInstance().GetNomeSistema().toStdString()
                  << " precisa de um ambiente gráfico, e não há nenhum.\n";
    return HasDisplay();
}

TSettings OpenHomeFolder()
{
    const QString home = TSistema::GetInstance().GetPathSistema();
    if (!QDir().mkpath(home) || access(QFile::encodeName(home).constData(), R_OK | W_OK | X_OK) != 0) {
        throw ESettingError(Format("O usuário %s não pode usar a pasta %s.\nEle deve pertencer ao grupo torvale, e "
                                   "entrar novamente no sistema depois de incluído.",
                                   UserName(), home));
    }
    return TSettings::Load(home);
}
