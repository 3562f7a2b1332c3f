#include "erp/services/gaugeline/Gaugeline.h"

#include "erp/foundation/json/JsonDTO.h"
#include "erp/services/gaugeline/Pessoa.h"
#include "erp/services/gaugeline/Titulo.h"
#include "tests/support/erp/TestHome.h"
#include "tests/support/http/JsonLines.h"
#include "tests/support/http/RecordingServer.h"

#include <latch>

using namespace std::chrono_literals;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

const QString Pessoas = "/api/integracao/pessoas";
const QString Titulos = "/api/integracao/titulos";

class Gaugeline : public testing::Test {
protected:
    Gaugeline()
    {
        Home.AddProgram(TEnumSistema::Gaugeline);
        Home.AddStation(Firebird.Server(), Path, {{"DEPS", "S"}});
        Run("update EMPRESA set EMP_UATD = 100, EMP_ORID = 'LOJA', EMP_URLD = '" + Api.Url() +
            "';"
            "insert into COLABORADOR (COL_COD, COL_TIP, COL_INF, COL_RAZ, COL_NMF, COL_INE, COL_MUN, COL_NRO, COL_DTI) "
            "values (5, 'CPF', '12345678901', 'JOÃO', 'X', '77', 2, 10, date '1980-02-01');"
            "set generator GEN_CHANGE to 100");
    }

    void Run(const QString& script) { RunScript(*Erp, script); }
    static QString Receivable(int code, int company = 1)
    {
        return QString("insert into RECEBER (REC_COD, REC_EMP, REC_COL, REC_VLR, REC_SLD, REC_DTE, REC_DTV) "
                       "values (%1, %2, 5, 10.5, 10.5, date '2024-03-01', date '2024-04-01')")
            .arg(code)
            .arg(company);
    }
    void AddReceivables(int count)
    {
        Erp->ExecSQL("execute block (N integer = :TOTAL) as begin while (N > 0) do begin "
                     "insert into RECEBER (REC_COD, REC_EMP, REC_COL) values (:N, 1, 5); N = N - 1; end end",
                     {{"TOTAL", count}});
    }

    void Tick()
    {
        Api.ForgetRequests();
        const auto frame = Home.CreateFrame(TEnumSistema::Gaugeline);
        GaugelineTimer(TServiceThread(*frame), Esperas, 1s);
    }
    QStringList Sent(const QString& path, const QString& members)
    {
        QStringList lines;
        for (const TServerRequest& request : Api.Requests()) {
            if (request.Path == path)
                lines << JsonLines(JsonOf(request.Body), members);
        }
        return lines;
    }
    QString Mark(const QString& column = "EMP_UATD")
    {
        return SelectLines(*Erp, "select " + column + " from EMPRESA where EMP_URLD is not null").join(',');
    }
    /// The nth request for bills, from 1, is handed to `answer`; all others are accepted.
    void OnBills(int nth, std::function<THttpResponse()> answer)
    {
        Api.SetHandler([=, count = std::make_shared<std::atomic<int>>()](const TServerRequest& request) {
            return request.Path == Titulos && ++*count == nth ? answer() : THttpResponse();
        });
    }

    TTestFirebird Firebird;
    const QString Path = Firebird.Create(TTestDatabase::Lantix);
    const std::unique_ptr<TFirebirdConnection> Erp = Firebird.Connect(Path);
    TRecordingServer Api;
    TTestHome Home;
    TDepsEsperas Esperas;
};

TEST_F(Gaugeline, SendsThePersonsAndThenTheBillsOfWhatHasChanged)
{
    Run(Receivable(85) + ';' + Receivable(8));
    Tick();

    ASSERT_EQ(Api.Requests().size(), 3);
    EXPECT_EQ(
        Api.Requests()[0].Body,
        R"([{"documento":"12345678901","endereco":{"bairro":"","cep":"","cidade":"CURITIBA","complemento":"",)"
        R"("numero":"10","rua":"","tipoEndereco":1,"uf":"PR"},"informacoesCadastrais":[],"informacoesCadastrais":)"
        R"([{"codigoSistemaGestao":"LOJA","desassociar":"N"}],"nomeOrigem":"LOJA","pessoa":{"cedente":"N",)"
        R"("codigoSistemaGestao":"5","complemento":"","dataClienteDesde":"","dataNascimento":"01/02/1980",)"
        R"("inscricaoEstadual":"","nome":"JOÃO","pais":"","razaoSocial":"","rg":"77"},"tipo":"F",)"
        R"("tipoRelacionamento":"C"}])");
    EXPECT_EQ(Api.Requests()[1].Body, "[]");
    EXPECT_THAT(Sent(Titulos, "codigo movimentosBaixas titulo.dataVencimentoProrrogado titulo.valor"),
                ElementsAre("8 ? 2024-04-01 10.5", "85 ? 2024-04-01 10.5"));
    EXPECT_EQ(Mark(), "102");
    EXPECT_THAT(Home.Log(TEnumSistema::Gaugeline),
                Contains(QString("Integração de representante efetuada com sucesso!")));

    Tick();
    EXPECT_THAT(Api.Requests(), IsEmpty());
}

TEST_F(Gaugeline, RefusedBillsHoldTheMarkAndRefusedPersonsOnlyThatOfTheOrders)
{
    Run(Receivable(1) + ";insert into PEDIDO (PED_COD, PED_EMP, PED_COL) values (1, 1, 5)");
    Api.SetReply({500, "título inválido"});
    Tick();
    EXPECT_EQ(Mark("EMP_UATD, EMP_UAPD"), "100 0");
    EXPECT_EQ(Home.Read("TORVALE_LOG_DEPS/ERRO.txt"), "título inválido");

    Api.SetHandler([](const TServerRequest& request) { return THttpResponse{request.Path == Pessoas ? 400 : 200}; });
    Tick();
    EXPECT_EQ(Mark("EMP_UATD, EMP_UAPD"), "101 0");

    Api.SetReply({});
    Tick();
    EXPECT_THAT(Sent(Pessoas, "documento"), ElementsAre("12345678901"));
    EXPECT_EQ(Mark("EMP_UATD, EMP_UAPD"), "101 102");
}

TEST_F(Gaugeline, AWebPageAcceptsNothing)
{
    Run(Receivable(1) + ";insert into PEDIDO (PED_COD, PED_EMP, PED_COL) values (1, 1, 5)");
    Api.SetReply({200, "<html>Login</html>"});
    Tick();
    EXPECT_EQ(Mark("EMP_UATD, EMP_UAPD"), "100 0");
    for (const char* page : {"<html>Login</html>", "\xEF\xBB\xBF\r\n<!DOCTYPE html>"}) {
        OnBills(1, [=] { return THttpResponse{200, page}; });
        Tick();
        EXPECT_EQ(Mark(), "100") << page;
    }
}

TEST_F(Gaugeline, BillsWaitAnHourForPersonsThatTheServiceCouldNotTake)
{
    Run(Receivable(1));
    for (const int status : {500, 503, 429}) {
        Api.SetHandler(
            [=](const TServerRequest& request) { return THttpResponse{request.Path == Pessoas ? status : 200}; });
        Tick();
        EXPECT_THAT(Sent(Titulos, "codigo"), IsEmpty()) << status;
    }
    for (auto& [estacao, espera] : Esperas)
        *espera -= 1h;
    Tick();
    EXPECT_THAT(Sent(Titulos, "codigo"), ElementsAre("1"));
    EXPECT_THAT(Home.Log(TEnumSistema::Gaugeline),
                Contains(QString("Os títulos vão sem os cadastros, que o serviço não pôde receber por uma hora.")));

    // The next change has an hour of its own.
    Run(Receivable(2));
    Tick();
    EXPECT_THAT(Sent(Titulos, "codigo"), IsEmpty());
    Api.SetReply({});
    Tick();
    EXPECT_THAT(Sent(Titulos, "codigo"), ElementsAre("2"));
    EXPECT_EQ(Mark(), "102");
}

TEST_F(Gaugeline, AChangeDuringTheRequestAndALateCommitGoOutInTheNextTick)
{
    Run(Receivable(1));
    const auto other = Firebird.Connect(Path);
    OnBills(1, [&] {
        other->ExecSQL("update RECEBER set REC_SLD = 0");
        return THttpResponse();
    });
    Tick();
    Tick();
    EXPECT_THAT(Sent(Titulos, "codigo movimentosGerais.0.valor"), ElementsAre("1 0"));

    other->StartTransaction();
    other->ExecSQL(Receivable(2));
    Run(Receivable(3));
    Tick();
    EXPECT_THAT(Sent(Titulos, "codigo"), ElementsAre("3"));
    other->Commit();
    Tick();
    EXPECT_THAT(Sent(Titulos, "codigo"), ElementsAre("2", "3"));
    EXPECT_EQ(Mark(), "104");
}

TEST_F(Gaugeline, ThousandsOfReceivablesArriveEachOnceAlsoWhenABatchIsRefused)
{
    AddReceivables(5000);
    OnBills(3, [] { return THttpResponse{500}; });
    Tick();
    QStringList accepted = Sent(Titulos, "codigo").mid(0, 1000);
    EXPECT_EQ(Mark(), "1100");

    Tick();
    accepted << Sent(Titulos, "codigo");
    EXPECT_EQ(accepted.removeDuplicates(), 0);
    EXPECT_EQ(accepted.size(), 5000);
    EXPECT_EQ(Mark(), "5100");
}

TEST_F(Gaugeline, TheMarkDoesNotPassACounterOfWhichARowWasRefused)
{
    AddReceivables(501);
    Run("drop trigger RECEBER_UAD; update RECEBER set REC_UAD = iif(REC_COD = 1, 150, 200)");
    OnBills(2, [] { return THttpResponse{500}; });
    Tick();
    EXPECT_EQ(Mark(), "150");
}

TEST_F(Gaugeline, AnotherCompanyWithoutAMarkSendsItsOwnBillsAndPayments)
{
    Run("update EMPRESA set EMP_COD = 2, EMP_UATD = null;" + Receivable(1) + ';' + Receivable(2, 2) +
        ";insert into RECEBERPAGTO (PRE_EMP, PRE_REC, PRE_BRE, PRE_VLP) values (2, 2, 7, 3)");
    Tick();
    EXPECT_THAT(Sent(Titulos, "codigo movimentosBaixas.0.documento"), ElementsAre("2 2-7"));
    EXPECT_EQ(Mark(), "102");
}

TEST_F(Gaugeline, TheActionDecidesABillsPaymentsBalanceAndTags)
{
    Run(Receivable(12) +
        ";update RECEBER set REC_SLD = 0, REC_NTF = 9, REC_ORI = 12, REC_INT = 4, REC_OB1 = 'a', REC_OB2 = 'b', "
        "REC_LZT = 3, REC_FPA = 4, REC_DTP = date '2024-04-02';"
        "insert into RECEBERBAIXA values (1, 7, date '2024-04-02');"
        "insert into RECEBERPAGTO values (1, 12, 7, 5, 1, 0.5, 1); insert into RECEBERPAGTO values (1, 12, 8, 4, 0, 0, "
        "0)");
    const struct {
        TDepsEnumAcao Acao;
        QStringList Baixas;
        QString Saldo, Tags;
    } cases[] = {{TDepsEnumAcao::TituloPagamento,
                  {"PAGAMENTO 2024-04-02 12-7 6.5", "PAGAMENTO  12-8 4"},
                  "2024-04-02 0",
                  "REPARCELADO N,NF N,PAGO N,ATIVO S,3 N,BOL4 N"},
                 {TDepsEnumAcao::TituloEstorno,
                  {"ESTORNO 2024-04-02 12-7 0"},
                  "2024-04-02 6.5",
                  "PAGO S,ATIVO N,NF N,3 N,BOL4 N"},
                 {TDepsEnumAcao::TituloExclusao,
                  {"PAGAMENTO 2024-04-02 12-7 6.5", "PAGAMENTO  12-8 4"},
                  "2024-04-02 0",
                  "NF N,3 N,BOL4 N,CANCELADO N"}};
    for (const auto& [acao, baixas, saldo, tags] : cases) {
        const QJsonValue bill =
            JsonOf(AsJson(TDAOTitulo::Buscar(*Erp, {.Acao = acao, .CodigoReceber = 12, .CodigoBaixa = 7})))[0];
        EXPECT_EQ(JsonLines(bill["movimentosBaixas"], "codigoTipoBaixa dataBaixa documento valor"), baixas);
        EXPECT_THAT(JsonLines(bill["movimentosGerais"], "dataMovimento valor"), ElementsAre(saldo));
        EXPECT_EQ(JsonLines(bill["parametrizacoesCategorias"], "codigoSistemaGestao desassociar").join(','), tags);
        EXPECT_EQ(bill["titulo"]["observacao"].toString(), "ab\rReparcelamento originado da baixa 4\rNota Fiscal: 9");
    }
}

TEST_F(Gaugeline, ACreditQueryLeavesItsSummaryAsAnOccurrence)
{
    TLogTorvale log(Home.Path(), TEnumSistema::Gaugeline);
    TUtilEndpoint client(Home.Path(), log);
    const auto ask = [&] {
        return TEndpointPessoa(client).ConsultaDados(*Erp, {.URL = Api.Url(), .Cliente = "11.222.333/0001-81"});
    };
    Api.SetReply({404});
    EXPECT_RAISES(ask(), Exception, "Erro ao realizar serviço de consulta do cliente!HTTP/1.1 404 Not Found");
    Api.SetReply({200, "{}"});
    EXPECT_THROW(ask(), EConvertError);

    Api.SetReply({200, R"({"dadosCadastrais":{"codigoSistemaGestao":"5"},"bloqueios":null,"enderecos":{"endereco":)"
                       R"([{"cep":"80010-000"}]},"resultadoAnalise":{"risco":"Médio","limiteDisponivel":1500.25}})"});
    EXPECT_EQ(ask().enderecos.endereco.value(0).cep, "80010-000");
    const QJsonValue question = JsonOf(Api.Requests().last().Body);
    EXPECT_EQ(question["documento"].toString() + question["tipo"].toString(), "11222333000181J");
    EXPECT_THAT(SelectLines(*Erp, "select CEO_COL, CEO_ORI, CEO_OBS from COLABORADOREMPRESAOCORRENCIA")
                    .join("\r\n")
                    .split("\r\n"),
                testing::AllOf(testing::SizeIs(24), Contains("5 8 Dados Cadastrais"),
                               Contains(QString("   Risco                             Médio")),
                               Contains(QString("   Limite disponível                 1500,25")),
                               Contains("   Percentual negativo               0")));
}

TEST_F(Gaugeline, TheProgramMovesItsMarkOnlyWithItsDataWhenItIsKilledOrStopped)
{
    AddReceivables(1600);
    Home.SetTimer("GAUGELINE", 50);
    const auto interrupt = [&](const std::function<void(TTestProcess&)>& signal) {
        std::atomic<bool> arrived = false;
        const auto answer = std::make_shared<std::latch>(1);
        OnBills(2, [&arrived, answer] {
            arrived = true;
            answer->wait();
            return THttpResponse();
        });
        TTestProcess program(GAUGELINE);
        EXPECT_TRUE(WaitUntil([&] { return arrived.load(); }, 2min));
        signal(program);
        answer->count_down();
        return program.Wait();
    };

    EXPECT_EQ(interrupt([](TTestProcess& program) { program.kill(); }), -1);
    EXPECT_EQ(Mark(), "600");
    // The batch that is under way is finished, and no other is begun.
    EXPECT_EQ(interrupt([](TTestProcess& program) { program.terminate(); }), 0);
    EXPECT_EQ(Mark(), "1600");
}

} // namespace
