#pragma once

// What must be known of a virtual table to copy it, within one database or into another. Main thread only.

#include "lumbra/core/Identifiers.h"

class TDLSQLiteDatabase;

/// Without the hidden ones. Raises when the module is not loaded.
QStringList VirtualColumns(TDLSQLiteDatabase& database, const TQualifiedName& table);
/// Empty for a module without row ids.
QString VirtualRowIDAlias(TDLSQLiteDatabase& database, const TQualifiedName& table);
/// False for a module that only shows what is kept elsewhere.
bool IsWritableTable(TDLSQLiteDatabase& database, const TQualifiedName& table);

/// The unquoted value of a full-text table's `option = value`. None without that option, and for other modules.
std::optional<QString> FtsOption(TDLSQLiteDatabase& database, const TQualifiedName& table, QStringView option);
/// Indexes the rows of the table's external content anew.
QString FtsRebuildSQL(const TQualifiedName& table);

bool IsFts5Table(TDLSQLiteDatabase& database, const TQualifiedName& table);
/// What an FTS5 table has been told after its creation, such as how to rank, stands in none of its arguments.
/// This query gives it as names and values.
QString Fts5SettingsQuery(const TQualifiedName& table);
/// The beginning of an INSERT that takes those rows.
QString Fts5SettingsInsert(const TQualifiedName& table);
