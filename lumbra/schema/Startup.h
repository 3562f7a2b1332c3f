#pragma once

class TStartup;

/// Registers the comparer of names and the item classes that are created by name.
void StartSchema(TStartup& startup);
