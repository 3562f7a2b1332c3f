#pragma once

// The picture that stands on the screen while the program starts. Main thread only.

class TForm;
class TViewFactories;

/// Creates the about view as the splash, still hidden: a second start that hands over never shows it.
void ShowSplash(TViewFactories& views);
/// Without a splash, showing and freeing it do nothing. It has no owner, so shutdown calls FreeSplash too.
void DisplaySplash();
void FreeSplash();

/// On the monitor nearest to where the main window was last; nothing happens on the first run.
void CenterSplashOnLastMonitor(TForm& form);
