#pragma once

#include "lumbra/sqlite/driver/DriverHack.h"

#include <QStringList>

class TSQLiteExtensionInfo;

/// The entry points to look for in that file when none is given, the likeliest first.
QStringList UsualEntryPoints(const QString& fileName);

/// The program's driver. It learns what an extension registers by handing its entry point a copy of SQLite's table of
/// routines, in which those that register something take notes. Nothing of the library itself is changed.
class TSQLite3DriverHackExtensionDetail : public TSQLite3DriverHackExtensions {
    Q_OBJECT
public:
    ~TSQLite3DriverHackExtensionDetail() override { UnloadLibrary(); }

    /// Fills the two lists anew; they stay empty for a file that does not load or lacks the entry point.
    /// Raises when the entry point fails. Main thread only.
    void UpdateExtensionInfo(TSQLiteExtensionInfo& info);

protected:
    void CaptureApiRoutines() override;

private:
    /// An extension keeps this address and calls through it in every connection, so it lasts until the next library.
    std::vector<void*> FRecordingRoutines;
};
