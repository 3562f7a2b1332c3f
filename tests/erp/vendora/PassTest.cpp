#include "erp/vendora/LogEcommerce.h"
#include "erp/vendora/Office.h"
#include "tests/erp/vendora/orders/Fixture.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Passes : public TOrdersFixture {
protected:
    Passes() : TOrdersFixture(5) {}
};

void StandInTheOffice(TTestVendora& site, const QByteArray& address = "200.1.1.2")
{
    site.Home.Set(Setting::OfficeAddresses, "200.1.1.1, 200.1.1.2");
    site.Home.Set(Setting::PublicAddressPage, site.Shop.Url("/BuscaIPInternet.aspx"));
    site.Shop.Play("> GET /BuscaIPInternet.aspx\n< 200\n\n<span id=\"LblIP\">" + address + "</span>");
    site.Restart();
}

TEST_F(Passes, APassLogsItsWayAndGoesOnPastRowsAndPeersThatFail)
{
    Central.SetAway(true);
    Run("insert into ECOMMERCE (ECO_EMP, ECO_COD, ECO_PLA, ECO_NOM) values (1, 2, 1, 'MAGENTO');"
        "insert into ECOMMERCE (ECO_EMP, ECO_COD, ECO_PLA) values (1, 4, 5);"
        "insert into ECOMMERCE (ECO_EMP, ECO_COD, ECO_PLA) values (1, 9, 3);"
        "insert into ECOMMERCE (ECO_EMP, ECO_COD, ECO_PLA, ECO_TOK) values (1, 3, 11, 'two parts')");
    PassWith({{.Id = 1}});

    EXPECT_EQ(Orders(), "1");
    const QStringList expected = {"Inicio Timer...",
                                  "Ambiente de producao",
                                  "podeExecutar(vendora)",
                                  "Erro ao buscar os dados do e-mail -> HTTP/1.1 503",
                                  "Lantix Localizado ",
                                  "46 - Conectado: MAGENTO",
                                  "Quantidade Plataformas identificadas --> 4",
                                  "Plataforma não identificada para integrações com Lantix!",
                                  "Importação interrompida -> O token do MKommerce",
                                  "Erro envio do email -> ",
                                  "Fim Importacao MKommerce",
                                  "Inicio Importacao WooCommerce",
                                  "Inicio WooCommerceAtualizacao.AtualizaStatus",
                                  "Status pedidos atualizados com sucesso!",
                                  "Inicio WooCommerceAtualizacao.ImportaPedidos",
                                  "Fim Importacao WooCommerce",
                                  "Fim Timer..."};
    QStringList missing = expected;
    for (const QString& line : Log()) {
        if (!missing.isEmpty() && line.startsWith(missing.first()))
            missing.removeFirst();
    }
    EXPECT_THAT(missing, IsEmpty()) << Log().join('\n');
}

TEST_F(Passes, AProgramThatMayNotRunOnlySaysWhereItIs)
{
    Home.Column("update SERVICO set EXECUTAR = 'N'");
    Home.Write("public/acessoteste.dsm", "");
    Pass();
    EXPECT_THAT(Log(), ElementsAre("Inicio Timer...", "Ambiente de teste", "Fim Timer..."));
}

TEST_F(Passes, AtMostOneMailGoesOutInAnHourAndItSaysWhereTheFailureWas)
{
    Home.Set(Setting::MailDomain, "torvale.example");
    Home.Set(Setting::PublicAddressPage, UnreachableUrl);
    Shop.Play("> GET /orders*\n< 500");
    Pass();

    const TRelayedMail mail = Relay.Mails().value(0);
    EXPECT_EQ(mail.Subject(), QString("Erro no update Torvale Store - Versão: 21.010.01 revisão: 23959"));
    EXPECT_THAT(Relay.Encrypted(),
                testing::IsSupersetOf<QByteArray>({TMailRelay::Login, "MAIL FROM:<robot@torvale.example>",
                                                   "RCPT TO:<ana@maker.example>", "RCPT TO:<bia@maker.example>"}));
    const QStringList lines = mail.Body().split('\r');
    EXPECT_EQ(
        lines.mid(0, 5) + lines.mid(9),
        QStringList({"Ambiente: PRODUÇÃO - Data/Hora: 25/03/2024 12:00:00", "Contrato: 12342019",
                     "IP Internet: ", "Filial: 1 - MATRIZ", "Razão: MODA TESTE LTDA", "Soap: " + Shop.Url(), "",
                     "Erro: 25/03/2024 12:00:00 -> Erro na ImportaPedidos WooCommerce -> Erro ao importar pedidos!"}));

    Now = Now.addSecs(3600);
    Pass();
    EXPECT_EQ(Mails().size(), 1);

    // The same time of day, and with the addresses of the pass before.
    Now = Now.addSecs(23 * 3600);
    Central.SetAway(true);
    Pass();
    EXPECT_EQ(Mails().size(), 2);
}

TEST_F(Passes, TheMakersOwnMachinesLeaveLiveShopsAlone)
{
    Shop.Play(WooReplies({}));
    const auto isServed = [&] {
        Pass();
        return ImportSucceeded();
    };
    StandInTheOffice(*this);
    EXPECT_TRUE(isServed()) << "its name has TESTE";
    Run("update ECOMMERCE set ECO_NOM = 'LOJA'");
    EXPECT_FALSE(isServed());
    StandInTheOffice(*this, "");
    EXPECT_FALSE(isServed());
    StandInTheOffice(*this, "200.1.1.22");
    EXPECT_TRUE(isServed());

    StandInTheOffice(*this);
    Shop.Play("> GET /BuscaIPInternet.aspx\n< 500");
    EXPECT_TRUE(isServed());
    Home.Set(Setting::PartnerDomain, "127.0.0.1");
    StandInTheOffice(*this);
    EXPECT_TRUE(isServed());
}

TEST_F(Passes, TheDesktopModeWaitsForItsButtonAndRunsInPlaceOfTheService)
{
    Home.SetTimer("VENDORA", 1);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    TTestProcess desktop(VENDORA, {"-D"});
    ASSERT_TRUE(WaitUntil([&] { return Home.DM().Servicos.buscarVersao(TEnumSistema::Vendora) == 2101001; }));

    EXPECT_EQ(TTestProcess(VENDORA).Wait(), EXIT_FAILURE);
    EXPECT_EQ(desktop.Terminate(), EXIT_SUCCESS);
    EXPECT_THAT(Log(), IsEmpty());
}

TEST(PointOfSale, ARowSendsItsHeartbeatUnlessTheOfficeEndsThePass)
{
    TTestVendora site(TTestDatabase::Merrant);
    site.Activate(7, "ECO_PLA = 1");
    site.Activate(8, "ECO_CEP = 40, ECO_FIL = 3");
    site.Central.Fail("SetEcommerce", "busy");
    site.Pass();

    const QList<TCentralCall> beats = site.Central.Calls("SetEcommerce");
    ASSERT_EQ(beats.size(), 1);
    const auto beat = beats[0].Parameter<Ecommerce>("ecommerce");
    EXPECT_EQ(std::tie(beat.contrato, beat.filial, beat.plataforma, beat.maquina, beat.versaoRobo),
              std::make_tuple(QString("12342019"), 3, 1, QString("127.0.0.1"), QString("21.010.01")));
    EXPECT_EQ(site.Central.Calls("GetListaEcommerceProduto").size(), 2);

    StandInTheOffice(site);
    site.Pass();
    EXPECT_EQ(site.Central.Calls("GetListaEcommerceProduto").size(), 3);
    EXPECT_TRUE(site.Log().last().endsWith("em ambiente de trabalho!"));
}

TEST(PointOfSale, AfterAHeartbeatWithoutAnAnswerAPassSendsNoOther)
{
    TTestVendora site(TTestDatabase::Merrant);
    site.Home.Set(Setting::WebServiceAddress, UnreachableUrl);
    for (const int integration : {7, 8})
        site.Activate(integration, "ECO_PLA = 9, ECO_CEP = 40");
    site.Pass();
    EXPECT_EQ(site.LogLinesWith("Erro ao enviar a situação do robô").size(), 1);
}

TEST(PointOfSale, OnlyShopsThatHaveStepsThereAreServedAndLojaIntegradaGetsNothing)
{
    TTestVendora site(TTestDatabase::Merrant);
    site.Activate(7, "ECO_PLA = 9");
    site.Activate(8, "ECO_PLA = 11");
    site.Pass();

    EXPECT_THAT(site.LogLinesWith("Iniciando manutencao"), testing::ElementsAre("Iniciando manutencao Ecommerce 7."));
    EXPECT_EQ(site.LogLinesWith("nada foi enviado").size(), 1);
    EXPECT_THAT(site.Shop.TakeRequests(), IsEmpty());
    EXPECT_EQ(site.Value("select coalesce(ECO_UAT, 0) from ECOMMERCE where ECO_COD = 7"), "0");
}

TEST(LogEcommerce, ItHoldsOneRunAndSurvivesAMissingFolder)
{
    const TTempFolder folder;
    folder.Write("LogEcommerce.log", "an earlier run\r\n");
    TLogEcommerce log(folder.Path() + '/');
    EXPECT_EQ(folder.Read("LogEcommerce.log"), "");

    TLogEcommerce late(folder.Path("later/"));
    late.Log("one");
    folder.Write("later/LogEcommerce.log", "");
    late.Log("two");
    EXPECT_THAT(folder.Read("later/LogEcommerce.log").toStdString(),
                testing::MatchesRegex("[0-9/]{10} [0-9:]{8} -> one\r\n[0-9/]{10} [0-9:]{8} -> two\r\n"));
}

} // namespace
