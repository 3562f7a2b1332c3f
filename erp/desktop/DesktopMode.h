#pragma once

#include "erp/foundation/frame/ServiceFrame.h"

#include <QWidget>

class TServiceWindow;

struct TDesktopButton {
    QString Caption;
    /// Runs on the window's thread; its failure is shown.
    std::function<void(TServiceWindow&)> OnClick;
};

/// How a service looks and behaves when somebody starts it with "-D" to watch it work.
struct TDesktopMode {
    std::vector<TDesktopButton> Buttons = {};
    /// The timer stands still until the first TickNow.
    bool HoldTimers = false;
};

/// The window of a service in desktop mode: what the program is, where it logs, and its buttons. It does none of the
/// service's work, which stays on the service's own thread.
class TServiceWindow : public QWidget {
public:
    TServiceWindow(const TServiceProgram& program, TServiceFrame& frame, const std::vector<TDesktopButton>& buttons);

    void TickNow() const { FFrame.GetTickRequests().Request(); }
    void ShowMessage(const QString& text);

private:
    TServiceFrame& FFrame;
};

/// The whole `main` of a service with a desktop mode. Without "-D" as the first argument it is RunService and needs
/// no display. With it, the service runs until its window is closed or SIGTERM comes; it still runs only once.
int RunServiceOrDesktop(int argc, char** argv, const TServiceProgram& program, const std::vector<TThreadSetup>& threads,
                        const TDesktopMode& desktop = {});
