#pragma once

#include "platform/rtl/Exceptions.h"

/// A binding that cannot be made or undone as asked.
class EBindingException : public Exception {
public:
    using Exception::Exception;
};
