// What the app keeps a copy of: reference data, customers, products and prices.

#include "erp/services/agentor/Query.h"
#include "platform/rtl/Format.h"

namespace {

const TRestInput Representante{"Representante"};
const TRestInput Pauta{"Pauta"};
const TRestInput UAP{"UAP"};

/// The condition that a column holds one of the codes in REP_UFA, which has commas, and maybe blanks, between them.
QString EstadosRepresentante(const QString& column)
{
    return Format("%0:s <> '' and position(',' || trim(%0:s) || ',', (select ',' || replace(REP_UFA, ' ', '') || ',' "
                  "from REPRESENTANTE where REP_EMP = 1 and REP_COL = :Representante)) > 0",
                  column);
}

QString ClienteSql()
{
    const QStringList columns{
        "COL_TIP",
        OrEmpty("COL_INF, COL_APE"),
        "COL_RAZ",
        OrEmpty("COL_NMF, COL_INE, COL_INM"),
        DateText("COL_DTI"),
        "COL_END, coalesce(COL_NRO, 0) as COL_NRO",
        OrEmpty("COL_CPL, COL_BAI"),
        "COL_MUN, COL_CEP",
        OrEmpty("COL_DDD, COL_FON, COL_DDC, COL_CEL, COL_EMA, COL_WEB, COL_CON"),
        "COL_ICM",
        OrEmpty("CLI_OB1, CLI_OB2, CLI_EEN"),
        "CLI_ENU",
        OrEmpty("CLI_ECP, CLI_EBA"),
        "CLI_EMU",
        OrEmpty("CLI_ECE, CLI_CEN"),
        "CLI_CNU",
        OrEmpty("CLI_CCP, CLI_CBA"),
        "CLI_CMU",
        OrEmpty("CLI_CCE, CLI_CPP, COL_CXP"),
        AsVarChar("''", 10, "CLI_DTI"),
        "COL_UAC",
        AsVarChar("iif(CLH_DTF is null, CLR_SIT, 'I')", 1, "CLR_SIT"),
        DateText(
            "(select max(PED_DTE) from PEDIDO where PED_EMP = CLR_EMP and PED_COL = COL_COD and PED_REP = CLR_REP)",
            "ULTIMO_PEDIDO")};
    return "select " + columns.join(", ") +
           " from CLIENTEREPRESENTANTE inner join COLABORADOR on COL_COD = CLR_CLI "
           "inner join MUNICIPIO on MUN_COD = COL_MUN "
           "left join CLIENTE on CLI_EMP = CLR_EMP and CLI_COL = COL_COD "
           "left join CLIENTEHISTORICO on CLH_EMP = CLR_EMP and CLH_FIL = CLR_FIL and CLH_COL = COL_COD "
           "where CLR_EMP = 1 and CLR_FIL = 1 and CLR_REP = :Representante and COL_UAC > :UAC and COL_UAC <= :UPTO "
           "and " +
           EstadosRepresentante("MUN_EST");
}

// The two ways in which products reach a representative.
const QString ByModel = PriceListModels + "inner join PRODUTO on PRO_EMP = EPM_EMP and PRO_MDL = EPM_MDL ";
const QString ByPack =
    "REPRESENTANTEEMPRESAPAUTA "
    "inner join EMPRESAPAUTAPRODUTOPACK on PPP_EMP = REE_EMP and PPP_PAT = REE_PAT and PPP_SIT = 'I' "
    "inner join PRODUTO on PRO_EMP = PPP_EMP and PRO_COD = PPP_PRO ";

QString ChangedProducts(const QString& columns, const QString& way, const QString& join)
{
    return Format("select distinct %s from %s %s where %s and PRO_TIP = 'P' and PRO_UAT > :UAP", columns, way, join,
                  OwnPriceLists);
}

TQueryMethod Attribute(const QString& name, const QString& columns, const QString& join)
{
    return {name,
            {Representante, UAP},
            ChangedProducts(columns, ByModel, join) + " union all " + ChangedProducts(columns, ByPack, join)};
}

QString ProdutoSql()
{
    const auto select = [](const QString& way, const QString& situacao) {
        const QString columns =
            Format("PRO_COD, PRO_CCP, MDL_NOM as PRO_NOM, %s, PRO_UND, %s as PRO_SIT, PRO_ESR, MDL_CCP, "
                   "PRO_COR, PRO_GRU, PRO_SGR, PRO_CLO, PRO_GRD, %s, PRO_UAT, PRO_QMR",
                   OrEmpty("PRO_APE"), situacao, ForSizes("PRO_G##"));
        return ChangedProducts(columns, way, "left join MODELO on MDL_EMP = PRO_EMP and MDL_COD = PRO_MDL") +
               " and PRO_UAT <= :UPTO";
    };
    return select(ByModel, "PRO_SIT") + " union all " + select(ByPack, "'I'") + " and not exists (select 1 from " +
           PriceListModels + "where REE_EMP = 1 and REE_FIL = 1 and REE_REP = :Representante and EPM_MDL = PRO_MDL)";
}

QString PautaProdutoSql()
{
    return Format(
        "select EPM_PAT as PPT_PAT, PRO_COD as PPT_PRO, coalesce(PMT_PRV, EPM_PRV) as PPT_PRV, "
        "coalesce(PMT_PRP, EPM_PRP) as PPT_PRP, %1:s from PRODUTO "
        "inner join EMPRESAPAUTAMODELOARTIGO on EPM_EMP = PRO_EMP and EPM_MDL = PRO_MDL "
        "inner join REPRESENTANTEEMPRESAPAUTA on REE_EMP = EPM_EMP and REE_PAT = EPM_PAT "
        "left join EMPRESAPAUTAMODELOTAMANHO on PMT_EMP = PRO_EMP and PMT_PAT = EPM_PAT and PMT_MDL = EPM_MDL "
        "and PMT_COR = PRO_COR and PMT_TAM = 0 and PMT_SIT = 'A' where %0:s "
        "union all select EPME_PAT, PRO_COD, 0, 0, 'I' from PRODUTO "
        "inner join EMPRESAPAUTAMODELOARTIGOEXC on EPME_EMP = PRO_EMP and EPME_MDL = PRO_MDL "
        "inner join REPRESENTANTEEMPRESAPAUTA on REE_EMP = EPME_EMP and REE_PAT = EPME_PAT where %0:s",
        OwnPriceLists + " and PRO_UAT > :UAP",
        AsVarChar("iif(coalesce(PMT_PRV, EPM_PRV) = 0, 'I', PRO_SIT)", 1, "PPT_SIT"));
}

/// A is the size's row that changed, T its counterpart: the row of the product's colour when A is for all colours,
/// and the other way round. An active row of the colour goes first.
QString PautaProdutoTamanhoSql()
{
    const auto chosen = [](const QString& column, const QString& missing) {
        return Format("iif((A.PMT_COR > 0 and A.PMT_SIT = 'A') or (A.PMT_COR = 0 and coalesce(T.PMT_SIT, 'I') = 'I'), "
                      "A.%0:s, coalesce(T.%0:s, %1:s))",
                      column, missing);
    };
    return Format(
        "select EPM_PAT as PPT_PAT, PRO_COD as PPT_PRO, A.PMT_TAM as PPT_TAM, %s as PPT_PRV, %s as PPT_PRP, %s "
        "from REPRESENTANTEEMPRESAPAUTA "
        "inner join EMPRESAPAUTAMODELOARTIGO on EPM_EMP = REE_EMP and EPM_PAT = REE_PAT "
        "inner join EMPRESAPAUTAMODELOTAMANHO A on A.PMT_EMP = EPM_EMP and A.PMT_PAT = EPM_PAT "
        "and A.PMT_MDL = EPM_MDL "
        "inner join PRODUTO on PRO_EMP = EPM_EMP and PRO_MDL = EPM_MDL and A.PMT_COR in (0, PRO_COR) "
        "left join EMPRESAPAUTAMODELOTAMANHO T on T.PMT_EMP = A.PMT_EMP and T.PMT_PAT = A.PMT_PAT "
        "and T.PMT_MDL = A.PMT_MDL and T.PMT_TAM = A.PMT_TAM and T.PMT_COR = iif(A.PMT_COR = 0, PRO_COR, 0) "
        "where %s and A.PMT_TAM > 0 and A.PMT_UAT > :UAP",
        chosen("PMT_PRV", "0"), chosen("PMT_PRP", "0"), AsVarChar(chosen("PMT_SIT", "'I'"), 1, "SIT"), OwnPriceLists);
}

QString PautaProdutoPackSql()
{
    return Format("select PPP_PAT, PPP_PAK, PAK_QTD, %s, MDL_CCP, PPP_PRO, PPP_TAM, PPP_VLR, PPP_UAT "
                  "from EMPRESAPAUTAPRODUTOPACK inner join PACK on PAK_COD = PPP_PAK "
                  "inner join PRODUTO on PRO_EMP = PPP_EMP and PRO_COD = PPP_PRO "
                  "inner join REPRESENTANTEEMPRESAPAUTA on REE_EMP = PRO_EMP and REE_PAT = PPP_PAT "
                  "left join MODELO on MDL_EMP = PRO_EMP and MDL_COD = PRO_MDL "
                  "where %s and PPP_UAT > :UAT and PPP_UAT <= :UPTO",
                  AsVarChar("iif(PAK_SIT = 'A', PPP_SIT, 'I')", 1, "SIT"), OwnPriceLists);
}

QList<TQueryMethod> ReferenceMethods()
{
    return {
        {"GetEstado", {Representante}, "select EST_SIG, EST_NOM from ESTADO where " + EstadosRepresentante("EST_SIG")},
        {"GetMunicipio",
         {Representante},
         "select MUN_COD, MUN_NOM, MUN_EST from MUNICIPIO where " + EstadosRepresentante("MUN_EST")},
        {"GetGrade", {}, Format("select GRD_COD, GRD_NOM, %s from GRADE", OrEmpty(ForSizes("GRD_G##")))},
        // A cast would not cut the message, but raise.
        {"GetPack",
         {},
         Format("select PAK_COD, PAK_NOM, PAK_QTD, %s, %s, PAK_SIT, PAK_VDA, PAK_NOT, %s from PACK",
                DateText("PAK_DTI"), DateText("PAK_DTF"),
                AsVarChar("coalesce(substring(PAK_MSG from 1 for 1000), '')", 1000, "PAK_MSG"))},
        {"GetFormaPagto", {}, "select FPA_COD, FPA_NOM from FORMAPAGTO where FPA_COD > 0 and FPA_PAL = 'S'"},
        {"GetCategoriaFiscal", {}, "select CGF_COD, CGF_NOM from CATEGORIAFISCAL"},
        {"GetPauta",
         {Representante},
         Format("select EPT_PAT, EPT_NOM, EPT_SIT, %s, %s from REPRESENTANTEEMPRESAPAUTA "
                "inner join EMPRESAPAUTA on EPT_EMP = REE_EMP and EPT_PAT = REE_PAT where %s",
                DateText("EPT_DTV"), AsVarChar("'DESATIVADO'", 10, "EPT_VEDR"), OwnPriceLists)},
        {"GetCondicaoPagto",
         {Pauta},
         "select CDP_COD, CDP_NOM, EPC_DES, EPC_LIB, EPC_ACR from EMPRESAPAUTACONDICAO "
         "inner join CONDICAOPAGTO on CDP_COD = EPC_CDP where EPC_EMP = 1 and EPC_PAT = :Pauta and EPC_PAL = 'S'"},
        {"GetPautaLimiteDesconto",
         {Pauta},
         Format("select %s, %s, EPL_PER from EMPRESAPAUTALIMITEDES where EPL_EMP = 1 and EPL_PAT = :Pauta",
                DateText("EPL_DTI"), DateText("EPL_DTF"))},
        {"GetPautaPrazoEntrega",
         {Pauta},
         Format("select %s, EPE_DES from EMPRESAPAUTAENTREGA where EPE_EMP = 1 and EPE_PAT = :Pauta",
                DateText("EPE_DTA"))},
    };
}

} // namespace

QList<TQueryMethod> CatalogueMethods()
{
    return ReferenceMethods() +
           QList<TQueryMethod>{
               {"GetCliente", {Representante, {"UAC"}}, ClienteSql(), "select max(COL_UAC) from COLABORADOR"},
               Attribute("GetCor", "COR_COD, COR_NOM", "left join COR on COR_COD = PRO_COR"),
               Attribute("GetGrupo", "GRU_COD, GRU_NOM", "inner join GRUPO on GRU_COD = PRO_GRU"),
               Attribute("GetSubGrupo", "SGR_GRU, SGR_COD, SGR_NOM",
                         "inner join SUBGRUPO on SGR_GRU = PRO_GRU and SGR_COD = PRO_SGR"),
               Attribute("GetColecao", "CLO_COD, CLO_NOM", "inner join COLECAO on CLO_COD = PRO_CLO"),
               {"GetProduto", {Representante, UAP}, ProdutoSql(), "select max(PRO_UAT) from PRODUTO"},
               {"GetPautaProduto", {Representante, UAP}, PautaProdutoSql()},
               {"GetPautaProdutoTamanho", {Representante, UAP}, PautaProdutoTamanhoSql()},
               {"GetPautaProdutoPack",
                {Representante, {"UAT"}},
                PautaProdutoPackSql(),
                "select max(PPP_UAT) from EMPRESAPAUTAPRODUTOPACK"},
           };
}
