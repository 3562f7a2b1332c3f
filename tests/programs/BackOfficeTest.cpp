#include "platform/net/HttpClient.h"
#include "platform/system/Processes.h"
#include "tests/support/central/FakeCentralService.h"
#include "tests/support/erp/TestHome.h"
#include "tests/support/screen/TestScreen.h"

using namespace std::chrono_literals;

namespace {

struct TService {
    TEnumSistema Sistema;
    const char* Program;
    /// Each tick logs it once, so the second shows that a tick has ended. None for a server.
    const char* TickLine;
};

const TService Services[] = {
    {TEnumSistema::Vaultkeep, "vaultkeep", "TBackupTimer"}, {TEnumSistema::Corvane, "corvane", "podeExecutar"},
    {TEnumSistema::Vendora, "vendora", "podeExecutar"},     {TEnumSistema::Tallyrun, "tallyrun", "Iniciando.."},
    {TEnumSistema::Gaugeline, "gaugeline", "podeExecutar"}, {TEnumSistema::Agentor, "agentor", nullptr},
};

const std::pair<const char*, const char*> Tools[] = {
    {"setwell", "Setwell"}, {"overseer", "Overseer"}, {"linkprobe", "Testar conexão"}};

TEST(BackOffice, AllTenProgramsWorkOnOneHomeFolder)
{
    const TTestFirebird firebird;
    TFakeCentralService central;
    TTestHome home;
    central.StoreIn(home.Settings());
    const int port = FreeLoopbackPort();
    home.Set({"Agentor", "User"}, "app");
    home.Set({"Agentor", "Password"}, "transport");
    home.AddStation(firebird.Server(), firebird.Create(TTestDatabase::Lantix),
                    {{"REPRESENTANTE", "S"}, {"PORTA_REPRESENTANTE", port}});
    for (const char* timer : {"WATCHPOST", "VAULTKEEP_BACKUP", "CORVANE", "VENDORA", "TALLYRUN", "GAUGELINE"})
        home.SetTimer(timer, 500);
    for (const TService& service : Services) {
        home.InstallProgram(QString(PROGRAMS) + service.Program, service.Program);
        home.AddProgram(service.Sistema, {{"MONITORAR", "S"}});
    }

    TTestProcess watchpost(home.InstallProgram(PROGRAMS "watchpost", "watchpost"));

    for (const TService& service : Services) {
        const auto works = [&] {
            const QStringList log = home.Log(service.Sistema);
            return service.TickLine ? log.filter(service.TickLine).size() > 1
                                    : log.contains("Servidor iniciado --> True");
        };
        ASSERT_TRUE(WaitUntil(works, 2min)) << service.Program << ": " << home.Log(service.Sistema).join(u'\n');
    }
    THttpClient app;
    app.BasicAuthentication = {"app", "transport"};
    const QString url = QString("http://127.0.0.1:%1/datasnap/rest/tservermethods1/torvale").arg(port);
    EXPECT_TRUE(app.Send({"GET", url}).Body.contains("TorvaleAgentor executando"));

    const TTestScreen screen;
    for (const auto& [tool, title] : Tools) {
        TProgramOnScreen program(screen, QString(PROGRAMS) + tool);
        ASSERT_TRUE(screen.AwaitWindow(title));
        program.AwaitRest();
        screen.CloseWindow();
        EXPECT_TRUE(program.EndsWell());
    }

    EXPECT_EQ(watchpost.Terminate(), EXIT_SUCCESS);
    for (const TService& service : Services)
        EXPECT_EQ(FindProcesses(home.Path("bin/") + service.Program).size(), 1) << service.Program;
}

} // namespace
