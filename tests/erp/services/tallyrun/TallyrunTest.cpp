#include "erp/services/tallyrun/Tallyrun.h"

#include "erp/foundation/LanGroup.h"
#include "erp/services/tallyrun/Ambiente.h"
#include "erp/services/tallyrun/MovimentoCloud.h"
#include "erp/services/tallyrun/Slack.h"
#include "erp/services/tallyrun/senders/CategoriaFinanceira.h"
#include "erp/services/tallyrun/senders/Colaborador.h"
#include "erp/services/tallyrun/senders/Correcoes.h"
#include "erp/services/tallyrun/senders/Receber.h"
#include "tests/support/erp/TestHome.h"
#include "tests/support/http/FakeShop.h"
#include "tests/support/http/JsonLines.h"
#include "tests/support/http/RecordingServer.h"

#include <QDeadlineTimer>
#include <QDir>

#include <latch>

using namespace std::chrono_literals;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;
using testing::UnorderedElementsAre;

namespace {

const QHash<QString, QString> GuidKeys{{"receber", "REC_GUID"},
                                       {"colaborador", "COL_GUID"},
                                       {"venda", "MOV_GUID"},
                                       {"colaboradorempresaocorrencia", "CEO_GUID"},
                                       {"categoriafinanceirasaldo", "CFS_GUID"}};

const QString PendingReversals = "EstornosPendentes_12342019_8.txt";

/// An API that confirms the first `count` rows of each batch, and has nothing to hand out.
THttpResponse Confirm(const TServerRequest& request, qsizetype count = 1'000'000)
{
    if (request.Path == "/auth/login")
        return {200, R"({"token":"T0KEN"})"};
    if (request.Path.startsWith("/manutencao/"))
        return {200, R"({"receber":[]})"};
    const QString route = request.Path.section('/', 1, 1);
    QStringList elements;
    if (GuidKeys.contains(route)) {
        for (const QString& guid : JsonLines(JsonOf(request.Body)[route], GuidKeys[route]).mid(0, count))
            elements << QString(R"({"GUID":%1,"_id":"id%1"})").arg(guid);
    }
    return {200, R"({"dados":[)" + elements.join(',').toUtf8() + "]}"};
}

class Tallyrun : public testing::Test {
protected:
    Tallyrun()
    {
        Home.AddProgram(TEnumSistema::Tallyrun);
        Home.Set(Setting::ReceivablesProductionAddress, Api.Url());
        Home.Set(Setting::ReceivablesEmail, "erp@example.invalid");
        Home.Set(Setting::ReceivablesPassword, "se\"cret");
        Home.Set(Setting::SlackWebhookToken, Chat.Url("/services/HOOK"));
    }

    /// Branch 1 has the head office's edition. Stations are served in the order of their numbers.
    TFirebirdConnection& AddStation(int filial, int batchSize = 250)
    {
        const QString path = Firebird.Create(filial == 1 ? TTestDatabase::Lantix : TTestDatabase::Merrant,
                                             QString("F%1.FDB").arg(filial));
        Home.AddStation(Firebird.Server(), path,
                        {{"FILIAL", filial},
                         {"PLATAFORMA", 9 - filial},
                         {"FINANCEIRO", "S"},
                         {"INTEGRADOR_QTD_MALOTE", batchSize}});
        return *Stations.emplace_back(Firebird.Connect(path));
    }

    static void Queue(TFirebirdConnection& erp, qint64 guid, const QString& insert)
    {
        RunScript(erp, insert + QString(";insert into MOVIMENTOCLOUD (MVC_GUID) values (%1)").arg(guid));
    }
    static void QueueReceivable(TFirebirdConnection& erp, int code, qint64 guid)
    {
        Queue(erp, guid, QString("insert into RECEBER (REC_COD, REC_GUID) values (%1, %2)").arg(code).arg(guid));
    }
    static QStringList Outbox(TFirebirdConnection& erp)
    {
        return SelectLines(erp, "select MVC_GUID, MVC_IDMG from MOVIMENTOCLOUD order by 1");
    }

    /// One path gets a fixed answer, all others are confirmed.
    void Answer(const QString& path, const THttpResponse& answer)
    {
        Api.SetHandler([=](const TServerRequest& request) { return request.Path == path ? answer : Confirm(request); });
    }

    void Tick(const TTallyrunOptions& options = {.Patience = 1s})
    {
        if (!Service) {
            Frame = Home.CreateFrame(TEnumSistema::Tallyrun);
            Service.emplace(Thread.emplace(*Frame), options);
        }
        Api.ForgetRequests();
        Service->TimerTimer();
    }

    QStringList Paths() const
    {
        QStringList paths;
        for (const TServerRequest& request : Api.Requests())
            paths << request.Path;
        return paths;
    }
    /// The list in the first body that the route got in the last tick.
    QJsonValue Sent(const QString& route) const
    {
        return JsonOf(Api.Requests().value(Paths().indexOf('/' + route + '/')).Body)[route];
    }
    QString Log() const { return Home.Log(TEnumSistema::Tallyrun).join('\n'); }

    TTestFirebird Firebird;
    std::vector<std::unique_ptr<TFirebirdConnection>> Stations;
    TRecordingServer Api{[](const TServerRequest& request) { return Confirm(request); }};
    TRecordingServer Chat;
    TTestHome Home;
    std::unique_ptr<TServiceFrame> Frame;
    std::optional<TServiceThread> Thread;
    std::optional<TTallyrun> Service;
};

TEST_F(Tallyrun, BatchesGoRoundTheOutboxSoThatUnconfirmedRowsBlockNothing)
{
    TFirebirdConnection& erp = AddStation(2, 2);
    QueueReceivable(erp, 1, -9007199254740993);
    QueueReceivable(erp, 2, 20);
    QueueReceivable(erp, 3, 30);
    RunScript(erp, "update RECEBER set REC_VLR = 10.5, REC_DTV = date '2024-03-20', REC_BKP = 'Ç'");
    Api.SetHandler([](const TServerRequest& request) { return Confirm(request, 1); });

    Tick();
    EXPECT_THAT(Paths().mid(0, 2), ElementsAre("/auth/login", "/receber/"));
    EXPECT_EQ(Api.Requests()[0].Body,
              "{\r\n    \"email\":\"erp@example.invalid\",\r\n    \"password\":\"se\\\"cret\"\r\n}\r\n");
    const TServerRequest post = Api.Requests()[1];
    EXPECT_EQ(post.Headers.Value("contrato") + ' ' + post.Headers.Value("authorization"), "12342019 T0KEN");
    EXPECT_TRUE(post.Body.startsWith(R"({"receber":[],"receber":[{"CHEQUE":[],"cheque":[{"CHQ_AGE":0,)"));
    EXPECT_THAT(JsonLines(Sent("receber"), "REC_PAR REC_FIL REC_VLR REC_DTV REC_DTP REC_BKP REC_FBTO"),
                ElementsAre("1 2 10.5 2024-03-20T00:00:00.000Z 1899-12-30T00:00:00.000Z Ç 0",
                            "2 2 10.5 2024-03-20T00:00:00.000Z 1899-12-30T00:00:00.000Z Ç 0"));
    EXPECT_THAT(Outbox(erp), ElementsAre("-9007199254740993 id-9007199254740993", "20 -", "30 -"));

    Tick();
    EXPECT_THAT(JsonLines(Sent("receber"), "REC_COD"), ElementsAre("3"));
    Tick();
    EXPECT_THAT(JsonLines(Sent("receber"), "REC_COD"), ElementsAre("2"));
}

TEST_F(Tallyrun, TheHeadOfficeSendsAllChequesOfAReceivableAndFillsItsOwnKeys)
{
    TFirebirdConnection& erp = AddStation(1, 2);
    Queue(erp, 1,
          "insert into COLABORADOR (COL_COD, COL_TIP, COL_INF, COL_RAZ, COL_LAT, COL_GUID) "
          "values (5, 'CPF', '123', 'ANA', -25.5, 1)");
    Queue(erp, 2,
          "insert into COLABORADOREMPRESAOCORRENCIA (CEO_EMP, CEO_COL, CEO_ORI, CEO_USU, CEO_GUID) "
          "values (1, 5, 3, 5, 2)");
    Queue(erp, 3, "insert into RECEBER (REC_COD, REC_EMP, REC_COL, REC_INT, REC_GUID) values (1, 1, 5, 7, 3)");
    QueueReceivable(erp, 2, 4);
    Queue(erp, 5, "insert into CATEGORIAFINANCEIRASALDO (CFS_COD, CFS_SLD, CFS_GUID) values (1, 7.25, 5)");
    RunScript(erp, "insert into CHEQUE (CHQ_EMP, CHQ_COD, CHQ_COL, CHQ_GUID) select 1, MUN_COD, 5, -MUN_COD from "
                   "MUNICIPIO where MUN_COD < 4; insert into CHEQUEOCORRENCIA select 1, 7, CHQ_COD from CHEQUE;"
                   "insert into CATEGORIAFINANCEIRA (CTF_EMP, CTF_COD) values (1, 1)");
    Tick();

    QStringList paths = Paths();
    EXPECT_EQ(paths.removeAll("/auth/login"), 6);
    EXPECT_THAT(paths, ElementsAre("/colaboradorempresaocorrencia/", "/categoriafinanceira/", "/receberestorno/",
                                   "/receber/", "/colaborador/", "/categoriafinanceirasaldo/"))
        << Log();
    EXPECT_THAT(JsonLines(Sent("receber"), "REC_COD REC_INF COL_INF cheque.0.CHQ_GUID cheque.0.COL_CHQ_RAZ cheque.1"),
                UnorderedElementsAre("1 123  -1 ANA ?", "1 123  -2 ANA ?", "1 123  -3 ANA ?", "2   0  ?"));
    EXPECT_THAT(JsonLines(Sent("colaborador"), "COL_COD COL_LAT COL_FUN"), ElementsAre("5 -25.5 0"));
    EXPECT_THAT(JsonLines(Sent("colaboradorempresaocorrencia"), "ORI_DES USU_RAZ FIL_RAZ"),
                ElementsAre(QString("Troca de Grupo Econômico 5 - ANA 1 - MATRIZ")));
    EXPECT_THAT(JsonLines(Sent("categoriafinanceirasaldo"), "CFS_SLD"), ElementsAre("7.25"));
    EXPECT_THAT(Outbox(erp), ElementsAre("1 id1", "2 id2", "3 id3", "4 id4", "5 id5"));
}

TEST_F(Tallyrun, SalesCarryTheirOwnItemsAndInstalmentsAndCancelledOnesTakeNoRoom)
{
    TFirebirdConnection& erp = AddStation(2, 2);
    const QString sale =
        "insert into MOVIMENTO (MOV_COD, MOV_GUID, MOV_SIT, MOV_MOT, MOV_TIC, MOV_TPC, MOV_INC, MOV_ADC) "
        "values (%1, %1, '%2', 1, 3, 'CNPJ', '11222333000262', 9)";
    for (const int code : {1, 2, 3})
        Queue(erp, code, sale.arg(code).arg(code == 1 ? "C" : "A"));
    RunScript(erp,
              "insert into MOVIMENTOITENS (MOI_COD, MOI_MOV, MOI_PRO, MOI_SIT, MOI_PRU) values (1, 3, 101, 'V', 9.9);"
              "insert into MOVIMENTOITENS (MOI_COD, MOI_MOV, MOI_PRO, MOI_SIT) values (2, 3, 201, 'C');"
              "insert into MOVIMENTOITENS (MOI_COD, MOI_MOV, MOI_PRO, MOI_SIT) values (3, 3, 201, 'A');"
              "insert into MOVIMENTOPARCELAS (MOP_MOV, MOP_NRO, MOP_FPA) values (3, 1, 3);"
              "insert into MOVIMENTOPARCELAS (MOP_MOV, MOP_NRO, MOP_FPA) values (3, 2, 1)");
    Tick();

    const QJsonValue sales = Sent("venda");
    EXPECT_THAT(JsonLines(sales, "MOV_COD MOV_TIC COL_RAZ ITENS.0.MOI_COD PARCELAS.0.MOP_NRO"),
                ElementsAre("2 3 MODA TESTE LTDA 0 0", "3 3 MODA TESTE LTDA 1 1"))
        << Log();
    EXPECT_THAT(JsonLines(sales[1]["ITENS"], "PRO_NOM SITUACAO MOI_PRU"),
                ElementsAre("CAMISA AZUL Acerto 9.9", "CALCA AZUL Venda 0"));
    EXPECT_THAT(JsonLines(sales[1]["PARCELAS"], "MOV_ADC"), ElementsAre("9", "0"));
    EXPECT_THAT(Outbox(erp), ElementsAre("1 -", "2 id2", "3 id3"));
}

TEST_F(Tallyrun, OnlyConfirmedRowsAreMarkedAndOnlyPersonsWithAnInscriptionGetAGuid)
{
    TFirebirdConnection& erp = AddStation(2);
    const QString customer = "insert into CLIENTE (CLI_TIP, CLI_INF, CLI_GUID, CLI_BLQ) values ('F', '%1', %2, 'S')";
    Queue(erp, 1, customer.arg("4567", "1"));
    Queue(erp, 2, customer.arg("", "2"));
    Queue(erp, 3, customer.arg("89", "3"));
    Answer("/colaborador/", {200, R"({"dados":[{"GUID":77,"_id":"a","COL_TIP":"F","COL_INF":"4567"},{"GUID":1},)"
                                  R"({"GUID":78,"_id":"b","COL_TIP":"F","COL_INF":""},{"GUID":2,"_id":"c"},)"
                                  R"({"GUID":3,"ERRO":"duplicado","COL_TIP":"F","COL_INF":"4567"}]})"});
    Tick();

    EXPECT_THAT(JsonLines(Sent("colaborador"), "COL_INF COL_BLQ COL_COD"), ElementsAre("4567 S 0", " S 0", "89 S 0"));
    EXPECT_THAT(Outbox(erp), ElementsAre("1 ", "2 c", "3 -"));
    EXPECT_THAT(SelectLines(erp, "select CLI_INF, CLI_GUID from CLIENTE order by 1"),
                ElementsAre(" 2", "4567 77", "89 3"));
    EXPECT_TRUE(Log().contains("Guid 3: duplicado"));
}

TEST_F(Tallyrun, AFailingSenderMarksNothingAndOnlyALostApiEndsTheStation)
{
    TFirebirdConnection& erp = AddStation(2);
    AddStation(3);
    QueueReceivable(erp, 1, 1);
    Queue(erp, 2, "insert into CLIENTE (CLI_TIP, CLI_INF, CLI_GUID) values ('F', '1', 2)");
    Queue(erp, 3, "insert into MOVIMENTO (MOV_COD, MOV_GUID, MOV_SIT, MOV_MOT) values (1, 3, 'A', 1)");
    const struct {
        QByteArray Reply;
        QString Logged;
        bool GoesOn;
    } cases[] = {{"> POST /receber/\n< 500\n\n" + QByteArray(300, 'x') + "the end", "the end", true},
                 {"> POST /receber/\n< cut", "Erro na atualização do receber!", true},
                 {"> POST /receber/\n< 200\n\n<html></html>", "Erro na atualização do movimento cloud!", true},
                 {"> POST /receber/\n< 202\n\n{\"dados\":[{\"GUID\":1}]}", "Servidor não retornou código 200.", true},
                 {"> POST /receber/\n< wait", "timed out", false},
                 {"> POST /auth/login\n< 401\n\n\"se\\\"cret\" is wrong\n> POST /auth/login\n< 200\n\n{}",
                  "Error code: 401", false}};
    for (const auto& [reply, logged, goesOn] : cases) {
        SCOPED_TRACE(reply.toStdString());
        TFakeShop api("> *\n< 200\n\n{\"dados\":[],\"receber\":[]}");
        api.Play(reply);
        Home.Set(Setting::ReceivablesProductionAddress, api.Url());
        Service.reset();
        Tick({.ApiTimeout = reply.endsWith("wait") ? 5s : 2min});

        const QStringList requests = api.TakeRequests();
        EXPECT_EQ(requests.filter("POST /colaborador/").size() + requests.filter("POST /venda/").size(),
                  goesOn ? 2 : 0);
        EXPECT_THAT(requests, Contains("GET /receberocorrencia/3"));
        EXPECT_THAT(Outbox(erp), Contains("1 -"));
        EXPECT_TRUE(Log().contains(logged) && Log().contains("Exception --> ") && !Log().contains("cret")) << Log();
    }
}

TEST_F(Tallyrun, EachBranchHasItsHourlyGapCheckWhichQueuesAndReportsWhatIsMissing)
{
    TFirebirdConnection& erp = AddStation(2);
    AddStation(3);
    erp.ExecSQL("execute block as declare N integer = 201; begin while (N > 0) do begin "
                "insert into RECEBER (REC_COD, REC_GUID, REC_FIO, REC_INF) values (:N, :N, 2, '1234\\5678901'); "
                "insert into MOVIMENTOCLOUD values (:N, 'sent'); N = N - 1; end end");
    const auto queued = [&] { return Outbox(erp).filter(" -").size(); };
    Answer("/manutencao/receber/2", {200, R"({"message":"try later"})"});
    Tick();
    EXPECT_EQ(queued(), 0);
    EXPECT_THAT(Paths(), Contains("/manutencao/receber/3"));

    Answer("/manutencao/receber/2", {200, R"({"receber":[],"receber":[{"REC_GUID":201}]})"});
    Tick();
    EXPECT_EQ(queued(), 200);
    EXPECT_THAT(Paths(), Not(Contains("/manutencao/receber/3")));
    QStringList lines;
    for (const TServerRequest& message : Chat.Requests()) {
        const QStringList texts = JsonLines(JsonOf(message.Body)["blocks"], "text.text");
        ASSERT_THAT(texts, SizeIs(2));
        EXPECT_EQ(texts[0],
                  QString("MERRANT 3.0 - Títulos não enviados on-line \nAmbiente: Produção Contrato: 12342019 "
                          "Filial: 2"));
        EXPECT_LE(texts[1].size(), 3000);
        lines << texts[1].mid(3).chopped(3).split('\n', Qt::SkipEmptyParts);
    }
    EXPECT_THAT(lines, testing::AllOf(SizeIs(200), Contains(QString("Inscrição: 1234\\5678901 - Guid: 200"))));
}

TEST_F(Tallyrun, ALostChatMessageIsLoggedWithoutTheWebhook)
{
    Home.Set(Setting::SlackWebhookToken, UnreachableUrl + "/services/HOOK");
    TLogTorvale log(Home.Path(), TEnumSistema::Tallyrun);
    TTorvaleApiSlack(Home.Settings(), log).EnviaMensagem("title", "text");
    EXPECT_TRUE(Log().contains("Mensagem perdida: title") && !Log().contains("HOOK")) << Log();
}

TEST_F(Tallyrun, AReversalThatCannotBeWrittenIsKeptAlsoOverARestart)
{
    TFirebirdConnection& erp = AddStation(1);
    QueueReceivable(erp, 1, 11);
    QueueReceivable(erp, 2, 12);
    RunScript(erp, "update RECEBER set REC_EMP = 1; update MOVIMENTOCLOUD set MVC_IDMG = 'sent';"
                   "alter table RECEBER add constraint HELD check (REC_COD <> 1 or REC_GUID is not null)");
    const auto guids = [&] { return SelectLines(erp, "select REC_GUID from RECEBER order by REC_COD"); };
    Answer("/receberestorno/", {200, R"({"dados":[{"GUID":11},{"GUID":"?"},{"GUID":12}]})"});
    Tick();
    EXPECT_THAT(guids(), ElementsAre("11", "-"));
    EXPECT_THAT(Outbox(erp), ElementsAre("11 sent"));
    EXPECT_TRUE(Log().contains("Guid: 11") && Log().contains(R"({"GUID":"?"})"));
    EXPECT_EQ(Home.Read(PendingReversals), "11\n");

    RunScript(erp, "alter table RECEBER drop constraint HELD");
    Answer("/receberestorno/", {500});
    Service.reset();
    Tick();
    EXPECT_THAT(guids(), ElementsAre("-", "-"));
    EXPECT_THAT(Outbox(erp), IsEmpty());
    EXPECT_FALSE(QFile::exists(Home.Path(PendingReversals)));

    Home.Write(PendingReversals, "13\n1x\n");
    Tick();
    EXPECT_THAT(Paths(), Not(Contains("/receberestorno/")));
    EXPECT_EQ(Home.Read(PendingReversals), "13\n1x\n");
}

TEST_F(Tallyrun, ReversalsOutliveALostDatabaseEvenWhenTheirFileCannotBeWritten)
{
    TFirebirdConnection& erp = AddStation(1);
    QueueReceivable(erp, 1, 11);
    RunScript(erp, "update RECEBER set REC_EMP = 1");
    Api.SetHandler([this](const TServerRequest& request) {
        if (request.Path != "/receberestorno/")
            return Confirm(request);
        QDir().mkdir(Home.Path(PendingReversals));
        Stations.front()->ExecSQL("delete from MON$ATTACHMENTS where MON$ATTACHMENT_ID <> current_connection "
                                  "and MON$SYSTEM_FLAG = 0");
        return THttpResponse{200, R"({"dados":[{"GUID":11}]})"};
    });
    Tick();
    EXPECT_EQ(Paths().last(), "/receberestorno/");
    EXPECT_TRUE(Log().contains(QString("Estornos pendentes não gravados")) && Log().contains("Guid: 11")) << Log();

    ASSERT_TRUE(QDir().rmdir(Home.Path(PendingReversals)));
    Answer("/receberestorno/", {200, "{}"});
    Tick();
    EXPECT_THAT(SelectLines(erp, "select REC_GUID from RECEBER"), ElementsAre("-"));
    EXPECT_THAT(Outbox(erp), IsEmpty());
}

TEST_F(Tallyrun, ARefusalCountsInAnyFormAndForAllChequesOfItsReceivable)
{
    TFirebirdConnection& erp = AddStation(1);
    for (const int code : {1, 2, 3, 4, 5})
        QueueReceivable(erp, code, code);
    Answer("/receber/", {200, R"({"dados":[],"dados":[{"GUID":1,"ERRO":{"code":11000}},{"GUID":2,"ERRO":true},)"
                              R"({"GUID":3,"_id":"a"},{"GUID":3,"ERRO":"cheque"},{"GUID":3,"_id":"b"},)"
                              R"({"GUID":4,"ERRO":false},{"GUID":5,"_id":"c","ERRO":["warning"]}]})"});
    Tick();
    EXPECT_THAT(Outbox(erp), ElementsAre("1 -", "2 -", "3 -", "4 ", "5 c"));
    EXPECT_TRUE(Log().contains(R"(Guid 1: {"code":11000})")) << Log();

    Answer("/receber/", {403, "T0KEN has expired"});
    Tick();
    EXPECT_TRUE(Log().contains("*** has expired") && !Log().contains("T0KEN")) << Log();
}

TEST_F(Tallyrun, AReassignmentChangesTheDebtorButNeverRemovesOne)
{
    TFirebirdConnection& erp = AddStation(2);
    RunScript(erp, "insert into RECEBER (REC_COD, REC_GUID, REC_TPC, REC_INF) select MUN_COD, MUN_COD, 'F', '1' "
                   "from MUNICIPIO where MUN_COD < 4;"
                   "insert into RECEBER (REC_COD, REC_GUID, REC_TPC, REC_INF) values (4, 0, 'F', '1')");
    Answer("/receberocorrencia/2", {200, R"({"dados":[{"GUID":1,"COL_TIP":"J"},{"GUID":2,"COL_TIP":"too wide",)"
                                         R"("COL_INF":"2"},{"GUID":3,"COL_TIP":"J","COL_INF":"99"},)"
                                         R"({"COL_TIP":"J","COL_INF":"98"}]})"});
    Tick();
    EXPECT_THAT(SelectLines(erp, "select REC_TPC, REC_INF from RECEBER order by REC_COD"),
                ElementsAre("F 1", "F 1", "J 99", "F 1"));
}

TEST_F(Tallyrun, CategoriesMoveEachCompanysMarkPastWholeCountersOnly)
{
    TFirebirdConnection& erp = AddStation(1, 2);
    const QString category = "insert into CATEGORIAFINANCEIRA (CTF_EMP, CTF_COD, CTF_UAM) values (%1)";
    RunScript(erp, "drop trigger CATEGORIAFINANCEIRA_UAM; insert into EMPRESA (EMP_COD, EMP_UACF) values (2, null)");
    for (const char* values : {"2, 1, 5", "1, 2, 7", "1, 3, 7", "1, 4, 9"})
        RunScript(erp, category.arg(values));
    const auto marks = [&] { return SelectLines(erp, "select EMP_UACF from EMPRESA order by EMP_COD"); };
    const QStringList before = marks();
    for (const char* unconfirmed : {"<html></html>", R"({"dados":[{"ERRO":"recusada"}]})"}) {
        Answer("/categoriafinanceira/", {200, unconfirmed});
        Tick();
        EXPECT_EQ(marks(), before) << unconfirmed;
    }
    Answer("/categoriafinanceira/", {200, R"({"dados":[{"EMP":1,"UAM":7}]})"});
    Tick();
    EXPECT_THAT(JsonLines(Sent("categoriafinanceira"), "CTF_COD"), UnorderedElementsAre("1", "2", "3"));
    EXPECT_THAT(marks(), ElementsAre("7", "5"));

    const auto late = Firebird.Connect(Firebird.Path("F1.FDB"));
    late->StartTransaction();
    late->ExecSQL(category.arg("1, 5, 8"));
    Tick();
    EXPECT_THAT(marks(), ElementsAre("7", "5"));
    late->Commit();
    Tick();
    EXPECT_THAT(JsonLines(Sent("categoriafinanceira"), "CTF_COD"), ElementsAre("5", "4"));
    EXPECT_THAT(marks(), ElementsAre("9", "5"));
}

TEST_F(Tallyrun, TheOperationsOutsideTheRunReachTheirRoutes)
{
    TFirebirdConnection& erp = AddStation(2);
    QueueReceivable(erp, 1, -5);
    TFakeShop api(R"(> *
< 200

{"categoriafinanceirasaldo":[{"CFS_ORI":1,"CFS_SLD":7.5},{"CFS_ORI":4,"CFS_SLD":1}]})");
    Home.Set(Setting::ReceivablesProductionAddress, api.Url());
    Frame = Home.CreateFrame(TEnumSistema::Tallyrun);
    TStationMemory memory;
    const TStationRun run{*Frame, erp, "12342019", 2, memory};
    const TTorvaleApiReceber receber(run);
    TTorvaleApiCategoriaFinanceiraSaldo saldo(run);
    saldo.Inscricao = "1&2";

    receber.Get(R"({"a":1})");
    receber.Delete(R"({"b":2})");
    receber.DeleteReceberCheque({{{-7}}});
    TTorvaleApiColaborador(run).get("F", "a b");
    TTorvaleApiColaboradorEmpresaOcorrencia(run).get("F", "1");
    TTorvaleApiCategoriaFinanceira(run).get(3);
    saldo.get();
    TTorvaleApiReceberOcorrencia(run).Post(-5, 4, "F", "1", "ANA");
    TMethodTable(run).Delete("receber", -5, TMethodTable::TAfterDelete::DropFromOutbox);
    EXPECT_TRUE(receber.ServConectado());

    QStringList requests = api.TakeRequests();
    requests.removeIf([](const QString& request) { return request.startsWith("POST /auth/login"); });
    EXPECT_THAT(requests,
                ElementsAre(R"(GET /receber {"a":1})", R"(DELETE /receber {"b":2})",
                            R"(POST /cheque/delete {"cheque":[],"cheque":[{"CHQ_GUID":-7}]})",
                            "GET /colaborador/?COL_TIP=F&COL_INF=a%20b",
                            "GET /colaboradorempresaocorrencia/?COL_TIP=F&COL_INF=1", "GET /categoriafinanceira/3",
                            "GET /categoriafinanceirasaldo/?CFS_TPC=&CFS_INF=1%262",
                            R"(POST /receberocorrencia/ {"receberocorrencia":[],"receberocorrencia":[{"ALTERADO":0,)"
                            R"("REC_COL":4,"REC_FIL":2,"REC_GUID":-5,"REC_TPC":"F","REC_INF":"1","COL_RAZ":"ANA"}]})",
                            "DELETE /receber/-5", "GET /"));
    EXPECT_EQ(saldo.TotalReceber.ToString() + ' ' + saldo.TotalCheque.ToString(), "7.5 0");
    const qint64 created = TUpdateMovimentoCloud(run).CreateGuid();
    EXPECT_THAT(Outbox(erp), ElementsAre(QString("%1 -").arg(created)));

    RunScript(erp, "update RECEBER set REC_SLD = 3");
    EXPECT_THROW(receber.PutPagamento("1) or (1 = 1"), EConvertError);
    receber.PutPagamento("-5, 6");
    EXPECT_EQ(api.Requests().last().Line, "PUT /manutencao/receber/");
    EXPECT_THAT(JsonLines(JsonOf(api.Requests().last().Body)["receber"], "REC_GUID REC_SLD REC_COD"),
                ElementsAre("-5 3 0"));
}

TEST(TallyrunAmbiente, GroupAndMarkersChooseTheApiAndTheMakersAccountsServeOnlyItsContracts)
{
    const struct {
        QString Group;
        QStringList Markers;
        QString Url;
        bool ServesCustomers;
    } cases[] = {{"", {"ledgerweblocalhost.dsm"}, "production", false},
                 {"torvale-dev", {}, "test", false},
                 {"TORVALE", {"ledgerweblocalhost.dsm"}, "lan", true},
                 {"TORVALE", {"desenv.tvl"}, "local", true},
                 {"", {"desenv.tvl", "ledgerweblocalhost.dsm"}, "lan", true}};
    for (const auto& [group, markers, url, servesCustomers] : cases) {
        const TTestHome home;
        EXPECT_RAISES(TLibAcessTorvaleAPI(home.Settings()).CanAcess(), Exception, "Não foi possível definir a url");
        home.Set(Setting::ReceivablesProductionAddress, "production/");
        home.Set(Setting::ReceivablesTestAddress, "test");
        home.Set(Setting::ReceivablesLanAddress, "lan");
        home.Set(Setting::ReceivablesLocalAddress, "local");
        home.Set(Setting::LanGroup, group);
        for (const QString& marker : markers)
            home.Write("public/" + marker, "");
        EXPECT_EQ(TLibAcessTorvaleAPI(home.Settings()).CanAcess().url, url);
        EXPECT_TRUE(TLibAcessTorvaleAPI(home.Settings()).CanAcessMongo("00132021"));

        home.Set(Setting::AccountDomain, "Torvale");
        EXPECT_EQ(TLibAcessTorvaleAPI(home.Settings()).CanAcessMongo("00132021"), servesCustomers) << url;
        EXPECT_TRUE(TLibAcessTorvaleAPI(home.Settings()).CanAcessMongo("00132000"));
    }
}

TEST(TallyrunTimer, ItsPeriodIsReadAnewAfterEachTick)
{
    TTestHome home;
    home.SetTimer("TALLYRUN", 3'600'000);
    const auto frame = home.CreateFrame(TEnumSistema::Tallyrun);
    TServiceThread thread(*frame);
    SetUpTallyrun(thread);
    home.SetTimer("TALLYRUN", 1);
    frame->GetTickRequests().Request();

    const std::jthread watcher([&] {
        const auto ticks = [&] { return home.Log(TEnumSistema::Tallyrun).count("Iniciando.."); };
        for (const QDeadlineTimer limit(30s); ticks() < 2 && !limit.hasExpired();)
            std::this_thread::sleep_for(10ms);
        EXPECT_GE(ticks(), 2);
        frame->GetStop().Set();
    });
    thread.RunTimers();
}

TEST_F(Tallyrun, TheProgramMarksNothingWhenKilledAndFinishesItsBatchWhenStopped)
{
    TFirebirdConnection& erp = AddStation(2);
    QueueReceivable(erp, 1, 1);
    Queue(erp, 2, "insert into CLIENTE (CLI_TIP, CLI_INF, CLI_GUID) values ('F', '1', 2)");
    Home.SetTimer("TALLYRUN", 50);
    const auto interrupt = [&](void (QProcess::*signal)()) {
        const auto answer = std::make_shared<std::latch>(1);
        Api.ForgetRequests();
        Api.SetHandler([answer](const TServerRequest& request) {
            if (request.Path == "/receber/")
                answer->wait();
            return Confirm(request);
        });
        TTestProcess program(TALLYRUN);
        EXPECT_TRUE(WaitUntil([&] { return Paths().contains("/receber/"); }, 2min));
        (program.*signal)();
        answer->count_down();
        return program.Wait();
    };

    EXPECT_EQ(interrupt(&QProcess::kill), -1);
    EXPECT_THAT(Outbox(erp), ElementsAre("1 -", "2 -"));
    EXPECT_EQ(interrupt(&QProcess::terminate), 0);
    EXPECT_THAT(Outbox(erp), ElementsAre("1 id1", "2 -"));
    EXPECT_THAT(Home.Log(TEnumSistema::Tallyrun),
                testing::IsSupersetOf(
                    {"Iniciando..", "Receber - Transmitindo: 1", "Transmitido.. confirmados: 1", "Finalizando."}));
}

} // namespace
