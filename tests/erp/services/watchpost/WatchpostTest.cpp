#include "erp/services/watchpost/Watchpost.h"
#include "erp/foundation/Geral.h"
#include "platform/system/Processes.h"
#include "platform/system/SystemError.h"
#include "tests/erp/services/watchpost/ScratchSystem.h"
#include "tests/support/central/FakeCentralService.h"
#include "tests/support/erp/TestHome.h"

#include <QSet>

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// Services that exist only as names.
struct TServicesInMemory : IServiceManager {
    bool IsRunning(const QString& service) const override { return Running.contains(service); }
    void Start(const QString& service) const override
    {
        if (service == Broken)
            throw ESystemError("cannot start");
        Running << service;
        ++Starts;
    }
    void Stop(const QString& service) const override { Running.remove(service); }
    bool CanChangeAccount() const override { return true; }
    QString GetDescription(const QString&) const override { return {}; }
    void SetDescription(const QString&, const QString&) const override {}

    mutable QSet<QString> Running;
    mutable std::atomic<int> Starts = 0;
    QString Broken;
};

class Watchpost : public testing::Test {
protected:
    Watchpost()
    {
        Central.StoreIn(Home.Settings());
        Frame.emplace(TServiceProgram{TEnumSistema::Watchpost, "21.009.20"}, Home.Settings(),
                      std::unique_ptr<IServiceManager>(Services));
        Thread.emplace(*Frame);
        Watchdog.emplace(*Thread, [this] { return Now; });
    }

    void Monitor(TEnumSistema sistema, QVariantMap columns = {})
    {
        columns.insert("MONITORAR", "S");
        Home.AddProgram(sistema, columns);
    }
    /// Whether a tick at that time, days after the start, stops a running vaultkeep.
    bool RestartsAt(int day, QTime time)
    {
        Now = QDateTime(QDate(2021, 10, 1).addDays(day), time);
        Services->Running << "Torvalevaultkeep";
        Watchdog->TimerTimer();
        return !Services->IsRunning("Torvalevaultkeep");
    }
    QStringList Log() const { return Home.Log(TEnumSistema::Watchpost); }

    TScratchSystem System;
    TTestHome Home;
    TFakeCentralService Central;
    TServicesInMemory* Services = new TServicesInMemory;
    QDateTime Now{QDate(2021, 10, 1), QTime(0, 0)};
    std::optional<TServiceFrame> Frame;
    std::optional<TServiceThread> Thread;
    std::optional<TWatchpost> Watchdog;
};

TEST_F(Watchpost, StartsEveryMonitoredServiceBeforeItAsksAnyServer)
{
    Home.AddStation({{"PLATAFORMA", 0}});
    Home.AddStation({{"PLATAFORMA", 2}, {"FILIAL", 5}, {"CONTRATO", "55552020"}});
    Monitor(TEnumSistema::Setwell, {{"SERVICO", "N"}, {"EXECUTAR", "N"}});
    Monitor(TEnumSistema::Vaultkeep, {{"EXECUTAR", "N"}, {"ATUALIZAR", "S"}});
    Monitor(TEnumSistema::Corvane);
    Home.AddProgram(TEnumSistema::Vendora, {{"EXECUTAR", "N"}});
    Monitor(TEnumSistema::Watchpost);
    Monitor(TEnumSistema::TorvaleRepresentante, {{"SERVICO", "N"}});
    Services->Broken = "Torvalecorvane";
    Central.Handle("GetVersaoAtualizacao", [&](const TCentralCall&) -> QString {
        EXPECT_EQ(Services->Starts, 2);
        throw Exception("out of order");
    });

    Watchdog->TimerTimer();

    EXPECT_EQ(Services->Running, (QSet<QString>{"Torvalevaultkeep", "Tomcat8"}));
    EXPECT_THAT(Home.Column("SELECT EXECUTAR || ATUALIZAR || MONITORAR FROM SERVICO"),
                ElementsAre("SNS", "SNS", "SNS", "NNN", "SNS", "SNS"));
    EXPECT_THAT(Log(), Contains("cannot start"));
    EXPECT_EQ(Log().last(), "Fim Timer...");
    const QList<TCentralCall> calls = Central.Calls("GetVersaoAtualizacao");
    ASSERT_EQ(calls.size(), 5);
    QStringList asked;
    for (const char* name : {"contrato", "codFilial", "codSistema", "versao"})
        asked << calls[1].Parameter(name);
    EXPECT_THAT(asked, ElementsAre("55552020", "5", "2", "1800101"));
}

TEST_F(Watchpost, OnlyTheThirdFieldOfAReplyIsAVersionAndOnlyPackagesAreUpdated)
{
    Home.AddStation();
    Monitor(TEnumSistema::Corvane);
    const std::pair<QString, QString> cases[] = {{"1;2", "0"}, {"1;2;new", "0"}, {"", "0"}, {";;2101001;x", "2101001"}};
    for (const auto& [reply, version] : cases) {
        Central.Answer("GetVersaoAtualizacao", reply);
        Watchdog->TimerTimer();
        EXPECT_EQ(Log().filter("Controle").last(), "Controle atualizacao. Azure: " + version + " Local: 1800101");
    }
    EXPECT_THAT(Log().filter("Baixando"), IsEmpty());
    EXPECT_THAT(Home.Column("SELECT ATUALIZAR FROM SERVICO"), ElementsAre("N"));
}

TEST_F(Watchpost, RestartsVaultkeepOnceADayEvenWhenNoTickHitsTheMinute)
{
    Monitor(TEnumSistema::Vaultkeep);
    EXPECT_FALSE(RestartsAt(0, {3, 0, 59}));
    EXPECT_TRUE(RestartsAt(0, {3, 2}));
    EXPECT_FALSE(RestartsAt(0, {3, 3}));

    Home.SetTimer("VAULTKEEP_REINICIAR", 90 * 60'000);
    EXPECT_FALSE(RestartsAt(1, {1, 0}));
    EXPECT_TRUE(RestartsAt(1, {1, 1}));
    EXPECT_FALSE(RestartsAt(1, {1, 1, 30}));

    Home.SetTimer("VAULTKEEP_REINICIAR", 24 * 3'600'000);
    EXPECT_FALSE(RestartsAt(3, {0, 1}));
}

TEST_F(Watchpost, TheDailyRestartWaitsForABackupButNotForEver)
{
    Monitor(TEnumSistema::Vaultkeep);
    ASSERT_TRUE(Home.DM().Execucoes.inserirAtualizar({.Estacao = Home.AddStation()}));
    EXPECT_FALSE(RestartsAt(0, {3, 1}));
    EXPECT_FALSE(RestartsAt(0, {5, 0}));
    Home.Column("UPDATE HORARIO_EXECUCAO SET AGENDADO_EM = DATETIME(AGENDADO_EM, '-8 hours')");
    EXPECT_TRUE(RestartsAt(0, {9, 0}));
}

TEST_F(Watchpost, ReportsTheAddressOfEachFlaggedHeadOffice)
{
    Home.AddStation({{"CONTRATO", "1"}});
    Home.AddStation({{"CONTRATO", "2"}});
    Home.AddStation({{"CONTRATO", "3"}, {"FILIAL", 2}});
    Home.AddStation({{"CONTRATO", "4"}, {"TORVALE_IP", "N"}});
    Central.Handle("TorvaleOverseerIP", [](const TCentralCall& call) {
        return call.Parameter("contrato") == "1" ? throw Exception("unknown contract") : QString("203.0.113.9");
    });
    Watchdog->TTorvaleIPTimer();
    EXPECT_THAT(Log(), ElementsAre("Inicio TorvaleIP...", "unknown contract", "IP Externo --> 203.0.113.9",
                                   "Fim TorvaleIP..."));
}

TEST_F(Watchpost, StopsVendoraOnlyWhileItIsMonitored)
{
    Services->Running = {"Torvalevendora", "Torvalecorvane"};
    Home.AddProgram(TEnumSistema::Vendora);
    Monitor(TEnumSistema::Corvane);
    Watchdog->TimerEcommerceManutencaoTimer();
    EXPECT_EQ(Services->Running.size(), 2);

    Monitor(TEnumSistema::Vendora);
    Watchdog->TimerEcommerceManutencaoTimer();
    EXPECT_EQ(Services->Running, QSet<QString>{"Torvalecorvane"});
}

TEST(WatchpostProgram, AKilledServiceRunsAgainWithoutStationOrCentralService)
{
    TTestHome home;
    const QString service = home.InstallProgram(SAMPLE_SERVICE, "corvane");
    home.AddProgram(TEnumSistema::Corvane, {{"MONITORAR", "S"}});
    home.SetTimer("WATCHPOST", 50);
    TTestProcess watchpost(WATCHPOST);

    QList<qint64> first;
    ASSERT_TRUE(WaitUntil([&] { return !(first = FindProcesses(service)).isEmpty(); }));
    EndProcess(first.first(), TEndProcess::Force);
    EXPECT_TRUE(WaitUntil([&] {
        const QList<qint64> now = FindProcesses(service);
        return now.size() == 1 && now != first;
    }));
    EXPECT_EQ(watchpost.Terminate(), EXIT_SUCCESS);
    EXPECT_EQ(CreateServiceManager(home.Settings())->GetDescription("TorvaleWatchpost"),
              "O TorvaleWatchpost está na versão 21.009.20 - revisão:23851");
}

} // namespace
