#include "tests/erp/services/agentor/Fixture.h"

#include "erp/services/agentor/Query.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

const QString Customer = "insert into COLABORADOR (COL_COD, COL_TIP, COL_INF, COL_RAZ, COL_MUN, COL_DTI) "
                         "values (5, 'CPF', '55', 'ANA', 2, date '1980-02-01');"
                         "insert into CLIENTEREPRESENTANTE (CLR_EMP, CLR_FIL, CLR_CLI, CLR_REP) values (1, 1, 5, 3);"
                         "insert into CLIENTE (CLI_EMP, CLI_COL, CLI_CTF) values (1, 5, 1);";

QString Sizes(const QString& prefix)
{
    return ForSizes(prefix + "##").remove(',');
}

TEST_F(Agentor, EveryDownloadHasItsColumnsInTheOrderThatTheAppKnows)
{
    const QString stock = "PRO_COD PRO_MDL MDL_CCP " + Sizes("PRL_Q") + " PRL_QTP";
    const std::pair<QString, QString> cases[] = {
        {"GetEstado/3", "EST_SIG EST_NOM"},
        {"GetMunicipio/3", "MUN_COD MUN_NOM MUN_EST"},
        {"GetCliente/3/0",
         "COL_TIP COL_INF COL_APE COL_RAZ COL_NMF COL_INE COL_INM COL_DTI COL_END COL_NRO COL_CPL COL_BAI COL_MUN "
         "COL_CEP "
         "COL_DDD COL_FON COL_DDC COL_CEL COL_EMA COL_WEB COL_CON COL_ICM CLI_OB1 CLI_OB2 CLI_EEN CLI_ENU CLI_ECP "
         "CLI_EBA "
         "CLI_EMU CLI_ECE CLI_CEN CLI_CNU CLI_CCP CLI_CBA CLI_CMU CLI_CCE CLI_CPP COL_CXP CLI_DTI COL_UAC CLR_SIT "
         "ULTIMO_PEDIDO"},
        {"GetPauta/3", "EPT_PAT EPT_NOM EPT_SIT EPT_DTV EPT_VEDR"},
        {"GetGrade", "GRD_COD GRD_NOM " + Sizes("GRD_G")},
        {"GetPack", "PAK_COD PAK_NOM PAK_QTD PAK_DTI PAK_DTF PAK_SIT PAK_VDA PAK_NOT PAK_MSG"},
        {"GetCor/3/0", "COR_COD COR_NOM"},
        {"GetGrupo/3/0", "GRU_COD GRU_NOM"},
        {"GetSubGrupo/3/0", "SGR_GRU SGR_COD SGR_NOM"},
        {"GetColecao/3/0", "CLO_COD CLO_NOM"},
        {"GetProduto/3/0",
         "PRO_COD PRO_CCP PRO_NOM PRO_APE PRO_UND PRO_SIT PRO_ESR MDL_CCP PRO_COR PRO_GRU PRO_SGR PRO_CLO PRO_GRD " +
             Sizes("PRO_G") + " PRO_UAT PRO_QMR"},
        {"GetPautaProduto/3/0", "PPT_PAT PPT_PRO PPT_PRV PPT_PRP PPT_SIT"},
        {"GetPautaProdutoTamanho/3/0", "PPT_PAT PPT_PRO PPT_TAM PPT_PRV PPT_PRP SIT"},
        {"GetPautaProdutoPack/3/0", "PPP_PAT PPP_PAK PAK_QTD SIT MDL_CCP PPP_PRO PPP_TAM PPP_VLR PPP_UAT"},
        {"GetFormaPagto", "FPA_COD FPA_NOM"},
        {"GetCategoriaFiscal", "CGF_COD CGF_NOM"},
        {"GetCondicaoPagto/1", "CDP_COD CDP_NOM EPC_DES EPC_LIB EPC_ACR"},
        {"GetPautaLimiteDesconto/1", "EPL_DTI EPL_DTF EPL_PER"},
        {"GetPautaPrazoEntrega/1", "EPE_DTA EPE_DES"},
        {"GetProdutoLocalPorModelo/10", stock},
        {"GetProdutoLocalPorRepresentante/3", stock},
        {"GetFaturamentoVendas/3/01%2F03%2F2024/20%2F03%2F2024",
         "MOV_SEQ MOV_DOC MOV_DTE MOV_DTF MOV_COL MOV_TOP MOV_TOT MOV_ACR MOV_DES QUANTIDADE COL_RAZ COL_APE COL_END "
         "COL_BAI COL_CEP COL_MUN MUN_NOM MUN_EST COL_DDD COL_FON COL_DDC COL_CEL COL_EMA COL_CON COL_TIP COL_INF"},
        {"GetFaturamentoProdutos/3/01%2F03%2F2024/20%2F03%2F2024",
         "PRO_COD PRO_CCP PRO_MDL MDL_CCP PRO_NOM PRO_COR COR_NOM PRO_GRD GRD_NOM PRO_CLO CLO_NOM " + Sizes("GRD_G") +
             ' ' + Sizes("MOI_Q") + " MOI_QTD MOI_PRU TOTAL_VENDA"},
        {"GetHistoricoCliente/3/CPF/55",
         "COL_TIP COL_INF REC_TOT_EMITIDO REC_TOT_ABERTO REC_A_VENCER REC_VENCIDO REC_TOT_PAGO REC_PAGO_DIA "
         "REC_PAGO_ATRASO REC_ATR CHQ_TOT_EMITIDO CHQ_QTD_EMITIDO CHQ_TOT_ABERTO CHQ_QTD_ABERTO CHQ_TOT_BAIXADO "
         "CHQ_QTD_BAIXADO CHQ_TOT_DEV_S_ACERTO CHQ_QTD_DEV_S_ACERTO CHQ_TOT_DEV_C_ACERTO CHQ_QTD_DEV_C_ACERTO "
         "MOV_PRIMEIRO_VEN_PED MOV_ULTIMO_VEN_PED MOV_TOT_VEN_PED MOV_QTD_VEN_PED MOV_TOT_DEV MOV_QTD_DEV ADIANTAMENTO "
         "DEVOLUCAO LIMITE_CREDITO"},
        {"GetHistoricoClienteColecao/3/CPF/55", "COALESCE CLO_NOM QTD_COMPRA QTD_DEVOLUCAO NRO_COMPRA NRO_DEVOLUCAO"},
        {"GetHistoricoClientePedidoVenda/3/CPF/55", "EMISSAO PED_SEQ QUANTIDADE VALOR ENTREGA FALTA STATUS"},
        {"GetSituacaoPedidoMovimento/3/12/0", "PED_SEQ PED_UAT PED_STS PED_OST MOV_DTF MOV_DTP"}};
    for (const auto& [call, columns] : cases) {
        const QJsonValue result = Call(call);
        EXPECT_EQ(result[0].toString(), "") << call;
        EXPECT_EQ(JsonLines(result[1]["table"], "0").join(' '), columns);
        // The app was never seen to get a BIGINT.
        EXPECT_THAT(JsonLines(result[1]["table"], "1"), testing::Each(testing::AnyOf("1", "6", "8"))) << call;
    }
    EXPECT_THAT(JsonLines(Call("GetProduto/3/0")[1]["table"], "0 1 3 6").mid(1, 5),
                ElementsAre("PRO_CCP 1 0 20", "PRO_NOM 1 0 50", "PRO_APE 1 0 15", "PRO_UND 1 0 3", "PRO_SIT 1 31 1"));
}

TEST_F(Agentor, CustomersAndPlacesAreThoseOfTheRepresentativesStates)
{
    Run(Customer +
        "insert into PEDIDO (PED_COD, PED_EMP, PED_COL, PED_REP, PED_DTE) values (1, 1, 5, 3, '2024-03-20')");
    EXPECT_THAT(Rows("GetEstado/3", "EST_SIG"), UnorderedElementsAre("SP", "PR"));
    const QString columns = "COL_RAZ COL_APE COL_DTI COL_NRO CLI_ENU CLR_SIT ULTIMO_PEDIDO";
    EXPECT_THAT(Rows("GetCliente/3/0", columns), ElementsAre("ANA  1980-02-01 0 - A 2024-03-20"));
    EXPECT_THAT(Rows("GetCliente/3/" + Rows("GetCliente/3/0", "COL_UAC").value(0)), IsEmpty());

    Run("insert into CLIENTEHISTORICO values (1, 1, 5, null, current_date)");
    EXPECT_THAT(Rows("GetCliente/3/0", "CLR_SIT"), ElementsAre("I"));
    Run("update REPRESENTANTE set REP_UFA = ''");
    EXPECT_THAT(Rows("GetMunicipio/3") + Rows("GetCliente/3/0") + Rows("GetEstado/4"), IsEmpty());
}

TEST_F(Agentor, ProductsComeByModelOrByPackWithThePriceOfTheirColourAndSize)
{
    const QString size = "insert into EMPRESAPAUTAMODELOTAMANHO values (1, 1, 10, %1, 0);";
    Run("delete from EMPRESAPAUTAMODELOARTIGO where EPM_MDL = 20; insert into EMPRESAPAUTAMODELOARTIGOEXC values (1, "
        "1, 20);" +
        size.arg("1, 0, 50, 45.5, 'A'") + size.arg("0, 1, 10, 0, 'A'") + size.arg("0, 2, 20, 0, 'A'") +
        size.arg("1, 2, 22, 0, 'A'") + size.arg("1, 3, 33, 0, 'I'") +
        "insert into PACK (PAK_COD, PAK_QTD, PAK_MSG) values (1, 6, lpad('', 1200, 'ç'));"
        "insert into EMPRESAPAUTAPRODUTOPACK select 1, 1, 1, PRO_COD, 1, 9.9, 'I', 0 from PRODUTO");

    EXPECT_THAT(Rows("GetProduto/3/0", "PRO_COD PRO_NOM PRO_SIT"), ElementsAre("101 CAMISA A", "201 CALCA I"));
    EXPECT_THAT(Rows("GetCor/3/0"), ElementsAre("1 AZUL", "1 AZUL"));
    EXPECT_THAT(Rows("GetPautaProduto/3/0"), ElementsAre("1 101 50 45.5 A", "1 201 0 0 I"));
    EXPECT_THAT(Rows("GetPautaProdutoTamanho/3/0", "PPT_TAM PPT_PRV SIT"),
                UnorderedElementsAre("1 10 A", "2 22 A", "2 22 A", "3 0 I"));
    EXPECT_THAT(Rows("GetPautaProdutoPack/3/0", "PPP_PRO SIT PPP_VLR"), UnorderedElementsAre("101 I 9.9", "201 I 9.9"));
    EXPECT_THAT(Rows("GetPack", "PAK_MSG"), ElementsAre(QString(1000, u'ç')));
    EXPECT_THAT(Rows("GetProduto/3/1000") + Rows("GetProduto/4/0"), IsEmpty());
}

TEST_F(Agentor, ADownloadWaitsForAnOpenChangeAndThenAnswersWhatIsCommitted)
{
    Start();
    const auto late = Firebird.Connect(Path);
    late->StartTransaction();
    late->ExecSQL("update PRODUTO set PRO_APE = 'LATE' where PRO_COD = 101");
    Run("update PRODUTO set PRO_APE = 'SOON' where PRO_COD = 201");

    const auto start = std::chrono::steady_clock::now();
    EXPECT_THAT(Rows("GetProduto/3/0", "PRO_APE"), UnorderedElementsAre("", "SOON"));
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(500));
}

TEST_F(Agentor, AProductsSourceDecidesWhatCountsAsAvailable)
{
    Run("insert into REPRESENTANTEPROPRIEDADE (RPP_COD, RPP_PRP, RPP_ESR, RPP_PDA, RPP_PSG) values (1, 'T', 'P', 'S', "
        "'S');"
        "insert into PRODUTOLOCAL (PRL_EMP, PRL_FIL, PRL_LCD, PRL_PRO, PRL_Q02, PRL_R02, PRL_QTP, PRL_QTR) "
        "values (1, 1, 1, 101, 60, 10, 60, 10);"
        "insert into PEDIDO (PED_COD, PED_STS) values (1, 'N'); insert into PEDIDO (PED_COD, PED_STS) values (2, 'D');"
        "insert into PEDIDOITENS (PEI_COD, PEI_PED, PEI_EMP, PEI_PRO, PEI_Q02, PEI_QTD) "
        "select PED_COD, PED_COD, 1, 101, 4, 4 from PEDIDO;"
        "insert into PRODUTOSEGURANCA (PSG_EMP, PSG_PRO, PSG_Q02, PSG_QTD) values (1, 101, 1, 1);"
        "insert into PCPORDEMPRODUCAO values (1, 1, 1); insert into VW_ORDEMPRODUCAO_OPERACAO "
        "(POS_EMP, POS_POP, POS_PRT, PRO_COD, POP_TPR, OPE_TIO, POS_Q02, POS_QTD) values (1, 1, 1, 101, 'N', 'N', 100, "
        "100);"
        "insert into PEDIDOCOMPRA values (1, 1, 'A', '1'); insert into PEDIDOCOMPRAITENS "
        "(PDI_PDC, PDI_EMP, PDI_PRO, PDI_S02, PDI_QTS, PDI_STS) values (1, 1, 101, 1000, 1000, 'A')");
    const std::pair<QString, int> cases[] = {{"N", 0}, {"D", 45}, {"C", 1045}, {"S", 145}, {"L", 1145}};
    for (const auto& [source, available] : cases) {
        Run("update PRODUTO set PRO_ESR = '" + source + "'");
        EXPECT_THAT(Rows("GetProdutoLocalPorModelo/10", "PRO_COD PRL_Q01 PRL_Q02 PRL_QTP"),
                    ElementsAre(QString("101 0 %1 %1").arg(available)));
    }
    EXPECT_THAT(Rows("GetProdutoLocalPorRepresentante/3", "PRO_COD PRL_QTP"), ElementsAre("101 1145", "201 0"));
    EXPECT_THAT(Rows("GetProdutoLocalPorModelo/" + QString(300, '1')), IsEmpty());
}

TEST_F(Agentor, InvoicesOrdersAndDebtsMakeUpTheHistory)
{
    Run(Customer +
        "insert into CATEGORIAFINANCEIRA (CTF_EMP, CTF_COD, CTF_DIA, CTF_LIM) values (1, 1, 5, 900);"
        "insert into PEDIDO (PED_COD, PED_EMP, PED_SEQ, PED_COL, PED_REP, PED_RDS, PED_QTD, PED_QTE, PED_TOT, PED_STS, "
        "PED_DTE) values (1, 1, 7, 5, 3, 12, 5, 3, 50, 'A', '2024-03-01');"
        "insert into PEDIDOITENS (PEI_COD, PEI_PED) values (1, 1);"
        "insert into MOVIMENTO (MOV_COD, MOV_EMP, MOV_FIL, MOV_LCD, MOV_MOT, MOV_SIT, MOV_COL, MOV_REP, MOV_DTF, "
        "MOV_TOP, "
        "MOV_TOT, MOV_DES, MOV_DAD) values (1, 1, 1, 1, 4, 'S', 5, 3, '2024-03-20', 30, 20, 6, 4);"
        "insert into MOVIMENTOITENS (MOI_COD, MOI_MOV, MOI_PRO, MOI_Q01, MOI_QTD, MOI_PRU, MOI_SIT, MOI_PEI) "
        "values (1, 1, 101, 3, 3, 10, 'S', 1);"
        "insert into RECEBER (REC_COD, REC_EMP, REC_COL, REC_VLR, REC_SLD, REC_DTV) values (1, 1, 5, 1, 1, "
        "current_date - 2);"
        "insert into RECEBER (REC_COD, REC_EMP, REC_COL, REC_VLR, REC_SLD, REC_DTV) values (2, 1, 5, 2, 2, "
        "'2024-01-01');"
        "insert into RECEBER (REC_COD, REC_EMP, REC_COL, REC_VLR, REC_DTV, REC_DPR, REC_DTP) "
        "values (3, 1, 5, 4, '2024-01-01', '2024-01-09', '2024-01-09');"
        "insert into CHEQUE (CHQ_EMP, CHQ_COD, CHQ_COL, CHQ_VLR, CHQ_STS, CHQ_DTE, CHQ_DTV) "
        "select 1, MUN_COD, 5, MUN_COD, MUN_COD, '2024-01-01', '2024-01-01' from MUNICIPIO where MUN_COD < 4");

    const QString period = "/3/20%2F03%2F2024/20%2F03%2F2024";
    EXPECT_THAT(Rows("GetFaturamentoVendas" + period, "MOV_DTE MOV_DTF MOV_DES QUANTIDADE MUN_NOM"),
                ElementsAre(" 2024-03-20 10 3 CURITIBA"));
    EXPECT_THAT(Rows("GetFaturamentoProdutos" + period, "CLO_NOM GRD_G01 MOI_Q01 TOTAL_VENDA"),
                ElementsAre("SEM COLECAO P 3 20"));
    EXPECT_THAT(Rows("GetHistoricoCliente/3/CPF/55", "REC_TOT_EMITIDO REC_A_VENCER REC_VENCIDO REC_PAGO_DIA "
                                                     "CHQ_TOT_EMITIDO CHQ_QTD_EMITIDO CHQ_TOT_DEV_S_ACERTO "
                                                     "MOV_ULTIMO_VEN_PED MOV_TOT_VEN_PED DEVOLUCAO LIMITE_CREDITO"),
                ElementsAre("7 1 2 4 4 2 3 2024-03-20 20 0 900"));
    EXPECT_THAT(Rows("GetHistoricoClienteColecao/3/CPF/55"), ElementsAre("0 SEM COLECAO 3 0 1 0"));
    EXPECT_THAT(Rows("GetHistoricoClientePedidoVenda/3/CPF/55"), ElementsAre("2024-03-01 7 5 50 3 2 A"));
    EXPECT_THAT(Rows("GetSituacaoPedidoMovimento/3/12/0", "PED_SEQ MOV_DTF MOV_DTP"), ElementsAre("7 2024-03-20 "));
    EXPECT_THAT(Rows("GetHistoricoCliente/3/PASSPORT/55") + Rows("GetHistoricoCliente/3/CPF/'" + QString(300, '5')),
                IsEmpty());

    EXPECT_TRUE(Rows("GetFaturamentoProdutos/3/31%2F02%2F2024/x").value(0).startsWith("Erro: "));
    EXPECT_TRUE(Home.Read("logTorvaleRepresentanteGet.txt")
                    .startsWith("ErroSQL: GetFaturamentoProdutos\r\n       : Representante = 3\r\n"
                                "       :   DataInicial = 31/02/2024\r\n       :     DataFinal = x\r\nmessage: "));
    EXPECT_EQ(Home.Log(TEnumSistema::Agentor).filter("GetFaturamentoProdutos --> ").size(), 1);
}

} // namespace
