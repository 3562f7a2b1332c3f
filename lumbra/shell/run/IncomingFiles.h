#pragma once

#include "lumbra/core/threads/Async.h"
#include "lumbra/ui/forms/OneInstance.h"

class TLumbraMainViewModel;

/// Opens the files that reach the program from outside: on its command line, from a second start, by drag and drop.
/// A database waits while the last run is being restored and while a design has unapplied changes, which another
/// current object would throw away. The main view model owns it. Main thread only.
class TIncomingFiles : public TObject {
    Q_OBJECT
public:
    /// With the setting SingleInstance, a second start of the program ends in here.
    explicit TIncomingFiles(TLumbraMainViewModel& main);

    /// Says also that the last run has been restored.
    void OpenCommandLine();
    /// Acts only on a single existing file. A failure goes to the program's exception handler.
    void OpenCommandLineFiles(const QStringList& files);
    /// A database that is dropped with Shift is attached to the current one.
    void DropFile(const QString& fileName, Qt::KeyboardModifiers modifiers);
    void OpenRecentDatabase(const QString& fileName);

private:
    void OpenWhenFree(const QString& fileName);
    void OpenWaitingFiles();
    bool IsFree() const;

    TLumbraMainViewModel& FMain;
    std::unique_ptr<TOneInstance> FOneInstance;
    QStringList FWaiting;
    bool FRestored = false;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};
