#include "lumbra/core/threads/ThreadTimer.h"

#include "platform/rtl/Guard.h"

void TThreadTimer::SetEnabled(bool value)
{
    if (std::exchange(FEnabled, value) != value)
        UpdateTimer();
}

void TThreadTimer::SetInterval(int value)
{
    if (std::exchange(FInterval, value) != value)
        UpdateTimer();
}

void TThreadTimer::SetOnTimer(const TNotifyEvent& value)
{
    FOnTimer = value;
    UpdateTimer();
}

void TThreadTimer::Restart()
{
    FEnabled = true;
    UpdateTimer();
}

void TThreadTimer::timerEvent(QTimerEvent* /*event*/)
{
    Guard([this] { DoTimer(); });
}

void TThreadTimer::UpdateTimer()
{
    FTimer.stop();
    if (!FEnabled || FInterval <= 0)
        return;
    FTimer.start(FInterval, Qt::PreciseTimer, this);
    if (!FTimer.isActive())
        throw Exception("Not enough timers available");
}
