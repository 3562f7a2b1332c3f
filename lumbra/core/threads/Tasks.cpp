#include "lumbra/core/threads/Tasks.h"

#include "platform/rtl/Guard.h"
#include "platform/rtl/MainThread.h"

#include <QThread>

#include <condition_variable>
#include <deque>
#include <future>
#include <list>

using namespace std::chrono_literals;

namespace {

void RunGuarded(const std::function<void()>& function) noexcept
{
    if (function)
        Guard(function);
}

/// The functions that wait for one thread of the pool.
class TPoolQueue {
public:
    void Add(std::function<void()> function)
    {
        const std::scoped_lock lock(FLock);
        FFunctions.push_back(std::move(function));
        FWakeUp.notify_one();
    }

    void Serve(const std::stop_token& stop)
    {
        while (const auto function = Take(stop))
            RunGuarded(*function);
    }

private:
    std::optional<std::function<void()>> Take(const std::stop_token& stop)
    {
        std::unique_lock lock(FLock);
        FWakeUp.wait(lock, stop, [this] { return !FFunctions.empty(); });
        if (stop.stop_requested())
            return std::nullopt;
        auto function = std::move(FFunctions.front());
        FFunctions.pop_front();
        return function;
    }

    std::mutex FLock;
    std::condition_variable_any FWakeUp;
    std::deque<std::function<void()>> FFunctions;
};

/// All threads that this file has started and not yet joined.
class TBackground {
public:
    /// A program that ends without shutting down must not wait for the pool for ever.
    ~TBackground() { FPoolStop.request_stop(); }

    void RunAlone(std::function<void()> function)
    {
        const std::scoped_lock lock(FLock);
        FThreads.remove_if([](const auto& thread) { return thread.wait_for(0s) == std::future_status::ready; });
        // Moved on, so that what the function holds is released by its thread and not under this lock.
        StartThread([function = std::move(function)]() mutable { RunGuarded(std::exchange(function, nullptr)); });
    }

    void RunPooled(std::function<void()> function)
    {
        const std::scoped_lock lock(FLock);
        while (std::ssize(FPool) < TZentTaskPool::GetThreadCount()) {
            auto queue = std::make_shared<TPoolQueue>();
            StartThread([queue, stop = FPoolStop.get_token()] { queue->Serve(stop); });
            FPool.push_back(std::move(queue));
        }
        FPool[FPoolTurn++ % FPool.size()]->Add(std::move(function));
    }

    /// Tells the pool to end, and hands all threads over to be waited for.
    std::list<std::future<void>> Release()
    {
        const std::scoped_lock lock(FLock);
        std::exchange(FPoolStop, {}).request_stop();
        FPool.clear();
        return std::exchange(FThreads, {});
    }

private:
    void StartThread(std::function<void()> body)
    {
        FThreads.push_back(std::async(std::launch::async, std::move(body)));
    }

    std::mutex FLock;
    std::stop_source FPoolStop;
    std::vector<std::shared_ptr<TPoolQueue>> FPool;
    size_t FPoolTurn = 0;
    std::list<std::future<void>> FThreads;
};

TBackground& Background()
{
    static TBackground background;
    return background;
}

} // namespace

void TZentSimpleTask::Run(std::function<void()> function)
{
    Background().RunAlone(std::move(function));
}

void TZentTaskPool::Run(std::function<void()> function)
{
    Background().RunPooled(std::move(function));
}

int TZentTaskPool::GetThreadCount()
{
    constexpr int MinimumThreads = 8;
    static const int count = std::max(MinimumThreads, 2 * QThread::idealThreadCount());
    return count;
}

void StopBackgroundTasks()
{
    // Again and again, because a function that is still running may start others.
    for (auto threads = Background().Release(); !threads.empty(); threads = Background().Release()) {
        for (const std::future<void>& thread : threads) {
            while (thread.wait_for(1ms) != std::future_status::ready)
                MainThread::ProcessPending();
        }
    }
}
