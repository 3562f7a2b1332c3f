#include "lumbra/schema/items/SQLGen.h"

#include "lumbra/sql/SQLBuilder.h"
#include "lumbra/sql/model/Commands.h"
#include "lumbra/sql/model/DataChanges.h"
#include "lumbra/sql/model/Tables.h"

// The CREATE statements are in SQLGenCreate.cpp.

namespace {

enum class TIfMissing { Fail, Ignore };

template <class Statement>
QString DropSQL(QString Statement::*member, const TQualifiedName& name, TIfMissing ifMissing)
{
    Statement statement;
    statement.IfExists = ifMissing == TIfMissing::Ignore;
    statement.DatabaseName = QuoteName(SchemaOrMain(name.Schema));
    statement.*member = QuoteName(name.Name);
    return statement.GetText();
}

template <class Statement>
QString SavepointSQL(const QString& savepointName)
{
    Statement statement;
    statement.SavepointName = QuoteName(savepointName);
    return statement.GetText();
}

QString ForTable(QString (*generate)(const QString&, const QString&), const TMetadataBaseItem& table)
{
    const TQualifiedName name = SplitObjectName(table.GetName());
    return generate(name.Schema, name.Name);
}

void SetUpAlter(TAlterTableStmt& statement, const QString& tableName)
{
    const TQualifiedName name = SplitObjectName(tableName);
    statement.DatabaseName = QuoteName(name.Schema);
    statement.TableName = QuoteName(name.Name);
}

} // namespace

QString GenerateDeleteAllSQL(const QString& schemaName, const QString& tableName)
{
    TDeleteStmt statement;
    statement.QualifiedTableName = std::make_unique<TQualifiedTableName>();
    statement.QualifiedTableName->DatabaseName = QuoteName(SchemaOrMain(schemaName));
    statement.QualifiedTableName->TableName = QuoteName(tableName);
    return statement.GetText();
}

QString GenerateEmptyTableSQL(const TBaseTableInfo& table)
{
    return ForTable(GenerateDeleteAllSQL, table);
}

QString GenerateEmptyVirtualTableSQL(const TSQLiteVirtualTableInfo& table)
{
    return ForTable(GenerateDeleteAllSQL, table);
}

QString GenerateDropTableByNameSQL(const QString& schemaName, const QString& tableName)
{
    return DropSQL(&TDropTableStmt::TableName, {schemaName, tableName}, TIfMissing::Ignore);
}

QString GenerateDropTableSQL(const TBaseTableInfo& table)
{
    return ForTable(GenerateDropTableByNameSQL, table);
}

QString GenerateDropVirtualTableSQL(const TSQLiteVirtualTableInfo& table)
{
    return ForTable(GenerateDropTableByNameSQL, table);
}

QString GenerateDropIndexSQL(const TSQLiteTableInfo& table, const TBaseIndexInfo& index)
{
    return DropSQL(&TDropIndexStmt::IndexName,
                   {SplitObjectName(table.GetTableName()).Schema, UnquoteIdentifier(index.GetIndexName())},
                   TIfMissing::Fail);
}

QString GenerateDropTriggerByNameSQL(const QString& schemaName, const TBaseTriggerInfo& trigger)
{
    const QString& schema = trigger.GetIsTemporary() ? TempSchemaName : schemaName;
    return DropSQL(&TDropTriggerStmt::TriggerName, {schema, UnquoteIdentifier(trigger.GetTriggerName())},
                   TIfMissing::Fail);
}

QString GenerateDropTriggerSQL(const TSQLiteTableInfo& table, const TBaseTriggerInfo& trigger)
{
    return GenerateDropTriggerByNameSQL(SplitObjectName(table.GetTableName()).Schema, trigger);
}

QString GenerateDropViewSQL(const TBaseViewInfo& view)
{
    return DropSQL(&TDropViewStmt::ViewName, SplitObjectName(view.GetViewName()), TIfMissing::Ignore);
}

QString GenerateRenameTableByNameSQL(const QString& oldName, const QString& newName)
{
    TAlterTableStmt statement;
    SetUpAlter(statement, oldName);
    statement.NewTableName = QuoteName(SplitObjectName(newName).Name);
    return statement.GetText();
}

QString GenerateRenameTableSQL(const TSQLiteTableInfo& table, const QString& newName)
{
    return GenerateRenameTableByNameSQL(table.GetTableName(), newName);
}

QString GenerateRenameVirtualTableSQL(const TSQLiteVirtualTableInfo& table, const QString& newName)
{
    return GenerateRenameTableByNameSQL(table.GetTableName(), newName);
}

QString GenerateRenameColumnSQL(const QString& tableName, const QString& oldName, const QString& newName)
{
    TAlterTableStmt statement;
    SetUpAlter(statement, tableName);
    statement.UseColumn = true;
    statement.OldColumnName = QuoteName(oldName);
    statement.NewColumnName = QuoteName(newName);
    return statement.GetText();
}

QString GenerateBeginSQL()
{
    return TBeginStmt().GetText();
}

QString GenerateCommitSQL()
{
    return TCommitStmt().GetText();
}

QString GenerateSavepointSQL(const QString& savepointName)
{
    return SavepointSQL<TSavepointStmt>(savepointName);
}

QString GenerateRollbackToSQL(const QString& savepointName)
{
    return SavepointSQL<TRollbackStmt>(savepointName);
}

QString GenerateReleaseSQL(const QString& savepointName)
{
    return SavepointSQL<TReleaseStmt>(savepointName);
}

QString GeneratePragmaSQL(const QString& schemaName, const QString& pragmaName, const QString& value)
{
    TPragmaStmt statement;
    statement.DatabaseName = schemaName.isEmpty() ? QString() : QuoteName(schemaName);
    statement.PragmaName = pragmaName;
    statement.Value = value;
    return statement.GetText();
}

QString GeneratePragmaIntSQL(const QString& schemaName, const QString& pragmaName, qint64 value)
{
    return GeneratePragmaSQL(schemaName, pragmaName, QString::number(value));
}

QString GenerateCopyDataSQL(const QString& sourceTableName, const QString& destTableName,
                            const TColumnMappings& mapping, TOnConflict onConflict)
{
    QStringList sourceFields;
    QStringList destFields;
    for (const TColumnMapping& pair : mapping) {
        sourceFields.append(pair.SourceField);
        destFields.append(pair.DestField);
    }
    TSQLBuilder sql;
    sql.AppendKeyword("INSERT ").AppendKeywordIf(onConflict == TOnConflict::Abort, "OR ABORT ").AppendKeyword("INTO ");
    sql.Append(QuoteName(SplitObjectName(destTableName))).Append("(").Append(JoinQuotedNames(destFields)).Append(")");
    sql.NewLine().AppendKeyword("SELECT ").Append(JoinQuotedNames(sourceFields));
    sql.NewLine().AppendKeyword("FROM ").Append(QuoteName(SplitObjectName(sourceTableName)));
    return sql.ToString();
}
