#include "erp/services/corvane/Consultas.h"

#include "platform/rtl/Format.h"

namespace {

const QString Changed = "CXA_UAM > :MARCA and cast(CXA_DTA as date) > cast('now' as date) - 90";
const QString StoreName = "coalesce(FIL_APE, FIL_RAZ) as FIL_APE";
const QStringList MoneyColumns = {"MCX_DIN", "MCX_CHQ", "MCX_CRT", "MCX_CRD", "MCX_CRS", "MCX_FLH",
                                  "MCX_BLT", "MCX_DPT", "MCX_CDV", "MCX_CRM", "MCX_TCR", "MCX_RCB"};

const QString ProductColumns = "PRO_COD, PRO_NOM, MDL_CCP as PRO_MDL, PRO_COR, COR_NOM, PRO_CLO, CLO_NOM, PRO_GRU, "
                               "GRU_NOM, PRO_MAR, MAR_NOM, " +
                               StoreName;
const QString ProductClassifications = "left join COR on COR_COD = PRO_COR left join GRUPO on GRU_COD = PRO_GRU "
                                       "left join MARCA on MAR_COD = PRO_MAR left join COLECAO on CLO_COD = PRO_CLO";

QString SumWhere(const QString& condition, const QString& value, const QString& name)
{
    return Format("coalesce(sum(iif(%s, %s, 0)), 0) as %s", condition, value, name);
}

struct TSource {
    QString From;
    QStringList Conditions = {};
};

/// One row for each day and period whose register has changed. `columns` are aggregates; `keys` split the rows further.
QString ByRegister(const QStringList& columns, const TSource& source, const QStringList& keys = {})
{
    const QStringList allKeys = QStringList{"CXA_DTA", "CXA_PER", StoreName} + keys;
    QStringList positions;
    for (qsizetype position = 1; position <= allKeys.size(); ++position)
        positions << QString::number(position);
    return Format("select %s from %s where %s group by %s", (allKeys + columns).join(", "), source.From,
                  (source.Conditions + QStringList(Changed)).join(" and "), positions.join(", "));
}

QStringList CashSums()
{
    QStringList columns;
    for (const QString& column : MoneyColumns)
        columns << Format("coalesce(sum(%s), 0) as %s", column, column);
    return columns;
}

/// Stores without a cash book: the money of each class of payment, from the instalments.
QStringList InstalmentSums()
{
    constexpr int paymentClasses = 9;
    QStringList columns;
    for (int index = 0; index < paymentClasses; ++index)
        columns << SumWhere(Format("FPA_CSB = %d", index + 1), "MOP_VLR", MoneyColumns[index]);
    return columns << "0 as MCX_CRM"
                   << "0 as MCX_TCR" << SumWhere("FPA_CSB between 4 and 8", "MOP_VLR", "MCX_RCB");
}

QStringList SaleSums()
{
    const std::pair<const char*, const char*> situations[] = {{"S", "VENDA"},
                                                              {"V", "VENDACONSIGNADO"},
                                                              {"E", "DEVOLUCAO"},
                                                              {"D", "DEVOLUCAOCONSIGNADO"},
                                                              {"R", "REMESSACONSIGNADO"}};
    // Each item bears its share of the movement's discounts and surcharge.
    const QString netValue = "cast(MOI_QTD * MOI_PRU * (1 - cast(MOV_DES + MOV_DSP + MOV_DAD - MOV_ACR as float) / "
                             "MOV_TOP) as numeric(15,2))";
    QStringList columns;
    for (const auto& [letter, name] : situations) {
        const QString condition = Format("MOI_SIT = '%s'", letter);
        columns << SumWhere(condition, "MOI_QTD", Format("QTD%s", name))
                << SumWhere(condition, netValue, Format("VLR%s", name));
    }
    return columns << SumWhere("MOI_SIT = 'V'", "MOI_QTD * MOI_PRU", "VLREMISSAOCONSIGNADO");
}

/// Which movements count for each figure of the consignment.
struct TConsignmentKinds {
    QString Shipment;
    QString ShipmentPieces;
    QString ReturnTotal;
    QString Return;
    QString Sale;
};

QString Consignment(const TConsignmentKinds& kinds, const TSource& source)
{
    const auto items = [](const char* value, const char* situation) {
        return Format("(select %s from MOVIMENTOITENS where MOI_MOV = MOV_COD and MOI_SIT = '%s')", value, situation);
    };
    const auto roundedSumWhere = [](const QString& kind, const QString& value, const char* name) {
        return Format("cast(sum(iif(%s, %s, 0)) as numeric(15,2)) as %s", kind, value, name);
    };
    const auto pieces = [&](const QString& kind, const char* situation, const char* name) {
        return roundedSumWhere(kind, items("sum(MOI_QTD)", situation), name);
    };
    return ByRegister({SumWhere(kinds.Shipment, "MOV_TOP", "REMESSA_CONSIGNADA_TOTAL"),
                       SumWhere(kinds.Shipment, "1", "REMESSA_CONSIGNADA_QUANTIDADE"),
                       pieces(kinds.ShipmentPieces, "R", "REMESSA_CONSIGNADA_PECAS"),
                       roundedSumWhere(kinds.ReturnTotal, "MOV_TOP", "DEVOLUCAO_CONSIGNADA_TOTAL"),
                       SumWhere(kinds.Return, "1", "DEVOLUCAO_CONSIGNADA_QUANTIDADE"),
                       pieces(kinds.Return, "D", "DEVOLUCAO_CONSIGNADA_PECAS"),
                       SumWhere(kinds.Sale, items("sum(MOI_QTD * MOI_PRU)", "V"), "VENDA_CONSIGNADA_TOTAL"),
                       SumWhere(kinds.Sale, items("sign(count(*))", "V"), "VENDA_CONSIGNADA_QUANTIDADE"),
                       pieces(kinds.Sale, "V", "VENDA_CONSIGNADA_PECAS")},
                      source, {"CXA_VLC as VALOR_ABERTO", "CXA_QTC as QUANTIDADE_ABERTO"});
}

struct TStatements {
    QString Caixa;
    QString Geral;
    QString Venda;
    QString Estoque;
    QString Consignado;
};

TStatements MerrantStatements()
{
    const QString store = " left join FILIAL on FIL_COD = :FILIAL ";
    const QString cashBook = "join MOVIMENTOCAIXA on MCX_DTA = CXA_DTA and MCX_PER = CXA_PER";
    const QString movements =
        "CAIXA " + cashBook + " join MOVIMENTO on MOV_DTF = MCX_DTA and MOV_PEF = MCX_PER and MOV_MCF = MCX_COD";
    const QString items = " join MOVIMENTOITENS on MOI_MOV = MOV_COD join PRODUTO on PRO_COD = MOI_PRO";
    const auto counted = [](const char* situation) {
        return Format("MOV_TOP > 0 and (MCX_TIP in (8, 16) or MCX_TIP = 11 and %s = 'D' or MCX_TIP = 14 and %s = 'C')",
                      situation, situation);
    };
    return {
        .Caixa = ByRegister(CashSums(), {"CAIXA left " + cashBook + " and MCX_TIP = 8" + store}),
        .Geral = ByRegister(CashSums(), {"CAIXA left " + cashBook + store}),
        .Venda =
            ByRegister(SaleSums(), {movements + items + store, {counted("MOI_SIT"), "PRO_UAM > :MARCA"}}, {"PRO_COD"}),
        .Estoque = "select " + ProductColumns +
                   ", (select * from sp_mascara_produto(PRO_CCP)) as PRO_CCP, "
                   "PRO_PRC, PRO_VLR, PRO_VLA, PRO_VPV, PRO_VPA, PRO_QTD, "
                   "(select sum(ETE_QTD) from ESTOQUETERCEIROS where ETE_PRO = PRO_COD) as QTDCONSIGNADO "
                   "from PRODUTO left join MODELO on MDL_COD = PRO_MDL " +
                   ProductClassifications + store + "where PRO_UAM > :MARCA",
        .Consignado = Consignment({.Shipment = "MOV_SIT = 'R'",
                                   .ShipmentPieces = "MOV_SIT = 'R' and MOV_MOT = 1",
                                   .ReturnTotal = "MOV_SIT = 'D'",
                                   .Return = "MOV_SIT = 'D' and MOV_MOT = 11",
                                   .Sale = "MOV_SIT = 'S' and MOV_MOT = 1"},
                                  {movements + store, {counted("MOV_SIT")}}),
    };
}

/// The prices of one of the store's two lists, which the ERP keeps for each model or for each product.
struct TPriceList {
    QString Column; ///< of FILIAL; also tells this list's tables from the other's
    QString PriceName;
    QString PromotionName;

    QString Joins() const
    {
        return QString(" left join EMPRESAPAUTAMODELOARTIGO EPM_%1 on EPM_%1.EPM_EMP = FIL_EMP and EPM_%1.EPM_PAT = %1"
                       " and EPM_%1.EPM_MDL = PRO_MDL and EPM_%1.EPM_ATG = PRO_ATG"
                       " left join EMPRESAPAUTAMODELOTAMANHO PMT_%1 on PMT_%1.PMT_EMP = FIL_EMP and PMT_%1.PMT_PAT = %1"
                       " and PMT_%1.PMT_MDL = PRO_MDL and PMT_%1.PMT_COR = PRO_COR and PMT_%1.PMT_TAM = 0"
                       " and PMT_%1.PMT_SIT = 'A' and exists (select 1 from PROPSISTEMA where PRS_PPDT = 'S')"
                       " left join EMPRESAPAUTAPRODUTO EPP_%1 on EPP_%1.EPP_EMP = FIL_EMP and EPP_%1.EPP_PAT = %1"
                       " and EPP_%1.EPP_PRO = PRO_COD")
            .arg(Column);
    }

    /// Where the company's own kind of table has no price, the other's counts, together with its promotion.
    /// 0 is no price either: it is what a row holds before anybody has entered one.
    QString Columns(const TMarca& marca) const
    {
        QString own = "coalesce(PMT_%1.PMT_%2, EPM_%1.EPM_%2)";
        QString other = "EPP_%1.EPP_%2";
        if (!marca.PrecoPorModelo)
            own.swap(other);
        const auto pick = [&](const QString& field, const QString& name) {
            const QString ownValue = own.arg(Column, field);
            return Format("iif(%s <> 0, %s, coalesce(%s, %s)) as %s", own.arg(Column, "PRV"), ownValue,
                          other.arg(Column, field), ownValue, name);
        };
        return pick("PRV", PriceName) + ", " + pick("PRP", PromotionName);
    }
};

QString LantixStock(const TMarca& marca)
{
    const TPriceList retail{"FIL_PAT", "PRO_VLR", "PRO_VPV"};
    const TPriceList wholesale{"FIL_PTA", "PRO_VLA", "PRO_VPA"};
    return "select " + ProductColumns + ", " + retail.Columns(marca) + ", " + wholesale.Columns(marca) +
           ", (select * from sp_mascara_produto(FIL_EMP, PRO_CCP)) as PRO_CCP, PRC.PRF_PRC as PRO_PRC, "
           "(select sum(PRL_QTP - PRL_QTR) from PRODUTOLOCAL"
           " where PRL_EMP = FIL_EMP and PRL_FIL = FIL_COD and PRL_PRO = PRO_COD) as PRO_QTD, "
           "(select sum(ETE_QTD) from ESTOQUETERCEIROS"
           " where ETE_EMP = FIL_EMP and ETE_FIL = FIL_COD and ETE_PRO = PRO_COD) as QTDCONSIGNADO "
           "from FILIAL join PRODUTOFILIAL PRF on PRF.PRF_EMP = FIL_EMP and PRF.PRF_FIL = FIL_COD "
           "join PRODUTO on PRO_EMP = PRF.PRF_EMP and PRO_COD = PRF.PRF_PRO "
           "left join PRODUTOFILIAL PRC on PRC.PRF_EMP = FIL_EMP and PRC.PRF_FIL = 1 and PRC.PRF_PRO = PRO_COD "
           "left join MODELO on MDL_EMP = PRO_EMP and MDL_COD = PRO_MDL " +
           ProductClassifications + retail.Joins() + wholesale.Joins() +
           " where FIL_EMP = :EMPRESA and FIL_COD = :FILIAL and FIL_CEM = 'N' and PRO_TIP = 'P' and PRF.PRF_UAM > "
           ":MARCA";
}

TStatements LantixStatements(const TLoja& loja, const TMarca& marca)
{
    const bool byPeriod = loja.TipoCaixa == "R";
    const QString registers = "CAIXA join FILIAL on FIL_EMP = CXA_EMP and FIL_COD = CXA_FIL ";
    const QString ofStore = "CXA_EMP = :EMPRESA and CXA_FIL = :FILIAL and CXA_TIP = :TIPO";
    const QString ofDay = "join MOVIMENTO on MOV_EMP = CXA_EMP and MOV_FIL = CXA_FIL and MOV_DTF = CXA_DTA";
    // A register without money is sent too: its only sale may have been cancelled since the last bundle.
    const QString cashBook = "left join MOVIMENTOCAIXA on MCX_EMP = CXA_EMP and MCX_FIL = CXA_FIL "
                             "and MCX_DTA = CXA_DTA and MCX_PER = CXA_PER and MCX_TIP = 8";
    const QString instalments = "left " + ofDay +
                                " and MOV_MOT = 4 and MOV_SIT <> 'C' "
                                "left join MOVIMENTOPARCELAS on MOP_MOV = MOV_COD and MOP_NRO <> 0 "
                                "left join FORMAPAGTO on FPA_COD = iif(MOP_TIP = 1, MOP_FPA, MOV_FPC)";
    const QString items =
        ofDay + (byPeriod ? " and MOV_PER = CXA_PER" : "") +
        " join MOVIMENTOITENS on MOI_MOV = MOV_COD join PRODUTO on PRO_EMP = MOI_EMP and PRO_COD = MOI_PRO"
        " join PRODUTOFILIAL on PRF_EMP = PRO_EMP and PRF_PRO = PRO_COD and PRF_FIL = iif(FIL_CEM = 'S', 1, CXA_FIL)";
    const QString shipment = "MOV_MOT = 4 and MOV_SIT = 'R'";
    const QString returned = "MOV_MOT = 1 and MOV_SIT = 'D'";
    const QString sale = Format("MOV_MOT = 4 and MOV_SIT = '%s'", byPeriod ? "S" : "V");
    return {
        .Caixa = byPeriod ? ByRegister(CashSums(), {registers + cashBook, {ofStore}})
                          : ByRegister(InstalmentSums(), {registers + instalments, {ofStore}}),
        .Geral =
            "select current_date as CXA_DTA, 0 as CXA_PER, 0 as " + MoneyColumns.join(", 0 as ") + " from rdb$database",
        .Venda = ByRegister(
            SaleSums(),
            {registers + items, {ofStore, "MOV_TOP > 0", "(MOV_MOT in (4, 9) or MOV_MOT = 1 and MOI_SIT = 'D')"}},
            {"iif(PRO_TIP = 'P', PRO_COD, -1) as PRO_COD"}),
        .Estoque = LantixStock(marca),
        .Consignado = Consignment({shipment, shipment, returned, returned, sale}, {registers + ofDay, {ofStore}}),
    };
}

TFirebirdParams ParamsOf(const TLoja& loja, qint64 marca)
{
    return {{"EMPRESA", loja.Empresa}, {"FILIAL", loja.Filial}, {"TIPO", loja.TipoCaixa}, {"MARCA", marca}};
}

} // namespace

std::optional<TMarca> LerMarca(TFirebirdConnection& erp, const TLoja& loja)
{
    const TFirebirdRows rows = erp.Open(
        loja.Edicao == TEdicao::Merrant
            ? "select gen_id(GEN_MCX_UAM,0) as GENERATOR, PRS_UAM as ULTIMAATUALIZACAO, 'C' as TIPOCODIGO from "
              "PROPSISTEMA"
            : "select gen_id(GEN_CXA_UAM,0) as GENERATOR, FIL_UAM as ULTIMAATUALIZACAO, EMP_TCP as TIPOCODIGO "
              "from FILIAL left join EMPRESA on EMP_COD = FIL_EMP where FIL_EMP = :EMPRESA and FIL_COD = :FILIAL",
        ParamsOf(loja, 0));
    if (rows.IsEmpty())
        return std::nullopt;
    const TFirebirdRow row = rows.Row(0);
    return TMarca{row["ULTIMAATUALIZACAO"].AsInt64(), row["GENERATOR"].AsInt64(), row["TIPOCODIGO"].AsString() == "C"};
}

void GravarMarca(TFirebirdConnection& erp, const TLoja& loja, qint64 generator)
{
    erp.ExecSQL(loja.Edicao == TEdicao::Merrant
                    ? "update PROPSISTEMA set PRS_UAM = :MARCA"
                    : "update FILIAL set FIL_UAM = :MARCA where FIL_EMP = :EMPRESA and FIL_COD = :FILIAL",
                ParamsOf(loja, generator));
}

Currency LerCotacao(TFirebirdConnection& erp, const TLoja& loja)
{
    if (loja.Edicao == TEdicao::Merrant) {
        for (const TFirebirdRow row : erp.Open("select TBM_VLR from MOEDA where TBM_COD = 790")) {
            if (const Currency rate = row["TBM_VLR"].AsCurrency(); rate != Currency())
                return rate;
        }
    }
    return Currency::FromInteger(1);
}

TMovimentos LerMovimentos(TFirebirdConnection& erp, const TLoja& loja, const TMarca& marca)
{
    const TStatements sql = loja.Edicao == TEdicao::Merrant ? MerrantStatements() : LantixStatements(loja, marca);
    const TFirebirdParams params = ParamsOf(loja, marca.UltimaAtualizacao);
    return {erp.Open(sql.Caixa, params), erp.Open(sql.Geral, params), erp.Open(sql.Venda, params),
            erp.Open(sql.Estoque, params), erp.Open(sql.Consignado, params)};
}
