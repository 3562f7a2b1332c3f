#pragma once

#include "lumbra/schema/design/DesignChange.h"

class TDLSQLiteDatabase;

/// Pairs columns by name, and of the others those that stand in the same place, or else behind the same column.
TColumnMappings PairColumns(const QStringList& sourceColumns, const QStringList& destColumns);

/// Fills a virtual table that has just been created from the one that it replaces, row ids included: other tables
/// refer to them. Raises EDesignRefused when the old rows cannot be read back.
void CopyVirtualTable(TDLSQLiteDatabase& database, const TPendingCopy& copy);
