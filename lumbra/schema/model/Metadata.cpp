#include "lumbra/schema/model/Metadata.h"

#include "lumbra/binding/ActionBinding.h"
#include "lumbra/binding/Progress.h"
#include "lumbra/core/Exceptions.h"
#include "lumbra/schema/WaitCursor.h"
#include "lumbra/schema/items/SQLText.h"
#include "lumbra/schema/model/DependencyOrder.h"
#include "lumbra/schema/model/ObjectReader.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QScopeGuard>
#include <QScopedValueRollback>
#include <QSet>

namespace {

constexpr std::chrono::milliseconds RetryDelay(500);

constexpr std::pair<const char*, const char*> DatabaseBindings[] = {
    {"AfterConnect", "DatabaseAfterConnect"},
    {"BeforeDisconnect", "DatabaseBeforeDisconnect"},
    {"OnChange", "DatabaseChange"},
    {"OnRenameAlias", "DatabaseRenameAlias"},
};

struct TPassTexts {
    const char* Updating;
    const char* Adding;
};

TPassTexts PassTexts(TDDLItemType type)
{
    if (type == TDDLItemType::View)
        return {"Updating modified views", "Adding new views"};
    if (type == TDDLItemType::VirtualTable)
        return {"Updating modified virtual tables", "Adding new virtual tables"};
    return {"Updating modified tables", "Adding new tables"};
}

void Report(const char* message, qint64 value = 0, qint64 total = 0)
{
    GetProgress().DoProgress(Localize(message), value, total);
}

TDDLCache::TItems OfType(TDDLCache::TItems items, TDDLItemType type)
{
    items.removeIf([type](const TDDLItem* item) { return item->ItemType != type; });
    return items;
}

QStringList PrimaryKeyOf(const TSQLiteTableInfo& table)
{
    QStringList names;
    for (const TSQLitePrimaryKeyFieldInfo* entry : *table.GetPrimaryKeyColumns())
        names.append(entry->GetFieldName());
    return names;
}

QObject* OwnerOf(QObject* object)
{
    if (const auto* item = qobject_cast<TCloneableItem*>(object))
        return item->GetOwner();
    const auto* list = dynamic_cast<IItemList*>(object);
    return list ? list->GetOwner() : nullptr;
}

template <class T>
T* FindOwner(QObject* object)
{
    while (object && !dynamic_cast<T*>(object))
        object = OwnerOf(object);
    return dynamic_cast<T*>(object);
}

} // namespace

TDLSQLiteMetadata* GetOwningMetadata(QObject* object)
{
    return FindOwner<TDLSQLiteMetadata>(object);
}

TMetadataBaseItem* GetSchemaObject(QObject* object)
{
    return dynamic_cast<TMetadataBaseItem*>(FindOwner<TDesignable>(object));
}

TDLSQLiteMetadata::~TDLSQLiteMetadata()
{
    AnnounceDestruction();
    Guard([this] { SetDatabase(nullptr); });
}

void TDLSQLiteMetadata::SetDatabase(TDLSQLiteDatabaseExt* value)
{
    if (value == FDatabase)
        return;
    if (FDatabase) {
        RemoveFreeNotification(FDatabase);
        for (const auto& [event, method] : DatabaseBindings)
            ActionBinding().Remove(FDatabase, event, this, method);
    }
    Clear();
    FDatabase = value;
    if (FDatabase) {
        FreeNotification(FDatabase);
        for (const auto& [event, method] : DatabaseBindings)
            ActionBinding().Add(FDatabase, event, this, method);
    }
}

void TDLSQLiteMetadata::Notification(QObject* removed)
{
    if (removed == FDatabase)
        SetDatabase(nullptr);
}

void TDLSQLiteMetadata::Clear()
{
    Report("Deleting metadata objects");
    TBaseMetadata::Clear();
    FVirtualTables.Clear();
    FDDLCache.Clear();
    FDDL.reset();
    FSchemaVersion.reset();
}

void TDLSQLiteMetadata::Refresh()
{
    Assert(FDatabase != nullptr, "A schema model needs a connection to refresh");
    Assert(!FRefreshing, "The schema model is being refreshed already");
    BeginWaitCursor();
    const auto endWait = qScopeGuard(EndWaitCursor);
    Report("Refreshing metadata...");
    BeforeRefresh(this);
    try {
        ReadChanges();
    } catch (...) {
        Guard([this] { AfterRefresh(this); });
        throw;
    }
    AfterRefresh(this);
}

void TDLSQLiteMetadata::ReadChanges()
{
    const QScopedValueRollback refreshing(FRefreshing, true);
    Report("Reading metadata...");
    FModified = false;
    if (FDatabase->GetConnected())
        FDatabase->ForgetStaleSchema();
    FDDLCache.Refresh(FDatabase);
    FSchemaVersion = FDatabase->GetSchemaVersion();
    FDataVersion = FDatabase->GetDataVersion();
    FTotalChanges = FDatabase->GetCheckedTotalChanges();
    FModified = !(FDDLCache.GetAdded() + FDDLCache.GetDeleted() + FDDLCache.GetModified()).isEmpty();
    if (!FModified && FDDLCache.GetNewOrphans().isEmpty())
        return;
    Report("Refreshing schema...");
    RefreshSchema();
}

void TDLSQLiteMetadata::InternalRefreshSchema(QStringList& errors)
{
    FDDL.reset();
    errors += FDDLCache.GetNewOrphans();
    TBaseMetadata::InternalRefreshSchema(errors);
    RefreshObjects<TSQLiteVirtualTableInfo>(FVirtualTables, TDDLItemType::VirtualTable, errors);
    Report("Refreshing references...");
    RefreshForeignKeys();
    RefreshViewReferences();
    FDDL.reset();
}

void TDLSQLiteMetadata::RefreshTables(QStringList& errors)
{
    RefreshObjects<TSQLiteTableInfo>(*GetTables(), TDDLItemType::Table, errors);
}

void TDLSQLiteMetadata::RefreshViews(QStringList& errors)
{
    RefreshObjects<TSQLiteViewInfo>(*GetViews(), TDDLItemType::View, errors);
}

template <class Object, class Listed>
void TDLSQLiteMetadata::RefreshObjects(TNamedItemList<Listed>& list, TDDLItemType type, QStringList& errors)
{
    const auto read = [&](Listed& object, const TDDLItem& row) {
        try {
            ReadObject(static_cast<Object&>(object), row, *FDatabase);
        } catch (const Exception& failure) {
            errors.append(failure.Message());
            if (!GetIgnoreRefreshErrors())
                HandleCurrentException();
        }
    };

    QSet<const QObject*> deleted;
    for (const TDDLItem* row : OfType(FDDLCache.GetDeleted(), type))
        deleted.insert(list.Find(row->GetQualifiedName()));
    for (int index = list.Count() - 1; index >= 0 && !deleted.isEmpty(); --index) {
        if (deleted.remove(list.GetItem(index)))
            list.Delete(index);
    }

    TDDLCache::TItems added = OfType(FDDLCache.GetAdded(), type);
    const TDDLCache::TItems modified = OfType(FDDLCache.GetModified(), type);
    for (qsizetype done = 0; const TDDLItem* row : modified) {
        Report(PassTexts(type).Updating, ++done, modified.size());
        if (Listed* object = list.Find(row->GetQualifiedName()))
            read(*object, *row);
        else
            added.append(row);
    }
    for (qsizetype done = 0; const TDDLItem* row : std::as_const(added)) {
        Report(PassTexts(type).Adding, ++done, added.size());
        auto object = std::make_unique<Object>();
        read(*object, *row);
        list.Add(std::move(object));
    }
    if (!added.isEmpty())
        list.Sort([](QObject* a, QObject* b) {
            return CompareMetadataItems(static_cast<Listed*>(a), static_cast<Listed*>(b)) < 0;
        });
}

/// Of all tables, because it may be the parent that has come, gone or changed its key.
void TDLSQLiteMetadata::RefreshForeignKeys()
{
    for (TSQLiteTableInfo* table : ItemsAs<TSQLiteTableInfo>(GetTables())) {
        QList<QObject*> parents;
        for (TSQLiteForeignKeyInfo* key : *table->GetForeignKeys()) {
            auto* parent = static_cast<TSQLiteTableInfo*>(
                GetTables()->Find({table->Stored->Name.Schema, key->GetParentTableName()}));
            if (key->ImpliesParentKey())
                key->SetImpliedParentKey(parent ? PrimaryKeyOf(*parent) : QStringList());
            if (parent && !parents.contains(parent))
                parents.append(parent);
        }
        table->SetReferences(parents);
    }
}

/// A name without a schema means the view's own; a temporary view sees all schemas.
QList<QObject*> TDLSQLiteMetadata::FindUsedObjects(const TSQLiteViewInfo& view) const
{
    QStringList searched{view.Stored->Name.Schema};
    if (view.GetIsTemporary())
        searched += FDatabase->GetDatabaseNames();
    QList<QObject*> objects;
    for (const QString& usedName : view.UsedTableNames) {
        const TQualifiedName name = SplitQualifiedName(usedName);
        for (const QString& schema : name.Schema.isEmpty() ? searched : QStringList{name.Schema}) {
            QObject* used = FindObject(TQualifiedName{schema, name.Name});
            if (used && !objects.contains(used))
                objects.append(used);
            if (used)
                break;
        }
    }
    return objects;
}

/// The columns of a view change with those of the objects that it reads, though its own text stays.
void TDLSQLiteMetadata::RefreshViewReferences()
{
    QSet<const QObject*> changed;
    for (const TDDLItem* row : FDDLCache.GetAdded() + FDDLCache.GetModified())
        changed.insert(FindObject(row->GetQualifiedName()));
    for (TSQLiteViewInfo* view : ItemsAs<TSQLiteViewInfo>(GetViews())) {
        const QList<QObject*> used = FindUsedObjects(*view);
        if (view->IsIncomplete || !std::ranges::equal(used, view->GetReferences()->Objects()))
            changed.insert(view);
        view->SetReferences(used);
    }

    QList<TMetadataBaseItem*> views = ItemsAs<TMetadataBaseItem>(GetViews());
    SortMetadataByDependencies(views);
    for (TMetadataBaseItem* view : std::as_const(views)) {
        const auto hasChanged = [&](const QObject* object) { return changed.contains(object); };
        if (!hasChanged(view) && !view->GetReferences()->FindFirst(hasChanged))
            continue;
        changed.insert(view);
        ReadViewFields(static_cast<TSQLiteViewInfo&>(*view), *FDatabase);
    }
}

void TDLSQLiteMetadata::ClearTableLists()
{
    TBaseMetadata::ClearTableLists();
    FShadowTables.Clear();
}

TZentObjectList<TBaseTableInfo>& TDLSQLiteMetadata::ListFor(const TBaseTableInfo& table)
{
    const bool isShadow = !table.GetIsSystemTable() && static_cast<const TSQLiteTableInfo&>(table).GetIsShadow();
    return isShadow ? FShadowTables : TBaseMetadata::ListFor(table);
}

const QString& TDLSQLiteMetadata::GetDDL() const
{
    if (!FDDL)
        FDDL = BuildSchemaDDL();
    return *FDDL;
}

QString TDLSQLiteMetadata::BuildSchemaDDL() const
{
    Report("Refreshing DDL...");
    QList<TMetadataBaseItem*> items;
    for (int done = 0; TBaseTableInfo * table : *GetTables()) {
        Report("Refreshing table DDL", ++done, GetTables()->Count());
        if (!table->GetIsSystemTable())
            items << table << ItemsAs<TMetadataBaseItem>(table->GetIndexes())
                  << ItemsAs<TMetadataBaseItem>(table->GetTriggers());
    }
    for (int done = 0; TSQLiteVirtualTableInfo * table : FVirtualTables) {
        Report("Refreshing virtual table DDL", ++done, FVirtualTables.Count());
        items << table;
    }
    for (int done = 0; TSQLiteViewInfo * view : ItemsAs<TSQLiteViewInfo>(GetViews())) {
        Report("Refreshing view DDL", ++done, GetViews()->Count());
        items << view << ItemsAs<TMetadataBaseItem>(view->GetTriggers());
    }
    SortMetadataByDependencies(items);

    QString script;
    for (const TMetadataBaseItem* item : std::as_const(items))
        script += ScriptLine(item->GetSQL()) + CrLf;
    Report("Finished refreshing DDL");
    return script;
}

TMetadataBaseItem* TDLSQLiteMetadata::FindObject(const QString& objectName) const
{
    return FindObject(SplitObjectName(objectName));
}

TMetadataBaseItem* TDLSQLiteMetadata::FindObject(const TQualifiedName& name) const
{
    if (TBaseTableInfo* table = GetTables()->Find(name))
        return table;
    if (TBaseViewInfo* view = GetViews()->Find(name))
        return view;
    return FVirtualTables.Find(name);
}

QString TDLSQLiteMetadata::GetTableDDL(const QString& fullName) const
{
    const TDDLItem* item = FDDLCache.GetTableDDL(fullName);
    return item ? item->SQL : QString();
}

QString TDLSQLiteMetadata::GetViewDDL(const QString& fullName) const
{
    const TDDLItem* item = FDDLCache.GetViewDDL(fullName);
    return item ? item->SQL : QString();
}

QStringList TDLSQLiteMetadata::GetTableNames(const QString& databaseName, TDDLCache::TSystemTables systemTables) const
{
    return FDDLCache.GetTableNames(databaseName, systemTables);
}

QStringList TDLSQLiteMetadata::GetVirtualTableNames(const QString& databaseName) const
{
    return FDDLCache.GetVirtualTableNames(databaseName);
}

QList<TTableReference> TDLSQLiteMetadata::GetReferences(const QString& tableName, const QString& fieldName) const
{
    const auto* parent = static_cast<const TSQLiteTableInfo*>(FindTable(tableName));
    QList<TTableReference> references;
    for (TSQLiteTableInfo* child : ItemsAs<TSQLiteTableInfo>(GetTables())) {
        if (!parent || child == parent || !DependsOn(child, parent))
            continue;
        for (TSQLiteForeignKeyInfo* key : *child->GetForeignKeys()) {
            if (SameText(key->GetParentTableName(), parent->Stored->Name.Name) &&
                (fieldName.isEmpty() || key->GetParentKey()->IndexOf(fieldName) >= 0))
                references.append({child, key});
        }
    }
    return references;
}

int TDLSQLiteMetadata::GetReferenceCount(const QString& tableName, const QString& fieldName) const
{
    return int(GetReferences(tableName, fieldName).size());
}

void TDLSQLiteMetadata::EndUpdate()
{
    if (FLockCount > 0 && --FLockCount == 0)
        FollowChanges();
}

void TDLSQLiteMetadata::Update(const std::function<void()>& work)
{
    BeginUpdate();
    try {
        work();
    } catch (...) {
        Guard([this] { EndUpdate(); });
        throw;
    }
    EndUpdate();
}

void TDLSQLiteMetadata::DatabaseAfterConnect(QObject*)
{
    RefreshAndReport();
}

void TDLSQLiteMetadata::DatabaseBeforeDisconnect(QObject*)
{
    Clear();
}

void TDLSQLiteMetadata::DatabaseRenameAlias(QObject*)
{
    OnRenameAlias(this);
}

void TDLSQLiteMetadata::DatabaseChange(QObject*)
{
    // The connection reports its first versions while it is still opening; AfterConnect follows.
    if (FSchemaVersion)
        FollowChanges();
}

void TDLSQLiteMetadata::RefreshAndReport()
{
    try {
        Refresh();
    } catch (const ESchemaReport&) {
        HandleCurrentException();
    } catch (const ESQLiteException& failure) {
        if (!IsLockedCode(failure.ErrorCode()))
            throw;
        // The connection won't tell of this change a second time.
        FAsync->DoAfter({this, &TDLSQLiteMetadata::FollowChanges}, RetryDelay, toIfNotQueued);
    }
}

void TDLSQLiteMetadata::FollowChanges()
{
    if (FLockCount > 0 || FRefreshing || !FDatabase || !FDatabase->GetConnected())
        return;
    if (FSchemaVersion != FDatabase->GetSchemaVersion())
        RefreshAndReport();
    else if (FDataVersion == FDatabase->GetDataVersion() && FTotalChanges == FDatabase->GetCheckedTotalChanges())
        return;
    OnChange(this);
}
