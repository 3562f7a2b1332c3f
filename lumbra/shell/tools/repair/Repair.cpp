#include "lumbra/shell/tools/repair/Repair.h"

#include "lumbra/shell/tools/DatabaseFiles.h"
#include "lumbra/shell/tools/repair/DatabaseCopy.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/PendingFile.h"

#include <QFileInfo>
#include <QScopeGuard>

#include <sys/stat.h>
#include <unistd.h>

namespace {

QString BareName(const QString& fileName)
{
    return u'"' + QFileInfo(fileName).fileName() + u'"';
}

/// Shuts all others out until the connection closes. A file can be renamed under a program that works in it, and in
/// WAL mode only this locking mode notices one that is idle.
bool TryLock(TRawFile& file)
{
    if (file.Driver().sqlite3_db_readonly(file.Handle(), "main") != 0)
        return false;
    try {
        for (const char* sql : {"pragma locking_mode = exclusive", "begin exclusive", "commit"})
            file.Execute(sql);
        return true;
    } catch (const ESQLiteException& failure) {
        if (!IsLockedCode(failure.ErrorCode()))
            throw;
        return false;
    }
}

/// An older library deletes the WAL by its name when it closes, and by then that belongs to the new file.
/// Not before the old file has left its name: there the WAL would outlast it, and be played into what comes next.
void KeepWal(const TRawFile& movedFile)
{
    int persist = 1;
    if (movedFile.Driver().sqlite3_file_control)
        movedFile.Driver().sqlite3_file_control(movedFile.Handle(), "main", SQLITE_FCNTL_PERSIST_WAL, &persist);
}

/// Whoever could use the old file can use the new one.
void CopyPermissions(const QString& from, const QString& to, TRepairLog& log)
{
    const QByteArray target = QFile::encodeName(to);
    struct stat old = {};
    if (stat(QFile::encodeName(from).constData(), &old) != 0 || chmod(target.constData(), old.st_mode & 0777) != 0)
        log.Loss(Localize("Could not give the new file the permissions of the old one."));
    else if (chown(target.constData(), old.st_uid, old.st_gid) != 0 && chown(target.constData(), -1, old.st_gid) != 0)
        log.Line(Localize("Could not give the new file the owner of the old one."));
}

} // namespace

void TSQLiteRepair::SQLiteRepair(const TRawFileOptions& options, const QString& sourceFileName,
                                 const QString& destFileName, TRepairPlace place)
{
    // A symbolic link stays what it is, and leads to the repaired file afterwards.
    const QString fileName = QFileInfo(sourceFileName).canonicalFilePath();
    if (fileName.isEmpty())
        throw Exception(Localize("File %s does not exist", sourceFileName));
    if (place == TRepairPlace::InPlace)
        return RepairInPlace(options, fileName);

    // What the former file holds may be all that is left by now, so it stays until the new one is complete.
    const QString formerName = QFileInfo(destFileName).isFile() ? QFileInfo(destFileName).canonicalFilePath() : "";
    const QString repairedName = formerName.isEmpty() ? destFileName : FreeDatabaseFileName(formerName + ".repaired");
    TRawFile source(fileName, options);
    TDatabaseCopy(source, repairedName, options, FLog).Run(PreserveRowID);
    QFile::setPermissions(repairedName, QFile::permissions(fileName) | QFile::WriteOwner);
    if (formerName.isEmpty())
        LogOutcome();
    else
        ReplaceFormer(options, formerName, repairedName);
}

void TSQLiteRepair::ReplaceFormer(const TRawFileOptions& options, const QString& formerName,
                                  const QString& repairedName)
{
    std::optional<TRawFile> former;
    bool isFree = true;
    try {
        former.emplace(formerName, options);
        isFree = TryLock(*former);
    } catch (const ESQLiteException& failure) {
        // What is no whole database, or has another key, cannot be locked; the user has agreed to lose it.
        isFree = failure.ErrorCode() == SQLITE_NOTADB || failure.ErrorCode() == SQLITE_CORRUPT;
        if (!isFree)
            FLog.Line(failure.Message());
    }
    if (isFree)
        Replace("former", former, formerName, repairedName);
    else
        LogNotRenamed("former", repairedName);
}

void TSQLiteRepair::RepairInPlace(const TRawFileOptions& options, const QString& fileName)
{
    const QString repairedName = FreeDatabaseFileName(fileName + ".repaired");
    const auto reopen = qScopeGuard([this] { Guard([this] { AfterRepair(this); }); });
    FLog.Line("Closing source database");
    BeforeRepair(this);

    std::optional<TRawFile> source(std::in_place, fileName, options);
    const bool isLocked = TryLock(*source);
    if (!isLocked)
        source.emplace(fileName, options);
    TDatabaseCopy(*source, repairedName, options, FLog).Run(PreserveRowID);
    CopyPermissions(fileName, repairedName, FLog);
    if (isLocked)
        Replace("source", source, fileName, repairedName);
    else
        LogNotRenamed("source", repairedName);
}

void TSQLiteRepair::Replace(const QString& what, const std::optional<TRawFile>& old, const QString& fileName,
                            const QString& repairedName)
{
    const QString backupName = FreeDatabaseFileName(fileName + ".bak");
    FLog.Line("Renaming " + what + " database " + BareName(fileName) + " to " + BareName(backupName));
    if (!MoveDatabaseFiles(fileName, backupName))
        return LogNotRenamed(what, repairedName);
    if (old)
        KeepWal(*old);
    FLog.Line("Renaming temporary database " + BareName(repairedName) + " to " + BareName(fileName));
    const bool isReplaced = MoveDatabaseFiles(repairedName, fileName);
    FlushToDisk(QFileInfo(fileName).path());
    if (isReplaced && FLog.LossCount == 0)
        return DeleteOldFile(backupName);

    FLog.Line(Localize("The old database has been kept as %s", backupName));
    if (isReplaced)
        return LogOutcome();
    FLog.Line("Error renaming repaired database.");
    FLog.Line("The repaired database has been saved to " + repairedName);
}

void TSQLiteRepair::LogNotRenamed(const QString& what, const QString& repairedName)
{
    FLog.Line("Error renaming " + what + " database.");
    FLog.Line("The " + what + " database might be locked.");
    FLog.Line("The repaired database has been saved to " + repairedName);
}

void TSQLiteRepair::DeleteOldFile(const QString& backupName)
{
    FLog.Line("Deleting old database " + BareName(backupName));
    if (RemoveDatabaseFiles(backupName))
        LogOutcome();
    else
        FLog.Line("Error deleting old database.");
}

void TSQLiteRepair::LogOutcome()
{
    FLog.Line(FLog.LossCount == 0 ? "Repair successful!"
                                  : Localize("Repair finished, but not everything could be saved: see above."));
}
