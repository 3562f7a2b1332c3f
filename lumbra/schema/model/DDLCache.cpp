#include "lumbra/schema/model/DDLCache.h"

#include "lumbra/binding/Progress.h"
#include "lumbra/schema/items/SQLText.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Localize.h"

namespace {

struct TShadowSuffix {
    QStringView Suffix;
    /// Between blanks.
    QStringView Modules;
};

constexpr TShadowSuffix ShadowSuffixes[] = {
    {u"_content", u" fts3 fts4 fts5 "},
    {u"_segdir", u" fts3 fts4 "},
    {u"_segments", u" fts3 fts4 "},
    {u"_stat", u" fts4 "},
    {u"_docsize", u" fts4 fts5 "},
    {u"_config", u" fts5 "},
    {u"_data", u" fts5 "},
    {u"_idx", u" fts5 "},
    {u"_node", u" rtree rtree_i32 "},
    {u"_rowid", u" rtree rtree_i32 "},
    {u"_parent", u" rtree rtree_i32 "},
};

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
    return SQL == other.SQL && DatabaseName == other.DatabaseName && IsFtsShadow == other.IsFtsShadow &&
           IsRtreeShadow == other.IsRtreeShadow && SameItems(Indexes, other.Indexes) &&
           SameItems(Triggers, other.Triggers);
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
    for (TDDLItem& item : FItems) {
        if (!item.IsTableOrView())
            Attach(item);
        else if (item.ItemType == TDDLItemType::Table)
            DetectShadowTable(item);
    }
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

void TDDLInternalCache::DetectShadowTable(TDDLItem& table) const
{
    for (const TShadowSuffix& shadow : ShadowSuffixes) {
        if (!EndsText(shadow.Suffix, table.Name))
            continue;
        const TDDLItem* base = Find({table.DatabaseName, table.Name.chopped(shadow.Suffix.size())});
        if (base && shadow.Modules.contains(u' ' + LowerCase(base->ModuleName) + u' '))
            (StartsText(u"fts", base->ModuleName) ? table.IsFtsShadow : table.IsRtreeShadow) = true;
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
