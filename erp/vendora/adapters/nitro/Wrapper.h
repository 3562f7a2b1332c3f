#pragma once

#include "platform/net/SoapTypes.h"

/// A record of one member, as Nitro puts around every list.
#define NITRO_WRAPPER(Name, Type, member)                                                                              \
    struct Name {                                                                                                      \
        Type member = {};                                                                                              \
        SOAP_RECORD(Name, member)                                                                                      \
    };
