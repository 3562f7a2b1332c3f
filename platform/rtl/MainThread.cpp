#include "platform/rtl/MainThread.h"

#include "platform/rtl/Guard.h"

#include <QCoreApplication>

#include <algorithm>
#include <deque>
#include <future>
#include <mutex>
#include <optional>

#include <unistd.h>

namespace {

struct TQueuedCall {
    quint64 Number;
    const void* Tag;
    std::function<void()> Function;
};

struct TQueue {
    std::mutex Lock;
    std::deque<TQueuedCall> Calls;
    quint64 LastNumber = 0;
};

TQueue& Queue()
{
    static TQueue queue;
    return queue;
}

quint64 LastNumber()
{
    const std::lock_guard lock(Queue().Lock);
    return Queue().LastNumber;
}

/// The oldest call up to that number that carries the tag; a null tag takes any.
std::optional<TQueuedCall> Take(quint64 lastNumber, const void* tag)
{
    const std::lock_guard lock(Queue().Lock);
    auto& calls = Queue().Calls;
    const auto found = std::ranges::find_if(calls, [tag](const TQueuedCall& call) { return !tag || call.Tag == tag; });
    if (found == calls.end() || found->Number > lastNumber)
        return std::nullopt;
    TQueuedCall call = std::move(*found);
    calls.erase(found);
    return call;
}

/// One call at a time, so that those behind it go on while it shows a modal window.
bool RunUpTo(quint64 lastNumber, const void* tag)
{
    bool ranAny = false;
    for (; const auto call = Take(lastNumber, tag); ranAny = true)
        Guard(call->Function);
    return ranAny;
}

} // namespace

namespace MainThread {

bool IsCurrent()
{
    thread_local const bool isMain = gettid() == getpid();
    return isMain;
}

void Post(std::function<void()> call, const void* tag)
{
    const std::lock_guard lock(Queue().Lock);
    const quint64 number = ++Queue().LastNumber;
    Queue().Calls.push_back({number, tag, std::move(call)});
    if (QCoreApplication* application = QCoreApplication::instance())
        QMetaObject::invokeMethod(
            application, [number] { RunUpTo(number, nullptr); }, Qt::QueuedConnection);
}

bool Synchronize(std::function<void()> call, const void* tag)
{
    if (IsCurrent()) {
        call();
        return true;
    }
    // A task that is dropped without having run breaks its promise, and that ends the wait.
    auto task = std::make_shared<std::packaged_task<void()>>(std::move(call));
    std::future<void> outcome = task->get_future();
    Post([task = std::move(task)] { (*task)(); }, tag);
    try {
        outcome.get();
        return true;
    } catch (const std::future_error&) {
        return false;
    }
}

bool ProcessPending(const void* tag)
{
    Assert(IsCurrent(), "Only the main thread runs its queued calls");
    return RunUpTo(LastNumber(), tag);
}

void Withdraw(const void* tag)
{
    // Freed after the lock is released: what the calls hold may post in its destructor.
    std::vector<TQueuedCall> withdrawn;
    const std::lock_guard lock(Queue().Lock);
    auto& calls = Queue().Calls;
    const auto first =
        std::stable_partition(calls.begin(), calls.end(), [tag](const TQueuedCall& call) { return call.Tag != tag; });
    withdrawn.assign(std::make_move_iterator(first), std::make_move_iterator(calls.end()));
    calls.erase(first, calls.end());
}

} // namespace MainThread
