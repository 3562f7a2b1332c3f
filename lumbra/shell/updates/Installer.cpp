#include "lumbra/shell/updates/Installer.h"

#include "lumbra/core/logging/Logging.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/OutsideNames.h"
#include "platform/rtl/Streams.h"
#include "platform/system/Packages.h"
#include "platform/system/Signature.h"

#include <QCryptographicHash>
#include <QDir>
#include <QScopeGuard>
#include <QUrl>

namespace {

QByteArray FileMD5(const QString& fileName)
{
    QFile file(fileName);
    OpenFile(file, QIODevice::ReadOnly);
    QCryptographicHash digest(QCryptographicHash::Md5);
    if (!digest.addData(&file))
        throw EStreamError(Localize("Could not open file: %s.", fileName));
    return digest.result().toHex();
}

void LogRefusal(const Exception& failure)
{
    TLogging::Log("Update: " + failure.Message());
}

} // namespace

TInstaller::TInstaller(TUpdateInfo info, QString version)
    : FInfo(std::move(info)), FVersion(std::move(version)), FFolder(QDir::temp().filePath("lumbra-update-XXXXXX"))
{
    if (!FFolder.isValid())
        throw EStreamError(FFolder.errorString());
}

QString TInstaller::FileName() const
{
    const QString name = QUrl(FInfo.UrlInstaller).fileName();
    if (!IsPlainFileName(name))
        throw Exception(Localize("The address %s does not name a file.", FInfo.UrlInstaller));
    return FFolder.filePath(name);
}

bool TInstaller::DownloadInstaller(const TTransferOptions& options)
{
    qint64 length = 0;
    FClient.Options = options;
    FClient.Options.OnProgress = [&](const TTransferProgress& progress) {
        length = progress.TotalToReceive;
        if (options.OnProgress)
            options.OnProgress(progress);
    };
    const auto endProgress = qScopeGuard([this] { FClient.Options.OnProgress = {}; });
    try {
        FClient.Download({"GET", FInfo.UrlInstaller}, FileName());
        return length > 0;
    } catch (const ENetError& failure) {
        LogRefusal(failure);
        return false;
    }
}

std::optional<QByteArray> TInstaller::Fetch(const QString& url)
{
    try {
        return FClient.Execute({"GET", url}).Body;
    } catch (const ENetError& failure) {
        LogRefusal(failure);
        return std::nullopt;
    }
}

bool TInstaller::CheckMD5()
{
    const std::optional<QByteArray> text = FInfo.UrlMD5.isEmpty() ? std::nullopt : Fetch(FInfo.UrlMD5);
    return text && text->toLower().startsWith(FileMD5(FileName()) + ' ');
}

bool TInstaller::IsGenuine()
{
    const std::optional<QByteArray> signature =
        FInfo.PublicKeyFile.isEmpty() ? std::nullopt : Fetch(FInfo.UrlInstaller + ".sig");
    if (!signature)
        return false;
    const QString signatureFile = FileName() + ".sig";
    WriteFileBytes(signatureFile, *signature);
    try {
        // The signature first, so that nothing unsigned is ever parsed.
        return IsSignedBy(FileName(), signatureFile, FInfo.PublicKeyFile) &&
               ReadPackageInfo(FileName()) == TPackageInfo{"lumbra", FVersion, MachineArchitecture()};
    } catch (const Exception& failure) {
        LogRefusal(failure);
        return false;
    }
}
