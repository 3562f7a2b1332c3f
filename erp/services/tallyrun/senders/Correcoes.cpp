#include "erp/services/tallyrun/senders/Correcoes.h"

#include "erp/foundation/json/JsonDTO.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

namespace {

struct TReceberOcorrenciaDTO {
    int ALTERADO = 0, REC_COL = 0, REC_FIL = 0;
    qint64 REC_GUID = 0;
    QString REC_TPC, REC_INF, COL_RAZ;

    JSON_MESSAGE(ALTERADO, REC_COL, REC_FIL, REC_GUID, REC_TPC, REC_INF, COL_RAZ)
};

struct TReceberOcorrenciaRoot {
    TListProperty<TReceberOcorrenciaDTO, "receberocorrencia"> receberocorrencia;

    JSON_MESSAGE(receberocorrencia)
};

} // namespace

bool TTorvaleApiReceberEstorno::Delete() const
{
    if (!MayServe())
        return false;
    for (const qint64 guid : std::exchange(FRun.Memory.Estornos, {}))
        Detach(guid);
    for (const TDadosDTO& estorno : Fetch().dados)
        Detach(estorno.GUID);
    return true;
}

TResultRoot TTorvaleApiReceberEstorno::Fetch() const
{
    const QString operation = "Erro ao deletar!";
    const QByteArray answer = Request({"DELETE", '/' + Rota + '/', operation});
    try {
        return TResultRoot::Parse(answer);
    } catch (const EConvertError&) {
        // This may be the only trace of those reversals.
        FRun.Log(operation + " Resposta: " + QString::fromUtf8(answer));
        throw;
    }
}

void TTorvaleApiReceberEstorno::Detach(qint64 guid) const
{
    const auto write = [&] {
        TUpdateMovimentoCloud(FRun).Delete(guid);
        FRun.Conexao.ExecSQL("update RECEBER set REC_GUID = null where REC_EMP = 1 and REC_GUID = :GUID",
                             {{"GUID", guid}});
    };
    const bool written = FRun.Frame.GetLog().Attempt([&] { FRun.Conexao.RunInTransaction(write); },
                                                     Format("Erro ao deletar! Guid: %d Erro: ", guid));
    if (!written && !FRun.Memory.Estornos.contains(guid))
        FRun.Memory.Estornos << guid;
}

void TTorvaleApiReceberOcorrencia::Put()
{
    Filtro = QString::number(FRun.Filial);
    for (const TDadosDTO& troca : TResultRoot::Parse(Get().toUtf8()).dados) {
        // It would leave the receivable without a debtor.
        if (Trim(troca.COL_TIP).isEmpty() || Trim(troca.COL_INF).isEmpty()) {
            FRun.Log(Format("Troca de cliente sem tipo ou inscrição ignorada. Guid: %d", troca.GUID));
            continue;
        }
        // One that does not fit comes again in every tick, and must not keep the others out.
        FRun.Frame.GetLog().Attempt(
            [&] { TUpdateMovimentoCloud(FRun).UpdateReceberOcorrencia(troca.GUID, troca.COL_TIP, troca.COL_INF); },
            Format("Troca de cliente não gravada. Guid: %d Erro: ", troca.GUID));
    }
}

bool TTorvaleApiReceberOcorrencia::Post(qint64 guid, int colaborador, const QString& tipo, const QString& inscricao,
                                        const QString& nome) const
{
    if (!MayServe())
        return false;
    TReceberOcorrenciaRoot root;
    root.receberocorrencia.append({.REC_COL = colaborador,
                                   .REC_FIL = FRun.Filial,
                                   .REC_GUID = guid,
                                   .REC_TPC = tipo,
                                   .REC_INF = inscricao,
                                   .COL_RAZ = nome});
    Request({"POST", '/' + Rota + '/', "Erro na atualização do colaborador!", AsJson(root)});
    return true;
}
