#include "lumbra/views/tree/MetadataAdapter.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/schema/items/SQLiteObjects.h"
#include "platform/rtl/Localize.h"

namespace {

/// The node of one of the schema model's lists.
struct TGroup {
    TObjectList* List;
    const char* Name;
    const char* IconName;
};

/// In the order of the tree.
QVarLengthArray<TGroup, 5> GroupsOf(QObject* owner)
{
    if (const auto* database = qobject_cast<TDLSQLiteMetadata*>(owner)) {
        return {{database->GetUserTables(), "Tables", "pngTables"},
                {database->GetVirtualTables(), "Virtual Tables", "pngVirtualTables"},
                {database->GetViews(), "Views", "pngViews"},
                {database->GetSystemTables(), "System Tables", "pngTables"},
                {database->GetShadowTables(), "Shadow Tables", "pngTables"}};
    }
    if (const auto* table = qobject_cast<TSQLiteTableInfo*>(owner)) {
        return {{table->GetFields(), "Columns", "pngColumns"},
                {table->GetIndexes(), "Indexes", "pngIndexes"},
                {table->GetTriggers(), "Triggers", "pngTrigger"}};
    }
    if (const auto* view = qobject_cast<TSQLiteViewInfo*>(owner))
        return {{view->GetFields(), "Columns", "pngColumns"}, {view->GetTriggers(), "Triggers", "pngTrigger"}};
    return {};
}

std::optional<TGroup> FindGroup(QObject* item)
{
    const auto* list = dynamic_cast<const IItemList*>(item);
    for (const TGroup& group : GroupsOf(list ? list->GetOwner() : nullptr)) {
        if (group.List == item)
            return group;
    }
    return std::nullopt;
}

} // namespace

TTreeViewAdapterSQLiteMetadata::TTreeViewAdapterSQLiteMetadata()
{
    AddObserver(TPropertyChangedEvent(this, &TTreeViewAdapterSQLiteMetadata::OptionChanged));
    FRecordCounter.OnRecordCount = {this, &TTreeViewAdapterSQLiteMetadata::RecordCount};
}

void TTreeViewAdapterSQLiteMetadata::SetMetadataList(TMetadataList* value)
{
    const TZentCollectionNotifyEvent observer(this, &TTreeViewAdapterSQLiteMetadata::MetadataListNotify);
    if (FMetadataList)
        FMetadataList->RemoveObserver(observer);
    if (value)
        value->AddObserver(observer);
    FRecordCounter.SetMetadataList(value);
    FMetadataListEnd.Watch(value, [this] { SetMetadataList(nullptr); });
    ChangeProperty(FMetadataList, value, "MetadataList");
}

void TTreeViewAdapterSQLiteMetadata::SetShowRecordCounts(bool value)
{
    FRecordCounter.SetEnabled(value);
    if (!ChangeProperty(FShowRecordCounts, value, "ShowRecordCounts") || value)
        return;
    for (const TCountKey& key : std::exchange(FCountCache, {}).keys()) {
        if (TMetadataBaseItem* object = FindCounted(key))
            DoTextChange(object);
    }
}

QString TTreeViewAdapterSQLiteMetadata::GetName(QObject* item) const
{
    if (const auto* database = qobject_cast<TDLSQLiteMetadata*>(item))
        return database->GetAliasName();
    if (const auto* object = qobject_cast<TMetadataBaseItem*>(item))
        return object->GetName();
    if (const auto* column = qobject_cast<TBaseFieldInfo*>(item))
        return Format("%s: %s", QuoteName(column->GetFieldName()), column->GetFullSQLType());
    const std::optional<TGroup> group = FindGroup(item);
    return group ? Localize(group->Name) : QString();
}

QString TTreeViewAdapterSQLiteMetadata::GetText(QObject* item)
{
    const auto* object = qobject_cast<TMetadataBaseItem*>(item);
    if (!object)
        return GetName(item);
    const QString text = UnquoteIdentifier(object->GetName());
    const auto* database = FCountCache.isEmpty() ? nullptr : qobject_cast<TDLSQLiteMetadata*>(object->GetOwner());
    const auto count =
        database ? FCountCache.constFind({database->GetAliasName(), object->GetName()}) : FCountCache.constEnd();
    return count == FCountCache.constEnd() ? text : Format("%s (%d)", text, *count);
}

QString TTreeViewAdapterSQLiteMetadata::GetIconName(QObject* item) const
{
    static const std::pair<TClass, QString> icons[] = {
        {TClass::Of<TBaseTableInfo>(), "pngTable"},   {TClass::Of<TSQLiteVirtualTableInfo>(), "pngVirtualTable"},
        {TClass::Of<TBaseViewInfo>(), "pngView"},     {TClass::Of<TBaseFieldInfo>(), "pngColumns"},
        {TClass::Of<TBaseIndexInfo>(), "pngIndexes"}, {TClass::Of<TBaseTriggerInfo>(), "pngTrigger"}};
    if (const auto* database = qobject_cast<TDLSQLiteMetadata*>(item))
        return database->GetStatus() == dsConnected ? "pngDatabaseConnected" : "pngDatabaseAccessError";
    for (const auto& [itemClass, iconName] : icons) {
        if (ClassOf(item).InheritsFrom(itemClass))
            return iconName;
    }
    const std::optional<TGroup> group = FindGroup(item);
    return group ? group->IconName : QString();
}

QObject* TTreeViewAdapterSQLiteMetadata::GetItem(QObject* parent, int index) const
{
    if (const auto* list = qobject_cast<TObjectList*>(parent))
        return list->GetItem(index);
    const TLists groups = GetGroups(parent);
    if (ShowsGroups(parent))
        return groups.value(index);
    for (const TObjectList* group : groups) {
        if (index < group->Count())
            return group->GetItem(index);
        index -= group->Count();
    }
    return nullptr;
}

int TTreeViewAdapterSQLiteMetadata::GetItemCount(QObject* parent) const
{
    if (const auto* list = qobject_cast<TObjectList*>(parent))
        return list->Count();
    int count = 0;
    for (const TObjectList* group : GetGroups(parent))
        count += ShowsGroups(parent) ? 1 : group->Count();
    return count;
}

TTreeViewAdapterSQLiteMetadata::TLists TTreeViewAdapterSQLiteMetadata::GetGroups(QObject* parent) const
{
    const auto* database = qobject_cast<TDLSQLiteMetadata*>(parent);
    if (!database && !GetShowObjectDetails())
        return {};
    TLists lists;
    for (const TGroup& group : GroupsOf(parent)) {
        const bool isHidden = database && ((group.List == database->GetSystemTables() && !GetShowSystemTables()) ||
                                           (group.List == database->GetShadowTables() && !GetShowShadowTables()));
        if (!isHidden)
            lists.append(group.List);
    }
    return lists;
}

bool TTreeViewAdapterSQLiteMetadata::ShowsGroups(const QObject* parent) const
{
    return GetGroupObjectsByType() || !qobject_cast<const TDLSQLiteMetadata*>(parent);
}

void TTreeViewAdapterSQLiteMetadata::RecordCount(QObject*, const QString& AliasName, const QString& ObjectName,
                                                 qint64 Count)
{
    // A count may still arrive after the user has switched them off.
    if (!FShowRecordCounts)
        return;
    if (Count == TRecordCounter::NoCount)
        FCountCache.remove({AliasName, ObjectName});
    else
        FCountCache.insert({AliasName, ObjectName}, Count);
    if (TMetadataBaseItem* object = FindCounted({AliasName, ObjectName}))
        DoTextChange(object);
}

TMetadataBaseItem* TTreeViewAdapterSQLiteMetadata::FindCounted(const TCountKey& key) const
{
    const TDLSQLiteMetadata* database = FMetadataList ? FMetadataList->FindAlias(key.first) : nullptr;
    return database ? database->FindObject(key.second) : nullptr;
}

void TTreeViewAdapterSQLiteMetadata::OptionChanged(QObject*, const QString& propertyName)
{
    if (propertyName != "Selection" && propertyName != "ShowRecordCounts")
        Notify(nullptr, vnListModified);
}

void TTreeViewAdapterSQLiteMetadata::MetadataListNotify(QObject*, QObject* item, TZentCollectionNotification action)
{
    Notify(item, action);
    // Once after a burst; and a database is still in the list while its removal is announced.
    if (action != vnAdded && action != vnBeginUpdate && !FCountCache.isEmpty())
        FAsync->DoLater({this, &TTreeViewAdapterSQLiteMetadata::PruneCountCache}, toIfNotQueued);
}

void TTreeViewAdapterSQLiteMetadata::PruneCountCache()
{
    FCountCache.removeIf([this](const QHash<TCountKey, qint64>::iterator& entry) { return !FindCounted(entry.key()); });
}
