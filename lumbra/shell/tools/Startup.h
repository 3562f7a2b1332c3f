#pragma once

class TStartup;

/// Chooses the program's SQLite driver and registers the forms and columns of the tools.
/// Comes after StartSQLite and StartObjectEditor, and before the driver is first asked for.
void StartTools(TStartup& startup);
