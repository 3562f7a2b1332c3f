#include "tests/support/screen/TestScreen.h"

#include "platform/system/Processes.h"

#include <QFile>
#include <QThread>

#include <csignal>
#include <sys/prctl.h>

using namespace std::chrono_literals;

namespace {

constexpr std::chrono::milliseconds Patience = 2min;

/// It ends with the test, also with one that crashes.
void Start(QProcess& process, const QString& program, const QStringList& arguments)
{
    process.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGTERM); });
    process.start(program, arguments);
    Assert(process.waitForStarted(), program + ": " + process.errorString());
}

QString ReadFirstLine(QProcess& process)
{
    while (!process.canReadLine())
        Assert(process.waitForReadyRead(Patience.count()), process.program() + ": " + process.readAllStandardError());
    return process.readLine().trimmed();
}

/// Its main thread neither runs nor waits for a processor or the disk.
bool Sleeps(const QProcess& process)
{
    QFile status(QString("/proc/%1/stat").arg(process.processId()));
    Assert(status.open(QIODevice::ReadOnly), process.program() + " has ended");
    const QByteArray line = status.readAll();
    Assert(!line.contains(") Z "), process.program() + " has ended");
    return line.contains(") S ");
}

} // namespace

TTestScreen::TTestScreen()
{
    Start(FServer, "Xvfb", {"-displayfd", "1", "-screen", "0", "1280x900x24", "-nolisten", "tcp", "-noreset"});
    FDisplay = ':' + ReadFirstLine(FServer);
    FWindowManager.setProcessEnvironment(Environment());
    Start(FWindowManager, "openbox", {"--sm-disable", "--startup", "echo ready"});
    while (ReadFirstLine(FWindowManager) != "ready") {
    }
    // A key that stays down while the machine is busy must not be typed twice.
    Run("xset", {"r", "off"});
}

TTestScreen::~TTestScreen()
{
    for (QProcess* process : {&FWindowManager, &FServer}) {
        process->terminate();
        process->waitForFinished();
    }
}

QProcessEnvironment TTestScreen::Environment() const
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.remove("WAYLAND_DISPLAY");
    environment.remove("XDG_CURRENT_DESKTOP");
    environment.insert("DISPLAY", FDisplay);
    // Without an address libdbus tries to launch a bus, and leaks when that fails.
    environment.insert("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nonexistent");
    environment.insert("QT_QPA_PLATFORM", "xcb");
    environment.insert("FONTCONFIG_FILE", TEST_FONTS_FILE);
    return environment;
}

testing::AssertionResult TTestScreen::AwaitWindow(const QString& title) const
{
    QString active;
    const auto isActive = [&] {
        QThread::msleep(50);
        // Between two windows none is active, which xdotool reports as a failure.
        active = TCommand{"xdotool", {"getactivewindow", "getwindowname"}, {{"DISPLAY", FDisplay}}}.Run().Output;
        return active.contains(title);
    };
    if (WaitUntil(isActive, Patience))
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << "The active window is \"" << active << "\" of:\n" << Run("wmctrl", {"-l"});
}

int TTestScreen::CountWindows() const
{
    // Before the first window there is no list, which wmctrl reports as a failure.
    return int(TCommand{"wmctrl", {"-l"}, {{"DISPLAY", FDisplay}}}.Run().Output.count("0x"));
}

void TTestScreen::Press(const QString& keys) const
{
    Run("xdotool", QStringList{"key"} + keys.split(u' '));
}

void TTestScreen::Type(const QString& text) const
{
    Run("xdotool", {"type", "--", text});
}

void TTestScreen::Click(QPoint place, int times) const
{
    Run("xdotool", {"getactivewindow", "mousemove", "--window", "%1", QString::number(place.x()),
                    QString::number(place.y()), "click", "--repeat", QString::number(times), "--delay", "20", "1"});
}

void TTestScreen::Resize(QSize size) const
{
    Run("wmctrl", {"-r", ":ACTIVE:", "-e", QString("0,0,0,%1,%2").arg(size.width()).arg(size.height())});
}

void TTestScreen::CloseWindow() const
{
    Run("wmctrl", {"-c", ":ACTIVE:"});
}

bool TTestScreen::Sleeps() const
{
    return ::Sleeps(FServer) && ::Sleeps(FWindowManager);
}

QString TTestScreen::Run(const QString& program, const QStringList& arguments) const
{
    return TCommand{program, arguments, {{"DISPLAY", FDisplay}}}.RunChecked();
}

TProgramOnScreen::TProgramOnScreen(const TTestScreen& screen, const QString& program, const QStringList& arguments)
    : FScreen(screen)
{
    FProcess.setProcessEnvironment(screen.Environment());
    FProcess.setProcessChannelMode(QProcess::ForwardedChannels);
    Start(FProcess, program, arguments);
}

TProgramOnScreen::~TProgramOnScreen()
{
    FProcess.kill();
    FProcess.waitForFinished();
}

/// A program that waits for the X server sleeps too, so that and the window manager must be at rest as well.
void TProgramOnScreen::AwaitRest() const
{
    constexpr int LooksInARow = 15;
    int looks = 0;
    const auto rests = [&] {
        QThread::msleep(10);
        looks = Sleeps(FProcess) && FScreen.Sleeps() ? looks + 1 : 0;
        return looks == LooksInARow;
    };
    Assert(WaitUntil(rests, Patience), FProcess.program() + " never comes to rest");
}

testing::AssertionResult TProgramOnScreen::EndsWell()
{
    if (FProcess.state() != QProcess::NotRunning && !FProcess.waitForFinished(Patience.count()))
        return testing::AssertionFailure() << FProcess.program() << " does not end";
    if (FProcess.exitStatus() != QProcess::NormalExit || FProcess.exitCode() != 0)
        return testing::AssertionFailure() << FProcess.program() << " has ended with " << FProcess.exitCode();
    return testing::AssertionSuccess();
}
