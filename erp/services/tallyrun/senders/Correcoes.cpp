#include "erp/services/tallyrun/senders/Correcoes.h"

#include "erp/foundation/json/JsonDTO.h"
#include "erp/services/tallyrun/MovimentoCloud.h"
#include "erp/services/tallyrun/senders/EstornosPendentes.h"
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

/// Lenient, so that one unreadable element does not take the others with it.
struct TEstornoRoot {
    struct TEstorno {
        TLenient<qint64> GUID;

        JSON_MESSAGE(GUID)
    };

    QList<TEstorno> dados;

    JSON_MESSAGE(dados)
};

} // namespace

bool TTorvaleApiReceberEstorno::Delete() const
{
    if (!MayServe())
        return false;
    TEstornosPendentes pendentes(FRun);
    pendentes.Set(Detach(pendentes.Get()));

    const QList<qint64> earlier = pendentes.Get();
    const QList<qint64> fetched = Fetch();
    if (!fetched.isEmpty()) {
        pendentes.Set(earlier + fetched);
        pendentes.Set(earlier + Detach(fetched));
    }
    return true;
}

QList<qint64> TTorvaleApiReceberEstorno::Fetch() const
{
    const QString operation = "Erro ao deletar!";
    const QByteArray answer = Request({"DELETE", '/' + Rota + '/', operation});
    // The log may be the only trace of reversals that cannot be read.
    const auto logAnswer = [&] { FRun.Log(operation + " Resposta: " + QString::fromUtf8(answer)); };
    QList<qint64> guids;
    try {
        for (const TEstornoRoot::TEstorno& estorno : FromJson<TEstornoRoot>(answer).dados)
            guids << estorno.GUID.Value;
    } catch (const EConvertError&) {
        logAnswer();
        throw;
    }
    if (guids.removeAll(0) > 0)
        logAnswer();
    return guids;
}

QList<qint64> TTorvaleApiReceberEstorno::Detach(const QList<qint64>& guids) const
{
    QList<qint64> failed;
    for (const qint64 guid : guids) {
        const auto write = [&] {
            TUpdateMovimentoCloud(FRun).Delete(guid);
            FRun.Conexao.ExecSQL("update RECEBER set REC_GUID = null where REC_EMP = 1 and REC_GUID = :GUID",
                                 {{"GUID", guid}});
        };
        if (!FRun.Frame.GetLog().Attempt([&] { FRun.Conexao.RunInTransaction(write); },
                                         Format("Erro ao deletar! Guid: %d Erro: ", guid)))
            failed << guid;
    }
    return failed;
}

void TTorvaleApiReceberOcorrencia::Put()
{
    Filtro = QString::number(FRun.Filial);
    for (const TDadosDTO& troca : TResultRoot::Parse(Get().toUtf8()).dados) {
        // It would leave the receivable without a debtor, or hit all receivables that have no GUID.
        if (troca.GUID == 0 || Trim(troca.COL_TIP).isEmpty() || Trim(troca.COL_INF).isEmpty()) {
            FRun.Log(Format("Troca de cliente sem Guid, tipo ou inscrição ignorada. Guid: %d", troca.GUID));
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
