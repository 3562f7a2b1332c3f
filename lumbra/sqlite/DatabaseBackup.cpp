#include "lumbra/sqlite/Database.h"

#include "platform/rtl/Localize.h"
#include "platform/rtl/SharedFile.h"
#include "platform/rtl/Text.h"

#include <QDeadlineTimer>
#include <QFileInfo>
#include <QScopedValueRollback>
#include <QThread>

#include <unistd.h>

namespace {

constexpr int LockedPauseMs = 50;
constexpr int HeaderSize = 50;

/// Closing any descriptor of a file drops all the locks that this process has on it, SQLite's too.
/// So a file that is open already is read through the descriptor that it has.
QByteArray ReadHeader(const QString& fileName)
{
    if (!QFileInfo(fileName).isFile())
        return {};
    for (const int descriptor : GetOpenDescriptors(fileName)) {
        QByteArray header(HeaderSize, '\0');
        if (const ssize_t size = pread(descriptor, header.data(), HeaderSize, 0); size >= 0)
            return header.left(size);
    }
    QFile file(fileName);
    return file.open(QIODevice::ReadOnly) ? file.read(HeaderSize) : QByteArray();
}

/// Takes the steps of one backup. Each commit of another program makes SQLite start the copy anew, so beside a steady
/// writer it ends only under a read lock. That hinders nobody in a WAL file; elsewhere it is the last resort.
class TBackupSteps {
public:
    TBackupSteps(TDLSQLiteDatabase& source, sqlite3_backup* backup)
        : FSource(source), FDriver(*source.GetSQLite3Driver()), FBackup(backup)
    {}

    int GetRemaining() const { return FDriver.sqlite3_backup_remaining(FBackup); }
    int GetPageCount() const { return FDriver.sqlite3_backup_pagecount(FBackup); }

    /// Answers SQLite's result code.
    int Step()
    {
        try {
            LockIfNeeded();
        } catch (const ESQLiteException& failure) {
            if (!IsLockedCode(failure.ErrorCode()))
                throw;
            return failure.ErrorCode();
        }
        const int copiedBefore = GetPageCount() - GetRemaining();
        const int pages = std::clamp(GetPageCount() / StepsPerCopy, LeastPagesPerStep, MostPagesPerStep);
        const int result = FDriver.sqlite3_backup_step(FBackup, pages);
        if (result == SQLITE_OK && GetPageCount() - GetRemaining() < copiedBefore + pages)
            ++FRestarts;
        return result;
    }

private:
    static constexpr int StepsPerCopy = 100;
    static constexpr int LeastPagesPerStep = 5;
    static constexpr int MostPagesPerStep = 1000;
    static constexpr int RestartsBeforeLocking = 3;

    /// Before every step, because a write of the connection's own releases the lock.
    void LockIfNeeded()
    {
        if (FLock && FLock->IsActive())
            return;
        if (FRestarts >= RestartsBeforeLocking || FSource.ReadValue("pragma main.journal_mode") == "wal")
            FLock = FSource.LockForReading("main");
    }

    TDLSQLiteDatabase& FSource;
    const TSQLite3Driver& FDriver;
    sqlite3_backup* FBackup;
    std::unique_ptr<TSQLHandle> FLock;
    int FRestarts = 0;
};

} // namespace

int TDLSQLiteDatabase::Backup(const QString& fileName, const TProgressProc& progress,
                              std::chrono::milliseconds patience)
{
    if (!GetEncryptionKeys("main").isEmpty())
        throw Exception(Localize("Cannot backup encrypted database"));
    CheckReady();
    const TSQLite3Driver& driver = *FSQLite3Driver;
    if (!driver.sqlite3drv_supports_backup())
        throw Exception(Localize("SQLite library does not support the online backup API"));

    std::optional<TRawConnection> destination;
    try {
        destination.emplace(driver, TOpenRequest{fileName, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE});
    } catch (const ESQLiteException& failure) {
        return failure.ErrorCode();
    }
    std::unique_ptr<sqlite3_backup, decltype(driver.sqlite3_backup_finish)> backup(
        driver.sqlite3_backup_init(destination->Handle(), "main", GetHandle(), "main"), driver.sqlite3_backup_finish);
    if (!backup)
        return driver.sqlite3_errcode(destination->Handle());

    const QScopedValueRollback backingUp(FBackupRunning, true);
    const QScopedValueRollback reading(FReaderCount, FReaderCount + 1);
    TBackupSteps steps(*this, backup.get());
    QDeadlineTimer deadline(patience);
    for (bool cancel = false;;) {
        const int result = steps.Step();
        if (progress)
            progress(steps.GetRemaining(), steps.GetPageCount(), cancel);
        if (cancel || (result != SQLITE_OK && !IsLockedCode(result)))
            return driver.sqlite3_backup_finish(backup.release());
        if (result == SQLITE_OK)
            deadline.setRemainingTime(patience);
        else if (deadline.hasExpired()) // a write transaction of this very connection would keep us here for ever
            return result;
        else
            QThread::msleep(LockedPauseMs);
    }
}

QString TDLSQLiteDatabase::IntegrityCheck()
{
    return GetValues("pragma integrity_check").join(CrLf) + CrLf;
}

int GetSQLiteFileVersion(const QString& fileName)
{
    const QByteArray header = ReadHeader(fileName);
    if (header.startsWith("SQLite format 3"))
        return 3;
    return header.contains("SQLite 2") ? 2 : 0;
}
