#include "platform/system/Signals.h"

#include "platform/system/SystemError.h"

#include <csignal>

void HandleSignals(std::initializer_list<int> numbers, void (*handler)(int))
{
    struct sigaction action = {};
    action.sa_handler = handler;
    action.sa_flags = SA_RESTART;
    for (const int number : numbers) {
        if (sigaction(number, &action, nullptr) != 0)
            RaiseLastSystemError("handle a signal");
    }
}
