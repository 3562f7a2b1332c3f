#pragma once

#include "lumbra/core/objects/Collections.h"
#include "lumbra/schema/Environment.h"
#include "platform/rtl/StringList.h"

/// The columns that the user chose to see of one table, in their order. Its list owns it.
class TColumnsCacheItem : public TObject {
    Q_OBJECT
    Q_PROPERTY(QString AliasName MEMBER AliasName)
    Q_PROPERTY(QString TableName MEMBER TableName)
    Q_PROPERTY(TStringList* Columns READ GetColumns WRITE SetColumns)
public:
    Q_INVOKABLE TColumnsCacheItem() = default;

    QString AliasName;
    QString TableName;

    TStringList* GetColumns() { return &FColumns; }
    void SetColumns(const TStringList* value) { FColumns.SetLines(value ? value->Lines() : QStringList()); }

private:
    TStringList FColumns;
};

/// At most one item for each alias and table. Names compare with case. Every operation that changes
/// something tells the list's observers. Main thread only.
class TColumnsCache : public TZentObjectList<TColumnsCacheItem>, public IColumnsCache {
    Q_OBJECT
public:
    Q_INVOKABLE TColumnsCache() = default;

    /// Null when there is none.
    TColumnsCacheItem* Find(const QString& aliasName, const QString& tableName) const;
    QStringList GetColumns(const QString& aliasName, const QString& tableName) const override;
    void SetColumns(const QString& aliasName, const QString& tableName, const QStringList& columns) override;
    void ClearAlias(const QString& aliasName);
    /// With both, an item that had the new name already gives way.
    void RenameAlias(const QString& oldAliasName, const QString& newAliasName);
    void RenameTable(const QString& aliasName, const QString& oldTableName, const QString& newTableName);

private:
    QList<TColumnsCacheItem*> ItemsOf(const QString& aliasName) const;
    void Rename(TColumnsCacheItem& item, const QString& aliasName, const QString& tableName);
};
