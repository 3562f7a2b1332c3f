#pragma once

#include "lumbra/sqlite/driver/RawConnection.h"

#include <QVariant>

#include <chrono>
#include <condition_variable>
#include <mutex>

/// The read-only connections on which background threads query one file; each query that is running has one
/// to itself. Their read locks would make the main connection's commits fail, so that one can pause them:
/// the queries under way are interrupted, and start again when the writing has stopped.
class TWorkerConnections {
public:
    /// While it lives no query runs. Main thread; null pauses nothing.
    class TPause {
    public:
        Q_DISABLE_COPY_MOVE(TPause)
        explicit TPause(TWorkerConnections* connections);
        ~TPause();

        /// Lets go of the file altogether; the next query opens it again.
        void CloseConnections() const;

    private:
        TWorkerConnections* FConnections;
    };

    TWorkerConnections(const TSQLite3Driver& driver, TOpenRequest request);

    /// The first value of the first row, if it is a number or a text. Null too for every failure, for a file
    /// that stays locked for ten seconds, and after Stop. Any thread.
    QVariant QueryValue(const QString& sql);
    /// Ends the queries under way and all later ones.
    void Stop();
    /// For the connections opened from now on; the present ones are closed.
    void SetRequest(TOpenRequest request);

private:
    using TClock = std::chrono::steady_clock;
    using TLock = std::unique_lock<std::mutex>;

    bool WaitForTurn(TLock& lock);
    std::unique_ptr<TRawConnection> TakeConnection();
    int TryQuery(const TRawConnection& connection, const QString& sql, QVariant& value) const;
    void InterruptQueries(TLock& lock);

    const TSQLite3Driver& FDriver;
    std::mutex FMutex;
    std::condition_variable FChanged;
    TOpenRequest FRequest;
    std::vector<std::unique_ptr<TRawConnection>> FIdle;
    QList<sqlite3*> FQuerying;
    TClock::time_point FResumeTime;
    int FPauseCount = 0;
    bool FStopped = false;
};
