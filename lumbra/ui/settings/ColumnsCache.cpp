#include "lumbra/ui/settings/ColumnsCache.h"

#include <algorithm>

TColumnsCacheItem* TColumnsCache::Find(const QString& aliasName, const QString& tableName) const
{
    return FindFirst(
        [&](const TColumnsCacheItem* item) { return item->AliasName == aliasName && item->TableName == tableName; });
}

QStringList TColumnsCache::GetColumns(const QString& aliasName, const QString& tableName) const
{
    TColumnsCacheItem* item = Find(aliasName, tableName);
    return item ? item->GetColumns()->Lines() : QStringList();
}

void TColumnsCache::SetColumns(const QString& aliasName, const QString& tableName, const QStringList& columns)
{
    TColumnsCacheItem* item = Find(aliasName, tableName);
    if (columns.isEmpty()) {
        if (item)
            Remove(item);
        return;
    }
    if (!item) {
        auto added = std::make_unique<TColumnsCacheItem>();
        added->AliasName = aliasName;
        added->TableName = tableName;
        item = Add(std::move(added));
    }
    item->GetColumns()->SetLines(columns);
    DoNotify(item, vnModified);
}

void TColumnsCache::ClearAlias(const QString& aliasName)
{
    for (TColumnsCacheItem* item : ItemsOf(aliasName))
        Remove(item);
}

void TColumnsCache::RenameAlias(const QString& oldAliasName, const QString& newAliasName)
{
    for (TColumnsCacheItem* item : ItemsOf(oldAliasName))
        Rename(*item, newAliasName, item->TableName);
}

void TColumnsCache::RenameTable(const QString& aliasName, const QString& oldTableName, const QString& newTableName)
{
    if (TColumnsCacheItem* item = Find(aliasName, oldTableName))
        Rename(*item, aliasName, newTableName);
}

QList<TColumnsCacheItem*> TColumnsCache::ItemsOf(const QString& aliasName) const
{
    QList<TColumnsCacheItem*> items;
    std::copy_if(begin(), end(), std::back_inserter(items),
                 [&](const TColumnsCacheItem* item) { return item->AliasName == aliasName; });
    return items;
}

void TColumnsCache::Rename(TColumnsCacheItem& item, const QString& aliasName, const QString& tableName)
{
    TColumnsCacheItem* holder = Find(aliasName, tableName);
    if (holder == &item)
        return;
    item.AliasName = aliasName;
    item.TableName = tableName;
    if (holder)
        Remove(holder);
    DoNotify(&item, vnModified);
}
