#pragma once

// A data source's connection on a thread of its own, which waits for the server in place of the window.

#include "lumbra/dataio/ado/Odbc.h"
#include "platform/rtl/Method.h"

#include <functional>
#include <future>

/// Asked several times a second while the server is waited for. The handler lets its window breathe, and sets the flag
/// to wait no longer.
using TOdbcWaitEvent = TMethodOf<QObject*, bool&>;

/// An open connection, and the one thread that makes all its calls. This object belongs to the main thread.
/// Whoever stops waiting gives the connection up. Its thread, which nobody joins, owns all handles, and may hang in a
/// silent server for as long as that takes: neither another connection nor the program's end waits for it.
class TOdbcThread {
public:
    Q_DISABLE_COPY_MOVE(TOdbcThread)
    /// Connects. Raises EADOError, or EAbort when the handler gives up.
    TOdbcThread(const QString& connectionString, const TOdbcWaitEvent& onWait);
    ~TOdbcThread();

    TOdbcWaitEvent OnWait;

    /// Nothing that this connection is asked will ever be answered.
    bool IsGivenUp() const { return FIsGivenUp; }
    void GiveUp();

    /// Lets the thread do the work, which takes the connection. It must own all that it uses.
    template <class Work>
    auto Begin(Work work)
    {
        using TResult = std::invoke_result_t<Work, const TOdbcConnectionRef&>;
        const auto task = std::make_shared<std::packaged_task<TResult(const TOdbcConnectionRef&)>>(std::move(work));
        Post(FQueue, [task](const TOdbcConnectionRef& connection) { (*task)(connection); });
        return task->get_future();
    }

    /// What the work has answered, or its failure. Raises EAbort when the handler gives up.
    template <class Result>
    Result Await(std::future<Result>& answer)
    {
        while (answer.wait_for(WaitInterval) != std::future_status::ready)
            LetBreathe();
        return answer.get();
    }

    template <class Work>
    auto Run(Work work)
    {
        auto answer = Begin(std::move(work));
        return Await(answer);
    }

    /// Creates an object that holds handles. Wherever its last owner lets go of it, it ends on the thread.
    template <class Object, class... Args>
    std::shared_ptr<Object> Create(Args... args)
    {
        return Run([queue = FQueue, args...](const TOdbcConnectionRef& connection) {
            const auto endThere = [queue](Object* object) {
                Post(queue, [object](const TOdbcConnectionRef&) { delete object; });
            };
            return std::shared_ptr<Object>(new Object(connection, args...), endThere);
        });
    }

private:
    using TTask = std::function<void(const TOdbcConnectionRef&)>;
    struct TQueue;
    using TQueueRef = std::shared_ptr<TQueue>;
    static constexpr std::chrono::milliseconds WaitInterval{20};

    static void Post(const TQueueRef& queue, TTask task);
    static void RunTasks(const TQueueRef& queue);
    void LetBreathe();
    void End();

    TQueueRef FQueue;
    bool FIsGivenUp = false;
};

using TOdbcThreadRef = std::shared_ptr<TOdbcThread>;
