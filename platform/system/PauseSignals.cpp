#include "platform/system/PauseSignals.h"

#include "platform/system/Signals.h"

#include <atomic>
#include <cerrno>
#include <csignal>

namespace {

std::atomic<const TWakeUp*> Changed = nullptr;
std::atomic<bool> Paused = false;

void OnSignal(int signal)
{
    const int interruptedError = errno;
    Paused = signal == SIGUSR1;
    if (const TWakeUp* changed = Changed)
        changed->Request();
    errno = interruptedError;
}

} // namespace

TPauseSignals::TPauseSignals(const TWakeUp& changed)
{
    HandleSignals({SIGUSR1, SIGUSR2}, OnSignal);
    Paused = false;
    Changed = &changed;
}

TPauseSignals::~TPauseSignals()
{
    Changed = nullptr;
}

bool TPauseSignals::IsPaused() const
{
    return Paused;
}
