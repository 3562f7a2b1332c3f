#include "lumbra/dataio/ado/OdbcThread.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

struct TOdbcThread::TQueue {
    std::mutex Mutex;
    std::condition_variable Changed;
    std::deque<TTask> Tasks;
    bool HasEnded = false;
    /// Set once, by the thread.
    TOdbcConnectionRef Connection;
};

TOdbcThread::TOdbcThread(const QString& connectionString, const TOdbcWaitEvent& onWait)
    : OnWait(onWait), FQueue(std::make_shared<TQueue>())
{
    std::thread([queue = FQueue] { RunTasks(queue); }).detach();
    try {
        Run([queue = FQueue, connectionString](const TOdbcConnectionRef&) {
            auto connection = std::make_shared<TOdbcConnection>(connectionString);
            const std::lock_guard lock(queue->Mutex);
            queue->Connection = std::move(connection);
        });
    } catch (...) {
        End();
        throw;
    }
}

TOdbcThread::~TOdbcThread()
{
    End();
}

void TOdbcThread::End()
{
    const std::lock_guard lock(FQueue->Mutex);
    FQueue->HasEnded = true;
    FQueue->Changed.notify_one();
}

void TOdbcThread::Post(const TQueueRef& queue, TTask task)
{
    const std::lock_guard lock(queue->Mutex);
    queue->Tasks.push_back(std::move(task));
    queue->Changed.notify_one();
}

void TOdbcThread::RunTasks(const TQueueRef& queue)
{
    std::unique_lock lock(queue->Mutex);
    while (true) {
        queue->Changed.wait(lock, [&] { return queue->HasEnded || !queue->Tasks.empty(); });
        if (queue->Tasks.empty())
            break;
        TTask task = std::move(queue->Tasks.front());
        queue->Tasks.pop_front();
        const TOdbcConnectionRef connection = queue->Connection;
        lock.unlock();
        task(connection);
        // What it owns may post the end of an object.
        task = {};
        lock.lock();
    }
    const TOdbcConnectionRef last = std::move(queue->Connection);
    // Disconnecting waits for the server too.
    lock.unlock();
}

void TOdbcThread::LetBreathe()
{
    bool givesUp = false;
    OnWait(nullptr, givesUp);
    if (!givesUp)
        return;
    GiveUp();
    throw EAbort();
}

void TOdbcThread::GiveUp()
{
    if (std::exchange(FIsGivenUp, true))
        return;
    const std::lock_guard lock(FQueue->Mutex);
    // A driver may wait for the server in this call as well.
    if (FQueue->Connection)
        std::thread([connection = FQueue->Connection] { connection->Cancel(); }).detach();
}
