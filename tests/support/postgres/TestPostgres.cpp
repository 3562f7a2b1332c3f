#include "tests/support/postgres/TestPostgres.h"

#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Streams.h"

#include <QDir>

#include <csignal>
#include <sys/prctl.h>
#include <unistd.h>

namespace {

constexpr uid_t Nobody = 65534;
constexpr int Patience = 240'000;

} // namespace

TTestPostgres::TTestPostgres(const QString& script)
{
    if (geteuid() == 0)
        Assert(chown(qPrintable(FFolder.path()), Nobody, Nobody) == 0, "Cannot hand the server's folder over");
    WriteFileBytes(FFolder.filePath("password"), Password, PrivateToUser | QFileDevice::ReadOther);
    RunTool("initdb", {"-D", "data", "-U", "tester", "--pwfile=password", "-A", "scram-sha-256", "-E", "UTF8",
                       "--no-locale", "--no-sync"});
    Start(FServer, "postgres", {"-D", "data", "-k", FFolder.path(), "-h", "", "-F"});
    for (QByteArray log; !log.contains("ready to accept connections"); log += FServer.readAll()) {
        if (!FServer.waitForReadyRead(Patience))
            throw Exception("PostgreSQL does not start: " + log);
    }
    if (!script.isEmpty())
        Run(script);
}

TTestPostgres::~TTestPostgres()
{
    if (FServer.state() == QProcess::Running) {
        Resume();
        kill(pid_t(FServer.processId()), SIGQUIT);
    }
    FServer.waitForFinished();
    // As Debian sets it up, the ODBC driver may keep a log there, whatever the connection string says.
    QDir folder("/tmp");
    for (const QString& log : folder.entryList({Format("psqlodbc_*%d.log", getpid())}))
        folder.remove(log);
}

void TTestPostgres::Start(QProcess& process, const QString& tool, const QStringList& arguments) const
{
    process.setEnvironment({QString("PGPASSWORD=") + Password, "PGCLIENTENCODING=UTF8"});
    process.setWorkingDirectory(FFolder.path());
    process.setProcessChannelMode(QProcess::MergedChannels);
    process.setChildProcessModifier([] {
        if (geteuid() == 0 && (setgid(Nobody) != 0 || setuid(Nobody) != 0))
            _exit(1);
        prctl(PR_SET_PDEATHSIG, SIGQUIT);
    });
    process.start(POSTGRES_BIN + tool, arguments);
}

void TTestPostgres::RunTool(const QString& tool, const QStringList& arguments) const
{
    QProcess process;
    Start(process, tool, arguments);
    if (!process.waitForFinished(Patience) || process.exitCode() != 0)
        throw Exception(tool + " has failed: " + process.readAll());
}

void TTestPostgres::Run(const QString& script) const
{
    RunTool("psql", {"-X", "-h", FFolder.path(), "-U", "tester", "-d", "postgres", "-c", script});
}

void TTestPostgres::SendToAll(int signal) const
{
    const qint64 server = FServer.processId();
    QList<QByteArray> processes = ReadFileBytes(Format("/proc/%0:d/task/%0:d/children", server)).split(' ');
    processes.prepend(QByteArray::number(server));
    for (const QByteArray& process : processes) {
        if (const pid_t id = process.toInt(); id > 0)
            kill(id, signal);
    }
}

void TTestPostgres::FallSilent() const
{
    SendToAll(SIGSTOP);
}

void TTestPostgres::Resume() const
{
    SendToAll(SIGCONT);
}

QString TTestPostgres::ConnectionString(const QString& password) const
{
    return Format("Driver=PostgreSQL Unicode;Server=%s;Database=postgres;UID=tester;PWD=%s", GetServer(), password);
}
