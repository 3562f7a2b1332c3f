#include "platform/system/ServiceManager.h"

#include "platform/rtl/Streams.h"
#include "platform/rtl/Text.h"
#include "platform/system/Files.h"
#include "platform/system/Processes.h"
#include "platform/system/SystemError.h"

#include <QDir>
#include <QRegularExpression>

namespace {

/// Names come from the configuration database and end up in paths and arguments.
QString CheckedName(const QString& service)
{
    static const QRegularExpression plainName("\\A[a-z][a-z0-9_@]*\\z");
    const QString name = LowerCase(service);
    if (!plainName.match(name).hasMatch())
        throw ESystemError("'" + service + "' is not the name of a service");
    return name;
}

QString Systemctl(const QStringList& arguments)
{
    return TCommand{"systemctl", QStringList{"--no-ask-password"} + arguments}.RunChecked();
}

QString UnitProperty(const QString& service, const QString& property)
{
    return Systemctl({"show", "--value", "--property=" + property, ServiceUnitName(service)});
}

} // namespace

QString ServiceUnitName(const QString& service)
{
    const QString name = CheckedName(service);
    // The representatives' web application runs in the Tomcat that Debian has.
    return (name == "tomcat8" ? QString("tomcat10") : name) + ".service";
}

bool IsSystemdRunning()
{
    return QDir("/run/systemd/system").exists();
}

bool TSystemdServices::IsRunning(const QString& service) const
{
    const QString state = UnitProperty(service, "ActiveState");
    return state != "inactive" && state != "failed";
}

void TSystemdServices::Start(const QString& service) const
{
    Systemctl({"--no-block", "start", ServiceUnitName(service)});
}

void TSystemdServices::Stop(const QString& service) const
{
    Systemctl({"--no-block", "stop", ServiceUnitName(service)});
}

QString TSystemdServices::GetDescription(const QString& service) const
{
    // An unknown unit is described by its own name.
    const QString description = UnitProperty(service, "Description");
    return description == ServiceUnitName(service) ? QString() : description;
}

void TSystemdServices::RestartIfReplaced(const QString& service) const
{
    Systemctl({"daemon-reload"});
    if (RunsReplacedProgram(UnitProperty(service, "MainPID").toLongLong()))
        Systemctl({"--no-block", "try-restart", ServiceUnitName(service)});
}

TProcessServices::TProcessServices(QString programFolder, QString stateFolder, QProcessEnvironment environment)
    : FProgramFolder(std::move(programFolder)), FStateFolder(std::move(stateFolder)),
      FEnvironment(std::move(environment))
{}

bool TProcessServices::IsRunning(const QString& service) const
{
    return !FindProcesses(ProgramPath(service)).isEmpty();
}

void TProcessServices::Start(const QString& service) const
{
    // The start returns only when the new process runs its program, so whoever gets the lock next sees it.
    const TFileLock starting = TFileLock::Acquire(StatePath(service, ".start"));
    if (!IsRunning(service))
        StartDetached(ProgramPath(service), {}, FEnvironment);
}

void TProcessServices::Stop(const QString& service) const
{
    for (const qint64 id : FindProcesses(ProgramPath(service)))
        EndProcess(id, TEndProcess::Ask);
}

QString TProcessServices::GetDescription(const QString& service) const
{
    const QString path = StatePath(service, ".description");
    return QFile::exists(path) ? QString::fromUtf8(ReadFileBytes(path)) : QString();
}

void TProcessServices::SetDescription(const QString& service, const QString& description) const
{
    WriteFileBytes(StatePath(service, ".description"), description.toUtf8(), PrivateToGroup | QFile::WriteGroup);
}

QString TProcessServices::ProgramPath(const QString& service) const
{
    const QString brand = "torvale";
    const QString name = CheckedName(service);
    return QDir(FProgramFolder).absoluteFilePath(name.startsWith(brand) ? name.sliced(brand.size()) : name);
}

QString TProcessServices::StatePath(const QString& service, const QString& suffix) const
{
    return QDir(FStateFolder).filePath(CheckedName(service) + suffix);
}
