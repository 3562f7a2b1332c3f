#include "erp/foundation/Geral.h"
#include "tests/support/erp/TestHome.h"

#include <QDir>
#include <QFile>

#include <list>
#include <thread>

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

class ServiceFrame : public testing::Test {
protected:
    QStringList Log() const { return Home.Log(TEnumSistema::Corvane); }
    bool WaitForLog(const QString& line) const
    {
        return WaitUntil([&] { return Log().contains(line); });
    }

    TTestHome Home;
};

TEST_F(ServiceFrame, AServiceRecordsItsVersionRunsAloneAndFinishesItsWorkOnSigterm)
{
    Home.AddProgram(TEnumSistema::Corvane);
    Home.SetTimer("CORVANE", 1);
    TTestProcess service(SAMPLE_SERVICE);
    ASSERT_TRUE(WaitForLog("pausing"));
    EXPECT_EQ(Home.DM().Servicos.buscarVersao(TEnumSistema::Corvane), 2000801);
    EXPECT_EQ(CreateServiceManager(Home.Settings())->GetDescription("TorvaleCorvane"), "Sample 20.008.01");

    EXPECT_EQ(TTestProcess(SAMPLE_SERVICE).Wait(), EXIT_FAILURE);

    EXPECT_EQ(service.Terminate(), EXIT_SUCCESS);
    EXPECT_THAT(Log(), ElementsAre("running 20.008.01", "pausing", "finished its work"));
}

TEST_F(ServiceFrame, AServiceStartsWithAllItsTimersOnceALockedConfigurationIsFree)
{
    const QString waiting = "A configuração está bloqueada por outro programa. Aguardando...";
    Home.AddProgram(TEnumSistema::Corvane);
    Home.Column("DELETE FROM VERSAO WHERE VERSAO > 9");
    Home.Column("DELETE FROM TEMPORIZADOR");
    Home.Column("BEGIN IMMEDIATE");
    {
        TTestProcess stopped(SAMPLE_SERVICE);
        ASSERT_TRUE(WaitForLog(waiting));
        EXPECT_EQ(stopped.Terminate(), EXIT_SUCCESS);
        EXPECT_FALSE(Log().contains("running 20.008.01"));
    }
    ASSERT_TRUE(QFile::remove(Home.Path(EnumSistemaToLog(TEnumSistema::Corvane))));

    const TTestProcess service(SAMPLE_SERVICE);
    ASSERT_TRUE(WaitForLog(waiting));
    Home.Column("COMMIT");
    ASSERT_TRUE(WaitForLog("running 20.008.01"));
    EXPECT_THAT(Home.Column("SELECT TEMPO FROM TEMPORIZADOR WHERE DESCRICAO = 'CORVANE'"), ElementsAre("60000"));
    EXPECT_EQ(Home.DM().Servicos.buscarVersao(TEnumSistema::Corvane), 2000801);
}

TEST_F(ServiceFrame, SigtermEndsTheWaitForAConfigurationThatCannotEvenBeRead)
{
    Home.AddProgram(TEnumSistema::Corvane);
    Home.Column("PRAGMA journal_mode = DELETE");
    Home.Column("BEGIN EXCLUSIVE");
    TTestProcess service(SAMPLE_SERVICE);
    ASSERT_TRUE(WaitForLog("A configuração está bloqueada por outro programa. Aguardando..."));

    EXPECT_EQ(service.Terminate(), EXIT_SUCCESS);
}

TEST_F(ServiceFrame, AServiceThatCannotOpenItsConfigurationFails)
{
    QDir().mkdir(Home.Path("overseer.sqlite"));
    EXPECT_EQ(TTestProcess(SAMPLE_SERVICE).Wait(), EXIT_FAILURE);
}

TEST_F(ServiceFrame, ProgramsThatStartTogetherOnAnEmptyFolderMakeOneConfiguration)
{
    Home.Set(Setting::FirebirdAdminPassword, "sesame");
    std::list<TTestProcess> programs;
    for (int count = 0; count < 6; ++count) {
        TTestProcess& program = programs.emplace_back(SAMPLE_MIGRATION);
        ASSERT_TRUE(program.waitForReadyRead());
    }
    for (TTestProcess& program : programs)
        program.closeWriteChannel();
    for (TTestProcess& program : programs)
        EXPECT_EQ(program.Wait(), EXIT_SUCCESS);

    EXPECT_THAT(Home.Column("SELECT count(*) || '/' || max(CODIGO) FROM TEMPORIZADOR"), ElementsAre("14/15"));
    EXPECT_EQ(Home.AddStation().Senha, "sesame");
}

TEST_F(ServiceFrame, TimersGoOnAfterAFailureAndABusyThreadHoldsUpNoOther)
{
    const auto frame = Home.CreateFrame(TEnumSistema::Corvane);
    int ticks = 0;
    const auto busy = [](TServiceThread& thread) { thread.AddTimer(1ms, [&thread] { thread.Pause(1h); }); };
    const auto failing = [&](TServiceThread& thread) {
        thread.AddTimer("NO_SUCH_ROW", [] { ADD_FAILURE() << "A timer without a period fired"; });
        thread.AddTimer(5ms, [&] { ++ticks < 3 ? throw Exception("failed") : frame->PararServico(); });
    };
    const auto idle = [](TServiceThread&) {};

    EXPECT_TRUE(frame->Run({busy, failing, idle}));
    EXPECT_THAT(Log(), ElementsAre("failed", "failed", "Parando Execução"));
}

TEST_F(ServiceFrame, AHeldTimerStartsWithTheFirstRequestAndThenRunsByItself)
{
    const auto frame = Home.CreateFrame(TEnumSistema::Corvane);
    frame->HoldTimers();
    std::atomic<int> ticks = 0;
    const auto setup = [&](TServiceThread& thread) { thread.AddTimer(1ms, [&] { ++ticks; }); };
    const std::jthread service([&] { frame->Run({setup}); });

    EXPECT_FALSE(WaitUntil([&] { return ticks > 0; }, 300ms));
    frame->GetTickRequests().Request();
    EXPECT_TRUE(WaitUntil([&] { return ticks > 2; }));
    frame->PararServico();
}

TEST_F(ServiceFrame, AThreadThatCannotBeSetUpEndsTheService)
{
    const auto broken = [](TServiceThread&) { throw Exception("no such setting"); };
    EXPECT_FALSE(Home.CreateFrame(TEnumSistema::Corvane)->Run({[](TServiceThread&) {}, broken}));
    EXPECT_THAT(Log(), ElementsAre("no such setting"));
}

TEST_F(ServiceFrame, TheWalkGoesOnPastStationsThatFail)
{
    const TTestFirebird firebird;
    const QString database = firebird.Create(TTestDatabase::Empty);
    Home.AddProgram(TEnumSistema::Corvane);
    Home.AddStation(firebird.Server(), database, {{"FILIAL", 1}, {"SENHA", "wrong"}});
    Home.AddStation(firebird.Server(), database, {{"FILIAL", 2}});
    Home.AddStation(firebird.Server(), database, {{"FILIAL", 3}});
    // Nothing listens on this address of the loopback network.
    Home.AddStation(firebird.Server(), database, {{"FILIAL", 4}, {"MAQUINA", "127.0.1.1"}});
    const auto frame = Home.CreateFrame(TEnumSistema::Corvane);
    const TServiceThread thread(*frame);

    thread.WalkStations({.StartLines = {"may run"},
                         .Serves = [](const TModelEstacao& estacao) { return estacao.Filial != 3; },
                         .Work =
                             [&](const TModelEstacao& estacao, TFirebirdConnection& connection) {
                                 connection.Open(estacao.Filial == 2 ? "nonsense" : "select 1 from rdb$database");
                                 thread.Log(QString("served %1").arg(estacao.Filial));
                             }});

    QStringList starts;
    for (const QString& line : Log())
        starts << line.section(':', 0, 0).section(" --> ", 0, 0);
    EXPECT_THAT(starts,
                ElementsAre("Inicio Timer...", "may run", "Erro DBX Conexão Tentativa 1",
                            "Erro DBX Conexão Tentativa 2", "DBX Conexão Sucesso.", "Cannot prepare a statement",
                            "Erro DBX Conexão Tentativa 1", "DBX Conexão Sucesso.", "served 4", "Fim Timer..."));
}

TEST_F(ServiceFrame, AProgramThatMayNotRunStillStartsAWatchdogThatMay)
{
    Home.AddStation();
    Home.InstallProgram(SAMPLE_SERVICE, "watchpost");
    const auto frame = Home.CreateFrame(TEnumSistema::Gaugeline);
    const TServiceThread thread(*frame);
    const TStationWork work{{"may run"}, [](const TModelEstacao&) { return true; }, {}};

    thread.WalkStations(work);
    EXPECT_FALSE(frame->GetServices().IsRunning("TorvaleWatchpost"));
    Home.AddProgram(TEnumSistema::Watchpost);
    thread.WalkStations(work);
    EXPECT_TRUE(frame->GetServices().IsRunning("TorvaleWatchpost"));
    EXPECT_THAT(Home.Log(TEnumSistema::Gaugeline),
                ElementsAre("Inicio Timer...", "Fim Timer...", "Inicio Timer...", "Fim Timer..."));
}

} // namespace
