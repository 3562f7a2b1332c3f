// How much of each product can still be sold, by size.

#include "erp/foundation/Lookup.h"
#include "erp/services/agentor/Query.h"
#include "platform/rtl/Format.h"

namespace {

QString Property(const QString& column)
{
    return Format("(select %s from REPRESENTANTEPROPRIEDADE where RPP_COD = 1)", column);
}

/// The condition that a product's stock comes from one of these sources. Its own letter may refer to one of the
/// company's two defaults, and the second of these to the first.
QString FromSource(const QString& letters)
{
    return Format("decode(PRO_ESR, 'L', %s, 'S', %s, PRO_ESR) in (%s)", Property("RPP_PRP"),
                  Property("iif(RPP_ESR = 'L', RPP_PRP, RPP_ESR)"), letters);
}

/// One kind of rows that adds to a product's quantities or takes from them.
struct TContribution {
    QString BySize;
    QString Total;
    QString Joins = {};
    QString Condition = "1 = 1";
};

QList<TContribution> Contributions()
{
    const QString anyStock = FromSource("'D', 'P', 'C', 'T'");
    return {
        // Gives every product a row.
        {"0", "0"},
        {"PRL_Q## - PRL_R##", "PRL_QTP - PRL_QTR",
         "inner join PRODUTOLOCAL on PRL_EMP = PRO_EMP and PRL_PRO = P.PRO_COD",
         anyStock + " and PRL_FIL = 1 and PRL_LCD = 1"},
        {"-(PEI_Q## - PEI_R## - PEI_C## - PEI_E##)", "-(PEI_QTD - PEI_QTR - PEI_QTC - PEI_QTE)",
         "inner join PEDIDOITENS on PEI_EMP = PRO_EMP and PEI_PRO = P.PRO_COD inner join PEDIDO on PED_COD = PEI_PED",
         anyStock + " and PEI_QTD - PEI_QTP - PEI_QTR - PEI_QTC - PEI_QTE > 0 and " +
             Format("decode(PED_STS, 'D', %s, 'N', %s, 'A', %s) = 'S'", Property("RPP_PDD"), Property("RPP_PDA"),
                    Property("RPP_PDP"))},
        {"V.POS_Q##", "V.POS_QTD",
         "inner join VW_ORDEMPRODUCAO_OPERACAO V on V.PRO_COD = P.PRO_COD "
         "inner join PCPORDEMPRODUCAO O on O.POP_COD = V.POS_POP and O.POP_PRT = V.POS_PRT",
         FromSource("'P', 'T'") +
             " and V.POS_EMP = 1 and V.POS_PRT = 1 and V.POP_TPR = 'N' and V.OPE_TIO = 'N' and O.POP_FIL = 1"},
        {"PDI_S##", "PDI_QTS",
         "inner join PEDIDOCOMPRAITENS on PDI_EMP = PRO_EMP and PDI_PRO = P.PRO_COD "
         "inner join PEDIDOCOMPRA on PDC_COD = PDI_PDC",
         FromSource("'C', 'T'") + " and PDI_QTS > 0 and PDI_STS = 'A' and PDC_FIL = 1 and PDC_STS = 'A' "
                                  "and PDC_SIT is distinct from '3'"},
        {"-PSG_Q##", "-PSG_QTD", "inner join PRODUTOSEGURANCA on PSG_EMP = PRO_EMP and PSG_PRO = P.PRO_COD",
         anyStock + " and " + Property("RPP_PSG") + " = 'S'"},
    };
}

/// `filter` is a condition on MODELO.
QString SqlDisponibilidade(const QString& filter)
{
    QStringList selects;
    for (const TContribution& part : Contributions())
        selects << Format("select P.PRO_COD, P.PRO_MDL, MODELO.MDL_CCP, %s, %s from MODELO "
                          "inner join PRODUTO P on PRO_EMP = MDL_EMP and P.PRO_MDL = MDL_COD %s "
                          "where MDL_EMP = 1 and %s and %s",
                          ForSizes(part.BySize), part.Total, part.Joins, filter, part.Condition);
    return Format("select PRO_COD, PRO_MDL, MDL_CCP, %s, cast(sum(TOTAL) as integer) as PRL_QTP "
                  "from (%s) PARTS (PRO_COD, PRO_MDL, MDL_CCP, %s, TOTAL) group by 1, 2, 3 order by 1",
                  ForSizes("cast(sum(Q##) as integer) as PRL_Q##"), selects.join(" union all "), ForSizes("Q##"));
}

void PadModelo(TFirebirdConnection& erp, TFirebirdParams& params)
{
    const TFirebirdRows empresa = erp.Open("select EMP_NDM from EMPRESA where EMP_COD = 1");
    if (empresa.IsEmpty())
        throw Exception("Empresa 1 não encontrada: falta o número de dígitos do modelo (EMP_NDM).");
    QVariant& modelo = params.first().second;
    modelo = modelo.toString().rightJustified(empresa.Row(0).Field(0).AsInteger(), '0');
}

} // namespace

QList<TQueryMethod> StockMethods()
{
    return {
        {.Name = "GetProdutoLocalPorModelo",
         .Inputs = {{"Modelo", TRestInput::TType::Text}},
         .Sql = SqlDisponibilidade("MODELO.MDL_CCP = " + AnyWidth("Modelo")),
         .Prepare = PadModelo},
        {"GetProdutoLocalPorRepresentante",
         {{"Representante"}},
         SqlDisponibilidade("MDL_COD in (select EPM_MDL from " + PriceListModels + "where " + OwnPriceLists + ')')}};
}
