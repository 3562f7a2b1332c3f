#include "lumbra/schema/items/SQLiteObjects.h"

#include "lumbra/schema/items/SQLGen.h"
#include "lumbra/schema/items/SQLText.h"

namespace {

QString StoredDDL(const TMetadataBaseItem& object, std::initializer_list<const TObjectList*> attachments)
{
    QString ddl = ScriptLine(object.GetSQL());
    for (const TObjectList* list : attachments) {
        for (const TMetadataBaseItem* item : ItemsAs<TMetadataBaseItem>(list))
            ddl += CrLf + ScriptLine(item->GetSQL());
    }
    return ddl;
}

} // namespace

TSQLiteTableInfo::TSQLiteTableInfo() : TDesignable(static_cast<TBaseTableInfo&>(*this))
{
    GetFields()->SetItemClass(TClass::Of<TSQLiteFieldInfo>());
    GetIndexes()->SetItemClass(TClass::Of<TSQLiteIndexInfo>());
    GetTriggers()->SetItemClass(TClass::Of<TSQLiteTriggerInfo>());
}

void TSQLiteTableInfo::Clear()
{
    TBaseTableInfo::Clear();
    SetIsShadow(false);
    UniquesBeforePrimaryKey.reset();
    SetPrimaryKeyConflictClause({});
    SetPrimaryKeyConstraintName({});
    FPrimaryKeyColumns.Clear();
    FUniqueConstraints.Clear();
    FCheckConstraints.Clear();
    FForeignKeys.Clear();
}

void TSQLiteTableInfo::CopyProperties(const QObject* source)
{
    CopyDesignState(source);
    UniquesBeforePrimaryKey = CheckedCast<const TSQLiteTableInfo>(source)->UniquesBeforePrimaryKey;
    TBaseTableInfo::CopyProperties(source);
}

void TSQLiteTableInfo::NotifyPropertyChanged(const QString& propertyName)
{
    TBaseTableInfo::NotifyPropertyChanged(propertyName);
    PropertyChanged(propertyName);
}

QString TSQLiteTableInfo::BuildDDL() const
{
    return StoredDDL(*this, {GetIndexes(), GetTriggers()});
}

void TSQLiteTableInfo::FollowColumns(const TColumnChange& change)
{
    TBaseTableInfo::FollowColumns(change);
    change.ApplyTo(FPrimaryKeyColumns);
    for (const TSQLiteUniqueConstraintInfo* unique : FUniqueConstraints)
        change.ApplyTo(*unique->GetFields());
    for (TSQLiteForeignKeyInfo* key : FForeignKeys)
        key->FollowColumns(change);
    for (TSQLiteTriggerInfo* trigger : SQLiteTriggers())
        trigger->FollowColumns(change);
}

QString TSQLiteTableInfo::GenerateSQL() const
{
    return GenerateTableDDL(*this);
}

void TSQLiteViewInfo::Clear()
{
    TBaseViewInfo::Clear();
    SetAsClause({});
    FTriggers.Clear();
    UsedTableNames.clear();
}

void TSQLiteViewInfo::CopyProperties(const QObject* source)
{
    CopyDesignState(source);
    TBaseViewInfo::CopyProperties(source);
}

void TSQLiteViewInfo::NotifyPropertyChanged(const QString& propertyName)
{
    TBaseViewInfo::NotifyPropertyChanged(propertyName);
    PropertyChanged(propertyName);
}

QString TSQLiteViewInfo::BuildDDL() const
{
    return StoredDDL(*this, {&FTriggers});
}

QString TSQLiteViewInfo::GenerateSQL() const
{
    return GenerateCreateViewSQL(*this);
}

void TSQLiteVirtualTableInfo::Clear()
{
    TMetadataBaseItem::Clear();
    SetSQL({});
    SetTableName({});
    FFields.Clear();
    SetModuleArguments({});
    SetModuleName({});
}

void TSQLiteVirtualTableInfo::CopyProperties(const QObject* source)
{
    CopyDesignState(source);
    TMetadataBaseItem::CopyProperties(source);
}

void TSQLiteVirtualTableInfo::NotifyPropertyChanged(const QString& propertyName)
{
    TMetadataBaseItem::NotifyPropertyChanged(propertyName);
    PropertyChanged(propertyName);
}

QString TSQLiteVirtualTableInfo::BuildDDL() const
{
    return StoredDDL(*this, {});
}

QString TSQLiteVirtualTableInfo::GenerateSQL() const
{
    return GenerateCreateVirtualTableSQL(*this);
}
