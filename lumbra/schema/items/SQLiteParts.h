#pragma once

#include "lumbra/schema/items/BaseObjects.h"

// What a table or a view of SQLite is made of. A conflict clause is the one word behind ON CONFLICT.

/// An entry of an index or a key: a column or an expression, never both.
/// Setting one of them empties the other.
class TSQLiteIndexFieldInfo : public TBaseIndexFieldInfo {
    Q_OBJECT
    PUBLISHED(QString, Collate)
    Q_PROPERTY(QString Expression READ GetExpression WRITE SetExpression)

public:
    Q_INVOKABLE TSQLiteIndexFieldInfo() = default;

    const QString& GetExpression() const { return FExpression; }
    void SetExpression(const QString& value);

    void SetFieldName(const QString& value) override;
    QString GetDisplay() const override;

private:
    QString FExpression;
};

/// An entry of the primary key.
/// Autoincrement counts only for the sole entry, and only for a column of type INTEGER.
class TSQLitePrimaryKeyFieldInfo : public TSQLiteIndexFieldInfo {
    Q_OBJECT
    PUBLISHED(bool, Autoincrement)

public:
    Q_INVOKABLE TSQLitePrimaryKeyFieldInfo() = default;

    void CopyProperties(const QObject* source) override;

    /// Stored as `id INTEGER PRIMARY KEY DESC`. Unlike `PRIMARY KEY(id DESC)` that is not the row id,
    /// so neither form may turn into the other.
    bool DescendsAtColumn = false;
};

/// A column with the constraints that only a column can have.
/// Its part in keys and its checks are kept by the table.
class TSQLiteFieldInfo : public TBaseFieldInfo {
    Q_OBJECT
    PUBLISHED(TIdentString, NotNullConstraintName)
    PUBLISHED(QString, NotNullConflictClause)
    PUBLISHED(bool, Unique)
    PUBLISHED(TIdentString, UniqueConstraintName)
    PUBLISHED(QString, UniqueConflictClause)
    PUBLISHED(TIdentString, CollateConstraintName)
    PUBLISHED(QString, CollateValue)
    PUBLISHED(TIdentString, DefaultConstraintName)
    Q_PROPERTY(QString FKDisplay READ GetFKDisplay WRITE SetFKDisplay)

public:
    Q_INVOKABLE TSQLiteFieldInfo() = default;

    /// The columns that the stored one refers to: "customers.id".
    const QString& GetFKDisplay() const { return FFKDisplay; }
    void SetFKDisplay(const QString& value) { FFKDisplay = value; }

private:
    QString FFKDisplay;
};

/// An index made by CREATE INDEX; those that SQLite makes for keys have no item.
/// Where is the condition of a partial index.
class TSQLiteIndexInfo : public TBaseIndexInfo {
    Q_OBJECT
    Q_PROPERTY(bool Unique READ GetUnique WRITE SetUnique)
    PUBLISHED(QString, Where)

public:
    Q_INVOKABLE TSQLiteIndexInfo() { GetIndexFields()->SetItemClass(TClass::Of<TSQLiteIndexFieldInfo>()); }

    bool GetUnique() const { return GetOptions().testFlag(ixUnique); }
    void SetUnique(bool value);
};

/// A trigger. Columns are those of UPDATE OF, and are emptied by any other event.
/// The body is the text between BEGIN and END.
class TSQLiteTriggerInfo : public TBaseTriggerInfo {
    Q_OBJECT
    Q_PROPERTY(TStringList* Columns READ GetColumns WRITE SetColumns)
    Q_PROPERTY(QString ColumnsDisplay READ GetColumnsDisplay)
    PUBLISHED(QString, TriggerBody)
    /// BEFORE, AFTER or INSTEAD OF.
    PUBLISHED(QString, WhenClause)
    Q_PROPERTY(QString DatabaseEvent READ GetDatabaseEvent WRITE SetDatabaseEvent)
    /// FOR EACH ROW, or empty.
    PUBLISHED(QString, TriggerAction)
    PUBLISHED(QString, WhenExpression)

public:
    Q_INVOKABLE TSQLiteTriggerInfo() = default;

    TStringList* GetColumns() const { return &FColumns; }
    void SetColumns(const TStringList* value) { FColumns.SetFrom(value); }
    QString GetColumnsDisplay() const { return FColumns.GetDisplay(); }
    const QString& GetDatabaseEvent() const { return FDatabaseEvent; }
    void SetDatabaseEvent(const QString& value);

    void FollowColumns(const TColumnChange& change) { FColumns.Follow(change); }
    void CopyProperties(const QObject* source) override;

private:
    mutable TColumnNames FColumns{Notifying("Columns", "ColumnsDisplay")};
    QString FDatabaseEvent;
};

/// A CHECK of a table.
/// One that was written at a column is held here too: SQLite treats both alike.
class TSQLiteCheckConstraintInfo : public TBaseConstraintInfo {
    Q_OBJECT
    PUBLISHED(QString, Expression)

public:
    Q_INVOKABLE TSQLiteCheckConstraintInfo() = default;
};

/// A UNIQUE that stands behind the columns.
/// One that is written at a column is a property of that column.
class TSQLiteUniqueConstraintInfo : public TBaseConstraintInfo {
    Q_OBJECT
    Q_PROPERTY(TZentObjectListBase* Fields READ GetFields WRITE SetFields)
    Q_PROPERTY(QString FieldsDisplay READ GetFieldsDisplay)
    PUBLISHED(QString, ConflictClause)

public:
    Q_INVOKABLE TSQLiteUniqueConstraintInfo() = default;

    TZentObjectList<TSQLiteIndexFieldInfo>* GetFields() const { return &FFields; }
    void SetFields(const TZentObjectListBase* value) { FFields.CopyFrom(value); }
    QString GetFieldsDisplay() const { return GetEntriesDisplay(FFields); }

private:
    mutable TItemList<TSQLiteIndexFieldInfo> FFields{*this, Notifying("Fields", "FieldsDisplay")};
};

/// A foreign key of a table, wherever it was written.
/// The parent is a table of the same schema, so its name is bare.
class TSQLiteForeignKeyInfo : public TBaseConstraintInfo {
    Q_OBJECT
    Q_PROPERTY(TIdentString ParentTableName READ GetParentTableName WRITE SetParentTableName)
    Q_PROPERTY(TStringList* ChildKey READ GetChildKey WRITE SetChildKey)
    Q_PROPERTY(TStringList* ParentKey READ GetParentKey WRITE SetParentKey)
    Q_PROPERTY(QString ChildKeyDisplay READ GetChildKeyDisplay)
    Q_PROPERTY(QString ParentKeyDisplay READ GetParentKeyDisplay)
    PUBLISHED(QString, OnDeleteAction)
    PUBLISHED(QString, OnUpdateAction)
    PUBLISHED(QString, MatchIdentifier)
    PUBLISHED(QString, Deferrable)
    PUBLISHED(QString, Initially)

public:
    Q_INVOKABLE TSQLiteForeignKeyInfo() = default;

    const QString& GetParentTableName() const { return FParentTableName; }
    void SetParentTableName(const QString& value);
    TStringList* GetChildKey() const { return &FChildKey; }
    void SetChildKey(const TStringList* value) { FChildKey.SetFrom(value); }
    QString GetChildKeyDisplay() const { return FChildKey.GetDisplay(); }
    TStringList* GetParentKey() const { return &FParentKey; }
    void SetParentKey(const TStringList* value) { FParentKey.SetFrom(value); }
    QString GetParentKeyDisplay() const { return FParentKey.GetDisplay(); }

    /// True for a key that names no parent columns, and so means the parent's primary key whatever that becomes.
    bool ImpliesParentKey() const { return FParentKey.IsEmpty() || FParentKey.Lines() == FImpliedParentKey; }
    /// Shows those columns in ParentKey; for as long as they are left alone, they are not written into SQL.
    void SetImpliedParentKey(const QStringList& columns);

    void FollowColumns(const TColumnChange& change) { FChildKey.Follow(change); }
    void CopyProperties(const QObject* source) override;

private:
    QString FParentTableName;
    mutable TColumnNames FChildKey{Notifying("ChildKey", "ChildKeyDisplay")};
    mutable TColumnNames FParentKey{Notifying("ParentKey", "ParentKeyDisplay")};
    QStringList FImpliedParentKey;
};

/// The REFERENCES of a single column, as the editor of a column shows it.
/// A model never holds one: it makes a TSQLiteForeignKeyInfo of every key.
class TSQLiteColumnForeignKeyInfo : public TBaseConstraintInfo {
    Q_OBJECT
    PUBLISHED(TIdentString, ParentTableName)
    PUBLISHED(TIdentString, ParentColumn)
    PUBLISHED(QString, OnDeleteAction)
    PUBLISHED(QString, OnUpdateAction)
    PUBLISHED(QString, MatchIdentifier)
    PUBLISHED(QString, Deferrable)
    PUBLISHED(QString, Initially)

public:
    Q_INVOKABLE TSQLiteColumnForeignKeyInfo() = default;
};
