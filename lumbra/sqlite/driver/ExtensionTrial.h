#pragma once

#include "lumbra/sqlite/driver/Driver.h"

/// Loads an extension into a database in memory, in a process of its own, and raises ESQLiteException if that process
/// does not survive it: an extension that was made for a newer library calls functions that this one lacks. Any other
/// failure shows when the extension is really loaded. One that hangs for seconds proves nothing.
void CheckExtensionSurvives(const TSQLite3Driver& driver, const QString& fileName, const QString& entryPoint);
