#pragma once

#include "lumbra/schema/model/DDLCache.h"

#include <functional>

// Finding and compiling the views and triggers that use an object.

/// Whether a text may name the object. A quote inside the name is doubled there, so only its start is sure.
bool MayName(const QString& sql, const QString& name);

/// What SQLite says against the statement that `attempt` runs; empty when it has nothing.
/// Failures that say nothing about the statement, such as a locked or damaged file, pass.
QString Objection(const std::function<void()>& attempt);

inline constexpr qsizetype UseCount = 4;
/// A query, an insert, a delete and an update, which compile the object and every trigger of it. They begin with
/// EXPLAIN, so that nobody who reads the SQL log takes them for statements that ran.
QStringList ExplainedUses(TDLSQLiteDatabase& database, const TQualifiedName& object);
/// Which of those four compiles this view or trigger.
qsizetype UseThatCompiles(const TDDLItem& item);

/// The object itself, the views that build on it however indirectly, and whatever else may use one of these.
QList<const TDDLItem*> FindDependants(const TDDLInternalCache& schema, const TDDLItem& object);
