#include "tests/erp/services/watchpost/ScratchSystem.h"

#include "platform/rtl/Format.h"
#include "platform/system/Packages.h"
#include "platform/system/Processes.h"

#include <QDir>

TScratchSystem::TScratchSystem()
{
    for (const char* folder :
         {"etc/apt/apt.conf.d", "etc/apt/preferences.d", "var/lib/apt/lists/partial", "var/cache/apt/archives/partial",
          "var/log/apt", "var/lib/dpkg/updates", "var/lib/dpkg/info"})
        QDir(Path()).mkpath(folder);
    Write("etc/apt/sources.list", "");
    QString configuration = Format("Dir \"%s/\";\nDir::State::status \"%s\";\nDebug::NoLocking \"1\";\n", Path(),
                                   Write("var/lib/dpkg/status", ""));
    for (const QString& option : DpkgOptions())
        configuration += Format("DPkg::Options:: \"%s\";\n", option);
    qputenv("APT_CONFIG", Write("apt.conf", configuration.toUtf8()).toUtf8());
    qputenv("DPKG_ROOT", Path().toUtf8());
    // dpkg insists on finding tools there that an account without privileges may not have in its path.
    qputenv("PATH", qgetenv("PATH") + ":/usr/sbin:/sbin");

    const QString privateKey = Path("private.pem");
    TCommand{"openssl", {"genpkey", "-algorithm", "EC", "-pkeyopt", "ec_paramgen_curve:P-256", "-out", privateKey}}
        .RunChecked();
    TCommand{"openssl", {"pkey", "-in", privateKey, "-pubout", "-out", PublicKey()}}.RunChecked();
}

TScratchSystem::~TScratchSystem()
{
    for (const QFileInfo& program : QDir(Path("usr/lib/torvale")).entryInfoList(QDir::Files)) {
        for (const qint64 id : FindProcesses(program.filePath()))
            EndProcess(id, TEndProcess::Force);
    }
    qunsetenv("APT_CONFIG");
    qunsetenv("DPKG_ROOT");
}

QStringList TScratchSystem::DpkgOptions() const
{
    return {"--root=" + Path(), "--log=" + Path("var/log/dpkg.log"), "--force-not-root", "--force-script-chrootless"};
}

QByteArray TScratchSystem::BuildPackage(const QString& name, const QString& version, const QString& program,
                                        const QString& moreControlLines, const QString& architecture) const
{
    const TTempFolder work;
    const QString control =
        Format("Package: torvale-%s\nVersion: %s\nArchitecture: %s\nMaintainer: Test\nDescription: test\n%s", name,
               version, architecture.isEmpty() ? MachineArchitecture() : architecture, moreControlLines);
    work.Write("tree/DEBIAN/control", control.toUtf8());
    TCommand{"install", {"-D", program, work.Path("tree/usr/lib/torvale/" + name)}}.RunChecked();
    TCommand{"dpkg-deb",
             {"--nocheck", "--root-owner-group", "-Znone", "--build", work.Path("tree"), work.Path("built.deb")}}
        .RunChecked();
    return work.Read("built.deb");
}

QByteArray TScratchSystem::Sign(const QByteArray& content) const
{
    const TTempFolder work;
    TCommand{
        "openssl",
        {"dgst", "-sha256", "-sign", Path("private.pem"), "-out", work.Path("signature"), work.Write("file", content)}}
        .RunChecked();
    return work.Read("signature");
}

void TScratchSystem::Dpkg(const QStringList& arguments) const
{
    TCommand{"dpkg", DpkgOptions() + QStringList("--force-depends") + arguments}.RunChecked();
}
