#include "lumbra/schema/items/SQLiteParts.h"

#include "platform/rtl/Text.h"

void TSQLiteIndexFieldInfo::SetExpression(const QString& value)
{
    if (!ChangeProperty(FExpression, value, "Expression") || value.isEmpty())
        return;
    SetFieldName({});
    Unlink();
}

void TSQLiteIndexFieldInfo::SetFieldName(const QString& value)
{
    TBaseIndexFieldInfo::SetFieldName(value);
    if (!value.isEmpty())
        SetExpression({});
}

QString TSQLiteIndexFieldInfo::GetDisplay() const
{
    return GetFieldName().isEmpty() ? FExpression : TBaseIndexFieldInfo::GetDisplay();
}

void TSQLitePrimaryKeyFieldInfo::CopyProperties(const QObject* source)
{
    DescendsAtColumn = CheckedCast<const TSQLitePrimaryKeyFieldInfo>(source)->DescendsAtColumn;
    TSQLiteIndexFieldInfo::CopyProperties(source);
}

void TSQLiteIndexInfo::SetUnique(bool value)
{
    if (value == GetUnique())
        return;
    SetOptions(GetOptions().setFlag(ixUnique, value));
    NotifyPropertyChanged("Unique");
}

void TSQLiteTriggerInfo::SetDatabaseEvent(const QString& value)
{
    if (ChangeProperty(FDatabaseEvent, value, "DatabaseEvent") && !SameText(value, u"UPDATE OF"))
        FColumns.Clear();
}

void TSQLiteTriggerInfo::CopyProperties(const QObject* source)
{
    FColumns.CopyLinks(CheckedCast<const TSQLiteTriggerInfo>(source)->FColumns);
    TBaseTriggerInfo::CopyProperties(source);
}

void TSQLiteForeignKeyInfo::SetParentTableName(const QString& value)
{
    if (value != FParentTableName)
        FImpliedParentKey.clear();
    ChangeProperty(FParentTableName, value, "ParentTableName");
}

void TSQLiteForeignKeyInfo::SetImpliedParentKey(const QStringList& columns)
{
    FImpliedParentKey = columns;
    if (columns != FParentKey.Lines())
        FParentKey.SetLines(columns);
}

void TSQLiteForeignKeyInfo::CopyProperties(const QObject* source)
{
    const auto& key = *CheckedCast<const TSQLiteForeignKeyInfo>(source);
    FChildKey.CopyLinks(key.FChildKey);
    FImpliedParentKey = key.FImpliedParentKey;
    TBaseConstraintInfo::CopyProperties(source);
}
