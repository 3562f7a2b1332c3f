#include "lumbra/core/threads/Async.h"

#include "platform/rtl/Guard.h"
#include "platform/rtl/MainThread.h"

#include <QHash>
#include <QTimerEvent>

#include <atomic>
#include <list>
#include <mutex>

using namespace std::chrono_literals;

namespace {

std::atomic<bool> ApplicationTerminating = false;

/// Delays wait in the event loop's queue of timers, which is ordered by due time, so no thread sleeps
/// for them. Every call that is due then goes through the main thread's queue, tagged with this object.
class TAsync final : public QObject, public IAsync {
public:
    ~TAsync() override
    {
        FDestroying = true;
        MainThread::Withdraw(this);
    }

    void DoLater(const TAsyncCall& call, TTaskOption option, const QThread* thread) override
    {
        DoAfter(call, 0ms, option, thread);
    }

    void DoAfter(const TAsyncCall& call, std::chrono::milliseconds delay, TTaskOption option,
                 const QThread* thread) override
    {
        if (IsTerminating())
            return;
        std::unique_lock lock(FLock);
        if (option == toIfNotQueued && std::find(FWaiting.begin(), FWaiting.end(), call) != FWaiting.end())
            return;
        const auto waiting = FWaiting.insert(FWaiting.end(), call);
        lock.unlock();
        Schedule([this, waiting] { Run(waiting); }, delay, thread);
    }

    void DoEvery(std::function<bool()> function, std::chrono::milliseconds delay, const QThread* thread) override
    {
        if (IsTerminating())
            return;
        const auto step = [this, function = std::move(function), delay, thread]() mutable {
            if (IsTerminating())
                return;
            const QPointer self(this);
            if (function() && self)
                DoEvery(std::move(function), delay, thread);
        };
        // Always through a timer, or a function without a pause would never let the window draw.
        Schedule(step, std::max(delay, 1ms), thread);
    }

protected:
    void timerEvent(QTimerEvent* event) override
    {
        killTimer(event->timerId());
        Guard(FDelayed.take(event->timerId()));
    }

private:
    bool IsTerminating() const { return FDestroying || ApplicationTerminating; }

    void Schedule(std::function<void()> body, std::chrono::milliseconds delay, const QThread* thread)
    {
        if (delay <= 0ms)
            Post(std::move(body), thread);
        else if (MainThread::IsCurrent())
            FDelayed.insert(startTimer(delay, Qt::PreciseTimer), [=, this] { Post(body, thread); });
        else
            MainThread::Post([=, this] { Schedule(body, delay, thread); }, this);
    }

    void Post(std::function<void()> body, const QThread* thread)
    {
        if (!thread)
            return MainThread::Post(std::move(body), this);
        // The destructor withdraws only what carries this object as its tag.
        const auto whileAlive = [self = FSelf, body = std::move(body)] {
            if (self)
                body();
        };
        MainThread::Post(whileAlive, thread);
    }

    void Run(std::list<TAsyncCall>::iterator waiting)
    {
        std::unique_lock lock(FLock);
        const TAsyncCall call = std::move(*waiting);
        FWaiting.erase(waiting);
        lock.unlock();
        // The call may destroy this object, so it comes last.
        if (!IsTerminating())
            call();
    }

    /// What dropped calls hold is released during destruction, and may ask for more.
    std::atomic<bool> FDestroying = false;
    const QPointer<QObject> FSelf = this;
    std::mutex FLock;
    std::list<TAsyncCall> FWaiting;
    /// By timer; main thread only.
    QHash<int, std::function<void()>> FDelayed;
};

} // namespace

std::unique_ptr<IAsync> CreateAsync()
{
    return std::make_unique<TAsync>();
}

bool GetApplicationTerminating()
{
    return ApplicationTerminating;
}

void SetApplicationTerminating(bool value)
{
    ApplicationTerminating = value;
}
