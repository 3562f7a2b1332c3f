#pragma once

#include "lumbra/schema/design/DesignChange.h"

class TDLSQLiteDatabase;

/// Makes the whole change or none of it, and leaves the connection's pragmas and the user's transaction as they were.
/// Raises SQLite's first failure; EDesignOutdated when the database no longer holds what the change was planned for;
/// and EDesignRefused when a foreign key, a view or a trigger would be broken by it.
void ApplyDesignChange(TDLSQLiteDatabase& database, const TDesignChange& change);
