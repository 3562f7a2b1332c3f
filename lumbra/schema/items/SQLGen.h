#pragma once

#include "lumbra/schema/items/SQLiteObjects.h"

// SQL from schema items, in the user's letter case and quotes, without a terminator. Nothing is validated and nothing
// fails: SQLite judges the statement when it runs. Expressions are written as the item holds them.
// A name that may have a schema is in display form; names that stand beside a schema's name are bare.

/// Which column of one table fills which column of another. Both names are bare.
struct TColumnMapping {
    bool operator==(const TColumnMapping&) const = default;

    QString SourceField;
    QString DestField;
    /// The names are aliases of the row id.
    bool IsRowID = false;
};
using TColumnMappings = QList<TColumnMapping>;

enum class TNotNull { Keep, Ignore };
enum class TConstraints { Keep, LeaveOut };
enum class TOnConflict {
    /// As the table's constraints say, which may be to drop rows in silence.
    AsDeclared,
    Abort
};

/// For a table of any database: names, types and NOT NULL. `tableName` replaces its own; neither has a schema.
QString GenerateCreateTableSQL(const TBaseTableInfo& table, TNotNull notNull, const QString& tableName = {});
QString GenerateCreateIndexSQL(const TBaseTableInfo& table, const TBaseIndexInfo& index, const QString& tableName = {});

QString GenerateSQLiteCreateTableSQL(const TSQLiteTableInfo& table, TConstraints constraints = TConstraints::Keep);
QString GenerateSQLiteCreateIndexSQL(const TSQLiteTableInfo& table, const TSQLiteIndexInfo& index);
/// Empty for a trigger without a body.
QString GenerateCreateTriggerSQL(const QString& tableName, const TSQLiteTriggerInfo& trigger);
QString GenerateTableTriggerSQL(const TSQLiteTableInfo& table, const TSQLiteTriggerInfo& trigger);
QString GenerateViewTriggerSQL(const TSQLiteViewInfo& view, const TSQLiteTriggerInfo& trigger);
/// The table, its indexes and its triggers, each with its terminator.
QString GenerateTableDDL(const TSQLiteTableInfo& table);
/// The query stays exactly as it is written: a column without an alias is named after its text.
QString GenerateCreateViewSQL(const TSQLiteViewInfo& view);
QString GenerateCreateVirtualTableSQL(const TSQLiteVirtualTableInfo& table);

QString GenerateDeleteAllSQL(const QString& schemaName, const QString& tableName);
QString GenerateEmptyTableSQL(const TBaseTableInfo& table);
QString GenerateEmptyVirtualTableSQL(const TSQLiteVirtualTableInfo& table);

QString GenerateDropTableByNameSQL(const QString& schemaName, const QString& tableName);
QString GenerateDropTableSQL(const TBaseTableInfo& table);
QString GenerateDropVirtualTableSQL(const TSQLiteVirtualTableInfo& table);
QString GenerateDropIndexSQL(const TSQLiteTableInfo& table, const TBaseIndexInfo& index);
/// A temporary trigger is dropped from "temp", whatever the schema of its table.
QString GenerateDropTriggerByNameSQL(const QString& schemaName, const TBaseTriggerInfo& trigger);
QString GenerateDropTriggerSQL(const TSQLiteTableInfo& table, const TBaseTriggerInfo& trigger);
QString GenerateDropViewSQL(const TBaseViewInfo& view);

/// The table stays in its schema, whichever the new name has.
QString GenerateRenameTableByNameSQL(const QString& oldName, const QString& newName);
QString GenerateRenameTableSQL(const TSQLiteTableInfo& table, const QString& newName);
QString GenerateRenameVirtualTableSQL(const TSQLiteVirtualTableInfo& table, const QString& newName);
QString GenerateRenameColumnSQL(const QString& tableName, const QString& oldName, const QString& newName);

QString GenerateBeginSQL();
QString GenerateCommitSQL();
QString GenerateSavepointSQL(const QString& savepointName);
QString GenerateRollbackToSQL(const QString& savepointName);
QString GenerateReleaseSQL(const QString& savepointName);
/// Schema and value may be empty.
QString GeneratePragmaSQL(const QString& schemaName, const QString& pragmaName, const QString& value);
QString GeneratePragmaIntSQL(const QString& schemaName, const QString& pragmaName, qint64 value);

QString GenerateCopyDataSQL(const QString& sourceTableName, const QString& destTableName,
                            const TColumnMappings& mapping, TOnConflict onConflict = TOnConflict::AsDeclared);

/// Whether the generated table has AUTOINCREMENT, and so a row in sqlite_sequence.
bool HasAutoincrement(const TSQLiteTableInfo& table);
/// The lines of a virtual table's arguments that are not blank.
QStringList SplitModuleArguments(const QString& moduleArguments);
