#include "erp/services/watchpost/UpdatePackage.h"

#include "erp/foundation/Paths.h"
#include "platform/rtl/Format.h"
#include "platform/system/Packages.h"
#include "platform/system/Signature.h"

#include <QDir>

namespace {

// A file of root's and not a setting: whoever can edit settings must not choose what root runs.
const QString PublisherKey = "/usr/share/torvale/publisher.pem";

QString Describe(const TPackageInfo& package)
{
    return Format("%s %s (%s)", package.Name, package.Version, package.Architecture);
}

} // namespace

TUpdatePackage::TUpdatePackage(TModelServico programa, int versao, QString folder)
    : FPrograma(std::move(programa)), FVersao(versao), FFolder(std::move(folder))
{}

QList<TUpdatePackage> TUpdatePackage::FindIn(const QString& folder, const TModelServico& programa)
{
    QList<TUpdatePackage> packages;
    for (const QString& name : QDir(folder).entryList({"*.deb"}, QDir::Files | QDir::System)) {
        const int versao = VersaoToInt(QFileInfo(name).completeBaseName().section("_v", -1));
        if (name == programa.DescricaoInstalar(versao))
            packages.append({programa, versao, folder});
    }
    std::sort(packages.begin(), packages.end(), [](const auto& a, const auto& b) { return a.FVersao < b.FVersao; });
    return packages;
}

QString TUpdatePackage::PackageName(const TModelServico& programa)
{
    return "torvale-" + programa.DescricaoDownload().replace('_', '-');
}

bool TUpdatePackage::CanVerify()
{
    return QFile::exists(InstalledFile(PublisherKey));
}

QString TUpdatePackage::Path() const
{
    return JoinPath(FFolder, FileName());
}

void TUpdatePackage::Verify() const
{
    // First, so that nothing unsigned is ever parsed.
    if (!IsSignedBy(Path(), SignaturePath(), InstalledFile(PublisherKey)))
        throw EUpdateError(FileName() + " does not bear the publisher's signature");
    const TPackageInfo expected{PackageName(FPrograma), VersaoToString(FVersao), MachineArchitecture()};
    if (const TPackageInfo found = ReadPackageInfo(Path()); found != expected)
        throw EUpdateError(Format("%s holds %s instead of %s", FileName(), Describe(found), Describe(expected)));
}

void TUpdatePackage::Remove() const
{
    QFile::remove(Path());
    QFile::remove(SignaturePath());
}
