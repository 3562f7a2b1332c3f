#include "erp/services/corvane/Corvane.h"
#include "platform/archive/Zip.h"
#include "tests/support/central/FakeCentralService.h"
#include "tests/support/erp/TestHome.h"
#include "tests/support/http/JsonLines.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

using namespace std::chrono_literals;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

const QString Upload = "SetTorvaleMaloteBusinessByte";

class CorvaneOn : public testing::Test {
protected:
    explicit CorvaneOn(TTestDatabase edition) : Path(Firebird.Create(edition))
    {
        Central.StoreIn(Home.Settings());
        Central.Answer(Upload, QString("0;ok"));
        Home.AddProgram(TEnumSistema::Corvane);
        Home.AddStation(Firebird.Server(), Path, {{"FILIAL", 2}, {"BUSINESS", "S"}});
        Home.SetTimer("CORVANE", 1);
    }

    /// Statements separated by ";", in which TODAY is the date.
    void Run(QString script) { RunScript(*Erp, script.replace("TODAY", "current_date")); }
    QStringList Column(const QString& sql) { return SelectLines(*Erp, sql); }

    /// The bundles that one tick sends.
    QList<QJsonObject> Tick()
    {
        const qsizetype earlier = Central.Calls(Upload).size();
        const auto frame = Home.CreateFrame(TEnumSistema::Corvane);
        const TServiceThread thread(*frame);
        TCorvane(thread, 1s).TimerTimer();

        QList<QJsonObject> bundles;
        for (const TCentralCall& call : Central.Calls(Upload).sliced(earlier)) {
            const TZipItem item = UnzipFromMemory(call.Parameter<QByteArray>("maloteByte")).value(0);
            EXPECT_EQ(item.Path, "mMaloteBusiness.json");
            LastJson = item.Content;
            bundles << QJsonDocument::fromJson(item.Content).object();
        }
        return bundles;
    }
    QJsonObject OnlyBundle()
    {
        const QList<QJsonObject> bundles = Tick();
        EXPECT_EQ(bundles.size(), 1) << Log().join('\n');
        return bundles.value(0);
    }
    QStringList Log() const { return Home.Log(TEnumSistema::Corvane); }

    TTestFirebird Firebird;
    QString Path;
    std::unique_ptr<TFirebirdConnection> Erp = Firebird.Connect(Path);
    TTestHome Home;
    TFakeCentralService Central;
    QByteArray LastJson;
};

class CorvaneOnPointOfSale : public CorvaneOn {
protected:
    CorvaneOnPointOfSale() : CorvaneOn(TTestDatabase::Merrant)
    {
        Run("update PROPSISTEMA set PRS_UAM = 40; set generator GEN_MCX_UAM to 49;"
            "insert into CAIXA (CXA_DTA, CXA_PER, CXA_VLC, CXA_QTC) values (TODAY, 1, 300, 7)");
    }
    QString Mark() { return Column("select PRS_UAM from PROPSISTEMA").value(0); }
};

TEST_F(CorvaneOnPointOfSale, TheMarkMovesOnlyWhenTheBundleWasAccepted)
{
    Run("insert into MOEDA values (790, 2);"
        "insert into MOVIMENTOCAIXA (MCX_COD, MCX_DTA, MCX_PER, MCX_TIP, MCX_DIN, MCX_CHQ) values (1, TODAY, 1, 8, "
        "10.01, 10.03);"
        "insert into MOVIMENTOCAIXA (MCX_COD, MCX_DTA, MCX_PER, MCX_TIP, MCX_DIN) values (2, TODAY, 1, 3, 2999.99)");
    Central.Answer(Upload, QString("1"));
    const QJsonObject bundle = OnlyBundle();
    const QString today = QDate::currentDate().toString(Qt::ISODate);
    EXPECT_THAT(JsonLines(bundle["listaCaixa"], "dataCaixaJson Periodo Dinheiro Cheque"),
                ElementsAre(today + " 1 5 5.02"));
    EXPECT_THAT(JsonLines(bundle["listaGeralCaixa"], "Dinheiro"), ElementsAre("1505"));
    EXPECT_THAT(JsonLines(QJsonArray{bundle}, "tipoExecucao token filial.contrato filial.codigo filial.apelido"),
                ElementsAre("Complementar token-of-the-test 12342019 2 LOJA 2"));
    EXPECT_THAT(
        Log(), testing::IsSupersetOf({"Filial: 2 Ultima Atualização: 40 Generator: 50", "Cotacao: 2.00", "Chq: 5.02"}));
    EXPECT_EQ(Mark(), "40");

    Central.Fail(Upload, "out of order");
    Tick();
    EXPECT_THAT(Log(), Contains("Erro: out of order"));
    EXPECT_EQ(Mark(), "40");

    Central.Answer(Upload, QString("0"));
    EXPECT_EQ(OnlyBundle(), bundle);
    EXPECT_EQ(Mark(), "50");
    EXPECT_THAT(Tick(), IsEmpty());
    EXPECT_THAT(Log(), Contains("Não há dados para transmitir nesse momento!"));
}

TEST_F(CorvaneOnPointOfSale, ARateThatIsMissingCountsAsOne)
{
    Run("insert into MOVIMENTOCAIXA (MCX_COD, MCX_DTA, MCX_PER, MCX_TIP, MCX_DIN) values (1, TODAY, 1, 8, 10.01)");
    Central.Answer(Upload, QString("1"));
    for (const char* change :
         {"delete from MOEDA", "insert into MOEDA values (790, 0)", "update MOEDA set TBM_VLR = null"}) {
        Run(change);
        EXPECT_THAT(JsonLines(OnlyBundle()["listaCaixa"], "Dinheiro"), ElementsAre("10.01")) << change;
    }
}

TEST_F(CorvaneOnPointOfSale, SendsChangedProductsWithTheirSalesAndRecentRegisters)
{
    Run("insert into CAIXA (CXA_DTA, CXA_PER) values (TODAY - 89, 2); insert into CAIXA (CXA_DTA, CXA_PER) values "
        "(TODAY - 90, 3);"
        "update PRODUTO set PRO_NOM = 'CALÇÃO \"€\"' where PRO_COD = 101;"
        "insert into ESTOQUETERCEIROS values (101, 1.5); insert into ESTOQUETERCEIROS values (101, 2);"
        "insert into MOVIMENTOCAIXA (MCX_COD, MCX_DTA, MCX_PER, MCX_TIP) values (1, TODAY, 1, 8);"
        "insert into MOVIMENTOCAIXA (MCX_COD, MCX_DTA, MCX_PER, MCX_TIP) values (2, TODAY, 1, 11)");
    const QString movement = "insert into MOVIMENTO (MOV_DTF, MOV_PEF, MOV_COD, MOV_MCF, MOV_MOT, MOV_SIT, MOV_TOP, "
                             "MOV_DES) values (TODAY, 1, %1)";
    for (const char* values :
         {"1, 1, 1, 'S', 200, 20", "2, 2, 11, 'D', 30, 0", "3, 1, 1, 'R', 90, 0", "4, 1, 1, 'S', 0, 0"})
        Run(movement.arg(values));
    const QString item =
        "insert into MOVIMENTOITENS (MOI_COD, MOI_MOV, MOI_PRO, MOI_SIT, MOI_QTD, MOI_PRU) values (%1)";
    for (const char* values :
         {"1, 1, 101, 'S', 2, 50", "2, 1, 101, 'V', 1, 40", "3, 1, 201, 'V', 1, 60", "4, 2, 101, 'D', 1, 30",
          "5, 2, 101, 'S', 9, 9", "6, 3, 101, 'R', 3, 30", "7, 4, 101, 'S', 5, 0"})
        Run(item.arg(values));

    const QJsonObject bundle = OnlyBundle();
    EXPECT_THAT(JsonLines(bundle["listaCaixa"], "Periodo"), UnorderedElementsAre("1", "2"));
    EXPECT_THAT(JsonLines(bundle["listaVenda"],
                          "produto.codigo quantidadeVenda valorVenda valorVendaConsignado valorEmissaoConsignado "
                          "valorDevolucaoConsignado quantidadeRemessaConsignado"),
                ElementsAre("101 2 90 36 40 30 3"));
    EXPECT_THAT(
        JsonLines(bundle["listaEstoque"], "produto.codigo precoVarejo precoPromocaoVarejo estoque estoqueConsignado"),
        ElementsAre("101 44 39.9 15 3.5"));
    EXPECT_THAT(JsonLines(bundle["listaProduto"], "codigoComposto modelo cor.descricao marca.codigo descricao"),
                ElementsAre("0001001 00010 AZUL 0 CALÇÃO \"€\""));
    EXPECT_THAT(JsonLines(bundle["listaConsignado"],
                          "valorRemessa quantidadeRemessa pecasRemessa valorDevolucao quantidadeDevolucao "
                          "pecasDevolucao valorVenda quantidadeVenda pecasVenda valorInicial quantidadeInicial"),
                ElementsAre("90 1 3 30 1 1 100 1 2 300 7"));
    EXPECT_TRUE(LastJson.contains(R"("CAL\u00C7\u00C3O \"\u20AC\"")"));
}

TEST_F(CorvaneOnPointOfSale, ASaleThatIsStillOpenKeepsTheMarkAndIsSentLater)
{
    const auto cashier = Firebird.Connect(Path);
    cashier->StartTransaction();
    cashier->ExecSQL("insert into CAIXA (CXA_DTA, CXA_PER) values (current_date, 2)");

    EXPECT_THAT(JsonLines(OnlyBundle()["listaCaixa"], "Periodo"), ElementsAre("1"));
    EXPECT_EQ(Mark(), "40");
    cashier->Commit();
    EXPECT_THAT(JsonLines(OnlyBundle()["listaCaixa"], "Periodo"), ElementsAre("1", "2"));
    EXPECT_EQ(Mark(), "51");
}

TEST_F(CorvaneOnPointOfSale, AChangeDuringTheUploadIsSentAtTheNextTick)
{
    Central.Handle(Upload, [&](const TCentralCall&) {
        Firebird.Connect(Path)->ExecSQL("update PRODUTO set PRO_QTD = 1 where PRO_COD = 201");
        return QString("0");
    });
    Tick();
    EXPECT_EQ(Mark(), "50");
    EXPECT_THAT(JsonLines(OnlyBundle()["listaProduto"], "codigo"), ElementsAre("201"));
}

TEST_F(CorvaneOnPointOfSale, AFailingQuerySendsNothing)
{
    Run("drop table ESTOQUETERCEIROS");
    EXPECT_THAT(Tick(), IsEmpty());
    EXPECT_EQ(Log().filter("Erro: ").size(), 1);
    EXPECT_EQ(Mark(), "40");
}

TEST_F(CorvaneOnPointOfSale, TheProgramSendsAndSigtermEndsItsPause)
{
    // The pause is read anew after each store.
    Central.Handle(Upload, [&](const TCentralCall&) {
        TFrmDM(Home.Settings(), {}).SQLiteConnection.Run("UPDATE TEMPORIZADOR SET TEMPO = 3600000");
        return QString("0");
    });
    TTestProcess corvane(CORVANE);
    ASSERT_TRUE(WaitUntil([&] { return Log().contains("Finalizando serviço de transmissão do Malote."); }));
    EXPECT_EQ(corvane.Terminate(), EXIT_SUCCESS);
    EXPECT_EQ(Mark(), "50");
    EXPECT_EQ(Log().count("Fim Timer..."), 1);
}

class CorvaneOnGarmentRetail : public CorvaneOn {
protected:
    CorvaneOnGarmentRetail() : CorvaneOn(TTestDatabase::Lantix)
    {
        // A store whose code is not its company's.
        Run("update FILIAL set FIL_COD = 3");
    }
};

TEST_F(CorvaneOnGarmentRetail, EachStoreWithATypeGetsItsOwnBundleAndMark)
{
    // Firebird on Debian refuses the address that the machine's own name stands for.
    Home.AddStation(Firebird.Server(), Path, {{"FILIAL", 2}, {"BUSINESS", "S"}, {"MAQUINA", "127.0.1.1"}});
    Home.AddStation(Firebird.Server(), Path, {{"FILIAL", 9}});
    const QString store = "insert into FILIAL (FIL_EMP, FIL_COD, FIL_RAZ, FIL_SBU, FIL_SEN, FIL_SIT) values (1, %1)";
    for (const char* values :
         {"4, 'UMA RAZAO SOCIAL COMPRIDA', 'N', 'x', 'A'", "5, '', 'S', 'x', 'A'", "6, '', 'S', null, 'I'"})
        Run(store.arg(values));
    const QString cashRegister =
        "insert into CAIXA (CXA_EMP, CXA_DTA, CXA_FIL, CXA_PER, CXA_TIP) values (1, TODAY, %1)";
    for (const char* values : {"3, 0, 'A'", "3, 1, 'R'", "4, 1, 'R'", "4, 2, 'R'"})
        Run(cashRegister.arg(values));
    const QString movement =
        "insert into MOVIMENTO (MOV_EMP, MOV_DTF, MOV_FPC, MOV_COD, MOV_FIL, MOV_PER, MOV_MOT, MOV_SIT, MOV_TOP) "
        "values (1, TODAY, 4, %1)";
    for (const char* values : {"1, 3, 1, 4, 'V', 100", "2, 3, 1, 4, 'C', 100", "3, 4, 2, 4, 'S', 10"})
        Run(movement.arg(values));
    const QString instalment =
        "insert into MOVIMENTOPARCELAS (MOP_MOV, MOP_NRO, MOP_TIP, MOP_FPA, MOP_VLR) values (%1)";
    for (const char* values : {"1, 0, 1, 1, 999", "1, 1, 1, 1, 30", "1, 2, 2, 1, 70", "2, 1, 1, 1, 999"})
        Run(instalment.arg(values));
    const QString item =
        "insert into MOVIMENTOITENS (MOI_EMP, MOI_COD, MOI_MOV, MOI_PRO, MOI_SIT, MOI_QTD, MOI_PRU) values (1, %1)";
    for (const char* values :
         {"1, 1, 101, 'V', 2, 40", "2, 1, 201, 'S', 1, 20", "3, 3, 101, 'S', 1, 10", "4, 3, 201, 'S', 1, 999"})
        Run(item.arg(values));
    // Store 3 sells the head office's range; store 4 has its own, without product 201.
    const QString carried = "insert into PRODUTOFILIAL (PRF_EMP, PRF_FIL, PRF_PRO) values (1, %1)";
    for (const char* values : {"1, 101", "1, 201", "4, 101"})
        Run(carried.arg(values));
    Run("update FILIAL set FIL_CEM = 'S' where FIL_COD = 3;"
        "update PRODUTO set PRO_TIP = 'S' where PRO_COD = 201;"
        "insert into MOVIMENTOCAIXA (MCX_COD, MCX_EMP, MCX_FIL, MCX_DTA, MCX_PER, MCX_TIP, MCX_CRT) values (1, 1, 4, "
        "TODAY, 2, 8, 10)");
    Central.Handle(Upload, [&](const TCentralCall&) { return QString(Central.Calls(Upload).size() == 1 ? "0" : "1"); });

    const QList<QJsonObject> bundles = Tick();
    ASSERT_EQ(bundles.size(), 2) << Log().join('\n');
    EXPECT_THAT(JsonLines(QJsonArray{bundles[0], bundles[1]}, "tipoExecucao filial.codigo filial.apelido"),
                ElementsAre("Integral 3 MATRIZ", "Integral 4 UMA RAZAO SOCIA"));
    EXPECT_THAT(JsonLines(bundles[0]["listaCaixa"], "Periodo Dinheiro boleto receber"), ElementsAre("0 30 70 70"));
    EXPECT_THAT(JsonLines(bundles[0]["listaVenda"], "produto.codigo valorVenda valorVendaConsignado"),
                ElementsAre("-1 20 0", "101 0 80"));
    EXPECT_THAT(JsonLines(bundles[0]["listaConsignado"], "valorVenda quantidadeVenda pecasVenda"),
                ElementsAre("80 1 2"));
    EXPECT_THAT(JsonLines(bundles[0]["listaGeralCaixa"], "Periodo Dinheiro"), ElementsAre("0 0"));
    EXPECT_THAT(JsonLines(bundles[1]["listaCaixa"], "Periodo Cartao"), ElementsAre("1 0", "2 10"));
    EXPECT_THAT(JsonLines(bundles[1]["listaVenda"], "periodo valorVenda"), ElementsAre("2 10"));
    EXPECT_THAT(Column("select sign(FIL_UAM) from FILIAL order by FIL_COD"), ElementsAre("1", "0", "0", "0"));
    EXPECT_EQ(Log().filter("Filial do Lantix").size(), 3);
}

TEST_F(CorvaneOnGarmentRetail, PricesComeFromTheCompanysKindOfTableOrElseFromTheOther)
{
    const QString product = "insert into PRODUTOFILIAL (PRF_EMP, PRF_FIL, PRF_PRO, PRF_PRC) values (1, %1)";
    for (const char* values : {"1, 101, 12", "3, 101, 99", "3, 201, 99"})
        Run(product.arg(values));
    Run("insert into EMPRESAPAUTAPRODUTO values (1, 1, 101, 55, 0); insert into EMPRESAPAUTAPRODUTO values (1, 2, 101, "
        "33, 31);"
        "insert into EMPRESAPAUTAMODELOTAMANHO (PMT_EMP, PMT_PAT, PMT_MDL, PMT_COR, PMT_PRV) values (1, 1, 20, 1, 66);"
        "insert into PRODUTOLOCAL (PRL_EMP, PRL_FIL, PRL_LCD, PRL_PRO, PRL_QTP, PRL_QTR) values (1, 3, 1, 101, 10, 3);"
        "insert into PRODUTOLOCAL (PRL_EMP, PRL_FIL, PRL_LCD, PRL_PRO, PRL_QTP, PRL_QTR) values (1, 1, 1, 101, 500, "
        "0)");
    Central.Answer(Upload, QString("1"));
    const auto stock = [&] {
        return JsonLines(
            OnlyBundle()["listaEstoque"],
            "produto.codigo precoCusto precoVarejo precoPromocaoVarejo precoAtacado precoPromocaoAtacado estoque");
    };

    EXPECT_THAT(stock(), UnorderedElementsAre("101 12 44 39.9 33 31 7", "201 0 60 0 0 0 0"));
    Run("update EMPRESA set EMP_TCP = 'P'; update PROPSISTEMA set PRS_PPDT = 'S'");
    EXPECT_THAT(stock(), UnorderedElementsAre("101 12 55 0 33 31 7", "201 0 66 0 0 0 0"));
    Run("update EMPRESAPAUTAPRODUTO set EPP_PRV = 0 where EPP_PAT = 1");
    EXPECT_THAT(stock(), Contains("101 12 44 39.9 33 31 7"));
}

} // namespace
