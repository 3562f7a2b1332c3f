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

    TRawFile source(fileName, options);
    TDatabaseCopy(source, destFileName, options, FLog).Run(PreserveRowID);
    QFile::setPermissions(destFileName, QFile::permissions(fileName) | QFile::WriteOwner);
    LogOutcome();
}

void TSQLiteRepair::RepairInPlace(const TRawFileOptions& options, const QString& fileName)
{
    const QString repairedName = FreeDatabaseFileName(fileName + ".repaired");
    const QString backupName = FreeDatabaseFileName(fileName + ".bak");
    const auto reopen = qScopeGuard([this] { Guard([this] { AfterRepair(this); }); });
    FLog.Line("Closing source database");
    BeforeRepair(this);

    std::optional<TRawFile> source(std::in_place, fileName, options);
    const bool isLocked = TryLock(*source);
    if (!isLocked)
        source.emplace(fileName, options);
    {
        TDatabaseCopy copy(*source, repairedName, options, FLog);
        copy.Run(PreserveRowID);
        if (isLocked && FLog.LossCount == 0) {
            copy.CheckForHiddenRows();
            copy.CheckIntegrity();
        }
    }
    CopyPermissions(fileName, repairedName, FLog);
    if (!Replace(fileName, repairedName, backupName, isLocked))
        return FLog.Line("The repaired database has been saved to " + repairedName);
    source.reset();

    if (FLog.LossCount == 0)
        return DeleteOldFile(backupName);
    FLog.Line(Localize("The old database has been kept as %s", backupName));
    LogOutcome();
}

bool TSQLiteRepair::Replace(const QString& fileName, const QString& repairedName, const QString& backupName,
                            bool isLocked)
{
    if (isLocked)
        FLog.Line("Renaming source database " + BareName(fileName) + " to " + BareName(backupName));
    if (!isLocked || !MoveDatabaseFiles(fileName, backupName)) {
        FLog.Line("Error renaming source database.");
        FLog.Line("The source database might be locked.");
        return false;
    }
    FLog.Line("Renaming temporary database " + BareName(repairedName) + " to " + BareName(fileName));
    if (!MoveDatabaseFiles(repairedName, fileName)) {
        FLog.Line("Error renaming repaired database.");
        FLog.Line(Localize("The old database has been kept as %s", backupName));
        return false;
    }
    FlushToDisk(QFileInfo(fileName).path());
    return true;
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
