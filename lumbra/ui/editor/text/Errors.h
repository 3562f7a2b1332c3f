#pragma once

#include "platform/rtl/Exceptions.h"

class ESynEditError : public Exception {
public:
    using Exception::Exception;
};
