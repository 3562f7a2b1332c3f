#include "lumbra/schema/model/DDLCache.h"

#include "lumbra/binding/Progress.h"
#include "lumbra/schema/items/SQLText.h"
#include "lumbra/sqlite/Database.h"
#include "lumbra/sqlite/ShadowTables.h"
#include "platform/rtl/Localize.h"

namespace {

TDDLItemType ItemTypeOf(const QString& type, const QString& sql)
{
    if (type == u"index")
        return TDDLItemType::Index;
    if (type == u"trigger")
        return TDDLItemType::Trigger;
    if (type == u"view")
        return TDDLItemType::View;
    return StartsText(u"CREATE VIRTUAL", sql) ? TDDLItemType::VirtualTable : TDDLItemType::Table;
}

QString MasterTableSQL(const QString& name)
{
    return "CREATE TABLE " + name +
           "(\r\n    type TEXT,\r\n    name TEXT,\r\n    tbl_name TEXT,\r\n    rootpage INTEGER,\r\n    sql TEXT)";
}

/// Empty where the library is too old to tell.
QStringList ListShadowTables(TDLSQLiteDatabase& database, const QString& databaseName)
{
    QStringList names;
    const TRecordSet tables = database.GetRecordSet("pragma " + QuoteName(databaseName) + ".table_list");
    for (qsizetype row = 0; row < tables.GetRecordCount(); ++row) {
        if (tables.GetValueByName(row, "type") == u"shadow")
            names.append(tables.GetValueByName(row, "name"));
    }
    return names;
}

bool SameItems(const QList<const TDDLItem*>& a, const QList<const TDDLItem*>& b)
{
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](auto* x, auto* y) { return x->Equals(*y); });
}

} // namespace

QString TDDLItem::GetShortName() const
{
    return IsTableOrView() ? DisplayName(GetQualifiedName()) : QuoteNameIfNeeded(Name);
}

bool TDDLItem::IsSystem() const
{
    return ItemType == TDDLItemType::Table && StartsText(u"sqlite_", Name);
}

bool TDDLItem::Equals(const TDDLItem& other) const
{
    return SQL == other.SQL && DatabaseName == other.DatabaseName && IsShadow == other.IsShadow &&
           SameItems(Indexes, other.Indexes) && SameItems(Triggers, other.Triggers);
}

TStoredObject TDDLItem::GetStoredObject() const
{
    QStringList attached;
    for (const TDDLItem* item : Indexes + Triggers)
        attached.append(item->SQL);
    // VACUUM may put the rows in another order, and that is no reason to refuse a design.
    attached.sort();
    return {GetQualifiedName(), QStringList{SQL} + attached};
}

TDDLInternalCache::TDDLInternalCache(TDLSQLiteDatabase& database) : FDatabaseNames(database.GetDatabaseNames())
{
    for (const QString& name : std::as_const(FDatabaseNames))
        ReadDatabase(database, name);
    // Only now, because a temporary trigger may sit on a table of any schema.
    for (const TDDLItem& item : FItems) {
        if (!item.IsTableOrView())
            Attach(item);
    }
    DetectShadowTables(database);
}

void TDDLInternalCache::ReadDatabase(TDLSQLiteDatabase& database, const QString& databaseName)
{
    const QString master = IsTempSchema(databaseName) ? "sqlite_temp_master" : "sqlite_master";
    AddItem({TDDLItemType::Table, databaseName, master, master, MasterTableSQL(master)});

    const QString reading = Localize("Reading metadata objects");
    const auto rows = database.PrepareSQL("select name, type, tbl_name, sql from " + QuoteName(databaseName, master));
    while (rows->Step()) {
        const QVariant stored = rows->ColumnValue(3);
        const bool isGarbled = stored.isValid() && stored.typeId() != QMetaType::QString;
        const QString sql = isGarbled ? rows->ColumnText(3) : stored.toString();
        AddItem({ItemTypeOf(rows->ColumnText(1), sql), databaseName, rows->ColumnText(0), rows->ColumnText(2), sql,
                 isGarbled});
        GetProgress().DoProgress(reading, qint64(FItems.size()), 0);
    }
}

void TDDLInternalCache::AddItem(TDDLItem item)
{
    if (item.ItemType == TDDLItemType::VirtualTable)
        item.ModuleName = VirtualTableModule(item.SQL);
    TDDLItem& added = FItems.emplace_back(std::move(item));
    if (added.IsTableOrView())
        FObjects.insert(ObjectKey(added.GetQualifiedName()), &added);
}

TDDLItem* TDDLInternalCache::FindOwner(const TDDLItem& item) const
{
    const auto find = [&](const QString& schema) { return FObjects.value(ObjectKey({schema, item.TableName})); };
    if (item.ItemType == TDDLItemType::Index || !IsTempSchema(item.DatabaseName))
        return find(item.DatabaseName);
    if (const QString schema = TriggerTargetSchema(item.SQL); !schema.isEmpty())
        return find(schema);
    for (const QString& schema : QStringList{TempSchemaName} + FDatabaseNames) {
        if (TDDLItem* owner = find(schema))
            return owner;
    }
    return nullptr;
}

void TDDLInternalCache::Attach(const TDDLItem& item)
{
    if (TDDLItem* owner = FindOwner(item))
        (item.ItemType == TDDLItemType::Index ? owner->Indexes : owner->Triggers).append(&item);
    else
        FOrphans.append(Localize("Error parsing schema for %s: %s belongs to it, but it does not exist",
                                 QuoteNameIfNeeded(item.TableName), item.GetShortName()));
}

void TDDLInternalCache::DetectShadowTables(TDLSQLiteDatabase& database)
{
    QHash<QString, QStringList> shadowsOf;
    for (TDDLItem& table : FItems) {
        const std::optional<TShadowName> name = SplitShadowName(table.Name);
        const TDDLItem* owner =
            name && table.ItemType == TDDLItemType::Table ? Find({table.DatabaseName, name->VirtualTable}) : nullptr;
        if (!owner || owner->ModuleName.isEmpty())
            continue;
        table.IsShadow = ModulesWithShadow(name->Ending).contains(LowerCase(owner->ModuleName));
        if (table.IsShadow)
            continue;
        // SQLite looks at every view for this answer, so it is asked only where it may matter.
        if (!shadowsOf.contains(table.DatabaseName))
            shadowsOf.insert(table.DatabaseName, ListShadowTables(database, table.DatabaseName));
        table.IsShadow = shadowsOf[table.DatabaseName].contains(table.Name);
    }
}

void TDDLCache::Refresh(TDLSQLiteDatabase* database)
{
    GetProgress().DoProgress(Localize("Reading metadata objects"), 0, 0);
    auto reading = database && database->GetConnected() ? std::make_unique<TDDLInternalCache>(*database)
                                                        : std::make_unique<TDDLInternalCache>();
    FOld = std::exchange(FCurrent, std::move(reading));
    FindChanges();
    GetProgress().DoProgress(Localize("Ready!"), 0, 0);
}

void TDDLCache::Clear()
{
    *this = {};
}

void TDDLCache::FindChanges()
{
    const auto counterpart = [](const TDDLItem& item, const TDDLInternalCache& reading) {
        const TDDLItem* other = reading.Find(item.GetQualifiedName());
        return other && other->ItemType == item.ItemType ? other : nullptr;
    };
    FAdded = FDeleted = FModified = {};
    for (const TDDLItem& item : FCurrent->Items()) {
        if (!item.IsTableOrView())
            continue;
        if (const TDDLItem* old = counterpart(item, *FOld); !old)
            FAdded.append(&item);
        else if (!item.Equals(*old))
            FModified.append(&item);
    }
    for (const TDDLItem& item : FOld->Items()) {
        if (item.IsTableOrView() && !counterpart(item, *FCurrent))
            FDeleted.append(&item);
    }
}

QStringList TDDLCache::GetNewOrphans() const
{
    QStringList orphans = FCurrent->Orphans();
    orphans.removeIf([this](const QString& orphan) { return FOld->Orphans().contains(orphan); });
    return orphans;
}

const TDDLItem* TDDLCache::GetTableDDL(const QString& fullName) const
{
    const TDDLItem* item = FCurrent->Find(SplitObjectName(fullName));
    return item && item->ItemType != TDDLItemType::View ? item : nullptr;
}

const TDDLItem* TDDLCache::GetViewDDL(const QString& fullName) const
{
    const TDDLItem* item = FCurrent->Find(SplitObjectName(fullName));
    return item && item->ItemType == TDDLItemType::View ? item : nullptr;
}

QStringList TDDLCache::GetTableNames(const QString& databaseName, TSystemTables systemTables) const
{
    return GetNames(databaseName, TDDLItemType::Table, systemTables);
}

QStringList TDDLCache::GetViewNames(const QString& databaseName) const
{
    return GetNames(databaseName, TDDLItemType::View, TSystemTables::Skip);
}

QStringList TDDLCache::GetVirtualTableNames(const QString& databaseName) const
{
    return GetNames(databaseName, TDDLItemType::VirtualTable, TSystemTables::Skip);
}

QStringList TDDLCache::GetNames(const QString& databaseName, TDDLItemType type, TSystemTables systemTables) const
{
    const QString schema = SchemaOrMain(UnquoteIdentifier(databaseName));
    QStringList names;
    for (const TDDLItem& item : FCurrent->Items()) {
        if (item.ItemType == type && SameText(item.DatabaseName, schema) &&
            (systemTables == TSystemTables::Include || !item.IsSystem()))
            names.append(QuoteNameIfNeeded(item.Name));
    }
    return names;
}
