#include "platform/system/StopFlag.h"

#include "platform/system/SystemError.h"

#include <QDeadlineTimer>

#include <atomic>
#include <csignal>
#include <limits>
#include <poll.h>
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

} // namespace

// An event counter that is never read: writing to it is allowed in a signal handler, unlike a condition variable.
TStopFlag::TStopFlag() : FEvent(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK))
{
    if (!FEvent.IsOpen())
        RaiseLastSystemError("create an event");
}

TStopFlag::~TStopFlag()
{
    const TStopFlag* self = this;
    TerminationFlag.compare_exchange_strong(self, nullptr);
}

void TStopFlag::SetOnTermination()
{
    TerminationFlag = this;
    struct sigaction action = {};
    action.sa_handler = OnTermination;
    action.sa_flags = SA_RESTART;
    for (const int signal : {SIGTERM, SIGINT}) {
        if (sigaction(signal, &action, nullptr) != 0)
            RaiseLastSystemError("handle a signal");
    }
}

void TStopFlag::Set() const
{
    eventfd_write(FEvent.Get(), 1);
}

bool TStopFlag::Wait(std::chrono::milliseconds time) const
{
    const QDeadlineTimer deadline(std::max<qint64>(time.count(), 0), Qt::PreciseTimer);
    do {
        pollfd event = {FEvent.Get(), POLLIN, 0};
        const qint64 rest = std::min<qint64>(deadline.remainingTime(), std::numeric_limits<int>::max());
        const int ready = poll(&event, 1, static_cast<int>(rest));
        if (ready > 0)
            return true;
        if (ready < 0 && errno != EINTR)
            RaiseLastSystemError("wait");
    } while (!deadline.hasExpired());
    return false;
}
