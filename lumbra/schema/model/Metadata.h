#pragma once

#include "lumbra/core/threads/Async.h"
#include "lumbra/schema/items/SQLiteObjects.h"
#include "lumbra/schema/model/BaseMetadata.h"
#include "lumbra/schema/model/DDLCache.h"
#include "lumbra/sqlite/DatabaseExt.h"

/// A foreign key, and the table that has it.
struct TTableReference {
    TSQLiteTableInfo* Table;
    TSQLiteForeignKeyInfo* Key;
};

/// The schemas of one SQLite connection, which it follows by itself. A refresh parses only what has changed, and
/// fills a changed object in place, so references to tables and views stay valid while these exist.
/// When it refreshes by itself, a report of unreadable objects goes to the program's exception handler: the opening
/// or the statement that caused the refresh has not failed. Main thread only.
class TDLSQLiteMetadata : public TBaseMetadata {
    Q_OBJECT
    Q_PROPERTY(TDLSQLiteDatabaseExt* Database READ GetDatabase WRITE SetDatabase)
    Q_PROPERTY(QString AliasName READ GetAliasName)
    Q_PROPERTY(DatabaseEnums::TDatabaseStatus Status READ GetStatus)
    Q_PROPERTY(TZentObjectListBase* VirtualTables READ GetVirtualTables)
    Q_PROPERTY(TZentObjectListBase* ShadowTables READ GetShadowTables)
    Q_PROPERTY(QString DDL READ GetDDL)
    Q_PROPERTY(bool Modified READ GetModified)
    Q_PROPERTY(TNotifyEvent BeforeRefresh MEMBER BeforeRefresh)
    Q_PROPERTY(TNotifyEvent AfterRefresh MEMBER AfterRefresh)
    Q_PROPERTY(TNotifyEvent OnRenameAlias MEMBER OnRenameAlias)
    Q_PROPERTY(TNotifyEvent OnChange MEMBER OnChange)

public:
    Q_INVOKABLE explicit TDLSQLiteMetadata(QObject* owner = nullptr) : TBaseMetadata(owner) {}
    ~TDLSQLiteMetadata() override;

    /// Not owned. Another one empties the model, which is filled when that connects.
    TDLSQLiteDatabaseExt* GetDatabase() const { return FDatabase; }
    void SetDatabase(TDLSQLiteDatabaseExt* value);
    QString GetAliasName() const { return FDatabase ? FDatabase->GetAliasName() : QString(); }
    TDatabaseStatus GetStatus() const { return FDatabase ? FDatabase->GetStatus() : dsUnavailable; }
    TNamedItemList<TSQLiteVirtualTableInfo>* GetVirtualTables() const { return &FVirtualTables; }
    TZentObjectList<TBaseTableInfo>* GetShadowTables() const { return &FShadowTables; }
    /// The stored texts of all objects, each behind those that it needs. Built when it is asked for.
    const QString& GetDDL() const;
    /// The last refresh found a difference.
    bool GetModified() const { return FModified; }

    /// AfterRefresh also fires after a failure.
    TNotifyEvent BeforeRefresh, AfterRefresh, OnRenameAlias;
    /// The schema or the data have changed; the model is up to date by then.
    TNotifyEvent OnChange;

    void Refresh() override;
    void Clear() override;
    /// Calls nest. Between them the model neither refreshes by itself nor fires OnChange.
    void BeginUpdate() { ++FLockCount; }
    void EndUpdate();
    /// Does the work between the two, also when it fails.
    void Update(const std::function<void()>& work);

    TMetadataBaseItem* FindObject(const QString& objectName) const override;
    /// The stored text; empty when there is no such object.
    QString GetTableDDL(const QString& fullName) const;
    QString GetViewDDL(const QString& fullName) const;
    /// The display names in one schema, without that schema.
    QStringList GetTableNames(const QString& databaseName, TDDLCache::TSystemTables systemTables) const;
    QStringList GetViewNames(const QString& databaseName) const { return FDDLCache.GetViewNames(databaseName); }
    QStringList GetVirtualTableNames(const QString& databaseName) const;

    /// The foreign keys of other tables that point to this one and, if one is named, to that column of it.
    QList<TTableReference> GetReferences(const QString& tableName, const QString& fieldName = {}) const;
    int GetReferenceCount(const QString& tableName, const QString& fieldName = {}) const;

    Q_INVOKABLE void DatabaseAfterConnect(QObject* Sender);
    Q_INVOKABLE void DatabaseBeforeDisconnect(QObject* Sender);
    Q_INVOKABLE void DatabaseRenameAlias(QObject* Sender);
    Q_INVOKABLE void DatabaseChange(QObject* Sender);

protected:
    void Notification(QObject* removed) override;
    void InternalRefreshSchema(QStringList& errors) override;
    void RefreshTables(QStringList& errors) override;
    void RefreshViews(QStringList& errors) override;
    void ClearTableLists() override;
    TZentObjectList<TBaseTableInfo>& ListFor(const TBaseTableInfo& table) override;

private:
    void ReadChanges();
    template <class Object, class Listed>
    void RefreshObjects(TNamedItemList<Listed>& list, TDDLItemType type, QStringList& errors);
    void RefreshForeignKeys();
    QList<QObject*> FindUsedObjects(const TSQLiteViewInfo& view) const;
    void RefreshViewReferences();
    TMetadataBaseItem* FindObject(const TQualifiedName& name) const;
    QString BuildSchemaDDL() const;
    void RefreshAndReport();
    void FollowChanges();

    TDLSQLiteDatabaseExt* FDatabase = nullptr;
    mutable TNamedItemList<TSQLiteVirtualTableInfo> FVirtualTables{*this};
    mutable TItemList<TBaseTableInfo> FShadowTables{*this, TOwnership::RefersOnly};
    mutable std::optional<QString> FDDL;
    TDDLCache FDDLCache;
    /// The connection's versions at the last refresh; no schema version before the first.
    std::optional<QString> FSchemaVersion;
    QString FDataVersion;
    qint64 FTotalChanges = 0;
    int FLockCount = 0;
    bool FModified = false;
    bool FRefreshing = false;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};

/// The model that an item or one of its lists belongs to, or that the object is. Null for anything else.
TDLSQLiteMetadata* GetOwningMetadata(QObject* object);
/// The table, view or virtual table that an item or a list belongs to, or that the object is. Null for anything else.
TMetadataBaseItem* GetSchemaObject(QObject* object);
