#pragma once

#include "erp/foundation/cloud/BlobService.h"
#include "erp/foundation/cloud/CloudFiles.h"
#include "erp/foundation/cloud/CloudTransfers.h"

#include <list>

enum class TCloudLogLevel { Failure, Progress };
using TCloudLogger = std::function<void(const QString& message, TCloudLogLevel level)>;

/// The local paths of transfers that have ended, in the order of their ends.
struct TTransferOutcome {
    QStringList Succeeded;
    QStringList Failed;
};

/// One storage account seen as containers, folders and files, with a current container and path.
/// One thread uses it, and its callbacks come on that thread. A failed request goes to the logger and makes the result
/// false; only a failed listing also raises, since it must not pass for an empty one. Destroying it waits for its jobs.
class TCloudPopulator {
public:
    /// As many transfers as a folder or a list of downloads keeps running.
    static constexpr int MaxJobsForMany = 20;

    virtual ~TCloudPopulator();

    TCloudLogger Logger;
    /// Called ten times a second while it waits for jobs, for a window that must stay alive.
    std::function<void()> OnWaiting;

    TCloudConnectionType GetCloudType() const { return FCloudType; }
    const QString& GetContainer() const { return FContainer; }
    const QString& GetPath() const { return FPath; }

    /// The containers, and the blobs of the root container.
    TCloudListing LoadRootFiles() { return SetPath({}, {}); }
    TCloudListing SetPath(const QString& container, const QString& path) { return SetPathPrefixo(container, path, {}); }
    /// Lists only the blobs whose whole names begin with `prefixo`, unless that is empty.
    TCloudListing SetPathPrefixo(const QString& container, const QString& path, const QString& prefixo);
    void SetPathContainerBlob(const QString& container) { FContainer = container; }
    TCloudListing GetCurrentFiles();

    /// Into the current container, whatever the current path, and waits. The file is held in memory meanwhile.
    /// Of a folder, every file goes up under its path below that folder.
    bool UploadFile(const TLocalFile& localFile);
    /// Below the current path and `basePath`. True says only that the jobs were started: FinishTransfers tells how
    /// they ended.
    bool UploadFileThread(const TLocalFile& localFile, const QString& basePath = {});
    /// Starts the jobs for a file, or for all below a folder or container. False when a name would lead out of
    /// `directory` or a folder cannot be made.
    bool DownloadFile(const TCloudFile& cloudFile, const QString& directory);
    /// The parts of one file, straight into `target`, which appears only when each has arrived as it was listed.
    /// It waits, and tells `onJoined` how many are there; the first failure ends it.
    bool DownloadJoined(const QList<TCloudFile>& parts, const QString& target,
                        const std::function<void(qsizetype count)>& onJoined);
    bool DeleteFile(const TCloudFile& cloudFile);
    /// Under its name in lower case. False also when it exists.
    bool CreateContainer(const QString& containerName, TBlobAccess tipo);

    /// Whether the whole process has that many transfers running, or more.
    static bool MonitorBackup(int qtde) { return MonitorBackupManager().Size() >= qtde; }
    static TCloudTransferManager& MonitorBackupManager() { return TCloudTransferManager::Instance(); }
    /// Returns as soon as fewer than `limit` of this populator's own jobs run.
    void WaitForFreeSlot(int limit);
    /// Waits for all its jobs, and tells how those since the last call ended.
    TTransferOutcome FinishTransfers();

protected:
    /// What tells the kinds of storage apart, beyond their requests. The texts are formats for the logger.
    struct TDialect {
        TCloudFileType ContainerType;
        const char* CreatingContainer;
        const char* DeletingContainer;
        const char* DeletingFolder;
        const char* DeletingBlob;
        /// The texts of transfers take the blob's name, then the local path.
        const char* UploadingAtOnce;
        const char* Uploading;
        const char* Downloading;
        QChar BlankInNames;
    };

    TCloudPopulator(const TCloudConnection& connection, std::unique_ptr<TBlobService> service, const TDialect& dialect);

    TBlobService& Service() const { return *FService; }
    /// False, with the cause logged, when the request raises.
    bool Attempt(const std::function<void()>& request) const;
    void StartJob(TTransfer transfer, std::function<void()> request);
    /// Logs the beginning of an upload below the current path.
    TTransfer AnnounceUpload(const TLocalFile& localFile) const;

private:
    void Log(const QString& message, TCloudLogLevel level = TCloudLogLevel::Progress) const;
    TCloudListing ListContainers() const;
    TCloudListing ListLevel(const QString& container, const QString& path, const QString& prefix) const;
    bool UploadFolder(const TLocalFile& folder, const std::function<bool(const TLocalFile&)>& upload) const;
    bool DownloadAll(const QString& container, const QString& prefix, const QString& directory);
    void StartDownload(const QString& container, const QString& blob, const QString& directory, const QString& name);
    bool DeleteFolder(const QString& container, const QString& folder) const;
    void CollectEndedJobs();

    const TCloudConnectionType FCloudType;
    const std::unique_ptr<TBlobService> FService;
    const TDialect FDialect;
    QString FContainer;
    QString FPath;
    QString FPrefixoBackup;
    std::list<std::unique_ptr<TCloudTransferJob>> FJobs;
    TTransferOutcome FOutcome;
};
