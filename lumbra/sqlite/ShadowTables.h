#pragma once

// Tables in which a virtual table keeps its data. SQLite reserves their names: the virtual table's own, "_" and a word.

#include "lumbra/core/Identifiers.h"

#include <optional>

/// The two parts of a name that may be a shadow table's.
struct TShadowName {
    QString VirtualTable;
    QString Ending;
};
std::optional<TShadowName> SplitShadowName(const QString& tableName);

bool IsFtsModule(const QString& module);
/// The modules whose virtual tables keep data in a table with this ending, in small letters; mostly none. It knows
/// those that SQLite itself brings; of others, only `pragma table_list` can tell.
QStringList ModulesWithShadow(const QString& ending);
