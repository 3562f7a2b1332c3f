#pragma once

#include "lumbra/ui/controls/Buttons.h"

#include <QDeadlineTimer>

/// The button that stops a running script. A run that lasts keeps the window painted and this button alive,
/// and no other control takes input meanwhile. Its parent owns it. Main thread only.
class TStopButton : public TZentButton {
    Q_OBJECT
public:
    explicit TStopButton(QWidget* parent);

    /// The user has confirmed.
    TNotifyEvent OnStop;
    /// How long a run lasts before it can be stopped. Until then input waits.
    std::chrono::milliseconds Delay = std::chrono::seconds(3);

    void QueryStarted();
    /// Cheap enough to be called for each statement.
    void QueryProgress();
    void QueryStopped();

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void ConfirmStop(QObject* sender);

    QDeadlineTimer FNextBreath{QDeadlineTimer::Forever};
    QDeadlineTimer FUntilStoppable;
    QPointer<QWidget> FFormerFocus;
};
