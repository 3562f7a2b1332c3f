// What a representative has invoiced, what a customer has bought and owes, and what became of orders.

#include "erp/foundation/Lookup.h"
#include "erp/foundation/models/Properties.h"
#include "erp/services/agentor/Query.h"
#include "platform/rtl/DateTime.h"
#include "platform/rtl/Format.h"

namespace {

using enum TRestInput::TType;

const QList<TRestInput> PeriodInputs{{"Representante"}, {"DataInicial", Text}, {"DataFinal", Text}};
const QList<TRestInput> CustomerInputs{{"Representante"}, {"Tipo", Text}, {"Documento", Text}};

const QString InvoicedInPeriod =
    "MOV_EMP = 1 and MOV_SIT not in ('C', 'R') and MOV_MOT in (4, 5) and MOV_TOT > 0 and MOV_REP = :Representante "
    "and MOV_DTF between :DataInicial and :DataFinal";
const QString IsTheCustomer = "COL_TIP = " + AnyWidth("Tipo") + " and COL_INF = " + AnyWidth("Documento");
const QString LinkedCustomers = "CLIENTEREPRESENTANTE inner join COLABORADOR on COL_COD = CLR_CLI ";
const QString IsOwnCustomer =
    "CLR_EMP = 1 and CLR_FIL = 1 and CLR_SIT = 'A' and CLR_REP = :Representante and " + IsTheCustomer;

void ReadPeriod(TFirebirdConnection&, TFirebirdParams& params)
{
    for (auto& [name, value] : params) {
        if (name.startsWith("Data"))
            value = ToQDate(StrToDateTime(value.toString(), "dd/mm/yyyy"));
    }
}

QString FaturamentoVendasSql()
{
    const QStringList columns{
        "MOV_SEQ",
        OrEmpty("MOV_DOC"),
        DateText("MOV_DTE"),
        DateText("MOV_DTF"),
        "MOV_COL, MOV_TOP, MOV_TOT, MOV_ACR, MOV_DES + MOV_DAD + MOV_DSP as MOV_DES",
        "(select sum(MOI_QTD) from MOVIMENTOITENS where MOI_MOV = MOV_COD and MOI_SIT <> 'C') as QUANTIDADE",
        "COL_RAZ",
        OrEmpty("COL_APE"),
        "COL_END",
        OrEmpty("COL_BAI"),
        "COL_CEP, COL_MUN, MUN_NOM, MUN_EST",
        OrEmpty("COL_DDD, COL_FON, COL_DDC, COL_CEL, COL_EMA, COL_CON"),
        "COL_TIP",
        OrEmpty("COL_INF")};
    return Format("select %s from MOVIMENTO left join COLABORADOR on COL_COD = MOV_COL "
                  "left join MUNICIPIO on MUN_COD = COL_MUN where %s order by MOVIMENTO.MOV_DTF",
                  columns.join(", "), InvoicedInPeriod);
}

QString FaturamentoProdutosSql()
{
    const QStringList product{"PRO_COD",
                              "PRO_CCP",
                              "PRO_MDL",
                              "MDL_CCP",
                              "PRO_NOM",
                              "PRO_COR",
                              "COR_NOM",
                              "PRO_GRD",
                              "GRD_NOM",
                              "coalesce(PRO_CLO, 0) as PRO_CLO",
                              "coalesce(CLO_NOM, 'SEM COLECAO') as CLO_NOM"};
    // The product and the names of its sizes.
    QStringList groups;
    for (int column = 1; column <= product.size() + SizeCount; ++column)
        groups << QString::number(column);
    // Each item bears its share of the invoice's discounts and surcharges.
    const QString discountRate =
        "cast(cast(MOV_DES + MOV_DSP + MOV_DAD - MOV_ACR - MOV_OUT as numeric(18, 6)) / MOV_TOP "
        "as numeric(18, 6))";
    const QStringList columns{
        product.join(", "), OrEmpty(ForSizes("GRD_G##")), ForSizes("cast(sum(MOI_Q##) as integer) as MOI_Q##"),
        "cast(sum(MOI_QTD) as numeric(18, 2)) as MOI_QTD, cast(sum(MOI_PRU) as numeric(18, 2)) as MOI_PRU",
        Format("sum(cast(cast(MOI_QTD * MOI_PRU as numeric(18, 2)) * (1 - %s) as numeric(18, 2))) as TOTAL_VENDA",
               discountRate)};
    return Format("select %s from MOVIMENTO inner join MOVIMENTOITENS on MOI_MOV = MOV_COD "
                  "inner join PRODUTO on PRO_EMP = MOV_EMP and PRO_COD = MOI_PRO "
                  "left join MODELO on MDL_EMP = PRO_EMP and MDL_COD = PRO_MDL left join GRADE on GRD_COD = PRO_GRD "
                  "left join COR on COR_COD = PRO_COR left join COLECAO on CLO_COD = PRO_CLO "
                  "where %s and MOV_FIL = 1 and MOV_TOP > 0 and (MOV_LCD <= 1 or (MOV_LCD > 1 and MOV_SIT = 'V')) "
                  "group by %s",
                  columns.join(", "), InvoicedInPeriod, groups.join(", "));
}

/// One of the customer's tables, from which the summary takes its figures.
struct TCustomerRows {
    QString From;

    QString Select(const QString& value, const QString& condition) const
    {
        return Format("(select %s from %s and (%s))", value, From, condition);
    }
    QString Sum(const QString& value, const QString& condition, const QString& name) const
    {
        return Select(Format("coalesce(sum(%s), 0)", value), condition) + " as " + name;
    }
    /// The name has a "%s" for "TOT" and "QTD".
    QString SumAndCount(const QString& value, const QString& condition, const QString& name) const
    {
        return Sum(value, condition, Format(name, "TOT")) + ", " +
               Select(Format("cast(count(%s) as integer)", value), condition) + " as " + Format(name, "QTD");
    }
};

const QString Always = "1 = 1";

QStringList ReceivableFigures()
{
    const TCustomerRows receber{"RECEBER where REC_EMP = 1 and REC_COL = COL_COD"};
    const QString due = "coalesce(REC_DPR, REC_DTV)";
    const QString daysLate = "current_date - (" + due + " + coalesce(CTF_DIA, 0))";
    return {receber.Sum("REC_VLR", Always, "REC_TOT_EMITIDO"),
            receber.Sum("REC_SLD", "REC_SLD > 0", "REC_TOT_ABERTO"),
            receber.Sum("REC_SLD", "REC_SLD > 0 and " + daysLate + " <= 0", "REC_A_VENCER"),
            receber.Sum("REC_SLD", "REC_SLD > 0 and " + daysLate + " > 0", "REC_VENCIDO"),
            receber.Sum("REC_VLR", "REC_SLD = 0", "REC_TOT_PAGO"),
            receber.Sum("REC_VLR", "REC_SLD = 0 and REC_DTP <= " + due, "REC_PAGO_DIA"),
            receber.Sum("REC_VLR", "REC_SLD = 0 and REC_DTP > " + due, "REC_PAGO_ATRASO"),
            receber.Select("cast(coalesce(max(current_date - (REC_DTV + REC_TOL)), 0) as integer)",
                           "REC_SLD > 0 and current_timestamp > " + due + " + REC_TOL") +
                " as REC_ATR"};
}

QStringList ChequeFigures()
{
    const TCustomerRows cheque{"CHEQUE where CHQ_EMP = 1 and CHQ_COL = COL_COD"};
    const QString open = "CHQ_STS in ('1', '4', '6')";
    const QString cleared = "CHQ_STS in ('2', '5') and CHQ_DTV + 5 > current_date";
    const QString bounced = "CHQ_STS = '3' and CHQ_DAC is null";
    const QString settled = "CHQ_STS = '3' and CHQ_DAC is not null and CHQ_DTV + 5 > current_date";
    return {cheque.SumAndCount(
                "CHQ_VLR", Format("CHQ_DTE is not null and (%s or %s or %s or %s)", open, cleared, bounced, settled),
                "CHQ_%s_EMITIDO"),
            cheque.SumAndCount("CHQ_VLR", open, "CHQ_%s_ABERTO"),
            cheque.SumAndCount("CHQ_VLR", cleared, "CHQ_%s_BAIXADO"),
            cheque.SumAndCount("CHQ_VLR", bounced, "CHQ_%s_DEV_S_ACERTO"),
            cheque.SumAndCount("CHQ_VLR", settled, "CHQ_%s_DEV_C_ACERTO")};
}

QStringList SalesFigures()
{
    const TCustomerRows movimento{"MOVIMENTO where MOV_EMP = 1 and MOV_COL = COL_COD and MOV_DTF is not null"};
    const TCustomerRows abatimento{"ABATIMENTOSALDO where ABS_EMP = 1 and ABS_COL = COL_COD"};
    const QString sale = "MOV_MOT in (4, 5)";
    return {DateText(movimento.Select("min(MOV_DTF)", sale), "MOV_PRIMEIRO_VEN_PED"),
            DateText(movimento.Select("max(MOV_DTF)", sale), "MOV_ULTIMO_VEN_PED"),
            movimento.SumAndCount("MOV_TOT", sale + " and MOV_SIT not in ('C', 'R') and MOV_TOT > 0", "MOV_%s_VEN_PED"),
            movimento.SumAndCount("MOV_TOT", "MOV_MOT = 9", "MOV_%s_DEV"),
            abatimento.Sum("ABS_AC1 + ABS_AC2", Always, "ADIANTAMENTO"),
            abatimento.Sum("ABS_DV1 + ABS_DV2", Always, "DEVOLUCAO")};
}

QString HistoricoClienteSql()
{
    return Format("select COL_TIP, COL_INF, %s, CTF_LIM as LIMITE_CREDITO from %s "
                  "left join CLIENTE on CLI_EMP = 1 and CLI_COL = COL_COD "
                  "left join CATEGORIAFINANCEIRA on CTF_EMP = 1 and CTF_COD = CLI_CTF where %s",
                  (ReceivableFigures() + ChequeFigures() + SalesFigures()).join(", "), LinkedCustomers, IsOwnCustomer);
}

QString HistoricoClienteColecaoSql()
{
    const auto sum = [](const QString& motives, const QString& value, const QString& name) {
        return Format("cast(sum(iif(MOV_MOT in (%s), %s, 0)) as numeric(18, 5)) as %s", motives, value, name);
    };
    // The app knows the first column by the name that Firebird makes up for it.
    return Format(
        "select coalesce(CLO_COD, 0), coalesce(CLO_NOM, 'SEM COLECAO') as CLO_NOM, %s, %s, %s, %s from %s "
        "inner join MOVIMENTO on MOV_EMP = 1 and MOV_COL = COL_COD inner join MOVIMENTOITENS on MOI_MOV = MOV_COD "
        "left join PRODUTO on PRO_EMP = MOV_EMP and PRO_COD = MOI_PRO left join COLECAO on CLO_COD = PRO_CLO "
        "where %s and MOV_MOT in (4, 5, 9) and MOV_SIT <> 'C' group by 1, 2 order by 1",
        sum("4, 5", "MOI_QTD", "QTD_COMPRA"), sum("9", "MOI_QTD", "QTD_DEVOLUCAO"), sum("4, 5", "1", "NRO_COMPRA"),
        sum("9", "1", "NRO_DEVOLUCAO"), LinkedCustomers, IsOwnCustomer);
}

QString PedidoVendaSql()
{
    return Format(
        "select %s, PED_SEQ, PED_QTD as QUANTIDADE, PED_TOT as VALOR, PED_QTE as ENTREGA, "
        "PED_QTD - PED_QTE as FALTA, PED_STS as STATUS from PEDIDO inner join COLABORADOR on COL_COD = PED_COL "
        "where PED_EMP = 1 and PED_QTE < PED_QTD and PED_REP = :Representante and %s order by PED_DTE",
        DateText("PED_DTE", "EMISSAO"), IsTheCustomer);
}

QString SituacaoPedidoSql()
{
    return Format("select PED_SEQ, PED_UAT, PED_STS, %s, %s, %s from PEDIDO left join PEDIDOITENS on PEI_PED = PED_COD "
                  "left join MOVIMENTOITENS on MOI_PEI = PEI_COD left join MOVIMENTO on MOV_COD = MOI_MOV "
                  "where PED_EMP = 1 and PED_RDS = :DispositivoOrigem and PED_REP = :Representante "
                  "and PED_UAT > :UAM and PED_UAT <= :UPTO group by 1, 2, 3, 4",
                  OrEmpty("PED_OST"), DateText("min(MOV_DTF)", "MOV_DTF"), DateText("min(MOV_DTP)", "MOV_DTP"));
}

} // namespace

QList<TQueryMethod> HistoryMethods()
{
    return {
        {.Name = "GetFaturamentoVendas", .Inputs = PeriodInputs, .Sql = FaturamentoVendasSql(), .Prepare = ReadPeriod},
        {.Name = "GetFaturamentoProdutos",
         .Inputs = PeriodInputs,
         .Sql = FaturamentoProdutosSql(),
         .Prepare = ReadPeriod,
         .ErrorFile = "logTorvaleRepresentanteGet.txt"},
        {"GetHistoricoCliente", CustomerInputs, HistoricoClienteSql()},
        {"GetHistoricoClienteColecao", CustomerInputs, HistoricoClienteColecaoSql()},
        {"GetHistoricoClientePedidoVenda", CustomerInputs, PedidoVendaSql()},
        {"GetSituacaoPedidoMovimento",
         {{"Representante"}, {"DispositivoOrigem"}, {"UAM"}},
         SituacaoPedidoSql(),
         "select max(PED_UAT) from PEDIDO"}};
}
