#pragma once

#include <QDeadlineTimer>

#include <optional>

class TLumbraMainViewModel;

/// The two ends of a run: it picks up where the last one stopped, and before it ends it asks about unfinished work
/// and remembers what is open. A list that was never restored is not saved, or it would come back empty.
/// The main view model owns it. Main thread only.
class TProgramRun {
public:
    explicit TProgramRun(TLumbraMainViewModel& main) : FMain(main) {}

    /// Extensions, scripts and databases. Each failure goes to the program's exception handler and stops nothing.
    void Restore();
    /// False when the user cancels. What cannot be posted, committed or saved raises, and is still there.
    bool ConfirmClose();
    /// The program is being ended from outside. Saves the scripts and typed rows at once and stops running statements.
    /// It may be called in the middle of their work, and any number of times.
    void PrepareUnaskedEnd();
    /// From now on ConfirmClose asks nothing: scripts and typed rows are saved, and other unfinished work is dropped.
    void EndUnasked();
    /// Databases and extensions, once.
    void Remember();

private:
    void ReopenScriptFiles();
    bool ConfirmLosses();
    bool ConfirmUnsavedScripts();
    void SaveScriptsUnasked();
    void RememberScriptFiles();

    TLumbraMainViewModel& FMain;
    bool FRestored = false;
    bool FIsUnasked = false;
    /// How long an unasked end waits for locked files.
    std::optional<QDeadlineTimer> FPatience;
};
