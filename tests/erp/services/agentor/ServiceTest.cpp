#include "tests/erp/services/agentor/Fixture.h"

#include "erp/services/agentor/Conexao.h"

#include <QJsonArray>

#include <csignal>
#include <future>
#include <thread>

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

const QString SetPedido = "%22SetPedido%22/";
const QString OneItem = ItemPairs(101, R"("10,50")", {1});

TEST_F(Agentor, TheLoginAnswersWithItsCodeAndBindsADeviceOnlyWhenItIsAccepted)
{
    const struct {
        QString Inputs;
        int Code;
        QString Row;
        bool Bound;
    } cases[] = {{"pw/2100500/true/12", 1, "44 S", false}, {"pw/2100501/false/abc", 1, "0 ", false},
                 {"no/2100501/true/12", 2, "0 ", false},   {QString(300, 'p') + "/2100501/true/12", 2, "0 ", false},
                 {"pw/3/false/12", 0, "44 S", false},      {"pw/2100501/true/12", 0, "44 S", true},
                 {"pw/2100501/true/12", 3, "44 S", true}};
    for (const auto& [inputs, code, row, bound] : cases) {
        const QJsonValue result = Call("GetUsuario/12342019/3/" + inputs);
        EXPECT_EQ(result[0].toInt(-1), code) << inputs << result[1].toString();
        EXPECT_EQ(result[1].toString().isEmpty(), code == 0);
        EXPECT_THAT(JsonLines(QJsonArray{result[2]}, "UAP.0 PRR_VED.0"), ElementsAre(row));
        EXPECT_EQ(Select("select RDS_DHR from REPRESENTANTEDISPOSITIVO") != QStringList("-"), bound) << inputs;
    }

    EXPECT_EQ(Call("SetUltimaAtualizacaoPack/7/3/12"), QJsonArray{""});
    EXPECT_THAT(Rows("GetUsuario//3/pw/2100501/false/12"),
                ElementsAre("REP  0 0 44 0 7 2101001 S N  S     N N D L N L 0 N S S S 0"));
    EXPECT_THAT(Home.Log(TEnumSistema::Agentor).filter("pw"), IsEmpty());
}

TEST_F(Agentor, OfTwoPhonesThatBindADeviceAtOnceOnlyOneIsAccepted)
{
    Start();
    // Both find the device free if they may look while its row is held.
    Erp->StartTransaction();
    Erp->ExecSQL("update REPRESENTANTEDISPOSITIVO set RDS_UAP = 0");
    const auto bind = [this] { return JsonOf(Send("GetUsuario//3/pw/2100501/true/12").Body)["result"][0].toInt(-1); };
    std::future<int> codes[] = {std::async(std::launch::async, bind), std::async(std::launch::async, bind)};
    EXPECT_TRUE(
        WaitUntil([&] { return Home.Log(TEnumSistema::Agentor).count("Lantix conectado --> True") == 2; }, 1min));
    std::this_thread::sleep_for(300ms);
    Erp->Rollback();
    EXPECT_THAT((QList{codes[0].get(), codes[1].get()}), testing::UnorderedElementsAre(0, 3));
}

TEST_F(Agentor, NoCharacterTurnsAWrongPasswordIntoAFailureWithCodeZero)
{
    Run("alter table REPRESENTANTEPREPOSTO drop PRR_SEN");
    Run("alter table REPRESENTANTEPREPOSTO add PRR_SEN varchar(20) character set WIN1252");
    Run("update REPRESENTANTEPREPOSTO set PRR_SEN = 'pw'");
    for (const QString password : {"%E2%82%AC", "%C2%81", "%FF", "pw%00", "%27%20or%20%27%27=%27", ""})
        EXPECT_EQ(Call("GetUsuario/1/3/" + password + "/2100501/false/12")[0].toInt(-1), 2) << password;
    EXPECT_EQ(Call("GetUsuario/1/3/pw/2100501/false/12")[0].toInt(-1), 0);
}

TEST_F(Agentor, ItsOwnFirebirdLoginTakesThePlaceOfTheStations)
{
    Home.Set(Setting::AgentorFirebirdPassword, "n0t-this");
    const QString refusal = Rows("GetEstado/3").value(0);
    EXPECT_TRUE(refusal.startsWith("Erro: ") && !refusal.contains("n0t-this")) << refusal;
    EXPECT_THAT(Home.Log(TEnumSistema::Agentor).filter("n0t-this"), IsEmpty());
}

TEST_F(Agentor, TheServerOfThisComputerMayListenOnLocalhostAlone)
{
    // As Debian's list of hosts has it, the computer's own name is this address.
    Home.DM().SQLiteConnection.Run("update ESTACAO set MAQUINA = '127.0.1.1'");
    EXPECT_THAT(Rows("GetEstado/3"), SizeIs(2));
}

TEST_F(Agentor, ASessionThatWasLetInGoesOnWorkingWhenTheProgramIsSwitchedOff)
{
    Start();
    const THttpHeaders session{{"Pragma", Send("GetGrade").Headers.Value("Pragma")}};
    Home.DM().SQLiteConnection.Run("update SERVICO set EXECUTAR = 'N'");

    EXPECT_TRUE(Send("GetGrade", {}, session).Body.startsWith(R"({"result":["",{)"));
    EXPECT_TRUE(Rows("GetGrade").value(0).startsWith("Erro: "));
    EXPECT_EQ(Call("ReverseString/abc"), QJsonArray{"TorvaleAgentor --> \rcba"});
}

TEST_F(Agentor, EveryThreadReconnectsAfterARestartOfFirebird)
{
    const auto callOftenEnoughForAllThreads = [&] {
        for (int call = 0; call < 40; ++call)
            ASSERT_THAT(Rows("GetEstado/3"), SizeIs(2));
    };
    callOftenEnoughForAllThreads();
    Firebird.Kill();
    EXPECT_TRUE(Rows("GetEstado/3").value(0).startsWith("Erro: "));
    Firebird.Restart();
    callOftenEnoughForAllThreads();
}

TEST_F(Agentor, AnUploadWritesCustomerHeadDeliveryAndMergedItems)
{
    Run("insert into REPRESENTANTEPROPRIEDADE (RPP_COD, RPP_ECO) values (1, 'S'); update FORMAPAGTO set FPA_CBA = 'S';"
        "insert into FORMAPAGTOCONVENIO values (1, 1, 4, 8); insert into CONVENIOCOBRANCA values (1, 1, 8, 2);"
        "insert into CONTA values (2, 341)");
    const QStringList pairs{R"("CLI_EMU":"1","CLI_ECE":"01000-000","CLI_NRO":"s/n","PED_FPA":4,"PED_CGF":"A")",
                            R"("PED_OB1":"a","PED_OB2":"b","PED_OBS":"","OTHER":")" + QString(30'000, 'x') + '"',
                            ItemPairs(101, R"("10,50")", {1, 2}),
                            ItemPairs(201, R"("10,00")", {1}),
                            ItemPairs(101, "10.5", {0, 0, 4}),
                            ItemPairs(201, "12", {3}),
                            R"("PEI_PRO":"999")"};
    const QJsonValue first = Call(SetPedido, R"({"_parameters":[)" + Upload(70, pairs.join(',')) + "]}");

    EXPECT_THAT(JsonLines(QJsonArray{first}, "0 2"), ElementsAre("1 "));
    EXPECT_THAT(
        Select("select PED_SEQ, PED_INT, PED_ORI, PED_STS, PED_COL, PED_FIL, PED_FPR, PED_PCR, PED_BCO, PED_CVC, "
               "PED_NFI, PED_ECO, PED_DTE, PED_OBS from PEDIDO"),
        ElementsAre("1 70 1 N 4 1 2 5.5000 341 8 C S 2024-03-20 a\rb\r\r\r"));
    EXPECT_THAT(Select("select PEI_PRO, PEI_QTD, PEI_Q01, PEI_Q03, PEI_V01, PEI_V02, PEI_V03, PEI_PDT, PEI_ECO "
                       "from PEDIDOITENS order by PEI_COD"),
                ElementsAre("101 7.0000 1 4 10.50 10.50 10.50 S S", "201 4.0000 4 0 11.50 0.00 0.00 S S"));
    EXPECT_THAT(
        Select("select COL_INF, COL_RAZ, COL_NRO, CLR_REP, PET_CEP from COLABORADOR join CLIENTE on CLI_COL = "
               "COL_COD join CLIENTEREPRESENTANTE on CLR_CLI = COL_COD join PEDIDOENTREGA on PET_INF = COL_INF"),
        ElementsAre(QString("12345678901 JOÃO D'ÁVILA - 3 01000000")));
    EXPECT_TRUE(Home.Read("json.txt").contains("PED_REP : 3\r\n"));

    EXPECT_EQ(Call("PedidoSwiftDelphi", Upload(70, pairs.join(','))), first);
    EXPECT_THAT(Select("select count(*) from PEDIDOITENS"), ElementsAre("2"));
}

TEST_F(Agentor, ACustomerIsFoundByItsDocumentButNeverByAnEmptyOne)
{
    Run("insert into COLABORADOR (COL_COD, COL_TIP, COL_INF, COL_RAZ) values (5, 'CPF', '', 'NO DOCUMENT');"
        "insert into COLABORADOR (COL_COD, COL_TIP, COL_INF, COL_RAZ) values (6, 'RUC', '80', 'OLD NAME')");
    Call(SetPedido, Upload(1, R"("CLI_INF":"none","CLI_RAZ":"A")"));
    Call(SetPedido, Upload(2, R"("CLI_TIP":"passport","CLI_INF":"8-0","CLI_RAZ":"B")"));

    EXPECT_THAT(
        Select("select COL_COD, COL_RAZ, COL_PAI, PED_INT from COLABORADOR left join PEDIDO on PED_COL = COL_COD "
               "where COL_COD > 3 order by 1"),
        ElementsAre("5 NO DOCUMENT - -", "6 B 168 2", "7 A - 1"));
}

TEST_F(Agentor, ARefusedUploadLeavesNoRow)
{
    const QStringList before = Firebird.Dump(Path);
    for (const QByteArray& message :
         {Upload(1, R"("PED_REP":"x")"), Upload(1, ItemPairs(101, R"("10.500")", {1})),
          Upload(1, R"("CLI_RAZ":")" + QString(51, 'A') + '"'), Upload(1, R"("PED_PAK":")" + QString(51, 'A') + '"'),
          QByteArray(R"([{"PED_COD":"1"}])"), QByteArray(R"([{"CLI_TIP":"CPF"}])"), QByteArray("[7]")}) {
        const QJsonValue result = Call(SetPedido, message);
        EXPECT_EQ(result[0].toInt(-1), 0);
        EXPECT_NE(result[2].toString(), "") << message.toStdString();
    }
    EXPECT_EQ(Firebird.Dump(Path), before);
}

TEST_F(Agentor, UploadsAtTheSameTimeGiveOneOrderEach)
{
    Start();
    std::vector<std::future<THttpResponse>> replies;
    for (const int number : {1, 1, 1, 1, 1, 1, 1, 1, 2, 3, 4})
        replies.push_back(
            std::async(std::launch::async, [=, this] { return Send(SetPedido, Upload(number, OneItem)); }));
    QStringList answers;
    for (auto& reply : replies)
        answers << JsonLines(QJsonArray{JsonOf(reply.get().Body)["result"]}, "0 2");

    EXPECT_THAT(answers.first(8), testing::Each(answers.first()));
    answers.removeDuplicates();
    EXPECT_THAT(answers, testing::UnorderedElementsAre("1 ", "2 ", "3 ", "4 "));
    EXPECT_THAT(Select("select count(*), count(distinct PED_COL) from PEDIDO"), ElementsAre("4 1"));
}

TEST_F(Agentor, WithoutATransportLoginThereIsNoServer)
{
    Home.Set(Setting::AgentorPassword, "");
    Start();
    EXPECT_THAT(Home.Log(TEnumSistema::Agentor).last(), "Servidor iniciado --> False");
    EXPECT_THROW(Send("torvale"), ENetError);
}

class AgentorProgram : public Agentor {
protected:
    [[nodiscard]] bool Logs(const QString& line)
    {
        return WaitUntil([&] { return Home.Log(TEnumSistema::Agentor).endsWith(line); }, 2min);
    }

    QString Curl(const QString& call, const QStringList& options)
    {
        TTestProcess curl("curl", QStringList{"--silent", "--noproxy", "*", "--write-out", " %{http_code}", Url(call)} +
                                      options);
        curl.Wait();
        return curl.readAllStandardOutput();
    }
};

TEST_F(AgentorProgram, ServesCurlPausesContinuesAndEndsInOrder)
{
    TTestProcess program(AGENTOR);
    ASSERT_TRUE(Logs("Servidor iniciado --> True"));
    const QStringList login{"--user", "app:transport"};

    EXPECT_TRUE(Curl("torvale", login).startsWith(R"({"result":["TorvaleAgentor executando em )"));
    EXPECT_TRUE(Curl("torvale", {"--user", "app:Transport"}).endsWith(" 401"));
    EXPECT_TRUE(
        Curl("GetEstado/3", {"--header", "Pragma: " + Send("torvale").Headers.Value("Pragma")}).contains("PARANA"));
    EXPECT_TRUE(
        Curl("\"SetPedido\"/", login + QStringList{"--data-binary", Upload(1, OneItem)}).endsWith(R"(""]} 200)"));

    ASSERT_EQ(kill(pid_t(program.processId()), SIGUSR1), 0);
    ASSERT_TRUE(Logs("Servidor iniciado --> False"));
    EXPECT_EQ(Curl("torvale", login), " 000");
    ASSERT_EQ(kill(pid_t(program.processId()), SIGUSR2), 0);
    ASSERT_TRUE(Logs("Servidor iniciado --> True"));
    EXPECT_THAT(Curl("GetSituacaoPedidoMovimento/3/12/0", login).toStdString(), testing::HasSubstr(R"("PED_SEQ":[1])"));
    EXPECT_EQ(program.Terminate(), 0);
}

TEST_F(AgentorProgram, AnUploadThatIsUnderWayIsWholeAfterAStopAndGoneAfterAKill)
{
    // The item gets the code of an open row, and waits for that, with its head written.
    const auto interrupt = [&](void (QProcess::*signal)()) {
        QFile::remove(Home.Path(EnumSistemaToLog(TEnumSistema::Agentor)));
        TTestProcess program(AGENTOR);
        EXPECT_TRUE(Logs("Servidor iniciado --> True"));
        const QString drawn = "select gen_id(GEN_PEI_COD, 0) from RDB$DATABASE";
        const QStringList before = Select(drawn);
        const auto blocker = Firebird.Connect(Path);
        blocker->StartTransaction();
        blocker->ExecSQL("insert into PEDIDOITENS (PEI_COD) values (gen_id(GEN_PEI_COD, 0) + 1)");
        const auto upload = std::async(std::launch::async, [&] { return Send(SetPedido, Upload(1, OneItem)); });
        EXPECT_TRUE(WaitUntil([&] { return Select(drawn) != before; }));
        (program.*signal)();
        blocker->Rollback();
        return program.Wait();
    };
    const QString counts =
        "select count(*), (select count(*) from PEDIDOITENS), (select count(*) from CLIENTE) from PEDIDO";

    EXPECT_EQ(interrupt(&QProcess::kill), -1);
    EXPECT_THAT(Select(counts), ElementsAre("0 0 0"));
    EXPECT_EQ(interrupt(&QProcess::terminate), 0);
    EXPECT_THAT(Select(counts), ElementsAre("1 1 1"));
}

} // namespace
