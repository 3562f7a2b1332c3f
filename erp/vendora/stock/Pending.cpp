#include "erp/vendora/stock/Pending.h"

#include "platform/rtl/Format.h"

namespace {

/// Joins the rows of one price list as MODEL<n> and PRODUCT<n>. A model has a row for each article: the product's
/// own counts, else the lowest.
QString ListJoins(int number, const QString& list)
{
    return Format("left join EMPRESAPAUTAMODELOARTIGO MODEL%0:d on MODEL%0:d.EPM_EMP = PRO_EMP "
                  "and MODEL%0:d.EPM_PAT = %1:s and MODEL%0:d.EPM_MDL = PRO_MDL and MODEL%0:d.EPM_ATG = "
                  "(select coalesce(max(iif(A.EPM_ATG = PRO_ATG, A.EPM_ATG, null)), min(A.EPM_ATG)) "
                  "from EMPRESAPAUTAMODELOARTIGO A "
                  "where A.EPM_EMP = PRO_EMP and A.EPM_PAT = %1:s and A.EPM_MDL = PRO_MDL) "
                  "left join EMPRESAPAUTAPRODUTO PRODUCT%0:d on PRODUCT%0:d.EPP_EMP = PRO_EMP "
                  "and PRODUCT%0:d.EPP_PAT = %1:s and PRODUCT%0:d.EPP_PRO = PRO_COD ",
                  number, list);
}

QString SizeJoin(const QString& alias, const QString& colour)
{
    return Format("left join EMPRESAPAUTAMODELOTAMANHO %0:s on %0:s.PMT_EMP = PRO_EMP and %0:s.PMT_PAT = ECO_PAT "
                  "and %0:s.PMT_MDL = PRO_MDL and %0:s.PMT_COR = %1:s and %0:s.PMT_TAM = ECE_TAM "
                  "and %0:s.PMT_SIT = 'A' and exists (select 1 from PROPSISTEMA where PRS_PPDT = 'S') ",
                  alias, colour);
}

/// `kind` is the ending that the price columns of all these tables share: "PRV", or "PRP" for the promotion.
QString PriceColumn(const TSelection& selection, int list, const QString& kind)
{
    QString ofModel = Format("MODEL%d.EPM_%s", list, kind);
    if (selection.PricesPerSize)
        ofModel = Format("coalesce(PC.PMT_%0:s, PT.PMT_%0:s, %1:s)", kind, ofModel);
    return Format("iif(EMP_TCP = 'C', %2:s, PRODUCT%0:d.EPP_%1:s) as %1:s%0:d", list, kind, ofModel);
}

QString PricesAndSource(const TSelection& selection)
{
    QStringList columns{PriceColumn(selection, 1, "PRV"), PriceColumn(selection, 1, "PRP")};
    QString joins = ListJoins(1, selection.FallbackList ? "iif(ECO_PAT > 0, ECO_PAT, ECO_PPD)" : "ECO_PAT");
    if (selection.SecondList) {
        columns << PriceColumn(selection, 2, "PRV") << PriceColumn(selection, 2, "PRP");
        joins += ListJoins(2, "ECO_PTA");
    }
    if (selection.PromotionDates)
        columns << "MODEL1.EPM_DPI, MODEL1.EPM_DPF";
    if (selection.PricesPerSize)
        joins += SizeJoin("PT", "0") + SizeJoin("PC", "PRO_COR");
    return columns.join(", ") +
           " from ECOMMERCEESTOQUE left join ECOMMERCE on ECO_EMP = ECE_EMP and ECO_COD = ECE_ECO "
           "left join EMPRESA on EMP_COD = ECE_EMP left join PRODUTO on PRO_EMP = ECE_EMP and PRO_COD = ECE_PRO "
           "left join MODELO on MDL_EMP = PRO_EMP and MDL_COD = PRO_MDL " +
           joins + "where ECE_EMP = :EMP and ECE_ECO = :ECO";
}

TFirebirdParams KeyParams(TPositionKey key)
{
    return {{"PRO", key.Produto}, {"TAM", key.Tamanho}};
}

/// Ends the transaction of a mark that must not be set.
struct EPriceChanged : Exception {
    EPriceChanged() : Exception("O preço mudou durante o envio") {}
};

} // namespace

TPendingPositions::TPendingPositions(const TShopSession& session, const TSelection& selection)
    : FSession(session), FSelection(selection), FPricesAndSource(PricesAndSource(selection))
{}

QList<TStockPosition> TPendingPositions::Select() const
{
    if (FSelection.Unlimited)
        return SelectWhere({}, {});
    const int limit = FSession.Settings.QuantidadeRegistroTransmitir;
    if (limit <= 0)
        return {};

    const TPositionKey last = FSession.Row.Memory.LastTried.value(FSession.Settings.ID);
    QList<TStockPosition> positions = SelectWhere(" and ECE_PRO >= :PRO and (ECE_PRO > :PRO or ECE_TAM > :TAM)", last);
    if (positions.size() < limit)
        positions += SelectWhere(" and ECE_PRO <= :PRO and (ECE_PRO < :PRO or ECE_TAM <= :TAM)", last);
    return positions.mid(0, limit);
}

void TPendingPositions::ResumeAfter(const TStockPosition& position) const
{
    FSession.Row.Memory.LastTried.insert(FSession.Settings.ID, {position.Produto, position.Tamanho});
}

bool TPendingPositions::MarkSent(const TStockPosition& position, TTaken taken) const
{
    const TPositionState& read = position.State;
    const TFirebirdParams params =
        KeyParams({position.Produto, position.Tamanho}) +
        TFirebirdParams{{"STS", read.StockFlag}, {"STP", read.PriceFlag}, {"QTD", QVariant::fromValue(read.Stock)}};
    const QString sql = Format("update ECOMMERCEESTOQUE set ECE_STS = %s, ECE_STP = %s "
                               "where ECE_EMP = :EMP and ECE_ECO = :ECO and ECE_PRO = :PRO and ECE_TAM = :TAM "
                               "and coalesce(ECE_STS, '') = :STS and coalesce(ECE_STP, '') = :STP "
                               "and coalesce(ECE_QTD, 0) = :QTD",
                               taken.Stock ? "'S'" : "ECE_STS", taken.Price ? "'S'" : "ECE_STP");
    bool unchanged = false;
    try {
        const bool committed = FSession.RunUnlessBusy([&] {
            unchanged = FSession.ExecSQL(sql, params) > 0;
            // A new price leaves a flag that is raised already as it is. Now that the row is ours, a price that
            // comes later will raise the flag again.
            if (unchanged && taken.Price && !HasSamePrices(position))
                throw EPriceChanged();
        });
        return committed && unchanged;
    } catch (const EPriceChanged&) {
        return false;
    }
}

QList<TStockPosition> TPendingPositions::SelectWhere(const QString& range, TPositionKey bound) const
{
    const QString sql =
        (FSelection.Unlimited ? "select "
                              : Format("select first %d ", FSession.Settings.QuantidadeRegistroTransmitir)) +
        "ECE_PRO, ECE_TAM, ECE_IDI, ECE_IDE, ECE_QTD, ECE_STS, ECE_STP, ECO_QES, MDL_CCP, PRO_COR, PRO_GRD, "
        "iif(EMP_TCP = 'C', PRO_MDL, PRO_COD) as MODELO, " +
        FPricesAndSource + PendingCondition() + range + " order by ECE_EMP, ECE_ECO, ECE_PRO, ECE_TAM";

    QList<TStockPosition> positions;
    for (const TFirebirdRow row : FSession.Open(sql, KeyParams(bound))) {
        const Currency stock = row["ECE_QTD"].AsCurrency();
        positions.append({.Produto = row["ECE_PRO"].AsInteger(),
                          .Modelo = row["MODELO"].AsInteger(),
                          .Referencia = row["MDL_CCP"].AsString(),
                          .Cor = row["PRO_COR"].AsInteger(),
                          .Grade = row["PRO_GRD"].AsInteger(),
                          .Tamanho = row["ECE_TAM"].AsInteger(),
                          .Propriedade = FSession.Settings.Filial,
                          .Integracao = row["ECE_IDI"].AsInt64(),
                          .IntegracaoProduto = row["ECE_IDE"].AsInt64(),
                          .Quantidade = (stock - row["ECO_QES"].AsCurrency()).Scaled() / Currency::Scale,
                          .State = {row["ECE_STS"].AsString(), row["ECE_STP"].AsString(), stock}});
        ReadPrices(row, positions.last());
    }
    return positions;
}

QString TPendingPositions::PendingCondition() const
{
    QStringList flags;
    if (!FSelection.OnlyKindsSwitchedOn || FSession.Settings.SendsStock())
        flags << "ECE_STS = 'A'";
    if (!FSelection.OnlyKindsSwitchedOn || FSession.Settings.SendsPrices())
        flags << "ECE_STP = 'A'";

    QString condition = " and (" + flags.join(" or ") + ") and PRO_COD is not null";
    if (FSelection.Ids != TNeededIds::None)
        condition += " and ECE_IDI > 0";
    if (FSelection.Ids == TNeededIds::OfSizeAndProduct)
        condition += " and ECE_IDE > 0";
    return condition;
}

void TPendingPositions::ReadPrices(const TFirebirdRow& row, TStockPosition& position) const
{
    position.Price = PriceOf(row["PRV1"], row["PRP1"]);
    if (FSelection.SecondList)
        position.SecondPrice = PriceOf(row["PRV2"], row["PRP2"]);
    if (FSelection.PromotionDates && position.Price) {
        position.Price->PromoInicio = row["EPM_DPI"].AsDate();
        position.Price->PromoFim = row["EPM_DPF"].AsDate();
    }
}

bool TPendingPositions::HasSamePrices(const TStockPosition& position) const
{
    TStockPosition now;
    for (const TFirebirdRow row : FSession.Open("select " + FPricesAndSource + " and ECE_PRO = :PRO and ECE_TAM = :TAM",
                                                KeyParams({position.Produto, position.Tamanho})))
        ReadPrices(row, now);
    return now.Price == position.Price && now.SecondPrice == position.SecondPrice;
}
