#pragma once

// Qt cannot carry exceptions. Every function that Qt calls (slots, events, timers, models, delegates)
// therefore runs its body inside Guard, which hands a failure to the program's exception handler.

#include "platform/rtl/Exceptions.h"

#include <QObject>

#include <functional>
#include <utility>

using TExceptionHandler = std::function<void(const Exception&)>;

/// Answers the former handler. Without one, failures are written to standard error.
TExceptionHandler SetExceptionHandler(TExceptionHandler handler);

/// Any thread may call this. The handler runs later, from the main thread's queue, so that it never opens
/// a window in the middle of a call from Qt. Failures of other families reach it as a plain Exception.
void HandleException(std::exception_ptr failure = std::current_exception()) noexcept;

template <class Body>
void Guard(Body&& body) noexcept
{
    try {
        std::forward<Body>(body)();
    } catch (...) {
        HandleException();
    }
}

/// For a function that owes Qt an answer: `return GuardOr(false, [&] { return Store(value); });`
template <class Result, class Body>
Result GuardOr(Result onFailure, Body&& body) noexcept
{
    try {
        return std::forward<Body>(body)();
    } catch (...) {
        HandleException();
        return onFailure;
    }
}

/// Connects a signal to a closure that runs inside Guard, until `context` ends. The closure takes all the
/// signal's arguments or none.
template <class Sender, class Class, class... Args, class Slot>
QMetaObject::Connection ConnectGuarded(const Sender* sender, void (Class::*signal)(Args...), const QObject* context,
                                       Slot slot)
{
    if constexpr (std::is_invocable_v<Slot&>)
        return QObject::connect(sender, signal, context, [slot]() mutable { Guard(slot); });
    else
        return QObject::connect(sender, signal, context,
                                [slot](Args... args) mutable { Guard([&] { slot(args...); }); });
}
