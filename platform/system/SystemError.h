#pragma once

#include "platform/rtl/Exceptions.h"

/// The operating system or one of its commands refused something.
class ESystemError : public Exception {
public:
    using Exception::Exception;
};

/// Raises ESystemError with "Cannot <action>: " and the text of errno.
[[noreturn]] void RaiseLastSystemError(const QString& action);
