#include "platform/rtl/Guard.h"

#include "platform/rtl/MainThread.h"
#include "platform/rtl/UntoldFailures.h"

#include <QCoreApplication>

#include <atomic>
#include <cstdio>
#include <mutex>

namespace {

std::mutex HandlerLock;
TExceptionHandler Handler;
std::atomic<int> UntoldFailures = 0;

void WriteToStandardError(const QString& message)
{
    std::fprintf(stderr, "%s\n", qUtf8Printable(message));
}

TExceptionHandler CurrentHandler()
{
    const std::lock_guard lock(HandlerLock);
    return Handler;
}

void CallHandler(const Exception& failure)
{
    const TExceptionHandler handler = CurrentHandler();
    if (!handler)
        return WriteToStandardError(failure.ClassName() + ": " + failure.Message());
    try {
        handler(failure);
    } catch (...) {
        // Handing this to the same handler would go on for ever.
        WriteToStandardError(failure.Message() + "\nwhile showing that: " + ExceptionMessage(std::current_exception()));
    }
}

void Deliver(const std::exception_ptr& failure)
{
    try {
        std::rethrow_exception(failure);
    } catch (const EAbort&) {
        return;
    } catch (const Exception& ours) {
        CallHandler(ours);
    } catch (...) {
        CallHandler(Exception(ExceptionMessage(failure), failure));
    }
}

} // namespace

TExceptionHandler SetExceptionHandler(TExceptionHandler handler)
{
    const std::lock_guard lock(HandlerLock);
    return std::exchange(Handler, std::move(handler));
}

void HandleException(std::exception_ptr failure) noexcept
{
    if (!failure)
        return;
    // Before and after the application's life nobody would empty the queue.
    if (!QCoreApplication::instance())
        return Deliver(failure);
    ++UntoldFailures;
    MainThread::Post([failure] {
        --UntoldFailures;
        Deliver(failure);
    });
}

bool IsFailureUntold()
{
    return UntoldFailures > 0;
}
