#include "erp/services/tallyrun/senders/CategoriaFinanceira.h"

#include "erp/foundation/json/JsonDTO.h"
#include "erp/services/tallyrun/MovimentoCloud.h"
#include "erp/services/tallyrun/senders/Keys.h"
#include "platform/rtl/Format.h"

namespace {

struct TCategoriaFinanceiraSaldoResultRoot {
    struct TSaldo {
        int CFS_ORI = 0;
        Currency CFS_SLD;

        JSON_MESSAGE(CFS_ORI, CFS_SLD)
    };

    QList<TSaldo> categoriafinanceirasaldo;

    JSON_MESSAGE(categoriafinanceirasaldo)
};

/// The first rows, and all others of their last counter: the mark will pass those too.
QList<TFirebirdRow> FirstBatch(const TFirebirdRows& changed, int quantidade)
{
    QList<TFirebirdRow> batch;
    for (const TFirebirdRow row : changed) {
        const bool sameCounter = !batch.isEmpty() && row["CTF_UAM"].AsInt64() == batch.last()["CTF_UAM"].AsInt64();
        if (batch.size() >= quantidade && !sameCounter)
            break;
        batch << row;
    }
    return batch;
}

} // namespace

bool TTorvaleApiCategoriaFinanceira::Post(int quantidade) const
{
    if (!MayServe())
        return false;
    const TChanges<TFirebirdRows> changes =
        ReadChanges(FRun.Conexao, "select max(CTF_UAM) from CATEGORIAFINANCEIRA",
                    "select CATEGORIAFINANCEIRA.* from CATEGORIAFINANCEIRA inner join EMPRESA on EMP_COD = CTF_EMP "
                    "where exists (select 1 from PROPSISTEMA where PRS_CLC = 'O') "
                    "and CTF_UAM > coalesce(EMP_UACF, 0) and CTF_UAM <= :UPTO order by CTF_UAM",
                    {}, FRun.Options.Patience);
    const QList<TFirebirdRow> batch = FirstBatch(changes.Rows, quantidade);
    if (batch.isEmpty())
        return true;

    const TRowMembers categoria(Keys::CategoriaFinanceira, changes.Rows);
    const QByteArray answer =
        PostBatch({Rota.toLatin1(), "CategoriaFinanceira", "Erro na atualização da categoria financeira!"},
                  batch.size(), RootJson(Rota.toLatin1(), batch, std::bind_front(&TRowMembers::Write, &categoria)));
    // The answer does not tell which category it refuses, so all of the batch are sent again.
    const bool isRefused = !TResultRoot::Parse(answer).LogRefused(FRun).isEmpty();
    LogConfirmed(isRefused ? 0 : batch.size());
    if (isRefused)
        return true;
    if (!changes.Complete) {
        FRun.Log("Há uma transação aberta no banco: as categorias serão enviadas de novo.");
        return true;
    }
    QMap<int, qint64> counters;
    for (const TFirebirdRow& row : batch)
        counters[row["CTF_EMP"].AsInteger()] = row["CTF_UAM"].AsInt64();
    TUpdateMovimentoCloud(FRun).UpdateUltimaAtualizacao(counters);
    return true;
}

QString TTorvaleApiCategoriaFinanceira::get(int codigo) const
{
    ValidarParametros();
    return QString::fromUtf8(Request({"GET", Format("/%s/%d", Rota, codigo), ReadFailure}));
}

bool TTorvaleApiCategoriaFinanceiraSaldo::Post(int quantidade) const
{
    return PostOutbox(
        {.Route = {Rota.toLatin1(), "Categoriafinanceirasaldo", "Erro na atualização da categoria financeira saldo!"},
         .Table = "CATEGORIAFINANCEIRASALDO",
         .GuidColumn = "CFS_GUID",
         .Columns = "CATEGORIAFINANCEIRASALDO.*",
         .Body = PlainBody(Rota, Keys::Saldo)},
        quantidade);
}

QString TTorvaleApiCategoriaFinanceiraSaldo::get()
{
    TotalReceber = TotalCheque = TotalConsignado = {};
    const QHash<int, Currency*> byOrigin{{1, &TotalReceber}, {2, &TotalCheque}, {3, &TotalConsignado}};
    const QString answer = GetBy("CFS_TPC", Tipo, "CFS_INF", Inscricao);
    for (const auto& saldo : FromJson<TCategoriaFinanceiraSaldoResultRoot>(answer.toUtf8()).categoriafinanceirasaldo) {
        if (Currency* total = byOrigin.value(saldo.CFS_ORI))
            *total = saldo.CFS_SLD;
    }
    return answer;
}
