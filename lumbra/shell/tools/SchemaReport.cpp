#include "lumbra/shell/tools/SchemaReport.h"

#include "lumbra/binding/Progress.h"
#include "lumbra/core/files/FileTools.h"
#include "lumbra/schema/model/Metadata.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

namespace {

/// What has no name shows nothing, not a pair of quotes.
QString Quoted(const QString& name)
{
    return name.isEmpty() ? name : QuoteName(name);
}

QString QuotedObject(const TMetadataBaseItem& object)
{
    return RequoteQualifiedName(RemoveMainSchema(object.GetName()));
}

QString QuotedText(const QString& text)
{
    return QuoteWithPair(text, "''");
}

/// Nothing when there is no value.
QString Clause(const QString& words, const QString& value)
{
    return value.isEmpty() ? value : words + value;
}

QString OnConflict(const QString& clause)
{
    return Clause(" ON CONFLICT ", clause);
}

QString EntryText(const TSQLiteIndexFieldInfo& entry)
{
    return entry.GetFieldName().isEmpty() ? entry.GetExpression() : QuoteName(entry.GetFieldName());
}

QString EntriesText(const TObjectList* entries)
{
    QStringList texts;
    for (const TSQLiteIndexFieldInfo* entry : ItemsAs<TSQLiteIndexFieldInfo>(entries))
        texts.append(EntryText(*entry));
    return texts.join(u';');
}

QString ForeignKeyText(const TSQLiteForeignKeyInfo& key)
{
    const auto columns = [](const TStringList* names) { return u'(' + JoinQuotedNames(names->Lines()) + u')'; };
    QString text = Quoted(key.GetConstraintName()) + u' ' + columns(key.GetChildKey()) + " REFERENCES " +
                   QuoteName(key.GetParentTableName());
    if (!key.GetParentKey()->IsEmpty())
        text += columns(key.GetParentKey());
    text += Clause(" ON DELETE ", key.GetOnDeleteAction()) + Clause(" ON UPDATE ", key.GetOnUpdateAction()) +
            Clause(" MATCH ", key.GetMatchIdentifier());
    if (!key.GetDeferrable().isEmpty())
        text += u' ' + key.GetDeferrable() + Clause(" ", key.GetInitially());
    return text.trimmed();
}

/// Collects the lines of one report.
class TSchemaReport {
public:
    const QString& Text() const { return FText; }

    void AddHeader(const TDLSQLiteMetadata& metadata)
    {
        TDLSQLiteDatabase& database = *metadata.GetDatabase();
        const TSQLiteDatabaseParams& params = *database.GetDatabaseParams();
        Line(0, "Database: " + QuoteIdentifier(database.GetAliasName()));
        Line(4, database.GetDatabaseReadOnly(MainSchemaName) ? "Connection: read-only" : "Connection: read-write");
        const QString fileName = IsMemoryDatabase(database.GetFileName()) ? QString() : database.GetFileName();
        Line(4, "File name: " + fileName);
        Line(4, Format("File size: %d bytes", GetFileSize(fileName)));
        Line(4, Format("Page size: %d", params.GetPageSize()));
        Line(4, "Encoding: " + params.GetEncoding());
        Line(4, Format("Auto vacuum: %d", params.GetAutoVacuum()));
        Count(4, "Tables", metadata.GetTables());
        Count(4, "Views", metadata.GetViews());
        Count(4, "Virtual Tables", metadata.GetVirtualTables());
        Separator();
    }

    template <class Object>
    void AddBlocks(const TObjectList* list, const QString& heading, const QString& progressText)
    {
        qint64 number = 0;
        for (const Object* object : ItemsAs<Object>(list)) {
            GetProgress().DoProgress(progressText, ++number, list->Count());
            Line(0, heading + QuotedObject(*object));
            AddDetails(*object);
            Line(0, heading + QuotedObject(*object) + " end");
            Separator();
        }
    }

private:
    void Line(int indent, const QString& text) { FText += QString(indent, u' ') + text + CrLf; }
    void Separator() { Line(0, QString(60, u'-')); }
    void Count(int indent, const char* what, const TObjectList* list)
    {
        Line(indent, Format("%s: %d", what, list->Count()));
    }

    void AddDetails(const TSQLiteTableInfo& table)
    {
        AddFields(table.GetFields());
        AddIndexes(table);
        AddTriggers(table.GetTriggers());
        AddTableConstraints(table);
    }

    void AddDetails(const TSQLiteViewInfo& view)
    {
        AddFields(view.GetFields());
        AddTriggers(view.GetTriggers());
    }

    void AddDetails(const TSQLiteVirtualTableInfo& table)
    {
        Line(4, "Module Name: " + RequoteQualifiedName(table.GetModuleName()));
        AddFields(table.GetFields());
    }

    void AddFields(const TZentObjectList<TBaseFieldInfo>* fields)
    {
        Count(4, "Fields", fields);
        for (const TBaseFieldInfo* field : *fields) {
            Line(8, QuoteName(field->GetFieldName()) + ": " + field->GetFullSQLType());
            if (const auto* column = qobject_cast<const TSQLiteFieldInfo*>(field))
                AddColumnConstraints(*column);
        }
    }

    void AddColumnConstraints(const TSQLiteFieldInfo& column)
    {
        const auto constraint = [this](const QString& name, const QString& text) {
            Line(12, name.isEmpty() ? text : QuoteName(name) + ": " + text);
        };
        if (column.GetUnique())
            constraint(column.GetUniqueConstraintName(), "UNIQUE" + OnConflict(column.GetUniqueConflictClause()));
        if (column.GetNotNull())
            constraint(column.GetNotNullConstraintName(), "NOT NULL" + OnConflict(column.GetNotNullConflictClause()));
        if (!column.GetDefaultValue().isEmpty())
            constraint(column.GetDefaultConstraintName(), "DEFAULT " + QuotedText(column.GetDefaultValue()));
        if (!column.GetCollateValue().isEmpty())
            constraint(column.GetCollateConstraintName(), "COLLATE " + QuotedText(column.GetCollateValue()));
    }

    void AddIndexes(const TSQLiteTableInfo& table)
    {
        Count(4, "Indexes", table.GetIndexes());
        for (const TSQLiteIndexInfo* index : table.SQLiteIndexes()) {
            Line(8, QuoteIdentifier(index->GetName()) + (index->GetUnique() ? " UNIQUE" : ""));
            for (const TSQLiteIndexFieldInfo* entry : ItemsAs<TSQLiteIndexFieldInfo>(index->GetIndexFields()))
                Line(12, EntryText(*entry) + u' ' + Clause(" COLLATE ", entry->GetCollate()));
        }
    }

    void AddTriggers(const TObjectList* triggers)
    {
        Count(4, "Triggers", triggers);
        for (const TBaseTriggerInfo* trigger : ItemsAs<TBaseTriggerInfo>(triggers))
            Line(8, QuoteIdentifier(trigger->GetName()));
    }

    void AddTableConstraints(const TSQLiteTableInfo& table)
    {
        Line(4, "Table constraints: ");
        Line(8, "Primary Key: " + table.GetPrimaryKeyConstraintName());
        Line(12, "Fields: " + EntriesText(table.GetPrimaryKeyColumns()));
        Line(12, "On Conflict: " + table.GetPrimaryKeyConflictClause());
        Count(8, "Foreign Keys", table.GetForeignKeys());
        for (const TSQLiteForeignKeyInfo* key : *table.GetForeignKeys())
            Line(10, ForeignKeyText(*key));
        Count(8, "Unique constraints", table.GetUniqueConstraints());
        for (const TSQLiteUniqueConstraintInfo* unique : *table.GetUniqueConstraints())
            Line(12, Quoted(unique->GetConstraintName()) + " Fields: " + EntriesText(unique->GetFields()) +
                         OnConflict(unique->GetConflictClause()));
        Count(8, "Check constraints", table.GetCheckConstraints());
        for (const TSQLiteCheckConstraintInfo* check : *table.GetCheckConstraints())
            Line(12, Quoted(check->GetConstraintName()) + " Expression: " + QuotedText(check->GetExpression()));
    }

    QString FText;
};

} // namespace

QString BuildSchemaReport(const TDLSQLiteMetadata& metadata)
{
    GetProgress().DoProgress(Localize("Refreshing schema"), 0, 0);
    TSchemaReport report;
    if (metadata.GetDatabase()) {
        report.AddHeader(metadata);
        report.AddBlocks<TSQLiteTableInfo>(metadata.GetTables(), "Table ", Localize("Refreshing table schema"));
        report.AddBlocks<TSQLiteViewInfo>(metadata.GetViews(), "View  ", Localize("Refreshing view schema"));
        report.AddBlocks<TSQLiteVirtualTableInfo>(metadata.GetVirtualTables(), "Virtual Table ",
                                                  Localize("Refreshing virtual table schema"));
    }
    GetProgress().DoProgress(Localize("Finished refreshing schema"), 0, 0);
    return report.Text();
}
