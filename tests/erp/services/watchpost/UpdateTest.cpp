#include "erp/foundation/Geral.h"
#include "erp/services/watchpost/DownloadCDN.h"
#include "erp/services/watchpost/Watchpost.h"
#include "platform/system/Packages.h"
#include "platform/system/Processes.h"
#include "tests/erp/services/watchpost/ScratchSystem.h"
#include "tests/support/central/FakeCentralService.h"
#include "tests/support/erp/TestHome.h"

#include <QDir>

#include <sys/stat.h>
#include <unistd.h>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

const QString OldVersion = "20.008.01";
const QString NewVersion = "21.010.01";
const QString NewFile = "corvane_linux_v21.010.01.deb";
/// For packages whose program never runs.
const QString AnyProgram = "/bin/true";

/// A machine on which the sample service is installed as corvane, and a central service with a newer version.
class Update : public testing::Test {
protected:
    Update()
    {
        System.Write("usr/share/torvale/publisher.pem", ReadFileBytes(System.PublicKey()));
        QFile::link(SYSTEMCTL, Home.Path("bin/systemctl"));
        qputenv("PATH", Home.Path("bin").toUtf8() + ':' + FFormerPath + ":/usr/sbin:/sbin");
        qputenv("WATCHPOST", WATCHPOST);
        Home.Set(Setting::ServiceManager, "systemd");
        Home.Set(Setting::InstallerStore, Store.Url("/"));
        Central.StoreIn(Home.Settings());
        Central.Answer("GetVersaoAtualizacao", QString("0;0;2101001"));
        Home.AddStation();
        Home.AddProgram(TEnumSistema::Corvane, {{"MONITORAR", "S"}, {"EXECUTAR", "N"}});

        Frame = Home.CreateFrame(TEnumSistema::Watchpost);
        Thread.emplace(*Frame);
        Watchdog.emplace(*Thread, [this] { return Now; });
    }
    ~Update() override { qputenv("PATH", FFormerPath); }

    void Install(const QString& version, const QString& program)
    {
        System.Dpkg({"--install", System.Write("first.deb", System.BuildPackage("corvane", version, program))});
    }
    /// An empty signature is one that the store does not have.
    void Publish(const QByteArray& package, const QByteArray& signature)
    {
        Store.SetHandler([=](const TServerRequest& request) {
            const QString path = "/updatesistema/" + NewFile;
            const QByteArray body = request.Path == path            ? package
                                    : request.Path == path + ".sig" ? signature
                                                                    : QByteArray();
            return THttpResponse{body.isEmpty() ? 404 : 200, body};
        });
    }
    void PublishSigned(const QByteArray& package) { Publish(package, System.Sign(package)); }

    void TickAfter(int minutes)
    {
        Now = Now.addSecs(minutes * 60);
        Watchdog->TimerTimer();
    }
    bool WaitUntilRunning(const QString& version) const
    {
        return WaitUntil([&] { return Home.Log(TEnumSistema::Corvane).contains("running " + version); });
    }
    QString Row() { return Home.Column("SELECT EXECUTAR || ATUALIZAR || VERSAO FROM SERVICO").join(' '); }
    QStringList Log() const { return Home.Log(TEnumSistema::Watchpost); }
    QStringList Downloads() const { return QDir(Home.Path()).entryList({"*.deb*"}); }
    QList<qint64> Processes() const { return FindProcesses(System.Path("usr/lib/torvale/corvane")); }

    const QByteArray FFormerPath = qgetenv("PATH");
    TTestHome Home;
    TScratchSystem System;
    TFakeCentralService Central;
    TRecordingServer Store;
    QDateTime Now = QDateTime::currentDateTime();
    std::unique_ptr<TServiceFrame> Frame;
    std::optional<TServiceThread> Thread;
    std::optional<TWatchpost> Watchdog;
};

TEST_F(Update, ASignedPackageIsInstalledAndItsServiceRunsTheNewVersion)
{
    Install(OldVersion, SAMPLE_SERVICE);
    Frame->GetServices().Start("TorvaleCorvane");
    ASSERT_TRUE(WaitUntilRunning(OldVersion));
    PublishSigned(System.BuildPackage("corvane", NewVersion, SAMPLE_SERVICE_UPDATE));

    TickAfter(1);
    ASSERT_TRUE(WaitUntilRunning(NewVersion)) << Log().join('\n') << System.Read("journal").constData();
    EXPECT_EQ(InstalledVersion("torvale-corvane"), NewVersion);
    EXPECT_EQ(Row(), "SS2101001");
    EXPECT_THAT(Log(), Contains("Download em ... 100%"));

    TickAfter(1);
    EXPECT_EQ(Row(), "SN2101001");
    EXPECT_THAT(Downloads(), IsEmpty());
    EXPECT_EQ(Store.Requests().size(), 2);
}

TEST_F(Update, AnyOtherPackageIsRefusedAndTheProgramRunsOn)
{
    Install(OldVersion, SAMPLE_SERVICE);
    Frame->GetServices().Start("TorvaleCorvane");
    ASSERT_TRUE(WaitUntilRunning(OldVersion));
    const QList<qint64> running = Processes();

    const QByteArray good = System.BuildPackage("corvane", NewVersion, AnyProgram);
    const QByteArray older = System.BuildPackage("corvane", "19.001.01", AnyProgram);
    const QByteArray other = System.BuildPackage("vendora", NewVersion, AnyProgram);
    const QByteArray foreign = System.BuildPackage("corvane", NewVersion, AnyProgram, {}, "m68k");
    const std::tuple<QByteArray, QByteArray, const char*> cases[] = {
        {good, {}, "404"},
        {{}, System.Sign(good), "404"},
        {good, "no signature", "does not bear"},
        {QByteArray(good).replace("test", "evil"), System.Sign(good), "does not bear"},
        {older, System.Sign(older), "holds torvale-corvane 19.001.01"},
        {other, System.Sign(other), "holds torvale-vendora"},
        {foreign, System.Sign(foreign), "(m68k)"},
    };
    for (const auto& [package, signature, cause] : cases) {
        Publish(package, signature);
        TickAfter(60);
        EXPECT_THAT(Home.Read("ErroDownload.log").toStdString(), HasSubstr(cause));
        EXPECT_THAT(Downloads(), IsEmpty()) << cause;
    }
    EXPECT_EQ(Log().count("Arquivo " + Home.Path(NewFile) + " corrompido, favor baixar novamente!"), std::ssize(cases));
    EXPECT_EQ(Row(), "SS2000801");
    EXPECT_EQ(InstalledVersion("torvale-corvane"), OldVersion);
    EXPECT_EQ(Processes(), running);
}

TEST_F(Update, ThatOfVaultkeepWaitsForItsBackup)
{
    System.Dpkg({"--install", System.Write("first.deb", System.BuildPackage("vaultkeep", OldVersion, AnyProgram))});
    Home.AddProgram(TEnumSistema::Vaultkeep, {{"MONITORAR", "S"}});
    ASSERT_TRUE(Home.DM().Execucoes.inserirAtualizar({.Estacao = Home.AddStation({{"FILIAL", 2}})}));
    TickAfter(1);
    EXPECT_THAT(Store.Requests(), IsEmpty());

    Home.Column("DELETE FROM HORARIO_EXECUCAO");
    TickAfter(1);
    EXPECT_FALSE(Store.Requests().isEmpty());
}

TEST_F(Update, AFailedInstallationIsLoggedAndTriedAgainAfterAnHour)
{
    Install(OldVersion, AnyProgram);
    PublishSigned(System.BuildPackage("corvane", NewVersion, AnyProgram, "Depends: not-to-be-had\n"));
    TickAfter(1);
    TickAfter(1);
    TickAfter(57);
    EXPECT_THAT(Log().filter("falhou"),
                ElementsAre("A atualização de CORVANE falhou; veja journalctl -u torvaleupdate@corvane.service"));
    EXPECT_EQ(Store.Requests().size(), 2);
    EXPECT_EQ(Row(), "SS2000801");

    // A program that does not write its version, as a desktop program that nobody starts.
    PublishSigned(System.BuildPackage("corvane", NewVersion, AnyProgram));
    TickAfter(2);
    TickAfter(60);
    EXPECT_EQ(Row(), "SN2101001");
    EXPECT_EQ(Store.Requests().size(), 4);
}

TEST_F(Update, AsPlainProcessesNothingIsDownloadedBecauseNobodyCouldInstallIt)
{
    Install(OldVersion, AnyProgram);
    Home.Set(Setting::ServiceManager, "processes");
    const auto frame = Home.CreateFrame(TEnumSistema::Watchpost);
    const TServiceThread thread(*frame);
    TWatchpost(thread).TimerTimer();
    EXPECT_THAT(Log(), Contains("CORVANE não é atualizado sem o systemd."));
    EXPECT_THAT(Store.Requests(), IsEmpty());
    EXPECT_EQ(Row(), "SN1800101");
}

TEST_F(Update, RootTrustsNothingInTheHomeFolder)
{
    Install(OldVersion, AnyProgram);
    const auto install = [](const QString& program) { return TCommand{WATCHPOST, {"--install", program}}.Run(); };
    const auto expectRefusal = [&](const QString& program, const char* cause) {
        const TCommandResult result = install(program);
        EXPECT_EQ(result.ExitCode, EXIT_FAILURE) << cause;
        EXPECT_THAT(result.Errors.toStdString(), HasSubstr(cause));
        EXPECT_EQ(InstalledVersion("torvale-corvane"), OldVersion);
        QFile::remove(Home.Path(NewFile));
    };
    expectRefusal("../corvane", "no such program");
    expectRefusal("vendora", "not installed");
    expectRefusal("corvane", "no package");

    const QByteArray older = System.BuildPackage("corvane", "19.001.01", AnyProgram);
    Home.Write("corvane_linux_v19.001.01.deb", older);
    Home.Write("corvane_linux_v19.001.01.deb.sig", System.Sign(older));
    expectRefusal("corvane", "downgraded");

    const QByteArray good = System.BuildPackage("corvane", NewVersion, AnyProgram);
    const QByteArray elsewhere = Home.Write("elsewhere", good).toUtf8();
    const QByteArray download = Home.Path(NewFile).toUtf8();
    Home.Write(NewFile + ".sig", System.Sign(good));
    Home.Write(NewFile, good + "swapped after the watchdog's check");
    expectRefusal("corvane", "does not bear");
    ASSERT_EQ(symlink(elsewhere, download), 0);
    expectRefusal("corvane", "symbolic links");
    ASSERT_EQ(link(elsewhere, download), 0);
    expectRefusal("corvane", "not a regular file");
    ASSERT_EQ(mkfifo(download, S_IRUSR), 0);
    expectRefusal("corvane", "not a regular file");

    Home.Write(NewFile, good);
    EXPECT_EQ(install("corvane").Errors, "");
    EXPECT_EQ(InstalledVersion("torvale-corvane"), NewVersion);
    EXPECT_FALSE(QFile::exists(System.Path("corvane.pid"))) << "A service that did not run was started";
}

} // namespace
