#pragma once

#include "platform/system/Files.h"

#include <chrono>
#include <csignal>
#include <initializer_list>

/// Tells all threads of a program to end after their current piece of work, and wakes those that wait.
/// Once set it stays set. Any thread may call.
class TStopFlag {
public:
    TStopFlag();
    ~TStopFlag();
    Q_DISABLE_COPY_MOVE(TStopFlag)

    /// From now on these signals set this flag instead of ending the process.
    void SetOnTermination(std::initializer_list<int> signals = {SIGTERM, SIGINT});

    void Set() const;
    bool IsSet() const { return Wait(std::chrono::milliseconds(0)); }
    /// Returns true as soon as the flag is set, false when the time is over.
    bool Wait(std::chrono::milliseconds time) const;
    /// For an event loop that waits for the flag: a descriptor that can be read once it is set.
    int GetDescriptor() const { return FEvent.Get(); }

private:
    friend class TWakeUp;

    TFileHandle FEvent;
};

/// Lets any thread end the wait of one other. A request that comes while nobody waits ends the next wait.
class TWakeUp {
public:
    TWakeUp();

    void Request() const;
    /// True for a request, which is used up by this; false when the time is over or the program is stopped.
    bool Wait(std::chrono::milliseconds time, const TStopFlag& stop) const;

private:
    TFileHandle FEvent;
};
