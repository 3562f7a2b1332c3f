#pragma once

#include "platform/rtl/Method.h"

#include <chrono>
#include <functional>
#include <memory>

enum TTaskOption {
    toAlways,
    /// Does nothing while an equal call has yet to begin.
    toIfNotQueued
};

/// `{this, &TViewModel::Refresh}`, or a closure, which equals only its own copies.
using TAsyncCall = TMethodOf<>;

/// Calls that the main thread makes later on behalf of one owner. Any thread may ask for them; the object
/// itself is created and destroyed on the main thread. Destroying it, also from inside one of its calls,
/// drops those that wait and takes no time. A failure goes to the program's exception handler.
/// A call for a `thread` carries that as its tag in the main thread's queue, to be served or withdrawn by it.
class IAsync {
public:
    virtual ~IAsync() = default;

    virtual void DoLater(const TAsyncCall& call, TTaskOption option = toAlways, const QThread* thread = nullptr) = 0;
    virtual void DoAfter(const TAsyncCall& call, std::chrono::milliseconds delay, TTaskOption option = toAlways,
                         const QThread* thread = nullptr) = 0;
    /// Pauses before each call, and goes on for as long as the function answers true and doesn't raise.
    virtual void DoEvery(std::function<bool()> function, std::chrono::milliseconds delay,
                         const QThread* thread = nullptr) = 0;
};

std::unique_ptr<IAsync> CreateAsync();

/// While this is set, no IAsync accepts or makes a call.
bool GetApplicationTerminating();
void SetApplicationTerminating(bool value);
