#include "erp/foundation/models/Codes.h"

QString ConfirmaToStr(TConfirma value)
{
    return ConfirmaCodes.Text(value);
}

TConfirma StrToConfirma(const QString& code)
{
    return ConfirmaCodes.Find(code).value_or(tcSim);
}

QString SituacaoToStr(TSituacao value)
{
    return SituacaoCodes.Text(value);
}

TSituacao StrToSituacao(const QString& code)
{
    return SituacaoCodes.ValueOf(code);
}

QString SituacaoMovtoToStr(TSituacaoMovto value)
{
    return SituacaoMovtoCodes.Text(value);
}

TSituacaoMovto StrToSituacaoMovto(const QString& code)
{
    return SituacaoMovtoCodes.ValueOf(code);
}

QString TipoInscricaoToStr(TTipoInscricao value)
{
    return TipoInscricaoCodes.Text(value);
}

TTipoInscricao StrToTipoInscricao(const QString& code)
{
    return TipoInscricaoCodes.ValueOf(code);
}

int TipoDocToInt(TTipoDoc value)
{
    return TipoDocCodes.Number(value);
}

TTipoDoc IntToTipoDoc(int code)
{
    return TipoDocCodes.ValueOf(code);
}

TTipoColaborador IntToTipoColaborador(int code)
{
    static const TCodeTable<TTipoColaborador> Roles{
        {{tcCliente, 2}, {tcFornecedor, 3}, {tcProdutor, 4}, {tcRepresentante, 5}, {tcTransportador, 7}},
        tcColaborador};
    return Roles.ValueOf(code);
}
