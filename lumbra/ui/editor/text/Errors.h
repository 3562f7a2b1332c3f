#pragma once

#include "platform/rtl/Exceptions.h"

/// A search that cannot be run: there is no engine, or its pattern cannot be used.
class ESynEditError : public Exception {
public:
    using Exception::Exception;
};
