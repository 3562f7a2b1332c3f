#include "tests/support/Testing.h"

#include "platform/rtl/MainThread.h"
#include "platform/rtl/Streams.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDebug>
#include <QFileInfo>
#include <QThread>

/// Leaks of libraries that keep their caches until the process ends.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig\nleak:libfbclient\nleak:libdbus-1\nleak:__gconv_lookup_cache\n"
           "leak:QGenericUnixServices\n";
}

extern "C" const char* __lsan_default_options()
{
    return "print_suppressions=0";
}

extern "C" const char* __ubsan_default_options()
{
    return "print_stacktrace=1";
}

void PrintTo(const QString& value, std::ostream* out)
{
    *out << testing::PrintToString(value.toStdString());
}

void PrintTo(QStringView value, std::ostream* out)
{
    PrintTo(value.toString(), out);
}

void PrintTo(const QByteArray& value, std::ostream* out)
{
    *out << testing::PrintToString(value.toStdString());
}

void PrintTo(const QVariant& value, std::ostream* out)
{
    *out << QDebug::toString(value);
}

std::ostream& operator<<(std::ostream& out, const QString& value)
{
    return out << value.toStdString();
}

TTempFolder::TTempFolder()
{
    Assert(FFolder.isValid(), FFolder.errorString());
}

QString TTempFolder::Write(const QString& name, const QByteArray& content) const
{
    QFileInfo(Path(name)).dir().mkpath(".");
    WriteFileBytes(Path(name), content);
    return Path(name);
}

QByteArray TTempFolder::Read(const QString& name) const
{
    return ReadFileBytes(Path(name));
}

bool WaitUntil(const std::function<bool()>& condition, std::chrono::milliseconds limit)
{
    const QDeadlineTimer deadline(limit);
    for (ProcessEvents(); !condition(); ProcessEvents()) {
        if (deadline.hasExpired())
            return false;
        QThread::msleep(1);
    }
    return true;
}

void ProcessEvents()
{
    QCoreApplication::processEvents();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

THandledFailures::THandledFailures()
    : FFormerHandler(SetExceptionHandler([this](const Exception& failure) { FMessages << failure.Message(); }))
{}

THandledFailures::~THandledFailures()
{
    MainThread::ProcessPending();
    SetExceptionHandler(FFormerHandler);
}

QStringList THandledFailures::Messages() const
{
    // Twice: a queued call that fails queues its failure.
    MainThread::ProcessPending();
    MainThread::ProcessPending();
    return FMessages;
}

namespace {

/// Lets a failure that is still queued count against the test that caused it.
class TQueueFlusher : public testing::EmptyTestEventListener {
    void OnTestEnd(const testing::TestInfo&) override { MainThread::ProcessPending(); }
};

void IsolateUserFolders(const TTempFolder& home)
{
    qputenv("HOME", home.Path().toUtf8());
    qputenv("XDG_RUNTIME_DIR", home.Path().toUtf8());
    // unixODBC ignores HOME, and creates this file where it is missing.
    qputenv("ODBCINI", home.Path(".odbc.ini").toUtf8());
    for (const char* name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "DBUS_SESSION_BUS_ADDRESS"})
        qunsetenv(name);
}

} // namespace

int RunTests(int& argc, char** argv, const std::function<std::unique_ptr<QObject>()>& createApplication)
{
    testing::InitGoogleMock(&argc, argv);
    testing::UnitTest::GetInstance()->listeners().Append(new TQueueFlusher);
    qputenv("LC_ALL", "C.UTF-8");
    // Static, so that it is also removed when a test of the way a program ends calls exit.
    static const TTempFolder home;
    IsolateUserFolders(home);
    // The programs that a test starts load the same leaking libraries as the test itself.
    const QString suppressions = home.Write(".leak-suppressions", __lsan_default_suppressions());
    qputenv("LSAN_OPTIONS", "print_suppressions=0:suppressions=" + QFile::encodeName(suppressions));
    const auto application = createApplication();
    SetExceptionHandler([](const Exception& failure) {
        ADD_FAILURE() << "Reached the exception handler: " << failure.ClassName() << ": " << failure.Message();
    });
    return RUN_ALL_TESTS();
}
