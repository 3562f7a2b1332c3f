#include "erp/foundation/cloud/CloudPopulator.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/OutsideNames.h"
#include "platform/rtl/PendingFile.h"
#include "platform/rtl/Streams.h"
#include "platform/rtl/Text.h"

#include <QCryptographicHash>
#include <QDir>
#include <QUrl>

#include <array>

namespace {

constexpr const char* RootContainer = "$root";
constexpr int HeadOfficeOffsetSeconds = -180 * 60;
constexpr std::chrono::milliseconds WaitingCallInterval(100);
/// Parts go into one file, and more writers would only wait for each other.
constexpr int MaxJobsForParts = 6;
/// The disk works while the other parts travel, and the user does not wait for all of it at the end.
constexpr qint64 BytesBetweenFlushes = 16 * 1024 * 1024;

QString ContainerOrRoot(const QString& container)
{
    return container.isEmpty() ? RootContainer : container;
}

bool IsRootContainer(const QString& container)
{
    return ContainerOrRoot(container) == RootContainer;
}

/// Without the "/" the folder "1" would take in "10/" and "11/".
QString AsFolder(const QString& path)
{
    return path.isEmpty() || path.endsWith('/') ? path : path + '/';
}

TCloudFile EntryOf(const TBlob& blob, const QString& container, const QString& path)
{
    static constexpr std::array Weekdays = {"Segunda-Feira", "Terça-Feira", "Quarta-Feira", "Quinta-Feira",
                                            "Sexta-Feira",   "Sabado",      "Domingo"};
    TCloudFile entry{.Container = container,
                     .Path = blob.Name.startsWith(path) ? path : QString(),
                     .FileType = blob.IsFolder ? cftFolder : cftFile,
                     .DateTime = QDateTime::currentDateTime(),
                     .Size = blob.Size,
                     .MD5 = blob.MD5};
    entry.Name = blob.Name.mid(entry.Path.size());
    if (blob.IsFolder)
        entry.Name.chop(1);
    if (blob.LastModified.isValid()) {
        entry.DateTime = blob.LastModified.toOffsetFromUtc(HeadOfficeOffsetSeconds);
        entry.DiaSemana = Weekdays[blob.LastModified.toUTC().date().dayOfWeek() - Qt::Monday];
    }
    return entry;
}

QByteArray ContentTypeOf(const QString& fileName)
{
    const QString extension = QFileInfo(fileName).suffix().toLower();
    return extension == "svg" ? "image/svg+xml" : QUrl::toPercentEncoding(extension);
}

void CollectLocalFiles(const QString& folder, const QString& prefix, QList<TLocalFile>& files)
{
    const QDir directory(folder);
    if (!directory.exists() || !directory.isReadable())
        throw EStreamError(Format("Cannot read the folder \"%s\"", folder));
    for (const QFileInfo& file : directory.entryInfoList(QDir::Files | QDir::Hidden))
        files.append({prefix + file.fileName(), file.filePath()});
    for (const QFileInfo& subfolder : directory.entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks))
        if (!SameText(subfolder.fileName(), u"$Recycle.Bin"))
            CollectLocalFiles(subfolder.filePath(), prefix + subfolder.fileName() + '/', files);
}

QString PathBelow(const QString& directory, const QString& name)
{
    if (const std::optional<QString> path = ConfinedPath(name))
        return QDir(QString(directory).replace('\\', '/')).filePath(*path);
    throw EStreamError(Format("The name \"%s\" points outside the folder \"%s\"", name, directory));
}

void DownloadPart(TBlobService& service, const TCloudFile& part, const TPendingFile& joined, qint64 start)
{
    QCryptographicHash md5(QCryptographicHash::Md5);
    qint64 size = 0;
    service.GetBlob(ContainerOrRoot(part.Container), part.Path + part.Name, [&](QByteArrayView bytes) {
        joined.WriteAt(start + size, bytes);
        md5.addData(bytes);
        size += bytes.size();
    });
    if (size != part.Size || (!part.MD5.isEmpty() && md5.result() != part.MD5))
        throw ENetError(Format("\"%s\" has not arrived as the storage lists it", part.Name));
    if (start / BytesBetweenFlushes != (start + size) / BytesBetweenFlushes)
        joined.Flush();
}

bool HasEnded(const std::unique_ptr<TCloudTransferJob>& job)
{
    return job->GetJobStatus() == tjsFINISHED;
}

} // namespace

TCloudPopulator::TCloudPopulator(const TCloudConnection& connection, std::unique_ptr<TBlobService> service,
                                 const TDialect& dialect)
    : FCloudType(connection.CloudType), FService(std::move(service)), FDialect(dialect)
{}

TCloudPopulator::~TCloudPopulator() = default;

void TCloudPopulator::Log(const QString& message, TCloudLogLevel level) const
{
    if (Logger)
        Logger(message, level);
}

bool TCloudPopulator::Attempt(const std::function<void()>& request) const
{
    try {
        request();
        return true;
    } catch (const Exception& failure) {
        Log(failure.Message(), TCloudLogLevel::Failure);
        return false;
    }
}

TCloudListing TCloudPopulator::SetPathPrefixo(const QString& container, const QString& path, const QString& prefixo)
{
    FContainer = container;
    FPath = AsFolder(path.startsWith('/') ? path.mid(1) : path);
    FPrefixoBackup = prefixo;
    return GetCurrentFiles();
}

TCloudListing TCloudPopulator::GetCurrentFiles()
{
    try {
        if (FContainer.isEmpty())
            return ListContainers();
        return ListLevel(FContainer, FPath, FPrefixoBackup.isEmpty() ? FPath : FPrefixoBackup);
    } catch (const Exception& failure) {
        Log(failure.Message(), TCloudLogLevel::Failure);
        throw;
    }
}

TCloudListing TCloudPopulator::ListContainers() const
{
    TCloudListing listing;
    for (const QString& name : FService->ListContainers()) {
        if (name == RootContainer)
            listing.insert(ListLevel(name, {}, {}));
        else
            listing[name] = {
                .Name = name, .FileType = FDialect.ContainerType, .DateTime = QDateTime::currentDateTime()};
    }
    return listing;
}

TCloudListing TCloudPopulator::ListLevel(const QString& container, const QString& path, const QString& prefix) const
{
    TCloudListing listing;
    for (const TBlob& blob : FService->ListBlobs(container, prefix, TListingDepth::OneLevel))
        if (const TCloudFile entry = EntryOf(blob, container, path); !entry.Name.isEmpty())
            listing.insert(entry.Name, entry);
    return listing;
}

bool TCloudPopulator::UploadFile(const TLocalFile& localFile)
{
    if (localFile.Name.isEmpty())
        return false;
    if (localFile.FileType != lftFile)
        return UploadFolder(localFile, [this](const TLocalFile& file) { return UploadFile(file); });

    const QString name = QString(localFile.Name).replace(' ', FDialect.BlankInNames);
    Log(Format(FDialect.UploadingAtOnce, name, localFile.Path));
    return Attempt([&] {
        FService->PutBlob(ContainerOrRoot(FContainer), name, ReadFileBytes(localFile.Path), ContentTypeOf(name));
    });
}

bool TCloudPopulator::UploadFileThread(const TLocalFile& localFile, const QString& basePath)
{
    if (localFile.Name.isEmpty())
        return false;
    if (localFile.FileType != lftFile) {
        return UploadFolder(localFile, [&](const TLocalFile& file) {
            WaitForFreeSlot(MaxJobsForMany);
            return UploadFileThread(file, basePath);
        });
    }

    const TTransfer upload = AnnounceUpload({AsFolder(basePath) + localFile.Name, localFile.Path});
    StartJob(upload, [&service = *FService, upload] {
        service.PutBlob(upload.ContainerName, upload.FileName, ReadFileBytes(upload.LocalFilePath), {});
    });
    return true;
}

TTransfer TCloudPopulator::AnnounceUpload(const TLocalFile& localFile) const
{
    const QString name = QString(FPath + localFile.Name).replace(' ', FDialect.BlankInNames);
    Log(Format(FDialect.Uploading, name, localFile.Path));
    return {tjtUPLOAD, localFile.Path, ContainerOrRoot(FContainer), name};
}

bool TCloudPopulator::UploadFolder(const TLocalFile& folder, const std::function<bool(const TLocalFile&)>& upload) const
{
    // Names in the root container cannot have folders.
    QList<TLocalFile> files;
    if (IsRootContainer(FContainer) || !Attempt([&] { CollectLocalFiles(folder.Path, {}, files); }))
        return false;
    return std::count_if(files.cbegin(), files.cend(), upload) == files.size();
}

bool TCloudPopulator::DownloadFile(const TCloudFile& cloudFile, const QString& directory)
{
    const QString container = ContainerOrRoot(cloudFile.Container);
    const QString name = cloudFile.Path + cloudFile.Name;
    if (cloudFile.FileType == cftFile)
        return Attempt([&] { StartDownload(container, name, directory, cloudFile.Name); });
    if (cloudFile.FileType == cftFolder)
        return !cloudFile.Name.isEmpty() && DownloadAll(container, AsFolder(name), directory);

    QString target;
    return Attempt([&] { target = PathBelow(directory, cloudFile.Name); }) && DownloadAll(cloudFile.Name, {}, target);
}

bool TCloudPopulator::DownloadJoined(const QList<TCloudFile>& parts, const QString& target,
                                     const std::function<void(qsizetype)>& onJoined)
{
    // The jobs share it, because they outlive this call when a callback raises.
    std::shared_ptr<TPendingFile> joined;
    if (!Attempt([&] { joined = std::make_shared<TPendingFile>(target, "joining"); }))
        return false;

    qint64 start = 0;
    for (const TCloudFile& part : parts) {
        WaitForFreeSlot(MaxJobsForParts);
        if (!FOutcome.Failed.isEmpty())
            break;
        onJoined(FOutcome.Succeeded.size());
        StartJob({tjtDOWNLOAD, target, part.Container, part.Path + part.Name},
                 [&service = *FService, part, joined, start] { DownloadPart(service, part, *joined, start); });
        start += part.Size;
    }
    if (!FinishTransfers().Failed.isEmpty())
        return false;
    onJoined(parts.size());
    return Attempt([&] { joined->Commit(); });
}

bool TCloudPopulator::DownloadAll(const QString& container, const QString& prefix, const QString& directory)
{
    QList<TBlob> blobs;
    bool allStarted = Attempt([&] { blobs = FService->ListBlobs(container, prefix, TListingDepth::Recursive); });
    for (const TBlob& blob : std::as_const(blobs)) {
        // Such a blob only stands for an empty folder.
        if (blob.Name.endsWith('/'))
            continue;
        WaitForFreeSlot(MaxJobsForMany);
        allStarted &= Attempt([&] { StartDownload(container, blob.Name, directory, blob.Name); });
    }
    return allStarted;
}

void TCloudPopulator::StartDownload(const QString& container, const QString& blob, const QString& directory,
                                    const QString& name)
{
    const TTransfer download{tjtDOWNLOAD, PathBelow(directory, name), container, blob};
    CreateFolder(QFileInfo(download.LocalFilePath).path());
    Log(Format(FDialect.Downloading, blob, download.LocalFilePath));
    StartJob(download, [&service = *FService, download] {
        service.GetBlob(download.ContainerName, download.FileName, download.LocalFilePath);
    });
}

bool TCloudPopulator::DeleteFile(const TCloudFile& cloudFile)
{
    if (cloudFile.Name.isEmpty())
        return false;
    const QString container = ContainerOrRoot(cloudFile.Container);
    const QString name = cloudFile.Path + cloudFile.Name;
    if (cloudFile.FileType == cftFolder)
        return DeleteFolder(container, name);
    if (cloudFile.FileType == cftFile) {
        Log(Format(FDialect.DeletingBlob, name));
        return Attempt([&] { FService->DeleteBlob(container, name); });
    }

    if (IsRootContainer(cloudFile.Name))
        return false;
    Log(Format(FDialect.DeletingContainer, cloudFile.Name));
    return Attempt([&] { FService->DeleteContainer(cloudFile.Name); });
}

bool TCloudPopulator::DeleteFolder(const QString& container, const QString& folder) const
{
    QList<TBlob> blobs;
    bool allDeleted =
        Attempt([&] { blobs = FService->ListBlobs(container, AsFolder(folder), TListingDepth::Recursive); });
    Log(Format(FDialect.DeletingFolder, folder));
    for (const TBlob& blob : std::as_const(blobs))
        allDeleted &= Attempt([&] { FService->DeleteBlob(container, blob.Name); });
    return allDeleted;
}

bool TCloudPopulator::CreateContainer(const QString& containerName, TBlobAccess tipo)
{
    Log(Format(FDialect.CreatingContainer, containerName));
    return Attempt([&] { FService->CreateContainer(containerName, tipo); });
}

void TCloudPopulator::StartJob(TTransfer transfer, std::function<void()> request)
{
    FJobs.push_back(std::make_unique<TCloudTransferJob>(std::move(transfer), std::move(request)));
}

void TCloudPopulator::WaitForFreeSlot(int limit)
{
    const auto oneHasEnded = [this] { return std::any_of(FJobs.begin(), FJobs.end(), HasEnded); };
    for (CollectEndedJobs(); std::ssize(FJobs) >= std::max(limit, 1); CollectEndedJobs()) {
        TCloudTransferManager::Instance().WaitUntil(oneHasEnded, WaitingCallInterval);
        if (OnWaiting)
            OnWaiting();
    }
}

TTransferOutcome TCloudPopulator::FinishTransfers()
{
    WaitForFreeSlot(1);
    return std::exchange(FOutcome, {});
}

void TCloudPopulator::CollectEndedJobs()
{
    FJobs.remove_if([this](const std::unique_ptr<TCloudTransferJob>& job) {
        if (!HasEnded(job))
            return false;
        if (const std::optional<QString>& failure = job->GetFailure()) {
            FOutcome.Failed.append(job->LocalFilePath);
            Log(*failure, TCloudLogLevel::Failure);
        } else {
            TCloudTransferManager::Instance().TakeSent(job->LocalFilePath);
            FOutcome.Succeeded.append(job->LocalFilePath);
        }
        return true;
    });
}
