#pragma once

#include <QtGlobal>

/// To be asked before the application object is made: without a display Qt aborts with a page about its plugins.
inline bool HasDisplay()
{
    return !qEnvironmentVariableIsEmpty("DISPLAY") || !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY") ||
           !qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM");
}
