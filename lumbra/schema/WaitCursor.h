#pragma once

#include "platform/rtl/Hook.h"

/// Where the windows take over: called with true at the outermost begin and with false at its end.
THook<void(bool waiting)>& WaitCursorHook();

/// Calls nest; an end without a begin is ignored. Main thread only.
void BeginWaitCursor();
void EndWaitCursor();
