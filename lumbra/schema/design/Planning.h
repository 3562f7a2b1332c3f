#pragma once

#include "lumbra/schema/design/DesignChange.h"

// What the plans for tables, views and virtual tables share.

inline const QString DesignSavepoint = QStringLiteral("lumbra_apply_design_transaction");
inline const QString TemporaryTablePrefix = QStringLiteral("_lumbra_temp_table_");

enum class TSwitch { Off, On };

QString LegacyAlterTableSQL(const QString& schema, TSwitch value);
QString ForeignKeysSQL(const QString& schema, TSwitch value);

/// A change without statements yet. Raises EDesignOutdated unless the design was taken from the source as it is now.
TDesignChange BeginChange(const TDesignable* source, const TDesignable& design);
/// Raises for a source that is only partly known.
void CheckComplete(const TDesignable* source);
/// Whether one of these published properties differs; true without a source.
bool Differs(const QObject* source, const QObject& design, const QStringList& propertyNames);
bool ChangesSchema(const TDesignChange& change);
bool ChangesName(const TDesignChange& change);

/// Leaves StoredName only to those columns of the design that hold the values of a stored one, and answers the names of
/// the stored columns that are deleted.
/// A new column by the name of a deleted one gets its values: a column is moved by copy, delete and paste, and one that
/// was deleted by mistake is made again by hand.
QStringList LinkStoredColumns(const TSQLiteTableInfo& source, TSQLiteTableInfo& design);

/// A name that nothing has in that schema of the source's connection.
TQualifiedName FreeTableName(const TMetadataBaseItem& source, const QString& schema);
/// None unless the name changes. They need legacy_alter_table off.
QStringList RenameStatements(const TMetadataBaseItem& source, const TDesignChange& change);
/// The whole script of a change that consists of these renames.
QStringList RenameScript(const QString& schema, const QStringList& renames);

/// What makes an index or trigger of `stored` again that has the same properties as `item`; empty when none has.
/// Its stored text keeps the comments and spelling that the object model would lose.
QString StoredStatement(const TMetadataBaseItem& item, const TObjectList* stored, const QString& schema);
TKeptTriggers FindKeptTriggers(const TObjectList* stored, const TObjectList* designed);
/// The triggers of a temporary object are temporary without anybody's wish, and stop being so with it.
void KeepTriggersWithObject(const TDesignChange& change, const TObjectList* triggers);
