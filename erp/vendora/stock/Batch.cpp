#include "erp/vendora/stock/Batch.h"

#include "erp/vendora/stock/Marks.h"
#include "platform/rtl/Format.h"

#include <QScopeGuard>

namespace {

QString DueSql(int limit, TBatchOf positions, const QString& order)
{
    return (limit > 0 ? Format("select first %d ", limit) : "select ") +
           "PRO_COD, iif(PRS_TCP = 'C', PRO_MDL, PRO_COD) as MODELO, PRO_COR, ECE_TAM, ECE_UAT, PRS_COD, "
           "MDL_CCP, ECE_IDI, "
           "coalesce(PMT_PRU, iif(ECO_PAT = 'A', PRO_VLA, PRO_VLR)) as PRECO, "
           "coalesce(PMT_PRP, iif(ECO_PAT = 'A', PRO_VPA, PRO_VPV)) as PROMOCAO, "
           "coalesce(" +
           BySize("PRO_Q", "PRO_QTD") +
           ", 0) - coalesce(ECO_QES, 0) as QUANTIDADE "
           "from ECOMMERCEESTOQUE left join PROPSISTEMA on PRS_COD > 0 left join ECOMMERCE on ECO_COD = ECE_ECO "
           "left join PRODUTO on PRO_COD = ECE_PRO left join MODELO on MDL_COD = PRO_MDL "
           "left join PRODUTOPAUTATAMANHO on PRS_PPDT = 'S' and PMT_PAT = ECO_PAT and PMT_PRO = PRO_COD and PMT_TAM = "
           "ECE_TAM "
           "where ECE_ECO = :ECO and ECE_UAT > coalesce(ECO_UAT, 0) and ECE_UAT <= :UPTO and PRO_COD is not null " +
           (positions == TBatchOf::LinkedPositions ? "and ECE_IDI > 0 " : "") + "order by " + order;
}

/// Where limited batches would stand still because an open change holds the mark, the rows are what is committed
/// behind the last stamp tried, and then, from the mark on, the rest.
TChanges<TFirebirdRows> ReadDue(const TShopSession& session, TBatchOf positions)
{
    const int limit = session.Settings.QuantidadeRegistroTransmitir;
    TChanges<TFirebirdRows> due = ReadMarkedChanges(session, StockStampSql, DueSql(limit, positions, "ECE_UAT"));
    if (!due.Complete && limit > 0) {
        due.Rows =
            session.Open(DueSql(limit, positions, "iif(ECE_UAT > :TRIED, 0, 1), ECE_UAT"),
                         {{"UPTO", due.UpTo}, {"TRIED", session.Row.Memory.LastStampTried.value(session.Settings.ID)}});
    }
    return due;
}

/// What is ordered and not yet delivered, by product and size.
QHash<std::pair<int, int>, Currency> OpenQuantities(const TShopSession& session)
{
    QHash<std::pair<int, int>, Currency> open;
    for (const TFirebirdRow row :
         session.Open("select PEI_PRO, PEI_TAM, sum(PEI_QTD - coalesce(PEI_QTE, 0)) from PEDIDOITENS "
                      "where PEI_EST = 'S' and PEI_QTD <> coalesce(PEI_QTE, 0) group by 1, 2"))
        open.insert({row.Field(0).AsInteger(), row.Field(1).AsInteger()}, row.Field(2).AsCurrency());
    return open;
}

} // namespace

TStockBatch SelectBatch(const TShopSession& session, TBatchOf positions)
{
    const TChanges<TFirebirdRows> due = ReadDue(session, positions);
    TStockBatch batch{.UpTo = due.UpTo, .Complete = due.Complete};
    if (due.Rows.IsEmpty())
        return batch;

    const auto open = OpenQuantities(session);
    for (const TFirebirdRow row : due.Rows) {
        const int produto = row["PRO_COD"].AsInteger();
        const int tamanho = row["ECE_TAM"].AsInteger();
        const Currency free = row["QUANTIDADE"].AsCurrency() - open.value({produto, tamanho});
        batch.Rows.append({.Produto = produto,
                           .Modelo = row["MODELO"].AsInteger(),
                           .Referencia = row["MDL_CCP"].AsString(),
                           .Cor = row["PRO_COR"].AsInteger(),
                           .Tamanho = tamanho,
                           .Propriedade = row["PRS_COD"].AsInteger(),
                           .Integracao = row["ECE_IDI"].AsInt64(),
                           .Quantidade = free.Scaled() / Currency::Scale,
                           .Price = PriceOf(row["PRECO"], row["PROMOCAO"]),
                           .Stamp = row["ECE_UAT"].AsInt64()});
    }
    return batch;
}

void ContinueBehind(const TShopSession& session, const TStockPosition& tried)
{
    session.Row.Memory.LastStampTried.insert(session.Settings.ID, tried.Stamp);
}

QString AtualizaEstoqueLote(TShopSession& session, QString (*send)(TShopSession&, const TStockBatch&))
{
    const auto logEnd = qScopeGuard([&] { session.Log("Sai finally AtualizaEstoqueEcommerce"); });
    if (const int limit = session.Settings.QuantidadeRegistroTransmitir; limit > 0)
        session.Log(Format("7 - Configurado para transmitir %d registros por vez", limit));
    if (const TStockBatch batch = SelectBatch(session, TBatchOf::AllPositions); !batch.Rows.isEmpty()) {
        ContinueBehind(session, batch.Rows.last());
        session.Log(send(session, batch));
    }
    return {};
}

TShopStep BatchStep(QString (*run)(TShopSession&))
{
    return {.Run = run,
            .LogStart = "Iniciando leitura de atualizacao do estoque.",
            .LogError = "Erro na atualizacao do estoque.",
            .MailError = "Erro na atualizacao do estoque -> "};
}

void ConfirmBatch(const TShopSession& session, const TStockBatch& batch, const QList<TStockPosition>& refused)
{
    if (!batch.Complete && refused.isEmpty())
        return;
    session.RunLocked([&] {
        for (const TStockPosition& position : refused) {
            session.ExecSQL("delete from ECOMMERCEESTOQUE where ECE_ECO = :ECO and ECE_PRO = :PRO and ECE_TAM = :TAM",
                            {{"PRO", position.Produto}, {"TAM", position.Tamanho}});
        }
        if (batch.Complete)
            MoveMark(session, "ECO_UAT", batch.Rows.last().Stamp);
    });
    for (const TStockPosition& position : refused)
        session.Log(Format("Produto %d Tamanho %d recusado pela loja e apagado do ECOMMERCEESTOQUE.", position.Produto,
                           position.Tamanho));
}

void ConfirmBatchAndRequeue(const TShopSession& session, const TStockBatch& batch, const QList<TStockPosition>& failed)
{
    if (!batch.Complete)
        return;
    session.RunLocked([&] {
        for (const TStockPosition& position : failed) {
            session.ExecSQL("update ECOMMERCEESTOQUE set ECE_UAT = gen_id(GEN_ECE_UAT, 1) "
                            "where ECE_ECO = :ECO and ECE_PRO = :PRO and ECE_TAM = :TAM",
                            {{"PRO", position.Produto}, {"TAM", position.Tamanho}});
        }
        MoveMark(session, "ECO_UAT", batch.Rows.last().Stamp);
    });
}

QString FormataValor(const TSettings& settings, Currency amount)
{
    return amount.ToString(settings.Get(Setting::CurrencySymbol) == "PYG" ? 0 : 2);
}
