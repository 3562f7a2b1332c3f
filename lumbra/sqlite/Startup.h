#pragma once

class TStartup;

/// Registers the layer's stored classes and chooses the driver's class; the program may still choose a
/// subclass before the first use. At shutdown the library is unloaded, so connections must be started later.
void StartSQLite(TStartup& startup);
