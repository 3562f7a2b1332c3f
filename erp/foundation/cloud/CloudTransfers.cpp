#include "erp/foundation/cloud/CloudTransfers.h"

#include "platform/rtl/Guard.h"

#include <QScopeGuard>

TCloudTransferJob::TCloudTransferJob(TTransfer transfer, std::function<void()> request) : TTransfer(std::move(transfer))
{
    TCloudTransferManager::Instance().AddJob(*this);
    auto unregister = qScopeGuard([this] { TCloudTransferManager::Instance().RemoveJob(*this); });
    FThread = std::jthread([this, request = std::move(request)] { Execute(request); });
    unregister.dismiss();
}

void TCloudTransferJob::Execute(const std::function<void()>& request)
{
    TCloudTransferManager& manager = TCloudTransferManager::Instance();
    FStatus = tjsRUNNING;
    try {
        request();
        manager.AddSent(LocalFilePath);
    } catch (const std::exception& failure) {
        FFailure = ExceptionMessage(failure);
    }
    FStatus = tjsFINISHED;
    manager.RemoveJob(*this);
}

TCloudTransferManager& TCloudTransferManager::Instance()
{
    static TCloudTransferManager Manager;
    return Manager;
}

void TCloudTransferManager::AddJob(const TCloudTransferJob& job)
{
    {
        const std::lock_guard lock(FMutex);
        if (FJobs.contains(&job))
            return;
        FJobs.append(&job);
    }
    NotifyListeners(job);
}

void TCloudTransferManager::RemoveJob(const TCloudTransferJob& job)
{
    if (const std::lock_guard lock(FMutex); !FJobs.removeOne(&job))
        return;
    FJobEnded.notify_all();
    NotifyListeners(job);
}

qsizetype TCloudTransferManager::Size() const
{
    const std::lock_guard lock(FMutex);
    return FJobs.size();
}

void TCloudTransferManager::ForEachJob(const std::function<void(const TCloudTransferJob&)>& visit) const
{
    const std::lock_guard lock(FMutex);
    for (const TCloudTransferJob* job : FJobs)
        visit(*job);
}

bool TCloudTransferManager::WaitUntil(const std::function<bool()>& condition, std::chrono::milliseconds limit)
{
    std::unique_lock lock(FMutex);
    return FJobEnded.wait_for(lock, limit, condition);
}

void TCloudTransferManager::AddSent(const QString& localFilePath)
{
    const std::lock_guard lock(FMutex);
    FSent.append(localFilePath);
}

bool TCloudTransferManager::TakeSent(const QString& localFilePath)
{
    const std::lock_guard lock(FMutex);
    return FSent.removeOne(localFilePath);
}

void TCloudTransferManager::AddListener(ITransferJobListener& listener)
{
    const std::lock_guard lock(FListenerMutex);
    if (!FListeners.contains(&listener))
        FListeners.append(&listener);
}

void TCloudTransferManager::RemoveListener(ITransferJobListener& listener)
{
    const std::lock_guard lock(FListenerMutex);
    FListeners.removeOne(&listener);
}

void TCloudTransferManager::NotifyListeners(const TCloudTransferJob& job)
{
    const std::lock_guard lock(FListenerMutex);
    for (ITransferJobListener* listener : std::as_const(FListeners))
        Guard([&] { listener->JobUpdated(job); });
}
