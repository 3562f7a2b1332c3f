#pragma once

#include "lumbra/core/Exceptions.h"

/// A failure of SQLite, or a refusal of a connection. The parameter "ErrorCode" holds SQLite's result
/// code; a connection adds "Database Alias", "File" and "SQL".
class ESQLiteException : public ECustomException {
public:
    using ECustomException::ECustomException;

    /// 0 for a refusal that did not come from SQLite.
    int ErrorCode() const { return GetParam("ErrorCode").toInt(); }
};
