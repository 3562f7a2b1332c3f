#pragma once

#include "platform/rtl/Method.h"

#include <QBasicTimer>

/// A repeating timer that needs no form. It belongs to the thread that created it, which must run an
/// event loop. A failure of the handler goes to the program's exception handler.
class TThreadTimer : public TObject {
    Q_OBJECT
public:
    using TObject::TObject;

    bool GetEnabled() const { return FEnabled; }
    void SetEnabled(bool value);
    /// In milliseconds; 0 stops the timer.
    int GetInterval() const { return FInterval; }
    void SetInterval(int value);
    const TNotifyEvent& GetOnTimer() const { return FOnTimer; }
    void SetOnTimer(const TNotifyEvent& value);

    /// Enables the timer and lets the interval begin anew.
    void Restart();

protected:
    virtual void DoTimer() { FOnTimer(this); }
    void timerEvent(QTimerEvent* event) override;

private:
    void UpdateTimer();

    int FInterval = 1000;
    bool FEnabled = false;
    TNotifyEvent FOnTimer;
    QBasicTimer FTimer;
};
