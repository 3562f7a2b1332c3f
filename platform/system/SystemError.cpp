#include "platform/system/SystemError.h"

#include <cerrno>

void RaiseLastSystemError(const QString& action)
{
    throw ESystemError("Cannot " + action + ": " + qt_error_string(errno));
}
