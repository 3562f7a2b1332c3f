#pragma once

#include "lumbra/schema/items/SQLiteObjects.h"

class TDLSQLiteDatabase;
struct TDDLItem;

// Each fills an item anew from its rows of the master table. Where a text does not parse it reads all the rest, takes
// the columns from the connection and marks the item incomplete. That is no failure: the database is sound, and only a
// design needs more. What SQLite itself refuses is raised, once the rest has been read.

void ReadObject(TSQLiteTableInfo& table, const TDDLItem& row, TDLSQLiteDatabase& database);
/// Leaves the fields to ReadViewFields, because they also change with the objects that the view reads.
void ReadObject(TSQLiteViewInfo& view, const TDDLItem& row, TDLSQLiteDatabase& database);
void ReadObject(TSQLiteVirtualTableInfo& table, const TDDLItem& row, TDLSQLiteDatabase& database);

/// A view whose query cannot be run has no fields; that is no failure.
void ReadViewFields(TSQLiteViewInfo& view, TDLSQLiteDatabase& database);
