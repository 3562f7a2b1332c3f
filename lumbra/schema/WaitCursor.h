#pragma once

#include "platform/rtl/Hook.h"

#include <QtGlobal>

/// Where the windows take over: called with true at the outermost begin and with false at its end.
THook<void(bool waiting)>& WaitCursorHook();

/// Calls nest; an end without a begin is ignored. Main thread only.
void BeginWaitCursor();
void EndWaitCursor();

/// Shows the wait cursor for a scope.
class TWaitCursor {
public:
    TWaitCursor() { BeginWaitCursor(); }
    ~TWaitCursor() { EndWaitCursor(); }
    Q_DISABLE_COPY_MOVE(TWaitCursor)
};
