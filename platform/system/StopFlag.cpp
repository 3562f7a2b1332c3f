#include "platform/system/StopFlag.h"

#include "platform/system/Signals.h"
#include "platform/system/SystemError.h"

#include <QDeadlineTimer>

#include <atomic>
#include <limits>
#include <poll.h>
#include <span>
#include <sys/eventfd.h>

namespace {

std::atomic<const TStopFlag*> TerminationFlag = nullptr;

void OnTermination(int /*signal*/)
{
    const int interruptedError = errno;
    if (const TStopFlag* flag = TerminationFlag)
        flag->Set();
    errno = interruptedError;
}

TFileHandle CreateEvent()
{
    TFileHandle event(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK));
    if (!event.IsOpen())
        RaiseLastSystemError("create an event");
    return event;
}

bool WaitForAny(std::span<pollfd> events, std::chrono::milliseconds time)
{
    const QDeadlineTimer deadline(std::max<qint64>(time.count(), 0), Qt::PreciseTimer);
    do {
        const qint64 rest = std::min<qint64>(deadline.remainingTime(), std::numeric_limits<int>::max());
        const int ready = poll(events.data(), events.size(), static_cast<int>(rest));
        if (ready > 0)
            return true;
        if (ready < 0 && errno != EINTR)
            RaiseLastSystemError("wait");
    } while (!deadline.hasExpired());
    return false;
}

} // namespace

// An event counter that is never read: writing to it is allowed in a signal handler, unlike a condition variable.
TStopFlag::TStopFlag() : FEvent(CreateEvent()) {}

TStopFlag::~TStopFlag()
{
    const TStopFlag* self = this;
    TerminationFlag.compare_exchange_strong(self, nullptr);
}

void TStopFlag::SetOnTermination(std::initializer_list<int> signals)
{
    TerminationFlag = this;
    HandleSignals(signals, OnTermination);
}

void TStopFlag::Set() const
{
    eventfd_write(FEvent.Get(), 1);
}

bool TStopFlag::Wait(std::chrono::milliseconds time) const
{
    pollfd events[] = {{FEvent.Get(), POLLIN, 0}};
    return WaitForAny(events, time);
}

TWakeUp::TWakeUp() : FEvent(CreateEvent()) {}

void TWakeUp::Request() const
{
    eventfd_write(FEvent.Get(), 1);
}

bool TWakeUp::Wait(std::chrono::milliseconds time, const TStopFlag& stop) const
{
    pollfd events[] = {{FEvent.Get(), POLLIN, 0}, {stop.FEvent.Get(), POLLIN, 0}};
    eventfd_t requests = 0;
    return WaitForAny(events, time) && eventfd_read(FEvent.Get(), &requests) == 0;
}
