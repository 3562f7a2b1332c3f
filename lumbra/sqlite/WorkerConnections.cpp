#include "lumbra/sqlite/WorkerConnections.h"

namespace {

using namespace std::chrono_literals;

constexpr auto LockedPause = 100ms;
constexpr int MostLockedPauses = 100;
/// Statements come in bursts; starting a query between two of them would only slow them down.
constexpr auto QuietTime = 100ms;
/// An old library cannot interrupt count(*). The write then waits for the lock as for any other reader's.
constexpr auto LongestInterruption = 3s;

} // namespace

TWorkerConnections::TPause::TPause(TWorkerConnections* connections) : FConnections(connections)
{
    if (!connections)
        return;
    TLock lock(connections->FMutex);
    ++connections->FPauseCount;
    connections->InterruptQueries(lock);
}

TWorkerConnections::TPause::~TPause()
{
    if (!FConnections)
        return;
    const TLock lock(FConnections->FMutex);
    --FConnections->FPauseCount;
    FConnections->FResumeTime = TClock::now() + QuietTime;
}

void TWorkerConnections::TPause::CloseConnections() const
{
    if (!FConnections)
        return;
    const TLock lock(FConnections->FMutex);
    FConnections->FIdle.clear();
}

TWorkerConnections::TWorkerConnections(const TSQLite3Driver& driver, TOpenRequest request)
    : FDriver(driver), FRequest(std::move(request))
{}

void TWorkerConnections::InterruptQueries(TLock& lock)
{
    // Again and again: SQLite forgets an interruption that comes just before the statement starts.
    const auto deadline = TClock::now() + LongestInterruption;
    while (!FQuerying.isEmpty() && TClock::now() < deadline) {
        for (sqlite3* db : std::as_const(FQuerying))
            FDriver.sqlite3_interrupt(db);
        FChanged.wait_for(lock, 1ms);
    }
}

void TWorkerConnections::Stop()
{
    TLock lock(FMutex);
    FStopped = true;
    FChanged.notify_all();
    InterruptQueries(lock);
}

void TWorkerConnections::SetRequest(TOpenRequest request)
{
    const TPause pause(this);
    const TLock lock(FMutex);
    FRequest = std::move(request);
    FIdle.clear();
}

bool TWorkerConnections::WaitForTurn(TLock& lock)
{
    while (!FStopped && (FPauseCount > 0 || TClock::now() < FResumeTime))
        FChanged.wait_for(lock, QuietTime);
    return !FStopped;
}

std::unique_ptr<TRawConnection> TWorkerConnections::TakeConnection()
{
    if (FIdle.empty())
        return std::make_unique<TRawConnection>(FDriver, FRequest);
    std::unique_ptr<TRawConnection> connection = std::move(FIdle.back());
    FIdle.pop_back();
    return connection;
}

QVariant TWorkerConnections::QueryValue(const QString& sql)
{
    QVariant value;
    TLock lock(FMutex);
    for (int lockedPauses = 0; WaitForTurn(lock);) {
        std::unique_ptr<TRawConnection> connection;
        try {
            connection = TakeConnection();
        } catch (const ESQLiteException&) {
            break; // Null says so; the main connection is the one that reports a file's troubles
        }
        FQuerying.append(connection->Handle());
        lock.unlock();
        const int result = TryQuery(*connection, sql, value);
        lock.lock();
        FQuerying.removeOne(connection->Handle());
        FIdle.push_back(std::move(connection));
        FChanged.notify_all();

        if (IsLockedCode(result) && ++lockedPauses <= MostLockedPauses)
            FChanged.wait_for(lock, LockedPause, [this] { return FStopped; });
        else if (result != SQLITE_INTERRUPT)
            break;
    }
    return value;
}

int TWorkerConnections::TryQuery(const TRawConnection& connection, const QString& sql, QVariant& value) const
{
    sqlite3_stmt* statement = nullptr;
    int result = FDriver.sqlite3_prepare_v2(connection.Handle(), sql.toUtf8().constData(), -1, &statement, nullptr);
    if (statement)
        result = FDriver.sqlite3_step(statement);
    switch (result == SQLITE_ROW ? FDriver.sqlite3_column_type(statement, 0) : SQLITE_NULL) {
    case SQLITE_INTEGER: value = qint64(FDriver.sqlite3_column_int64(statement, 0)); break;
    case SQLITE_FLOAT: value = FDriver.sqlite3_column_double(statement, 0); break;
    case SQLITE_TEXT:
        value = QString::fromUtf8(reinterpret_cast<const char*>(FDriver.sqlite3_column_text(statement, 0)));
        break;
    default: break;
    }
    FDriver.sqlite3_finalize(statement);
    return result;
}
