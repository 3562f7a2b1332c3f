#pragma once

#include "lumbra/schema/items/BaseObjects.h"

// What a table or a view of SQLite is made of. A conflict clause is the one word behind ON CONFLICT.

/// An entry of an index or a key: a column or an expression, never both.
/// Setting one of them empties the other.
class TSQLiteIndexFieldInfo : public TBaseIndexFieldInfo {
    Q_OBJECT
    Q_PROPERTY(QString Collate READ GetCollate WRITE SetCollate)
    Q_PROPERTY(QString Expression READ GetExpression WRITE SetExpression)

public:
    Q_INVOKABLE TSQLiteIndexFieldInfo() = default;

    const QString& GetCollate() const { return FCollate; }
    void SetCollate(const QString& value) { ChangeProperty(FCollate, value, "Collate"); }
    const QString& GetExpression() const { return FExpression; }
    void SetExpression(const QString& value);

    void SetFieldName(const QString& value) override;
    QString GetDisplay() const override;

private:
    QString FCollate;
    QString FExpression;
};

/// An entry of the primary key.
/// Autoincrement counts only for the sole entry, and only for a column of type INTEGER.
class TSQLitePrimaryKeyFieldInfo : public TSQLiteIndexFieldInfo {
    Q_OBJECT
    Q_PROPERTY(bool Autoincrement READ GetAutoincrement WRITE SetAutoincrement)

public:
    Q_INVOKABLE TSQLitePrimaryKeyFieldInfo() = default;

    bool GetAutoincrement() const { return FAutoincrement; }
    void SetAutoincrement(bool value) { ChangeProperty(FAutoincrement, value, "Autoincrement"); }

    void CopyProperties(const QObject* source) override;

    /// Stored as `id INTEGER PRIMARY KEY DESC`. Unlike `PRIMARY KEY(id DESC)` that is not the row id,
    /// so neither form may turn into the other.
    bool DescendsAtColumn = false;

private:
    bool FAutoincrement = false;
};

/// A column with the constraints that only a column can have.
/// Its part in keys and its checks are kept by the table.
class TSQLiteFieldInfo : public TBaseFieldInfo {
    Q_OBJECT
    Q_PROPERTY(TIdentString NotNullConstraintName READ GetNotNullConstraintName WRITE SetNotNullConstraintName)
    Q_PROPERTY(QString NotNullConflictClause READ GetNotNullConflictClause WRITE SetNotNullConflictClause)
    Q_PROPERTY(bool Unique READ GetUnique WRITE SetUnique)
    Q_PROPERTY(TIdentString UniqueConstraintName READ GetUniqueConstraintName WRITE SetUniqueConstraintName)
    Q_PROPERTY(QString UniqueConflictClause READ GetUniqueConflictClause WRITE SetUniqueConflictClause)
    Q_PROPERTY(TIdentString CollateConstraintName READ GetCollateConstraintName WRITE SetCollateConstraintName)
    Q_PROPERTY(QString CollateValue READ GetCollateValue WRITE SetCollateValue)
    Q_PROPERTY(TIdentString DefaultConstraintName READ GetDefaultConstraintName WRITE SetDefaultConstraintName)
    Q_PROPERTY(QString FKDisplay READ GetFKDisplay WRITE SetFKDisplay)

public:
    Q_INVOKABLE TSQLiteFieldInfo() = default;

    const QString& GetNotNullConstraintName() const { return FNotNullConstraintName; }
    void SetNotNullConstraintName(const QString& value)
    {
        ChangeProperty(FNotNullConstraintName, value, "NotNullConstraintName");
    }
    const QString& GetNotNullConflictClause() const { return FNotNullConflictClause; }
    void SetNotNullConflictClause(const QString& value)
    {
        ChangeProperty(FNotNullConflictClause, value, "NotNullConflictClause");
    }
    bool GetUnique() const { return FUnique; }
    void SetUnique(bool value) { ChangeProperty(FUnique, value, "Unique"); }
    const QString& GetUniqueConstraintName() const { return FUniqueConstraintName; }
    void SetUniqueConstraintName(const QString& value)
    {
        ChangeProperty(FUniqueConstraintName, value, "UniqueConstraintName");
    }
    const QString& GetUniqueConflictClause() const { return FUniqueConflictClause; }
    void SetUniqueConflictClause(const QString& value)
    {
        ChangeProperty(FUniqueConflictClause, value, "UniqueConflictClause");
    }
    const QString& GetCollateConstraintName() const { return FCollateConstraintName; }
    void SetCollateConstraintName(const QString& value)
    {
        ChangeProperty(FCollateConstraintName, value, "CollateConstraintName");
    }
    const QString& GetCollateValue() const { return FCollateValue; }
    void SetCollateValue(const QString& value) { ChangeProperty(FCollateValue, value, "CollateValue"); }
    const QString& GetDefaultConstraintName() const { return FDefaultConstraintName; }
    void SetDefaultConstraintName(const QString& value)
    {
        ChangeProperty(FDefaultConstraintName, value, "DefaultConstraintName");
    }
    /// The columns that the stored one refers to: "customers.id".
    const QString& GetFKDisplay() const { return FFKDisplay; }
    void SetFKDisplay(const QString& value) { FFKDisplay = value; }

private:
    QString FNotNullConstraintName;
    QString FNotNullConflictClause;
    bool FUnique = false;
    QString FUniqueConstraintName;
    QString FUniqueConflictClause;
    QString FCollateConstraintName;
    QString FCollateValue;
    QString FDefaultConstraintName;
    QString FFKDisplay;
};

/// An index made by CREATE INDEX; those that SQLite makes for keys have no item.
/// Where is the condition of a partial index.
class TSQLiteIndexInfo : public TBaseIndexInfo {
    Q_OBJECT
    Q_PROPERTY(bool Unique READ GetUnique WRITE SetUnique)
    Q_PROPERTY(QString Where READ GetWhere WRITE SetWhere)

public:
    Q_INVOKABLE TSQLiteIndexInfo() { GetIndexFields()->SetItemClass(TClass::Of<TSQLiteIndexFieldInfo>()); }

    bool GetUnique() const { return GetOptions().testFlag(ixUnique); }
    void SetUnique(bool value);
    const QString& GetWhere() const { return FWhere; }
    void SetWhere(const QString& value) { ChangeProperty(FWhere, value, "Where"); }

private:
    QString FWhere;
};

/// A trigger. Columns are those of UPDATE OF, and are emptied by any other event.
/// The body is the text between BEGIN and END.
class TSQLiteTriggerInfo : public TBaseTriggerInfo {
    Q_OBJECT
    Q_PROPERTY(TStringList* Columns READ GetColumns WRITE SetColumns)
    Q_PROPERTY(QString ColumnsDisplay READ GetColumnsDisplay)
    Q_PROPERTY(QString TriggerBody READ GetTriggerBody WRITE SetTriggerBody)
    Q_PROPERTY(QString WhenClause READ GetWhenClause WRITE SetWhenClause)
    Q_PROPERTY(QString DatabaseEvent READ GetDatabaseEvent WRITE SetDatabaseEvent)
    Q_PROPERTY(QString TriggerAction READ GetTriggerAction WRITE SetTriggerAction)
    Q_PROPERTY(QString WhenExpression READ GetWhenExpression WRITE SetWhenExpression)

public:
    Q_INVOKABLE TSQLiteTriggerInfo() = default;

    TStringList* GetColumns() const { return &FColumns; }
    void SetColumns(const TStringList* value) { FColumns.SetFrom(value); }
    QString GetColumnsDisplay() const { return FColumns.GetDisplay(); }
    const QString& GetTriggerBody() const { return FTriggerBody; }
    void SetTriggerBody(const QString& value) { ChangeProperty(FTriggerBody, value, "TriggerBody"); }
    /// BEFORE, AFTER or INSTEAD OF.
    const QString& GetWhenClause() const { return FWhenClause; }
    void SetWhenClause(const QString& value) { ChangeProperty(FWhenClause, value, "WhenClause"); }
    const QString& GetDatabaseEvent() const { return FDatabaseEvent; }
    void SetDatabaseEvent(const QString& value);
    /// FOR EACH ROW, or empty.
    const QString& GetTriggerAction() const { return FTriggerAction; }
    void SetTriggerAction(const QString& value) { ChangeProperty(FTriggerAction, value, "TriggerAction"); }
    const QString& GetWhenExpression() const { return FWhenExpression; }
    void SetWhenExpression(const QString& value) { ChangeProperty(FWhenExpression, value, "WhenExpression"); }

    void FollowColumns(const TColumnChange& change) { FColumns.Follow(change); }
    void CopyProperties(const QObject* source) override;

private:
    mutable TColumnNames FColumns{Notifying("Columns", "ColumnsDisplay")};
    QString FTriggerBody;
    QString FWhenClause;
    QString FDatabaseEvent;
    QString FTriggerAction;
    QString FWhenExpression;
};

/// A CHECK of a table.
/// One that was written at a column is held here too: SQLite treats both alike.
class TSQLiteCheckConstraintInfo : public TBaseConstraintInfo {
    Q_OBJECT
    Q_PROPERTY(QString Expression READ GetExpression WRITE SetExpression)

public:
    Q_INVOKABLE TSQLiteCheckConstraintInfo() = default;

    const QString& GetExpression() const { return FExpression; }
    void SetExpression(const QString& value) { ChangeProperty(FExpression, value, "Expression"); }

private:
    QString FExpression;
};

/// A UNIQUE that stands behind the columns.
/// One that is written at a column is a property of that column.
class TSQLiteUniqueConstraintInfo : public TBaseConstraintInfo {
    Q_OBJECT
    Q_PROPERTY(TZentObjectListBase* Fields READ GetFields WRITE SetFields)
    Q_PROPERTY(QString FieldsDisplay READ GetFieldsDisplay)
    Q_PROPERTY(QString ConflictClause READ GetConflictClause WRITE SetConflictClause)

public:
    Q_INVOKABLE TSQLiteUniqueConstraintInfo() = default;

    TZentObjectList<TSQLiteIndexFieldInfo>* GetFields() const { return &FFields; }
    void SetFields(const TZentObjectListBase* value) { FFields.CopyFrom(value); }
    QString GetFieldsDisplay() const { return GetEntriesDisplay(FFields); }
    const QString& GetConflictClause() const { return FConflictClause; }
    void SetConflictClause(const QString& value) { ChangeProperty(FConflictClause, value, "ConflictClause"); }

private:
    mutable TItemList<TSQLiteIndexFieldInfo> FFields{*this, Notifying("Fields", "FieldsDisplay")};
    QString FConflictClause;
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
    Q_PROPERTY(QString OnDeleteAction READ GetOnDeleteAction WRITE SetOnDeleteAction)
    Q_PROPERTY(QString OnUpdateAction READ GetOnUpdateAction WRITE SetOnUpdateAction)
    Q_PROPERTY(QString MatchIdentifier READ GetMatchIdentifier WRITE SetMatchIdentifier)
    Q_PROPERTY(QString Deferrable READ GetDeferrable WRITE SetDeferrable)
    Q_PROPERTY(QString Initially READ GetInitially WRITE SetInitially)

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
    const QString& GetOnDeleteAction() const { return FOnDeleteAction; }
    void SetOnDeleteAction(const QString& value) { ChangeProperty(FOnDeleteAction, value, "OnDeleteAction"); }
    const QString& GetOnUpdateAction() const { return FOnUpdateAction; }
    void SetOnUpdateAction(const QString& value) { ChangeProperty(FOnUpdateAction, value, "OnUpdateAction"); }
    const QString& GetMatchIdentifier() const { return FMatchIdentifier; }
    void SetMatchIdentifier(const QString& value) { ChangeProperty(FMatchIdentifier, value, "MatchIdentifier"); }
    const QString& GetDeferrable() const { return FDeferrable; }
    void SetDeferrable(const QString& value) { ChangeProperty(FDeferrable, value, "Deferrable"); }
    const QString& GetInitially() const { return FInitially; }
    void SetInitially(const QString& value) { ChangeProperty(FInitially, value, "Initially"); }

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
    QString FOnDeleteAction;
    QString FOnUpdateAction;
    QString FMatchIdentifier;
    QString FDeferrable;
    QString FInitially;
    QStringList FImpliedParentKey;
};

/// The REFERENCES of a single column, as the editor of a column shows it.
/// A model never holds one: it makes a TSQLiteForeignKeyInfo of every key.
class TSQLiteColumnForeignKeyInfo : public TBaseConstraintInfo {
    Q_OBJECT
    Q_PROPERTY(TIdentString ParentTableName READ GetParentTableName WRITE SetParentTableName)
    Q_PROPERTY(TIdentString ParentColumn READ GetParentColumn WRITE SetParentColumn)
    Q_PROPERTY(QString OnDeleteAction READ GetOnDeleteAction WRITE SetOnDeleteAction)
    Q_PROPERTY(QString OnUpdateAction READ GetOnUpdateAction WRITE SetOnUpdateAction)
    Q_PROPERTY(QString MatchIdentifier READ GetMatchIdentifier WRITE SetMatchIdentifier)
    Q_PROPERTY(QString Deferrable READ GetDeferrable WRITE SetDeferrable)
    Q_PROPERTY(QString Initially READ GetInitially WRITE SetInitially)

public:
    Q_INVOKABLE TSQLiteColumnForeignKeyInfo() = default;

    const QString& GetParentTableName() const { return FParentTableName; }
    void SetParentTableName(const QString& value) { ChangeProperty(FParentTableName, value, "ParentTableName"); }
    const QString& GetParentColumn() const { return FParentColumn; }
    void SetParentColumn(const QString& value) { ChangeProperty(FParentColumn, value, "ParentColumn"); }
    const QString& GetOnDeleteAction() const { return FOnDeleteAction; }
    void SetOnDeleteAction(const QString& value) { ChangeProperty(FOnDeleteAction, value, "OnDeleteAction"); }
    const QString& GetOnUpdateAction() const { return FOnUpdateAction; }
    void SetOnUpdateAction(const QString& value) { ChangeProperty(FOnUpdateAction, value, "OnUpdateAction"); }
    const QString& GetMatchIdentifier() const { return FMatchIdentifier; }
    void SetMatchIdentifier(const QString& value) { ChangeProperty(FMatchIdentifier, value, "MatchIdentifier"); }
    const QString& GetDeferrable() const { return FDeferrable; }
    void SetDeferrable(const QString& value) { ChangeProperty(FDeferrable, value, "Deferrable"); }
    const QString& GetInitially() const { return FInitially; }
    void SetInitially(const QString& value) { ChangeProperty(FInitially, value, "Initially"); }

private:
    QString FParentTableName;
    QString FParentColumn;
    QString FOnDeleteAction;
    QString FOnUpdateAction;
    QString FMatchIdentifier;
    QString FDeferrable;
    QString FInitially;
};
