#pragma once

#include "platform/rtl/Method.h"

#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

class TThreadQueue;

enum class TTaskPriority { Normal, High };

/// One piece of work for a TThreadQueue. Execute runs on the worker; afterwards, on the thread that created
/// the queue, OnTerminate fires and the task is freed. That happens after a failure too.
class TThreadTask : public TObject {
    Q_OBJECT
public:
    explicit TThreadTask(TNotifyEvent onTerminate = {}) : OnTerminate(std::move(onTerminate)) {}

    TNotifyEvent OnTerminate;

    TThreadQueue* GetQueue() const { return FQueue; }
    /// What Execute raised, or what kept the queue's thread from starting; null after success.
    std::exception_ptr GetFailure() const { return FFailure; }

protected:
    virtual void Execute() {}

private:
    friend class TThreadQueue;

    TThreadQueue* FQueue = nullptr;
    std::exception_ptr FFailure;
};

/// A worker thread that runs tasks one after another and hands each back to the thread that created the
/// queue, which must run an event loop. High-priority tasks run before all that wait, the newest first.
/// A task's failure is its completion's to judge; without one it goes to the program's exception handler, as
/// the completion's own does. At its end the queue waits for the running task and drops the others without
/// completion: one on the heap before any destructor runs, a derived one elsewhere by calling Stop in its own.
class TThreadQueue : public TObject {
    Q_OBJECT
public:
    ~TThreadQueue() override;

    void Start();
    virtual void AddTask(std::unique_ptr<TThreadTask> task, TTaskPriority priority = TTaskPriority::Normal);
    /// Those that wait to run or to complete; not the one that is running.
    int GetActiveTasks() const;

    /// Asks the worker to end after the running task. Override it to interrupt that task.
    virtual void Terminate();
    /// A long task may look at this.
    bool GetTerminated() const;
    /// Terminates and waits.
    void Stop();

protected:
    /// On the worker, before the first task.
    virtual void ThreadStarting() {}
    /// On the worker, after the last task; also when ThreadStarting has failed.
    virtual void ThreadStopping() {}
    void customEvent(QEvent* event) override;

private:
    using TTaskList = std::deque<std::unique_ptr<TThreadTask>>;

    void Work();
    /// Null when the queue is terminated.
    std::unique_ptr<TThreadTask> AwaitTask();
    void HandBack(std::unique_ptr<TThreadTask> task);
    std::unique_ptr<TThreadTask> TakeFinished();

    mutable std::mutex FLock;
    std::condition_variable FWakeUp;
    TTaskList FNewTasks;
    TTaskList FFinishedTasks;
    bool FTerminated = false;
    std::thread FWorker;
    TEndWatch FStopWhileWhole{this, [this] { Stop(); }};
};

/// Owns started queues and gives them tasks in rotation. Main thread only.
class TThreadPool {
public:
    ~TThreadPool();

    void AddQueue(std::unique_ptr<TThreadQueue> queue);
    /// Without a queue the task is dropped.
    void AddTask(std::unique_ptr<TThreadTask> task, TTaskPriority priority = TTaskPriority::Normal);
    int GetThreadCount() const { return int(FThreads.size()); }
    int GetActiveTasks() const;

private:
    std::vector<std::unique_ptr<TThreadQueue>> FThreads;
    size_t FCurrent = 0;
};
