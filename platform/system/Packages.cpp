#include "platform/system/Packages.h"

#include "platform/system/Processes.h"
#include "platform/system/SystemError.h"

#include <QFileInfo>

TPackageInfo ReadPackageInfo(const QString& fileName)
{
    const auto field = [path = QFileInfo(fileName).absoluteFilePath()](const QString& name) {
        return TCommand{"dpkg-deb", {"-f", path, name}}.RunChecked();
    };
    return {field("Package"), field("Version"), field("Architecture")};
}

QString MachineArchitecture()
{
    return TCommand{"dpkg", {"--print-architecture"}}.RunChecked();
}

std::optional<QString> InstalledVersion(const QString& package)
{
    constexpr int unknownPackage = 1;
    const TCommandResult query =
        TCommand{"dpkg-query", {"--show", "--showformat=${db:Status-Status} ${Version}", "--", package}}.Run();
    if (query.ExitCode > unknownPackage)
        throw ESystemError("Cannot ask for package " + package + ": " + query.Errors);
    const QString state = query.Output.section(' ', 0, 0);
    if (query.ExitCode == unknownPackage || state == "not-installed" || state == "config-files")
        return std::nullopt;
    return state == "installed" ? query.Output.section(' ', 1) : QString();
}

QString InstalledFile(const QString& path)
{
    return qEnvironmentVariable("DPKG_ROOT") + path;
}

void InstallPackage(const QString& fileName)
{
    // No time limit: an installation that is cut off leaves the package system in need of repair.
    TCommand{.Program = "apt-get",
             .Arguments = {"-y", "--no-remove", "-o", "DPkg::Lock::Timeout=-1", "-o", "DPkg::Options::=--force-confdef",
                           "-o", "DPkg::Options::=--force-confold", "install", QFileInfo(fileName).absoluteFilePath()},
             .Environment = {{"DEBIAN_FRONTEND", "noninteractive"}},
             .Limit = std::nullopt}
        .RunChecked();
}
