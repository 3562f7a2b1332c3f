#include "platform/system/Processes.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"
#include "platform/system/SystemError.h"

#include <QDir>
#include <QFile>
#include <QProcess>

#include <csignal>
#include <filesystem>

namespace {

/// The kernel reports programs with all links resolved. The file itself may be missing during an update.
QString ResolvedPath(const QString& path)
{
    std::error_code unresolved;
    const auto resolved = std::filesystem::weakly_canonical(path.toStdString(), unresolved);
    return unresolved ? path : QFile::decodeName(resolved.c_str());
}

const QString ReplacedMark = " (deleted)";

/// Empty where the link is closed to us.
QString ProgramLink(qint64 id)
{
    std::error_code unreadable;
    const auto link = std::filesystem::read_symlink("/proc/" + std::to_string(id) + "/exe", unreadable);
    return unreadable ? QString() : QFile::decodeName(link.c_str());
}

} // namespace

QString ProgramFileName(const QString& program)
{
    const QString suffix = ".exe";
    return EndsText(suffix, program) ? program.chopped(suffix.size()) : program;
}

QString ProgramOfProcess(qint64 id)
{
    if (const QString program = ProgramLink(id); !program.isEmpty())
        return program.endsWith(ReplacedMark) ? program.chopped(ReplacedMark.size()) : program;
    // The link of another account's process is closed to us; its command line is not.
    QFile commandLine("/proc/" + QString::number(id) + "/cmdline");
    return commandLine.open(QIODevice::ReadOnly) ? QFile::decodeName(commandLine.readAll().constData()) : QString();
}

bool RunsReplacedProgram(qint64 id)
{
    return ProgramLink(id).endsWith(ReplacedMark);
}

QList<qint64> FindProcesses(const QString& program)
{
    const QString wanted = ProgramFileName(program);
    const bool withFolder = wanted.contains('/');
    const QString resolved = withFolder ? ResolvedPath(wanted) : wanted;

    QList<qint64> ids;
    for (const QString& entry : QDir("/proc").entryList({"[0-9]*"}, QDir::Dirs, QDir::NoSort)) {
        const QString running = ProgramOfProcess(entry.toLongLong());
        if (running.isEmpty())
            continue;
        if (withFolder ? running == wanted || running == resolved : SameText(running.section('/', -1), wanted))
            ids << entry.toLongLong();
    }
    return ids;
}

void EndProcess(qint64 id, TEndProcess how)
{
    Assert(id > 0, "Only a single process can be ended");
    if (kill(static_cast<pid_t>(id), how == TEndProcess::Force ? SIGKILL : SIGTERM) != 0 && errno != ESRCH)
        RaiseLastSystemError(Format("end process %d", id));
}

void StartDetached(const QString& program, const QStringList& arguments, const QProcessEnvironment& environment)
{
    QProcess process;
    process.setProgram(ProgramFileName(program));
    process.setArguments(arguments);
    process.setProcessEnvironment(environment);
    process.setStandardInputFile(QProcess::nullDevice());
    process.setStandardOutputFile(QProcess::nullDevice());
    process.setStandardErrorFile(QProcess::nullDevice());
    if (!process.startDetached())
        throw ESystemError(Format("Cannot start %s: %s", process.program(), process.errorString()));
}

TCommandResult TCommand::Run() const
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("LC_ALL", "C.UTF-8");
    for (const auto& [name, value] : Environment)
        environment.insert(name, value);

    QProcess process;
    process.setProcessEnvironment(environment);
    process.setStandardInputFile(QProcess::nullDevice());
    process.start(Program, Arguments);
    const int limit = Limit ? static_cast<int>(std::chrono::milliseconds(*Limit).count()) : -1;
    if (!process.waitForFinished(limit) || process.exitStatus() != QProcess::NormalExit) {
        const QString cause = process.errorString();
        process.kill();
        process.waitForFinished();
        throw ESystemError(Format("Cannot run %s: %s", Program, cause));
    }
    return {process.exitCode(), QString::fromUtf8(process.readAllStandardOutput()).trimmed(),
            QString::fromUtf8(process.readAllStandardError()).trimmed()};
}

QString TCommand::RunChecked() const
{
    const TCommandResult result = Run();
    if (result.ExitCode != 0) {
        throw ESystemError(Format("%s failed with code %d: %s", Program, result.ExitCode,
                                  result.Errors.isEmpty() ? result.Output : result.Errors));
    }
    return result.Output;
}
