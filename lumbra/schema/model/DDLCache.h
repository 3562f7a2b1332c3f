#pragma once

#include "lumbra/schema/items/Designable.h"

#include <QHash>

#include <deque>

class TDLSQLiteDatabase;

/// The kinds of rows that a master table has, and the two kinds of its tables.
enum class TDDLItemType { Table, VirtualTable, View, Index, Trigger };

/// One row of a master table, and what follows from it without parsing.
/// The reading that holds it owns it; the indexes and triggers are items of the same reading. Names are bare.
struct TDDLItem {
    TQualifiedName GetQualifiedName() const { return {DatabaseName, Name}; }
    /// As the user sees it: "customers", "temp.[my table]"; for indexes and triggers never with a schema.
    QString GetShortName() const;
    bool IsTableOrView() const { return ItemType != TDDLItemType::Index && ItemType != TDDLItemType::Trigger; }
    bool IsSystem() const;
    /// Also compares the indexes and triggers, in their order.
    bool Equals(const TDDLItem& other) const;
    TStoredObject GetStoredObject() const;

    TDDLItemType ItemType = TDDLItemType::Table;
    QString DatabaseName;
    QString Name;
    QString TableName;
    /// Empty for an index that SQLite made for a key.
    QString SQL;
    /// The stored text is no valid UTF-8, so SQL would make something else.
    bool IsGarbled = false;

    /// Of a virtual table.
    QString ModuleName = {};
    /// A virtual table keeps its data in it.
    bool IsShadow = false;
    QList<const TDDLItem*> Indexes = {};
    QList<const TDDLItem*> Triggers = {};
};

/// One reading of the master tables of all schemas of a connection, in the order of their rows.
/// It never changes and doesn't keep the connection. Main thread only.
class TDDLInternalCache {
public:
    Q_DISABLE_COPY_MOVE(TDDLInternalCache)
    TDDLInternalCache() = default;
    /// Raises when a master table cannot be read: a locked file must not pass for an empty one.
    explicit TDDLInternalCache(TDLSQLiteDatabase& database);

    const std::deque<TDDLItem>& Items() const { return FItems; }
    /// A table, virtual table or view, which share their names; null when there is none.
    const TDDLItem* Find(const TQualifiedName& name) const { return FObjects.value(ObjectKey(name)); }
    /// One message for each index or trigger whose table is missing.
    const QStringList& Orphans() const { return FOrphans; }

private:
    void ReadDatabase(TDLSQLiteDatabase& database, const QString& databaseName);
    void AddItem(TDDLItem item);
    TDDLItem* FindOwner(const TDDLItem& item) const;
    void Attach(const TDDLItem& item);
    void DetectShadowTables(TDLSQLiteDatabase& database);

    QStringList FDatabaseNames;
    std::deque<TDDLItem> FItems;
    QHash<QString, TDDLItem*> FObjects;
    QStringList FOrphans;
};

/// The last two readings of a connection's schemas, and which tables and views differ between them.
/// Its model owns it. All items stay valid until the next Refresh or Clear. Main thread only.
class TDDLCache {
public:
    using TItems = QList<const TDDLItem*>;

    /// A connection that is null or closed has no objects. After a failure everything is as it was.
    void Refresh(TDLSQLiteDatabase* database);
    void Clear();

    /// An object that has changed its kind is both deleted and added.
    const TItems& GetAdded() const { return FAdded; }
    const TItems& GetDeleted() const { return FDeleted; }
    /// Also those of which only an index or a trigger has changed.
    const TItems& GetModified() const { return FModified; }
    /// The orphans that the reading before did not have.
    QStringList GetNewOrphans() const;

    /// By a display name that may have a schema. Null when there is none.
    const TDDLItem* GetTableDDL(const QString& fullName) const;
    const TDDLItem* GetViewDDL(const QString& fullName) const;

    enum class TSystemTables { Skip, Include };
    /// Display names without the schema, whose own name may be quoted or empty.
    QStringList GetTableNames(const QString& databaseName, TSystemTables systemTables) const;
    QStringList GetViewNames(const QString& databaseName) const;
    QStringList GetVirtualTableNames(const QString& databaseName) const;

private:
    void FindChanges();
    QStringList GetNames(const QString& databaseName, TDDLItemType type, TSystemTables systemTables) const;

    std::unique_ptr<TDDLInternalCache> FOld = std::make_unique<TDDLInternalCache>();
    std::unique_ptr<TDDLInternalCache> FCurrent = std::make_unique<TDDLInternalCache>();
    TItems FAdded;
    TItems FDeleted;
    TItems FModified;
};
