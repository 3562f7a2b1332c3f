#pragma once

#include "lumbra/schema/items/Designable.h"
#include "lumbra/schema/items/SQLiteParts.h"

/// An ordinary table of SQLite, or a design for one.
/// Its lists of fields, indexes and triggers hold the SQLite classes of those items.
class TSQLiteTableInfo : public TBaseTableInfo, public TDesignable {
    Q_OBJECT
    Q_PROPERTY(TZentObjectListBase* ForeignKeys READ GetForeignKeys WRITE SetForeignKeys)
    Q_PROPERTY(TZentObjectListBase* UniqueConstraints READ GetUniqueConstraints WRITE SetUniqueConstraints)
    Q_PROPERTY(TZentObjectListBase* CheckConstraints READ GetCheckConstraints WRITE SetCheckConstraints)
    Q_PROPERTY(TIdentString PrimaryKeyConstraintName READ GetPrimaryKeyConstraintName WRITE SetPrimaryKeyConstraintName)
    Q_PROPERTY(QString PrimaryKeyConflictClause READ GetPrimaryKeyConflictClause WRITE SetPrimaryKeyConflictClause)
    Q_PROPERTY(TZentObjectListBase* PrimaryKeyColumns READ GetPrimaryKeyColumns WRITE SetPrimaryKeyColumns)
    Q_PROPERTY(QString GeneratedSQL READ GetGeneratedSQL)
    Q_PROPERTY(QString ChangeScript READ GetChangeScript WRITE SetChangeScript)
    Q_PROPERTY(bool WithoutRowID READ GetWithoutRowID WRITE SetWithoutRowID)

public:
    Q_INVOKABLE TSQLiteTableInfo();

    TZentObjectList<TSQLiteForeignKeyInfo>* GetForeignKeys() const { return &FForeignKeys; }
    void SetForeignKeys(const TZentObjectListBase* value) { FForeignKeys.CopyFrom(value); }
    TZentObjectList<TSQLiteUniqueConstraintInfo>* GetUniqueConstraints() const { return &FUniqueConstraints; }
    void SetUniqueConstraints(const TZentObjectListBase* value) { FUniqueConstraints.CopyFrom(value); }
    TZentObjectList<TSQLiteCheckConstraintInfo>* GetCheckConstraints() const { return &FCheckConstraints; }
    void SetCheckConstraints(const TZentObjectListBase* value) { FCheckConstraints.CopyFrom(value); }
    const QString& GetPrimaryKeyConstraintName() const { return FPrimaryKeyConstraintName; }
    void SetPrimaryKeyConstraintName(const QString& value)
    {
        ChangeProperty(FPrimaryKeyConstraintName, value, "PrimaryKeyConstraintName");
    }
    const QString& GetPrimaryKeyConflictClause() const { return FPrimaryKeyConflictClause; }
    void SetPrimaryKeyConflictClause(const QString& value)
    {
        ChangeProperty(FPrimaryKeyConflictClause, value, "PrimaryKeyConflictClause");
    }
    TZentObjectList<TSQLitePrimaryKeyFieldInfo>* GetPrimaryKeyColumns() const { return &FPrimaryKeyColumns; }
    void SetPrimaryKeyColumns(const TZentObjectListBase* value) { FPrimaryKeyColumns.CopyFrom(value); }
    bool GetWithoutRowID() const { return FWithoutRowID; }
    void SetWithoutRowID(bool value) { ChangeProperty(FWithoutRowID, value, "WithoutRowID"); }
    /// A virtual table keeps its data in it.
    bool GetIsShadow() const { return FIsShadow; }
    void SetIsShadow(bool value) { ChangeProperty(FIsShadow, value, "IsShadow"); }

    QList<TSQLiteFieldInfo*> SQLiteFields() const { return ItemsAs<TSQLiteFieldInfo>(GetFields()); }
    QList<TSQLiteIndexInfo*> SQLiteIndexes() const { return ItemsAs<TSQLiteIndexInfo>(GetIndexes()); }
    QList<TSQLiteTriggerInfo*> SQLiteTriggers() const { return ItemsAs<TSQLiteTriggerInfo>(GetTriggers()); }

    void Clear() override;
    void CopyProperties(const QObject* source) override;
    using TBaseTableInfo::NotifyPropertyChanged;
    void NotifyPropertyChanged(const QString& propertyName) override;

    /// The place of a primary key that is stored behind the columns; none for one that is written at its column.
    std::optional<std::size_t> UniquesBeforePrimaryKey;

protected:
    QString BuildDDL() const override;
    void FollowColumns(const TColumnChange& change) override;
    QString GenerateSQL() const override;
    std::optional<bool> WantsTemporary() const override { return GetIsTemporary(); }

private:
    mutable TItemList<TSQLiteForeignKeyInfo> FForeignKeys{*this, Notifying("ForeignKeys")};
    mutable TItemList<TSQLiteUniqueConstraintInfo> FUniqueConstraints{*this, Notifying("UniqueConstraints")};
    mutable TItemList<TSQLiteCheckConstraintInfo> FCheckConstraints{*this, Notifying("CheckConstraints")};
    QString FPrimaryKeyConstraintName;
    QString FPrimaryKeyConflictClause;
    mutable TItemList<TSQLitePrimaryKeyFieldInfo> FPrimaryKeyColumns{*this, Notifying("PrimaryKeyColumns")};
    bool FWithoutRowID = false;
    bool FIsShadow = false;
};

/// A view of SQLite, or a design for one.
/// Columns are the names that its definition declares, if any; AsClause is its query.
class TSQLiteViewInfo : public TBaseViewInfo, public TDesignable {
    Q_OBJECT
    Q_PROPERTY(TStringList* Columns READ GetColumns WRITE SetColumns)
    Q_PROPERTY(QString ColumnsDisplay READ GetColumnsDisplay)
    Q_PROPERTY(QString AsClause READ GetAsClause WRITE SetAsClause)
    Q_PROPERTY(TZentObjectListBase* Triggers READ GetTriggers WRITE SetTriggers)
    Q_PROPERTY(QString GeneratedSQL READ GetGeneratedSQL)
    Q_PROPERTY(QString ChangeScript READ GetChangeScript WRITE SetChangeScript)

public:
    Q_INVOKABLE TSQLiteViewInfo() : TDesignable(static_cast<TBaseViewInfo&>(*this)) {}

    TStringList* GetColumns() const { return &FColumns; }
    void SetColumns(const TStringList* value) { FColumns.SetFrom(value); }
    QString GetColumnsDisplay() const { return FColumns.GetDisplay(); }
    const QString& GetAsClause() const { return FAsClause; }
    void SetAsClause(const QString& value) { ChangeProperty(FAsClause, value, "AsClause"); }
    TZentObjectList<TSQLiteTriggerInfo>* GetTriggers() const { return &FTriggers; }
    void SetTriggers(const TZentObjectListBase* value) { FTriggers.CopyFrom(value); }

    void Clear() override;
    void CopyProperties(const QObject* source) override;
    using TBaseViewInfo::NotifyPropertyChanged;
    void NotifyPropertyChanged(const QString& propertyName) override;

    /// What the stored query reads, as it names them. Kept so that finding the references parses nothing.
    QStringList UsedTableNames;

protected:
    QString BuildDDL() const override;
    QString GenerateSQL() const override;
    std::optional<bool> WantsTemporary() const override { return GetIsTemporary(); }

private:
    mutable TColumnNames FColumns{Notifying("Columns", "ColumnsDisplay")};
    QString FAsClause;
    mutable TItemList<TSQLiteTriggerInfo> FTriggers{*this, Notifying("Triggers")};
};

/// A virtual table, or a design for one. Only its module knows what the arguments mean,
/// so the fields are those that the connection reports, and a design has none.
class TSQLiteVirtualTableInfo : public TMetadataBaseItem, public TDesignable {
    Q_OBJECT
    Q_PROPERTY(TIdentString TableName READ GetTableName WRITE SetTableName)
    Q_PROPERTY(TIdentString ModuleName READ GetModuleName WRITE SetModuleName)
    Q_PROPERTY(QString ModuleArguments READ GetModuleArguments WRITE SetModuleArguments)
    Q_PROPERTY(QString GeneratedSQL READ GetGeneratedSQL)
    Q_PROPERTY(QString ChangeScript READ GetChangeScript WRITE SetChangeScript)
    Q_PROPERTY(QString ChangeScript1 READ GetChangeScript1 WRITE SetChangeScript1)
    Q_PROPERTY(QString ChangeScript2 READ GetChangeScript2 WRITE SetChangeScript2)
    Q_PROPERTY(QString OldTableName READ GetOldTableName WRITE SetOldTableName)

public:
    Q_INVOKABLE TSQLiteVirtualTableInfo() : TDesignable(static_cast<TMetadataBaseItem&>(*this)) {}

    const QString& GetTableName() const { return FTableName; }
    void SetTableName(const QString& value) { ChangeProperty(FTableName, value, "TableName"); }
    const QString& GetModuleName() const { return FModuleName; }
    void SetModuleName(const QString& value) { ChangeProperty(FModuleName, value, "ModuleName"); }
    /// One argument a line.
    const QString& GetModuleArguments() const { return FModuleArguments; }
    void SetModuleArguments(const QString& value) { ChangeProperty(FModuleArguments, value, "ModuleArguments"); }
    /// The change script before and after the rows are copied, and the old table's name in between.
    const QString& GetChangeScript1() const { return FChangeScript1; }
    void SetChangeScript1(const QString& value) { ChangeProperty(FChangeScript1, value, "ChangeScript1"); }
    const QString& GetChangeScript2() const { return FChangeScript2; }
    void SetChangeScript2(const QString& value) { ChangeProperty(FChangeScript2, value, "ChangeScript2"); }
    const QString& GetOldTableName() const { return FOldTableName; }
    void SetOldTableName(const QString& value) { ChangeProperty(FOldTableName, value, "OldTableName"); }
    TZentObjectList<TBaseFieldInfo>* GetFields() const { return &FFields; }

    QString GetFullTableName() const { return FTableName; }
    QString GetNativeFullTableName() const { return FTableName; }
    QString GetName() const override { return FTableName; }
    void Clear() override;
    void CopyProperties(const QObject* source) override;
    using TMetadataBaseItem::NotifyPropertyChanged;
    void NotifyPropertyChanged(const QString& propertyName) override;

protected:
    QString BuildDDL() const override;
    QString GenerateSQL() const override;
    std::optional<bool> WantsTemporary() const override { return std::nullopt; }

private:
    QString FTableName;
    QString FModuleName;
    QString FModuleArguments;
    QString FChangeScript1;
    QString FChangeScript2;
    QString FOldTableName;
    mutable TItemList<TBaseFieldInfo> FFields{*this, Notifying("Fields")};
};
