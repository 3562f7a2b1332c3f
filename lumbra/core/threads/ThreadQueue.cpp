#include "lumbra/core/threads/ThreadQueue.h"

#include "lumbra/core/logging/Logging.h"
#include "platform/rtl/Guard.h"

#include <QCoreApplication>

namespace {

template <class Step>
std::exception_ptr LoggedFailureOf(const char* routine, Step step) noexcept
{
    try {
        step();
        return nullptr;
    } catch (...) {
        TLogging::LogFailure(routine, std::current_exception());
        return std::current_exception();
    }
}

std::unique_ptr<TThreadTask> TakeFront(std::deque<std::unique_ptr<TThreadTask>>& tasks)
{
    if (tasks.empty())
        return nullptr;
    std::unique_ptr<TThreadTask> task = std::move(tasks.front());
    tasks.pop_front();
    return task;
}

} // namespace

TThreadQueue::~TThreadQueue()
{
    Stop();
}

void TThreadQueue::Start()
{
    Assert(!FWorker.joinable(), "The queue's thread is already running");
    FWorker = std::thread([this] { Work(); });
}

void TThreadQueue::AddTask(std::unique_ptr<TThreadTask> task, TTaskPriority priority)
{
    task->FQueue = this;
    // Decided now: a completion that becomes empty later belonged to somebody who no longer cares.
    if (!task->OnTerminate)
        task->OnTerminate = [&unheard = *task](QObject*) { HandleException(unheard.GetFailure()); };
    const std::scoped_lock lock(FLock);
    FNewTasks.insert(priority == TTaskPriority::High ? FNewTasks.begin() : FNewTasks.end(), std::move(task));
    FWakeUp.notify_one();
}

int TThreadQueue::GetActiveTasks() const
{
    const std::scoped_lock lock(FLock);
    return int(FNewTasks.size() + FFinishedTasks.size());
}

void TThreadQueue::Terminate()
{
    const std::scoped_lock lock(FLock);
    FTerminated = true;
    FWakeUp.notify_one();
}

bool TThreadQueue::GetTerminated() const
{
    const std::scoped_lock lock(FLock);
    return FTerminated;
}

void TThreadQueue::Stop()
{
    if (!FWorker.joinable())
        return;
    Terminate();
    FWorker.join();
}

void TThreadQueue::customEvent(QEvent* /*event*/)
{
    // A completion may free the queue.
    const QPointer self(this);
    while (const auto task = self ? TakeFinished() : nullptr)
        Guard([&] { task->OnTerminate(task.get()); });
}

void TThreadQueue::Work()
{
    const std::exception_ptr startFailure =
        LoggedFailureOf("TThreadQueue.ThreadStarting", [this] { ThreadStarting(); });
    while (auto task = AwaitTask()) {
        task->FFailure = startFailure ? startFailure : LoggedFailureOf("TThreadTask.Execute", [&] { task->Execute(); });
        HandBack(std::move(task));
    }
    Guard([this] { ThreadStopping(); });
}

std::unique_ptr<TThreadTask> TThreadQueue::AwaitTask()
{
    std::unique_lock lock(FLock);
    FWakeUp.wait(lock, [this] { return FTerminated || !FNewTasks.empty(); });
    return FTerminated ? nullptr : TakeFront(FNewTasks);
}

void TThreadQueue::HandBack(std::unique_ptr<TThreadTask> task)
{
    const std::scoped_lock lock(FLock);
    FFinishedTasks.push_back(std::move(task));
    QCoreApplication::postEvent(this, new QEvent(QEvent::User));
}

std::unique_ptr<TThreadTask> TThreadQueue::TakeFinished()
{
    const std::scoped_lock lock(FLock);
    return TakeFront(FFinishedTasks);
}

TThreadPool::~TThreadPool()
{
    // All are told first, so that their last tasks end side by side.
    for (const auto& queue : FThreads)
        queue->Terminate();
}

void TThreadPool::AddQueue(std::unique_ptr<TThreadQueue> queue)
{
    FThreads.push_back(std::move(queue));
}

void TThreadPool::AddTask(std::unique_ptr<TThreadTask> task, TTaskPriority priority)
{
    if (FThreads.empty())
        return;
    FThreads[FCurrent]->AddTask(std::move(task), priority);
    FCurrent = (FCurrent + 1) % FThreads.size();
}

int TThreadPool::GetActiveTasks() const
{
    int count = 0;
    for (const auto& queue : FThreads)
        count += queue->GetActiveTasks();
    return count;
}
