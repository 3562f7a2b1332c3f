#include "erp/foundation/cloud/Azure.h"

#include "erp/foundation/Paths.h"
#include "erp/foundation/cloud/BackupParts.h"
#include "platform/rtl/Format.h"

#include <QFile>
#include <QSet>
#include <QTemporaryDir>

namespace {

constexpr qint64 SingleFilePartSize = 4 * 1024 * 1024;
constexpr int SingleFileThreads = 5;
/// The first try, and four more for what is still missing.
constexpr int MaxTries = 5;

TLocalFile LocalFileOf(const QString& path)
{
    return {ExtractFileName(path), LocateFile(path)};
}

/// A prefix only makes a listing shorter; one that would hide a file that is looked for is not used.
QString UsablePrefix(const QStringList& paths, const QString& prefix)
{
    const auto fits = [&](const QString& path) { return LocalFileOf(path).Name.startsWith(prefix); };
    return std::all_of(paths.begin(), paths.end(), fits) ? prefix : QString();
}

/// `send` gives back the paths that did not arrive.
bool SendUntilAllArrive(QStringList paths, const std::function<QStringList(const QStringList&)>& send)
{
    for (int tries = 0; tries < MaxTries && !paths.isEmpty(); ++tries)
        paths = send(paths);
    return paths.isEmpty();
}

} // namespace

TAzurePopulator& TAzure::ConnectForUpload(const QString& destination, TBlobAccess access)
{
    TAzurePopulator& populator = ConexaoAzure();
    // Usually it exists already; any other reason makes the upload fail too.
    populator.CreateContainer(destination.section('/', 0, 0), access);
    populator.SetPathContainerBlob(destination);
    return populator;
}

bool TAzure::SendFileContainerBlob(const QString& path)
{
    return ConnectForUpload(LicencaSerie, baPrivate).UploadFile(LocalFileOf(path));
}

QStringList TAzure::SendFileAzureMonitor(const QStringList& paths, int threads)
{
    TAzurePopulator& populator = ConnectForUpload(LicencaSerie, baPrivate);
    QStringList opened;
    for (const QString& path : paths) {
        const TLocalFile file = LocalFileOf(path);
        opened.append(file.Path);
        populator.WaitForFreeSlot(threads);
        populator.UploadFileThread(file);
    }

    const QStringList succeeded = populator.FinishTransfers().Succeeded;
    const QSet<QString> arrived(succeeded.begin(), succeeded.end());
    QStringList sent;
    for (qsizetype index = 0; index < paths.size(); ++index)
        if (arrived.contains(opened[index]))
            sent.append(paths[index]);
    return sent;
}

void TAzure::SendFileAzure(const QString& path, const QString& prefixo)
{
    const QStringList files = SplitLocalFile(path, SingleFilePartSize);
    const QString prefix = UsablePrefix(files, prefixo);
    FListing = ConnectForUpload(LicencaSerie, baPrivate).SetPathPrefixo(LicencaSerie, {}, prefix);
    const QStringList earlierParts = PartsOfEarlierUpload(LocalFileOf(files.last()).Name);

    if (!ReplaceBlobs(files.first(files.size() - 1), files.last()) || !NotListed(files, LicencaSerie, prefix).isEmpty())
        throw ENetError(Format("Not all parts of \"%s\" reached the storage. %s", path, FLastError));

    for (const QString& file : files) {
        FListing.remove(LocalFileOf(file).Name);
        QFile::remove(file);
    }
    for (const QString& name : earlierParts)
        if (!DeleteFile(name))
            throw ENetError(Format("\"%s\" was sent, but its old part %s is left. %s", path, name, FLastError));
}

QStringList TAzure::PartsOfEarlierUpload(const QString& manifestName)
{
    if (!FListing.contains(manifestName))
        return {};
    const QTemporaryDir folder;
    if (!folder.isValid() || !DownloadFile(manifestName, folder.path()))
        throw ENetError(Format("Cannot read the earlier %s. %s", manifestName, FLastError));
    QStringList names = ReadManifest(folder.filePath(manifestName));
    names.removeIf([&](const QString& name) { return !IsPartName(name, BaseNameOf(manifestName)); });
    return names;
}

// The new parts have the names of the earlier ones. So all are staged before the first becomes visible: a line that
// breaks meanwhile leaves the earlier upload whole, not a mixture under a manifest that vouches for it.
bool TAzure::ReplaceBlobs(const QStringList& parts, const QString& manifest)
{
    TAzurePopulator& populator = Populator();
    const auto stage = [&](const QStringList& missing) {
        qsizetype done = parts.size() - missing.size();
        for (const QString& path : missing) {
            populator.WaitForFreeSlot(SingleFileThreads);
            populator.StageFileThread(LocalFileOf(path));
            if (OnProgress)
                OnProgress(++done, parts.size());
        }
        return populator.FinishTransfers().Failed;
    };
    const auto commit = [&](QStringList missing) {
        while (!missing.isEmpty() && populator.CommitFile(LocalFileOf(missing.first())))
            missing.removeFirst();
        return missing;
    };
    const auto upload = [&](const QStringList& missing) {
        return populator.UploadFile(LocalFileOf(missing.first())) ? QStringList() : missing;
    };
    // While the parts change, no manifest is there.
    return SendUntilAllArrive(parts, stage) && DeleteFile(LocalFileOf(manifest).Name) &&
           SendUntilAllArrive(parts, commit) && SendUntilAllArrive({manifest}, upload);
}

QStringList TAzure::NotListed(const QStringList& paths, const QString& destination, const QString& prefix)
{
    FListing = Populator().SetPathPrefixo(destination, {}, prefix);
    QStringList missing = paths;
    missing.removeIf([this](const QString& path) {
        const TLocalFile file = LocalFileOf(path);
        return FListing.contains(file.Name) && FListing[file.Name].IsCopyOf(file.Path);
    });
    return missing;
}

bool TAzure::SendFileAzure(const QStringList& lista, const QString& prefixo)
{
    QString destination = LicencaSerie;
    if (Marca > 0)
        destination += '/' + QString::number(Marca);
    if (!SubPasta.isEmpty())
        destination += '/' + SubPasta;
    const QString prefix = UsablePrefix(lista, PrefixoGaleria.trimmed().isEmpty() ? prefixo : PrefixoGaleria);

    enum TStage { Connecting = 1, Uploading, Verifying };
    TStage stage = Connecting;
    const auto send = [&](const QStringList& missing) {
        stage = Uploading;
        QStringList accepted;
        QStringList refused;
        qsizetype done = lista.size() - missing.size();
        for (const QString& path : missing) {
            if (OnProgress)
                OnProgress(++done, lista.size());
            // A refused file stays missing even where an older blob of its name and size is listed.
            (Populator().UploadFile(LocalFileOf(path)) ? accepted : refused).append(path);
        }
        stage = Verifying;
        return refused + NotListed(accepted, destination, prefix);
    };
    try {
        ConnectForUpload(destination, BlobAccess);
        return SendUntilAllArrive(lista, send);
    } catch (const Exception& failure) {
        LogHook(Format("Erro: %d\r%s", static_cast<int>(stage), failure.Message()), TCloudLogLevel::Failure);
        return false;
    }
}
