#pragma once

#include "platform/firebird/Server.h"

/// The server answered neither the call nor a second connection, so any further call would wait as long.
class ESilentServer : public EFirebirdError {
public:
    using EFirebirdError::EFirebirdError;
};
