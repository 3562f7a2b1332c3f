#include "lumbra/core/threads/Async.h"
#include "lumbra/core/threads/Tasks.h"
#include "lumbra/core/threads/ThreadQueue.h"
#include "lumbra/core/threads/ThreadTimer.h"
#include "platform/rtl/MainThread.h"
#include "tests/support/Testing.h"

#include <QThread>

#include <future>
#include <set>

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

/// Runs the event loop until all timers that are due sooner have fired.
void Pass(std::chrono::milliseconds time)
{
    bool passed = false;
    const auto async = CreateAsync();
    async->DoAfter([&] { passed = true; }, time);
    ASSERT_TRUE(WaitUntil([&] { return passed; }));
}

TEST(TaskPool, ThreadsTakeTurnsAndSurviveFailures)
{
    const THandledFailures failures;
    const int count = TZentTaskPool::GetThreadCount();
    std::vector<std::thread::id> threads(2 * count);
    std::atomic<int> done = 0;
    for (std::thread::id& thread : threads) {
        TZentTaskPool::Run([&] {
            thread = std::this_thread::get_id();
            ++done;
            throw Exception("Broken");
        });
    }
    ASSERT_TRUE(WaitUntil([&] { return done == 2 * count; }));
    StopBackgroundTasks();
    EXPECT_EQ(std::set(threads.begin(), threads.end()).size(), size_t(count));
    EXPECT_EQ(threads[0], threads[count]);
    EXPECT_EQ(failures.Messages(), QStringList(2 * count, "Broken"));
}

class Async : public testing::Test {
protected:
    TAsyncCall Note(const QString& text)
    {
        return [this, text] { Calls.append(MainThread::IsCurrent() ? text : "wrong thread"); };
    }

    std::unique_ptr<IAsync> Owner = CreateAsync();
    QStringList Calls;
};

TEST_F(Async, CallsRunOnTheMainThreadInTheOrderOfTheirDueTimes)
{
    for (int i = 0; i < 100; ++i)
        Owner->DoAfter(Note("never"), 1h);
    std::jthread([&] { Owner->DoAfter(Note("third"), 300ms); }).join();
    Owner->DoLater(Note("first"));
    Owner->DoAfter(Note("second"), 1ms);
    EXPECT_TRUE(Calls.isEmpty());
    ASSERT_TRUE(WaitUntil([&] { return Calls.size() == 3; }));
    EXPECT_THAT(Calls, ElementsAre("first", "second", "third"));
}

TEST_F(Async, ACallForAThreadIsServedByThatThreadsTagAndEndsWithItsOwner)
{
    const QThread worker;
    Owner->DoLater(Note("own"));
    Owner->DoLater(Note("worker's"), toAlways, &worker);
    MainThread::ProcessPending(&worker);
    Owner->DoLater(Note("too late"), toAlways, &worker);
    Owner.reset();
    ProcessEvents();
    EXPECT_THAT(Calls, ElementsAre("worker's"));
}

TEST_F(Async, EqualCallIsQueuedAgainOnlyOnceItHasBegun)
{
    TAsyncCall refresh;
    refresh = [&] {
        Calls.append("refresh");
        if (Calls.size() == 1)
            Owner->DoLater(refresh, toIfNotQueued);
    };
    for (int i = 0; i < 5; ++i)
        Owner->DoLater(refresh, toIfNotQueued);
    Pass(10ms);
    EXPECT_EQ(Calls.size(), 2);
}

TEST_F(Async, RepetitionEndsWithFalseOrAFailure)
{
    const THandledFailures failures;
    int count = 0;
    Owner->DoEvery([&count, own = 0]() mutable { return (count = ++own) < 3; }, 2ms);
    Owner->DoEvery([]() -> bool { throw Exception("Broken"); }, 2ms);
    ASSERT_TRUE(WaitUntil([&] { return count == 3; }));
    Pass(20ms);
    EXPECT_EQ(count, 3);
    EXPECT_THAT(failures.Messages(), ElementsAre("Broken"));
}

TEST_F(Async, ReleaseInsideACallDropsItsOtherCallsAndRunsNobodyElses)
{
    const auto other = CreateAsync();
    Owner->DoLater([&] {
        Owner.reset();
        Calls.append("released");
    });
    Owner->DoLater(Note("dropped"));
    Owner->DoAfter(Note("dropped"), 1h);
    other->DoLater(Note("other"));
    Pass(5ms);
    EXPECT_THAT(Calls, ElementsAre("released", "other"));

    Owner = CreateAsync();
    Owner->DoEvery([&] { return !(Owner = nullptr); }, 1ms);
    EXPECT_TRUE(WaitUntil([&] { return !Owner; }));
}

TEST_F(Async, NothingRunsWhileTheApplicationTerminates)
{
    Owner->DoLater(Note("waiting"));
    SetApplicationTerminating(true);
    Owner->DoLater(Note("new"));
    ProcessEvents();
    SetApplicationTerminating(false);
    ProcessEvents();
    EXPECT_TRUE(Calls.isEmpty());
}

TEST(ThreadTimer, TicksUntilItsIntervalIsZeroAndSurvivesFailures)
{
    const THandledFailures failures;
    int ticks = 0;
    TThreadTimer timer;
    timer.SetInterval(1);
    timer.SetOnTimer([&](QObject*) {
        if (++ticks == 1)
            throw Exception("Broken");
        timer.SetInterval(0);
    });
    timer.SetEnabled(true);
    ASSERT_TRUE(WaitUntil([&] { return ticks == 2; }));
    Pass(10ms);
    EXPECT_EQ(ticks, 2);
    timer.SetInterval(1);
    EXPECT_TRUE(WaitUntil([&] { return ticks == 3; }));
    EXPECT_THAT(failures.Messages(), ElementsAre("Broken"));
}

class TFunctionTask : public TThreadTask {
public:
    TFunctionTask(std::function<void()> work, TNotifyEvent done) : TThreadTask(std::move(done)), FWork(std::move(work))
    {}

private:
    void Execute() override { FWork(); }

    std::function<void()> FWork;
};

/// Like a queue with a connection of its own, which must be closed on its thread.
class TConnectedQueue : public TThreadQueue {
public:
    explicit TConnectedQueue(QStringList& steps) : FSteps(steps) {}
    ~TConnectedQueue() override { FSteps.append("destroyed"); }

    bool FailsToStart = false;

private:
    void ThreadStarting() override
    {
        if (FailsToStart)
            throw Exception("Cannot open");
    }
    void ThreadStopping() override { FSteps.append("stopping"); }

    QStringList& FSteps;
};

class ThreadQueue : public testing::Test {
protected:
    std::unique_ptr<TThreadTask> Task(
        const QString& name, std::function<void()> work = [] {})
    {
        return std::make_unique<TFunctionTask>(std::move(work), [this, name](QObject* task) {
            const std::exception_ptr failure = static_cast<TThreadTask*>(task)->GetFailure();
            EXPECT_TRUE(MainThread::IsCurrent());
            Completed.append(failure ? ExceptionMessage(failure) : name);
        });
    }

    QStringList Completed;
    QStringList Steps;
    std::unique_ptr<TConnectedQueue> Queue = std::make_unique<TConnectedQueue>(Steps);
};

TEST_F(ThreadQueue, NewestHighPriorityTaskRunsFirstAndAFailedOneCompletes)
{
    Queue->AddTask(Task("a", [] { throw Exception("a failed"); }));
    Queue->AddTask(Task("high 1"), TTaskPriority::High);
    Queue->AddTask(Task("b", [] { EXPECT_FALSE(MainThread::IsCurrent()); }));
    Queue->AddTask(Task("high 2"), TTaskPriority::High);
    EXPECT_EQ(Queue->GetActiveTasks(), 4);
    Queue->Start();
    ASSERT_TRUE(WaitUntil([&] { return Completed.size() == 4; }));
    EXPECT_THAT(Completed, ElementsAre("high 2", "high 1", "a failed", "b"));
}

TEST_F(ThreadQueue, FailuresThatNoCompletionHearsOfReachTheExceptionHandler)
{
    const THandledFailures failures;
    Queue->AddTask(std::make_unique<TFunctionTask>([] { throw Exception("Work"); }, nullptr));
    Queue->AddTask(std::make_unique<TThreadTask>([](QObject*) { throw Exception("Completion"); }));
    Queue->AddTask(Task("heard", [] { throw Exception("Heard"); }));
    Queue->Start();
    ASSERT_TRUE(WaitUntil([&] { return !Completed.isEmpty(); }));
    EXPECT_THAT(failures.Messages(), ElementsAre("Work", "Completion"));
}

TEST_F(ThreadQueue, EndWaitsForTheRunningTaskWhileTheQueueIsWhole)
{
    std::promise<void> running;
    Queue->AddTask(Task("running", [&, queue = Queue.get()] {
        running.set_value();
        while (!queue->GetTerminated())
            std::this_thread::yield();
        Steps.append("finished");
    }));
    Queue->AddTask(Task("waiting", [&] { Steps.append("never"); }));
    Queue->Start();
    running.get_future().wait();
    Queue.reset();
    ProcessEvents();
    EXPECT_THAT(Steps, ElementsAre("finished", "stopping", "destroyed"));
    EXPECT_TRUE(Completed.isEmpty());
}

TEST_F(ThreadQueue, TasksOfAQueueThatCannotStartCompleteWithTheReason)
{
    Queue->FailsToStart = true;
    Queue->AddTask(Task("a", [] { ADD_FAILURE(); }));
    Queue->AddTask(std::make_unique<TThreadTask>([&](QObject*) { Queue.reset(); }));
    Queue->Start();
    ASSERT_TRUE(WaitUntil([&] { return !Queue; }));
    EXPECT_THAT(Completed, ElementsAre("Cannot open"));
}

TEST_F(ThreadQueue, PoolDealsTasksInRotation)
{
    TThreadPool pool;
    pool.AddTask(Task("dropped"));
    const TThreadQueue* first = Queue.get();
    pool.AddQueue(std::move(Queue));
    pool.AddQueue(std::make_unique<TThreadQueue>());
    for (const char* name : {"a", "b", "c"})
        pool.AddTask(Task(name));
    EXPECT_EQ(first->GetActiveTasks(), 2);
    EXPECT_EQ(pool.GetActiveTasks(), 3);
}

} // namespace
