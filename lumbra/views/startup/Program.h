#pragma once

#include "lumbra/core/Startup.h"

class Exception;
class TForm;
class TLumbraMainViewModel;
class TLumbraSettings;
class TViewFactories;

/// The whole of lumbra, started: all rooms, the main view model and the main window, which is still hidden.
/// Its end takes everything down again in reverse order, and saves the settings. A step that fails raises, after
/// those before it have been undone. It needs the QApplication, and a process has one at a time. Main thread only.
class TLumbraProgram {
public:
    TLumbraProgram();

    TLumbraSettings& Settings() const { return *FSettings; }
    TLumbraMainViewModel& MainViewModel() const { return *FMainViewModel; }
    /// Showing it restores the last run; closing it ends the event loop.
    TForm& MainForm() const { return *FMainForm; }
    /// Shows the window until the user closes it, or until the process is asked to end: by a logout, for example.
    int Run() const;

private:
    void StartRooms();
    void CreateMainWindow();

    TStartup FStartup;
    TLumbraSettings* FSettings = nullptr;
    TViewFactories* FViews = nullptr;
    TLumbraMainViewModel* FMainViewModel = nullptr;
    TForm* FMainForm = nullptr;
};

/// Logs a failure that nobody has caught, and shows it.
void ReportFailure(const Exception& failure);
