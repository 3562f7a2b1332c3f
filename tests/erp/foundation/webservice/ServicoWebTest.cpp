#include "erp/foundation/webservice/CentralService.h"

#include "tests/support/central/FakeCentralService.h"
#include "tests/support/erp/TestHome.h"

namespace {

class CentralService : public testing::Test {
protected:
    /// What the body of the last request holds.
    QString Sent() const
    {
        return QString(Central.Server().Requests().last().Body).section("<soap:Body>", 1).section("</soap:Body>", 0, 0);
    }

    TFakeCentralService Central;
    servicowebSoap Client{Central.ClientSettings()};
};

} // namespace

TEST_F(CentralService, AssignedMembersTravelInOrderAndTheOthersNotAtAll)
{
    Client.SetAzureEstacaoBackup({.token = "", .filial = AzureFilial{2, "1234<2019"}, .plataforma = 1, .mac = "00-11"});

    EXPECT_EQ(Sent(), R"(<SetAzureEstacaoBackup xmlns="http://central.example"><parametro><token></token>)"
                      "<filial><codigo>2</codigo><contrato>1234&lt;2019</contrato></filial>"
                      "<plataforma>1</plataforma><mac>00-11</mac></parametro></SetAzureEstacaoBackup>");
    const TServerRequest request = Central.Server().Requests().last();
    EXPECT_EQ(request.Path, "/servicoweb.asmx");
    EXPECT_EQ(request.Headers.Value("SOAPAction"), R"("http://central.example/SetAzureEstacaoBackup")");
    EXPECT_EQ(request.Headers.Value("Content-Type"), "text/xml; charset=utf-8");
}

TEST_F(CentralService, NamesOnTheWireAreTheServicesOwn)
{
    const auto expectSent = [this](const char* text) { EXPECT_TRUE(Sent().contains(text)) << Sent(); };
    const QDateTime moment({2024, 1, 31}, {8, 0}, Qt::OffsetFromUTC, -3 * 3600);

    Client.SetTorvaleBackupValidacao("c", 1, 0, "", "db", "3.0", "A", moment, 5);
    expectSent("<Local>A</Local><DataValidacao>2024-01-31T08:00:00.000-03:00</DataValidacao>");
    Client.SetXmlNfeCCE("abc", "key", 2);
    expectSent("<Byte>YWJj</Byte><Chave>key</Chave><Evento>2</Evento>");
    Client.SetUsuarioConsultaOnLine({{.Usuario = 7}});
    expectSent("<Usuarios><UsuarioConsultaOnLine><Usuario>7</Usuario></UsuarioConsultaOnLine></Usuarios>");
    Client.SetAzureSimplesNacional({{}});
    expectSent(R"(<dataAtualizacao xsi:nil="true"/></AzureSimplesNacional></azureSimplesNacional>)");
    Client.GetVersaoSistema({});
    expectSent("<data>0001-01-01T00:00:00</data>");
}

TEST(CentralServiceReplies, AreReadAsTheServiceWritesThem)
{
    TRecordingServer server;
    server.SetReply({200, R"(<?xml version="1.0" encoding="utf-8"?>
        <soap:Envelope xmlns:soap="http://schemas.xmlsoap.org/soap/envelope/"><soap:Header/><soap:Body>
          <GetDashboardConsultaOnlineResponse xmlns="http://central.example"><GetDashboardConsultaOnlineResult>
            <DashboardConsultaOnline>
              <totalMes>1.5E+3</totalMes>
              <listaVendaSemanal><double>1</double><double>2.25</double></listaVendaSemanal>
              <filial><codigo>3</codigo><apelido>São Paulo</apelido></filial>
            </DashboardConsultaOnline>
            <DashboardConsultaOnline/>
          </GetDashboardConsultaOnlineResult></GetDashboardConsultaOnlineResponse>
        </soap:Body></soap:Envelope>)"});
    servicowebSoap client({.Host = server.Url().section("//", 1)});

    const QList<DashboardConsultaOnline> boards = client.GetDashboardConsultaOnline({});

    ASSERT_EQ(boards.size(), 2);
    EXPECT_EQ(boards[0].totalMes, 1500);
    EXPECT_EQ(boards[0].listaVendaSemanal, (QList<double>{1, 2.25}));
    EXPECT_EQ(boards[0].filial.value().apelido, "São Paulo");
    EXPECT_FALSE(boards[0].filial.value().contrato);
    EXPECT_FALSE(boards[1].filial);
    EXPECT_RAISES(client.Whois(), ESoapError, "Whois was answered with \"GetDashboardConsultaOnlineResponse\"");
}

TEST_F(CentralService, AFailureRaisesAfterOneRequest)
{
    Central.Fail("SetTorvaleBackup", "Token inválido");
    EXPECT_RAISES(Client.SetTorvaleBackup({}), ESoapFault, "Token inválido");
    Central.SetAway(true);
    EXPECT_THROW(Client.SetTorvaleBackup({}), EHttpError);
    EXPECT_EQ(Central.Server().Requests().size(), 2);

    EXPECT_RAISES(servicowebSoap(TWebServiceSettings()).Whois(), ESoapError,
                  "The address of the web service is not set");
}

TEST_F(CentralService, TheDescriptionNamesTheAddressOnce)
{
    const QString wsdl = R"(<w:definitions xmlns:w="w" xmlns:s="s"><w:service name="servicoweb">
        <w:port name="servicowebSoap12"><s:address location="%1"/></w:port>
        <w:port name="servicowebSoap"><s:address location="%2"/></w:port></w:service></w:definitions>)";
    TRecordingServer host;
    host.SetReply({200, wsdl.arg(UnreachableUrl, Central.ClientSettings().Address).toUtf8()});
    Central.Answer("Whois", QString("203.0.113.9"));
    servicowebSoap client({.Host = host.Url().section("//", 1), .UseWSDL = true});

    EXPECT_EQ(client.Whois(), "203.0.113.9");
    EXPECT_EQ(client.Whois(), "203.0.113.9");
    ASSERT_EQ(host.Requests().size(), 1);
    EXPECT_EQ(host.Requests()[0].Target, "/servicoweb.asmx?WSDL");
}

TEST_F(CentralService, ItsListOfProgramsReachesTheConfiguration)
{
    TTestHome home;
    Central.StoreIn(home.Settings());
    Central.Answer("GetListagemVezovuvo",
                   QList<AzureVersaoSistema>{{.sistema = 1, .descricao = "SETWELL", .servicoWindows = "N"},
                                             {.sistema = 2, .descricao = "VAULTKEEP", .servicoWindows = "S"}});
    const auto client = GetservicowebSoap(home.Settings());
    TListagemSistemas listagem(*client, home.Settings());

    EXPECT_TRUE(home.DM().Servicos.buscarVezovuvoAzure(listagem));

    EXPECT_THAT(home.Column("SELECT SISTEMA || SERVICO FROM SERVICO"), testing::ElementsAre("SETWELLN", "VAULTKEEPS"));
    EXPECT_EQ(Central.Calls("GetListagemVezovuvo").at(0).Parameter<AzureVersaoSistema>("parametro").token,
              TFakeCentralService::Token);
}
