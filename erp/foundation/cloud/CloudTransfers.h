#pragma once

#include <QStringList>

#include <atomic>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <optional>
#include <thread>

enum TTransferJobType { tjtUPLOAD, tjtDOWNLOAD };
enum TTransferJobStatus { tjsWAITING, tjsRUNNING, tjsFINISHED };

/// What one transfer moves.
struct TTransfer {
    TTransferJobType JobType;
    QString LocalFilePath;
    QString ContainerName;
    /// The blob's name.
    QString FileName;
};

/// One transfer on a thread of its own, which starts at once and is registered with the manager while it runs.
/// The populator that started it owns it; destroying it waits for its end.
class TCloudTransferJob : public TTransfer {
public:
    /// `request` does the work and raises when it fails.
    TCloudTransferJob(TTransfer transfer, std::function<void()> request);

    TTransferJobStatus GetJobStatus() const { return FStatus; }
    /// Of a finished job: why it failed, or nothing.
    const std::optional<QString>& GetFailure() const { return FFailure; }

private:
    void Execute(const std::function<void()>& request);

    std::atomic<TTransferJobStatus> FStatus = tjsWAITING;
    std::optional<QString> FFailure;
    std::jthread FThread;
};

/// Hears of every job that is registered or ends, on whichever thread that happens.
class ITransferJobListener {
public:
    virtual ~ITransferJobListener() = default;
    virtual void JobUpdated(const TCloudTransferJob& job) = 0;
};

/// The running transfers of the whole process, and the local paths of those that succeeded (the "sent list") until
/// whoever started them takes them out. Any thread may call it.
class TCloudTransferManager {
public:
    static TCloudTransferManager& Instance();

    void AddJob(const TCloudTransferJob& job);
    void RemoveJob(const TCloudTransferJob& job);
    qsizetype Size() const;
    /// No job can come or go meanwhile, so the visitor must not call the manager.
    void ForEachJob(const std::function<void(const TCloudTransferJob&)>& visit) const;
    /// Tests the condition whenever a job has ended; false when the time ran out first.
    bool WaitUntil(const std::function<bool()>& condition, std::chrono::milliseconds limit);

    void AddSent(const QString& localFilePath);
    /// Whether the path was on the sent list.
    bool TakeSent(const QString& localFilePath);

    /// A listener that raises disturbs neither the others nor the job: its failure goes to the program's handler.
    void AddListener(ITransferJobListener& listener);
    void RemoveListener(ITransferJobListener& listener);

private:
    TCloudTransferManager() = default;
    void NotifyListeners(const TCloudTransferJob& job);

    mutable std::mutex FMutex;
    std::condition_variable FJobEnded;
    QList<const TCloudTransferJob*> FJobs;
    QStringList FSent;
    std::mutex FListenerMutex;
    QList<ITransferJobListener*> FListeners;
};
