#include "lumbra/schema/design/Planning.h"

#include "lumbra/schema/items/SQLText.h"
#include "lumbra/schema/model/Metadata.h"
#include "platform/rtl/Localize.h"

namespace {

QString SwitchSQL(const QString& schema, const char* pragma, TSwitch value)
{
    return GeneratePragmaSQL(schema, pragma, value == TSwitch::On ? "on" : "off");
}

} // namespace

EDesignOutdated::EDesignOutdated(const TQualifiedName& name)
    : EDesignRefused(Localize("%s has been changed in the database since this design was begun, so the design cannot "
                              "be applied.",
                              DisplayName(name)))
{}

QString LegacyAlterTableSQL(const QString& schema, TSwitch value)
{
    return SwitchSQL(schema, "legacy_alter_table", value);
}

QString ForeignKeysSQL(const QString& schema, TSwitch value)
{
    return SwitchSQL(schema, "foreign_keys", value);
}

TDesignChange BeginChange(const TDesignable* source, const TDesignable& design)
{
    const std::optional<TStoredObject> former = source ? source->Stored : std::nullopt;
    Assert(!source || former, "The source of a design must have been read from a database");
    if (design.Stored != former)
        throw EDesignOutdated(former ? former->Name : design.Stored->Name);
    return {former, design.GetDesignedName()};
}

void CheckComplete(const TDesignable* source)
{
    if (source && source->IsIncomplete)
        throw EDesignRefused(Localize("The definition of %s could not be read completely, so a change of its design "
                                      "would lose the rest. Change it with SQL statements instead.",
                                      DisplayName(source->Stored->Name)));
}

bool Differs(const QObject* source, const QObject& design, const QStringList& propertyNames)
{
    const QStringList changed = GetChangedProperties(source, &design);
    return !source || std::any_of(changed.begin(), changed.end(),
                                  [&](const QString& name) { return propertyNames.contains(name); });
}

bool ChangesSchema(const TDesignChange& change)
{
    return change.Former && !SameText(change.Former->Name.Schema, change.Name.Schema);
}

bool ChangesName(const TDesignChange& change)
{
    return change.Former && change.Former->Name.Name != change.Name.Name;
}

QStringList LinkStoredColumns(const TSQLiteTableInfo& source, TSQLiteTableInfo& design)
{
    QStringList deleted = source.GetFieldNames();
    for (TSQLiteFieldInfo* field : design.SQLiteFields()) {
        // The clone of another table's column, and a second clone of one, are new columns.
        if (field->StoredName && !deleted.removeOne(*field->StoredName))
            field->StoredName.reset();
    }
    for (TSQLiteFieldInfo* field : design.SQLiteFields()) {
        const auto hasName = [&](const QString& name) { return SameText(name, field->GetFieldName()); };
        const auto namesake = std::ranges::find_if(deleted, hasName);
        if (field->StoredName || namesake == deleted.end())
            continue;
        field->StoredName = *namesake;
        deleted.erase(namesake);
    }
    return deleted;
}

TQualifiedName FreeTableName(const TMetadataBaseItem& source, const QString& schema)
{
    const TDLSQLiteMetadata* model = GetOwningMetadata(source.GetOwner());
    Assert(model && model->GetDatabase(), "The source of a design must belong to an open database");
    return {schema, model->GetDatabase()->GetUniqueTableName(schema, TemporaryTablePrefix)};
}

QStringList RenameStatements(const TMetadataBaseItem& source, const TDesignChange& change)
{
    if (!ChangesName(change))
        return {};
    const QString oldName = QuoteName(change.Name.Schema, change.Former->Name.Name);
    const QString newName = QuoteName(change.Name);
    if (!SameText(oldName, newName))
        return {GenerateRenameTableByNameSQL(oldName, newName)};
    // To SQLite, T is taken by t.
    const QString between = QuoteName(FreeTableName(source, change.Name.Schema));
    return {GenerateRenameTableByNameSQL(oldName, between), GenerateRenameTableByNameSQL(between, newName)};
}

QStringList RenameScript(const QString& schema, const QStringList& renames)
{
    if (renames.isEmpty())
        return {};
    return QStringList{LegacyAlterTableSQL(schema, TSwitch::Off), GenerateSavepointSQL(DesignSavepoint)}
           << renames << GenerateReleaseSQL(DesignSavepoint);
}

QString StoredStatement(const TMetadataBaseItem& item, const TObjectList* stored, const QString& schema)
{
    if (!stored)
        return {};
    const auto* trigger = qobject_cast<const TBaseTriggerInfo*>(&item);
    for (const TMetadataBaseItem* candidate : ItemsAs<TMetadataBaseItem>(stored)) {
        if (!SameObjectProperties(candidate, &item))
            continue;
        if (trigger && trigger->GetIsTemporary())
            return InSchema(candidate->GetSQL(), TempSchemaName);
        return trigger ? TriggerInSchema(candidate->GetSQL(), schema) : InSchema(candidate->GetSQL(), schema);
    }
    return {};
}

TKeptTriggers FindKeptTriggers(const TObjectList* stored, const TObjectList* designed)
{
    const auto work = [](const TSQLiteTriggerInfo* trigger) {
        return std::tie(trigger->GetWhenClause(), trigger->GetDatabaseEvent(), trigger->GetWhenExpression(),
                        trigger->GetTriggerBody());
    };
    TKeptTriggers kept;
    QList<TSQLiteTriggerInfo*> candidates = ItemsAs<TSQLiteTriggerInfo>(stored);
    for (const TSQLiteTriggerInfo* trigger : ItemsAs<TSQLiteTriggerInfo>(designed)) {
        const auto former = std::ranges::find(candidates, work(trigger), work);
        if (former == candidates.end())
            continue;
        kept.Former.append(UnquoteIdentifier((*former)->GetTriggerName()));
        kept.Designed.append(UnquoteIdentifier(trigger->GetTriggerName()));
        candidates.erase(former);
    }
    return kept;
}

void KeepTriggersWithObject(const TDesignChange& change, const TObjectList* triggers)
{
    if (!ChangesSchema(change) || !IsTempSchema(change.Former->Name.Schema))
        return;
    for (TBaseTriggerInfo* trigger : ItemsAs<TBaseTriggerInfo>(triggers))
        trigger->SetIsTemporary(false);
}
