#include "erp/services/watchpost/Installer.h"

#include "erp/foundation/Sistema.h"
#include "erp/services/watchpost/UpdatePackage.h"
#include "platform/rtl/Format.h"
#include "platform/system/Files.h"
#include "platform/system/Packages.h"
#include "platform/system/ServiceManager.h"

#include <QCoreApplication>
#include <QTemporaryDir>

#include <iostream>

namespace {

TModelServico ProgramNamed(const QString& downloadName)
{
    const std::optional<TEnumSistema> sistema = TryStringToEnumSistema(QString(downloadName).replace('_', ' '));
    if (!sistema)
        throw EUpdateError("There is no such program");
    return {.Descricao = EnumSistemaToString(*sistema)};
}

void Install(const TModelServico& programa, const QString& home)
{
    // An update must not bring a program onto a machine that was not given it.
    if (!InstalledVersion(TUpdatePackage::PackageName(programa)))
        throw EUpdateError("It is not installed as a package");
    const QList<TUpdatePackage> downloads = TUpdatePackage::FindIn(home, programa);
    if (downloads.isEmpty())
        throw EUpdateError("There is no package of it in " + home);

    // What is checked must be what is installed, so both happen where only root can write.
    const QTemporaryDir ownFolder;
    if (!ownFolder.isValid())
        throw EUpdateError("Cannot create a temporary folder: " + ownFolder.errorString());
    const TUpdatePackage& download = downloads.last();
    const TUpdatePackage copy(programa, download.GetVersao(), ownFolder.path());
    CopyUntrustedFile(download.Path(), copy.Path());
    CopyUntrustedFile(download.SignaturePath(), copy.SignaturePath());
    copy.Verify();

    InstallPackage(copy.Path());
    // Usually the package has restarted it, and a second time would break off what it has begun.
    TSystemdServices().RestartIfReplaced(programa.DescricaoServico());
}

} // namespace

int RunInstaller(int argc, char** argv, const QString& program)
{
    const QCoreApplication application(argc, argv);
    try {
        Install(ProgramNamed(program), TSistema::GetInstance().GetPathSistema());
        return EXIT_SUCCESS;
    } catch (const std::exception& failure) {
        std::cerr << Format("Cannot update %s: %s", program, ExceptionMessage(failure)).toStdString() << std::endl;
        return EXIT_FAILURE;
    }
}
