#pragma once

#include "platform/data/DataSet.h"

#include <QDeadlineTimer>

/// A dataset has gone part of the way to distant rows. Asked again, it goes on from there.
class EReadPostponed : public ELoadRefused {
public:
    using ELoadRefused::ELoadRefused;
};

/// A dataset has broken off a read that cannot be done in parts. It needs one that may last.
class EReadTakesLong : public ELoadRefused {
public:
    using ELoadRefused::ELoadRefused;
};

/// Marks a read that a window is waiting for in order to paint. Once its time is up, a dataset may raise one of
/// these two. Lives on the stack of the main thread.
class TBriefReading {
public:
    TBriefReading() : FOuter(std::exchange(Deadline, QDeadlineTimer(Time))) {}
    ~TBriefReading() { Deadline = FOuter; }
    Q_DISABLE_COPY_MOVE(TBriefReading)

    static bool IsActive() { return !Deadline.isForever(); }
    /// False outside such a read.
    static bool IsTimeUp() { return Deadline.hasExpired(); }

private:
    static constexpr std::chrono::milliseconds Time{40};
    static inline QDeadlineTimer Deadline{QDeadlineTimer::Forever};

    QDeadlineTimer FOuter;
};
