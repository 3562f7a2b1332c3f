#include "erp/vendora/adapters/nuvende/Token.h"

#include "erp/foundation/Sistema.h"
#include "platform/rtl/Streams.h"

QString TArqIni::GetFileName()
{
    return TSistema::GetInstance().GetPathGeral().remove("TorvaleOverseer/") + "NuvendeToken.ini";
}

QString TArqIni::GetToken()
{
    return TIniFile(GetFileName()).ReadString("DADOS", "Token");
}

void TArqIni::SetToken(const QString& token)
{
    TIniFile file(GetFileName());
    file.WriteString("DADOS", "Token", token);
    file.UpdateFile(PrivateToGroup);
}
