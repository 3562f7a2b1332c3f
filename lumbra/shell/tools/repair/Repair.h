#pragma once

#include "lumbra/shell/tools/repair/TableCopy.h"

using TRepairCallback = TMethodOf<const QString&>;

enum class TRepairPlace { NewFile, InPlace };

/// Rebuilds a damaged database by copying all that can still be read. The log admits every loss, and a file whose
/// place the new one takes is deleted only when there was none. A failure of the new file raises and leaves all others
/// as they were.
/// It lives for one run. Main thread only.
class TSQLiteRepair : public TObject {
public:
    TRepairCallback Callback;
    bool PreserveRowID = false;
    /// In place only. The owner closes its connections in the first, and may refuse by raising; the second follows
    /// in every case.
    TNotifyEvent BeforeRepair, AfterRepair;

    /// In place, the name of the destination is not used. Otherwise a file of that name is replaced.
    void SQLiteRepair(const TRawFileOptions& options, const QString& sourceFileName, const QString& destFileName,
                      TRepairPlace place);

private:
    void RepairInPlace(const TRawFileOptions& options, const QString& fileName);
    void ReplaceFormer(const TRawFileOptions& options, const QString& formerName, const QString& repairedName);
    /// Puts the repaired file in the place of another one, which the log calls "source" or "former". That one's
    /// connection is empty where it could not be opened.
    void Replace(const QString& what, const std::optional<TRawFile>& old, const QString& fileName,
                 const QString& repairedName);
    void LogNotRenamed(const QString& what, const QString& repairedName);
    void DeleteOldFile(const QString& backupName);
    void LogOutcome();

    TRepairLog FLog{[this](const QString& text) { Callback(text); }};
};
