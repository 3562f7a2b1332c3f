#include "platform/rtl/MainThread.h"
#include "platform/system/Files.h"
#include "platform/system/Launchers.h"
#include "platform/system/Machine.h"
#include "platform/system/Processes.h"
#include "platform/system/ServiceManager.h"
#include "platform/system/StopFlag.h"
#include "platform/system/SystemError.h"
#include "platform/system/Termination.h"
#include "tests/support/Testing.h"

#include <QCoreApplication>
#include <QDir>
#include <QEventLoop>
#include <QProcess>
#include <QRegularExpression>
#include <QStandardPaths>

#include <future>
#include <glib.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// A copy of a harmless program under a name that no other process of the machine has.
QString CopyOf(const QString& program, const QString& path)
{
    QDir().mkpath(QFileInfo(path).path());
    EXPECT_TRUE(QFile::copy(QStandardPaths::findExecutable(program), path));
    return path;
}

TEST(Processes, AreFoundByNameOrPathEvenAfterAnUpdateButNotAsZombies)
{
    const TTempFolder folder;
    const QString name = QString("sleeper%1").arg(getpid());
    const QString path = CopyOf("sleep", folder.Path(name));
    QProcess process;
    process.start(path, {"60"});
    ASSERT_TRUE(process.waitForStarted());
    const qint64 id = process.processId();

    EXPECT_THAT(FindProcesses(name.toUpper() + ".exe"), ElementsAre(id));
    EXPECT_THAT(FindProcesses("/elsewhere/" + name), IsEmpty());
    QFile::remove(path);
    EXPECT_THAT(FindProcesses(path + ".exe"), ElementsAre(id));

    // Without an event loop nobody collects the child, so it stays a zombie.
    EndProcess(id, TEndProcess::Force);
    siginfo_t ended;
    waitid(P_PID, static_cast<id_t>(id), &ended, WEXITED | WNOWAIT);
    EXPECT_THAT(FindProcesses(name), IsEmpty());
    process.waitForFinished();
}

TEST(Commands, GetTheirArgumentsUntouchedAndReportEveryFailure)
{
    EXPECT_EQ((TCommand{"printf", {"%s|", "a b", "$HOME; `id`"}}.RunChecked()), "a b|$HOME; `id`|");
    EXPECT_RAISES((TCommand{"sh", {"-c", "echo $WHY >&2; exit 3"}, {{"WHY", "because"}}}.RunChecked()), ESystemError,
                  "sh failed with code 3: because");
    EXPECT_THROW((TCommand{"/no/such/program"}.Run()), ESystemError);
    EXPECT_THROW((TCommand{"sh", {"-c", "kill -9 $$"}}.Run()), ESystemError);
    EXPECT_THROW((TCommand{.Program = "sleep", .Arguments = {"60"}, .Limit = 0s}.Run()), ESystemError);
}

TEST(ProcessServices, StartOnceAlsoWhenAskedTogetherAndStopOnlyTheirOwn)
{
    const TTempFolder ours, theirs;
    // `yes` runs for ever without arguments.
    const QString program = CopyOf("yes", ours.Path("vaultkeep"));
    CopyOf("yes", theirs.Path("vaultkeep"));
    const TProcessServices services(ours.Path(), ours.Path(), {});
    const TProcessServices otherInstallation(theirs.Path(), theirs.Path(), {});
    otherInstallation.Start("TorvaleVaultkeep");
    EXPECT_FALSE(services.IsRunning("TorvaleVaultkeep"));

    std::vector<std::future<void>> starters;
    for (int count = 0; count < 6; ++count)
        starters.push_back(std::async(std::launch::async, [&] { services.Start("Torvalevaultkeep"); }));
    for (auto& starter : starters)
        starter.get();
    EXPECT_EQ(FindProcesses(program).size(), 1);

    services.Stop("TorvaleVaultkeep");
    EXPECT_TRUE(WaitUntil([&] { return !services.IsRunning("TorvaleVaultkeep"); }));
    EXPECT_TRUE(otherInstallation.IsRunning("TorvaleVaultkeep"));
    otherInstallation.Stop("TorvaleVaultkeep");

    EXPECT_THROW(services.Start("TorvaleMissing"), ESystemError);
    EXPECT_RAISES(services.Start("Torvale../../bin/sh"), ESystemError,
                  "'Torvale../../bin/sh' is not the name of a service");
}

TEST(SystemdServices, SpeakOfUnits)
{
    // This stands in for systemctl, so that no test reaches the services of the machine.
    const TTempFolder folder;
    const QString script = folder.Write("systemctl", "#!/bin/sh\necho \"$*\" >>\"$0.calls\"; cat \"$0.reply\"");
    QFile::setPermissions(script, QFile::ReadOwner | QFile::ExeOwner);
    qputenv("PATH", folder.Path().toUtf8() + ':' + qgetenv("PATH"));
    const TSystemdServices services;

    const std::pair<const char*, bool> states[] = {
        {"active", true}, {"activating", true}, {"failed", false}, {"inactive", false}};
    for (const auto& [state, running] : states) {
        folder.Write("systemctl.reply", state);
        EXPECT_EQ(services.IsRunning("Tomcat8"), running) << state;
    }
    folder.Write("systemctl.calls", "");
    services.Start("TorvaleVaultkeep");
    services.Stop("Tomcat8");
    EXPECT_EQ(folder.Read("systemctl.calls"), "--no-ask-password --no-block start torvalevaultkeep.service\n"
                                              "--no-ask-password --no-block stop tomcat10.service\n");

    QFile::remove(folder.Path("systemctl.reply"));
    EXPECT_THROW(services.Start("TorvaleVaultkeep"), ESystemError);
}

TEST(Files, ALockIsWritableForTheGroupAndHeldByOneAtATime)
{
    const TTempFolder folder;
    const mode_t former = umask(077);
    std::optional<TFileLock> held = TFileLock::TryAcquire(folder.Path("lock"));
    umask(former);

    EXPECT_TRUE(held);
    EXPECT_TRUE(QFile::permissions(folder.Path("lock")).testFlag(QFile::WriteGroup));
    EXPECT_THAT(QDir(folder.Path()).entryList(QDir::Files), ElementsAre("lock"));
    EXPECT_FALSE(TFileLock::TryAcquire(folder.Path("lock")));
    held.reset();
    EXPECT_TRUE(TFileLock::TryAcquire(folder.Path("lock")));
}

TEST(Files, DiskSpaceAgreesWithDf)
{
    const TTempFolder folder;
    const QString size =
        TCommand{"df", {"--block-size=1", "--output=size", folder.Path()}}.RunChecked().section('\n', 1);
    const TDiskSpace space = DiskSpace(folder.Path());
    EXPECT_EQ(space.Total, size.toLongLong());
    EXPECT_LT(space.Free, space.Total);
    EXPECT_THROW(DiskSpace(folder.Path("missing")), ESystemError);
}

TEST(StopFlag, SigtermWakesEveryWaitingThread)
{
    TStopFlag stop;
    stop.SetOnTermination();
    EXPECT_FALSE(stop.Wait(5ms));
    EXPECT_FALSE(stop.Wait(-1ms));
    auto first = std::async(std::launch::async, [&] { return stop.Wait(1h); });
    auto second = std::async(std::launch::async, [&] { return stop.Wait(24h * 365); });
    EndProcess(getpid(), TEndProcess::Ask);
    EXPECT_TRUE(first.get() && second.get() && stop.IsSet());
}

TEST(Termination, EndsNestedLoopsAndCallsAlsoWhenTheDisplayGoesFirst)
{
    const std::function<void()> requests[] = {
        [] { EndProcess(getpid(), TEndProcess::Ask); },
        [] { QCoreApplication::quit(); }, // as the desktop's session manager does
    };
    for (const auto& request : requests) {
        int calls = 0;
        const TTermination termination([&] { ++calls; });
        // Qt's words, before it leaves through exit().
        qWarning("The X11 connection broke (error 1). Did the X11 server die?");
        EXPECT_EQ(calls, 1);
        EXPECT_FALSE(termination.IsAsked());
        QTimer::singleShot(0, [&] {
            request();
            QEventLoop().exec();
        });
        QCoreApplication::exec();
        EXPECT_TRUE(termination.IsAsked());
        EXPECT_GT(calls, 1);
    }
}

TEST(Termination, HearsOfALostDisplayOnAnyThreadAndCallsOnTheMainOne)
{
    for (const char* message : {"The Wayland connection broke. Did the Wayland compositor die?",
                                "The Wayland connection experienced a fatal error: Protocol error"}) {
        std::vector<bool> calls;
        const TTermination termination([&] { calls.push_back(MainThread::IsCurrent()); });
        auto display = std::async(std::launch::async, [&] {
            qWarning("%s", message);
            return calls.size(); // Qt ends the process now.
        });
        EXPECT_TRUE(WaitUntil([&] { return !calls.empty(); }));
        EXPECT_EQ(display.get(), 1);
        EXPECT_THAT(calls, ElementsAre(true));
    }
}

TEST(Termination, HearsGtkBeforeThatEndsTheProcess)
{
    for (const char* message : {"Error reading events from display: Broken pipe",
                                "lumbra: Fatal IO error 11 (Resource temporarily unavailable) on X server :0."}) {
        int calls = 0;
        const TTermination termination([&] { ++calls; });
        g_log_structured_standard("Gdk", G_LOG_LEVEL_MESSAGE, __FILE__, "1", __func__, "%s", message);
        EXPECT_EQ(calls, 1);
    }
}

TEST(Launchers, AreValidWhateverTheirArgumentsHold)
{
    CreateDesktopLauncher("Cópia", {"/opt/my tools/run", "50% \"$x\" \\", "two\nlines"}, "/tmp");
    const QString path = QStandardPaths::writableLocation(QStandardPaths::DesktopLocation) + "/Cópia.desktop";
    EXPECT_EQ((TCommand{"desktop-file-validate", {path}}.RunChecked()), "");
    RemoveDesktopLauncher("Cópia");
    EXPECT_FALSE(QFile::exists(path));
    EXPECT_THROW(RemoveDesktopLauncher("../x"), ESystemError);
}

TEST(Machine, DataHasTheFormsThatStationsStore)
{
    EXPECT_TRUE(QRegularExpression(R"(^\d+(\.\d+){3}$)").match(LocalIPv4Address()).hasMatch());
    EXPECT_TRUE(QRegularExpression("^([0-9A-F]{2}(-[0-9A-F]{2}){5})?$").match(HardwareAddress()).hasMatch());
    EXPECT_NE(HardwareAddress(), "00-00-00-00-00-00");
    EXPECT_EQ(UserName(), (TCommand{"id", {"-un"}}.Run().Output));
    EXPECT_TRUE(ExecutablePath().endsWith("/tests_platform_system"));
}

} // namespace
