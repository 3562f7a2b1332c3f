#include "lumbra/schema/items/BaseObjects.h"

#include <QScopedValueRollback>

namespace {

QStringList NamesOf(const TZentObjectList<TBaseFieldInfo>& fields)
{
    QStringList names;
    for (const TBaseFieldInfo* field : fields)
        names.append(field->GetFieldName());
    return names;
}

} // namespace

QString TBaseIndexInfo::OptionsStr() const
{
    if (FOptions.testFlag(ixPrimary))
        return "PRIMARY KEY";
    return FOptions.testFlag(ixUnique) ? "UNIQUE" : "";
}

void TBaseIndexInfo::Clear()
{
    TMetadataBaseItem::Clear();
    FIndexFields.Clear();
    SetIndexName({});
    SetOptions({});
    SetSQL({});
}

void TBaseTriggerInfo::Clear()
{
    TMetadataBaseItem::Clear();
    SetSQL({});
    SetTriggerName({});
    SetIsTemporary(false);
}

QStringList TBaseViewInfo::GetFieldNames() const
{
    return NamesOf(FFields);
}

void TBaseViewInfo::Clear()
{
    TMetadataBaseItem::Clear();
    SetSQL({});
    SetViewName({});
    FFields.Clear();
    SetIsTemporary(false);
}

TBaseTableInfo::TBaseTableInfo()
    : FFields(*this, Notifying("Fields"), std::bind_front(&TBaseTableInfo::FieldCameOrWent, this))
{}

void TBaseTableInfo::SetFields(const TZentObjectListBase* value)
{
    const QScopedValueRollback refilling(FRefilling, true);
    FFields.CopyFrom(value);
    FollowColumns(TColumnChange::Refilled(FFields));
}

TBaseFieldInfo* TBaseTableInfo::FieldByName(const QString& fieldName) const
{
    // The names held are bare, so [a] is first of all the column of exactly that name.
    for (const QString& name : {fieldName, UnquoteIdentifier(fieldName)}) {
        const auto matches = [&](const TBaseFieldInfo* field) {
            return SameIdentifierText(field->GetFieldName(), name);
        };
        if (TBaseFieldInfo* field = FFields.FindFirst(matches))
            return field;
    }
    return nullptr;
}

QStringList TBaseTableInfo::GetFieldNames() const
{
    return NamesOf(FFields);
}

void TBaseTableInfo::Clear()
{
    const QScopedValueRollback refilling(FRefilling, true);
    TMetadataBaseItem::Clear();
    SetTableName({});
    FFields.Clear();
    FIndexes.Clear();
    FTriggers.Clear();
    SetIsSystemTable(false);
    SetIsTemporary(false);
}

void TBaseTableInfo::FollowColumns(const TColumnChange& change)
{
    for (const TBaseIndexInfo* index : FIndexes)
        change.ApplyTo(*index->GetIndexFields());
}

void TBaseTableInfo::FieldCameOrWent(TBaseFieldInfo& field, TZentCollectionNotification action)
{
    field.OnRename = action == vnAdded ? FRenameHandler : nullptr;
    if (action == vnAdded || FRefilling)
        return;
    OnFieldDelete(this, field.GetFieldName());
    FollowColumns(TColumnChange::Deleted(FFields, field));
}

void TBaseTableInfo::FieldRenamed(QObject* sender, const QString& oldName, const QString& newName)
{
    OnFieldRename(this, oldName, newName);
    FollowColumns(TColumnChange::Renamed(FFields, *CheckedCast<TBaseFieldInfo>(sender), oldName));
}
