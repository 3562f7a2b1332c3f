#pragma once

#include "platform/system/StopFlag.h"

/// Lets SIGUSR1 pause a service and SIGUSR2 continue it. While this object lives, either signal ends a wait on
/// `changed`. A process has at most one. Raises ESystemError.
class TPauseSignals {
public:
    explicit TPauseSignals(const TWakeUp& changed);
    ~TPauseSignals();
    Q_DISABLE_COPY_MOVE(TPauseSignals)

    /// What the last signal asked for.
    bool IsPaused() const;
};
