#pragma once

#include "lumbra/schema/items/Columns.h"
#include "platform/data/IndexDefs.h"

// Indexes, triggers, views and tables as every kind of database has them. Writing a list property copies the items.

/// An index of a table, which owns it.
/// One that has lost all its columns stays, so that it never goes unnoticed.
class TBaseIndexInfo : public TMetadataBaseItem {
    Q_OBJECT
    Q_PROPERTY(TIdentString IndexName READ GetIndexName WRITE SetIndexName)
    Q_PROPERTY(TZentObjectListBase* IndexFields READ GetIndexFields WRITE SetIndexFields)
    Q_PROPERTY(QString IndexFieldsDisplay READ GetIndexFieldsDisplay)

public:
    Q_INVOKABLE TBaseIndexInfo() = default;

    const QString& GetIndexName() const { return FIndexName; }
    void SetIndexName(const QString& value) { ChangeProperty(FIndexName, value, "IndexName"); }
    TZentObjectList<TBaseIndexFieldInfo>* GetIndexFields() const { return &FIndexFields; }
    void SetIndexFields(const TZentObjectListBase* value) { FIndexFields.CopyFrom(value); }
    QString GetIndexFieldsDisplay() const { return GetEntriesDisplay(FIndexFields); }
    TIndexOptions GetOptions() const { return FOptions; }
    void SetOptions(TIndexOptions value) { ChangeProperty(FOptions, value, "Options"); }
    /// "PRIMARY KEY", "UNIQUE" or empty.
    QString OptionsStr() const;

    QString GetName() const override { return FIndexName; }
    int GetSortOrder() const override { return 3; }
    void Clear() override;

private:
    QString FIndexName;
    mutable TItemList<TBaseIndexFieldInfo> FIndexFields{*this, Notifying("IndexFields", "IndexFieldsDisplay")};
    TIndexOptions FOptions;
};

/// A trigger of a table or a view, which owns it.
/// A temporary one may belong to an object that is not.
class TBaseTriggerInfo : public TMetadataBaseItem {
    Q_OBJECT
    Q_PROPERTY(TIdentString TriggerName READ GetTriggerName WRITE SetTriggerName)
    Q_PROPERTY(bool IsTemporary READ GetIsTemporary WRITE SetIsTemporary)

public:
    Q_INVOKABLE TBaseTriggerInfo() = default;

    const QString& GetTriggerName() const { return FTriggerName; }
    void SetTriggerName(const QString& value) { ChangeProperty(FTriggerName, value, "TriggerName"); }
    bool GetIsTemporary() const { return FIsTemporary; }
    void SetIsTemporary(bool value) { ChangeProperty(FIsTemporary, value, "IsTemporary"); }

    QString GetName() const override { return FTriggerName; }
    int GetSortOrder() const override { return 4; }
    void Clear() override;

private:
    QString FTriggerName;
    bool FIsTemporary = false;
};

/// A view; its model owns it.
/// The fields are the columns of its result, and none while its query cannot be run.
class TBaseViewInfo : public TMetadataBaseItem {
    Q_OBJECT
    Q_PROPERTY(TIdentString ViewName READ GetViewName WRITE SetViewName)
    Q_PROPERTY(bool IsTemporary READ GetIsTemporary WRITE SetIsTemporary)

public:
    Q_INVOKABLE TBaseViewInfo() = default;

    const QString& GetViewName() const { return FViewName; }
    void SetViewName(const QString& value) { ChangeProperty(FViewName, value, "ViewName"); }
    bool GetIsTemporary() const { return FIsTemporary; }
    void SetIsTemporary(bool value) { ChangeProperty(FIsTemporary, value, "IsTemporary"); }
    TZentObjectList<TBaseFieldInfo>* GetFields() const { return &FFields; }
    QStringList GetFieldNames() const;

    virtual QString GetFullViewName() const { return FViewName; }
    virtual QString GetNativeFullViewName() const { return FViewName; }
    QString GetName() const override { return FViewName; }
    int GetSortOrder() const override { return 2; }
    void Clear() override;

private:
    QString FViewName;
    bool FIsTemporary = false;
    mutable TItemList<TBaseFieldInfo> FFields{*this, Notifying("Fields")};
};

/// A table; its model owns it.
/// Renaming or deleting a column reaches the entries that stand for it. Writing Fields as a whole deletes none.
class TBaseTableInfo : public TMetadataBaseItem {
    Q_OBJECT
    Q_PROPERTY(TZentObjectListBase* Fields READ GetFields WRITE SetFields)
    Q_PROPERTY(TZentObjectListBase* Indexes READ GetIndexes WRITE SetIndexes)
    Q_PROPERTY(TIdentString TableName READ GetTableName WRITE SetTableName)
    Q_PROPERTY(TZentObjectListBase* Triggers READ GetTriggers WRITE SetTriggers)
    Q_PROPERTY(bool IsTemporary READ GetIsTemporary WRITE SetIsTemporary)

public:
    Q_INVOKABLE TBaseTableInfo();

    /// Both fire before indexes and keys follow the column.
    TRenameEvent OnFieldRename;
    TMethodOf<QObject*, const QString&> OnFieldDelete;

    TZentObjectList<TBaseFieldInfo>* GetFields() const { return &FFields; }
    void SetFields(const TZentObjectListBase* value);
    TZentObjectList<TBaseIndexInfo>* GetIndexes() const { return &FIndexes; }
    void SetIndexes(const TZentObjectListBase* value) { FIndexes.CopyFrom(value); }
    const QString& GetTableName() const { return FTableName; }
    void SetTableName(const QString& value) { ChangeProperty(FTableName, value, "TableName"); }
    TZentObjectList<TBaseTriggerInfo>* GetTriggers() const { return &FTriggers; }
    void SetTriggers(const TZentObjectListBase* value) { FTriggers.CopyFrom(value); }
    bool GetIsTemporary() const { return FIsTemporary; }
    void SetIsTemporary(bool value) { ChangeProperty(FIsTemporary, value, "IsTemporary"); }
    bool GetIsSystemTable() const { return FIsSystemTable; }
    void SetIsSystemTable(bool value) { ChangeProperty(FIsSystemTable, value, "IsSystemTable"); }

    /// The name may be quoted. Null when there is none.
    TBaseFieldInfo* FieldByName(const QString& fieldName) const;
    QStringList GetFieldNames() const;

    virtual QString GetFullTableName() const { return FTableName; }
    virtual QString GetNativeFullTableName() const { return FTableName; }
    QString GetName() const override { return FTableName; }
    int GetSortOrder() const override { return 1; }
    void Clear() override;

protected:
    virtual void FollowColumns(const TColumnChange& change);

private:
    void FieldCameOrWent(TBaseFieldInfo& field, TZentCollectionNotification action);
    void FieldRenamed(QObject* sender, const QString& oldName, const QString& newName);

    mutable TItemList<TBaseFieldInfo> FFields;
    mutable TItemList<TBaseIndexInfo> FIndexes{*this, Notifying("Indexes")};
    QString FTableName;
    mutable TItemList<TBaseTriggerInfo> FTriggers{*this, Notifying("Triggers")};
    bool FIsTemporary = false;
    bool FIsSystemTable = false;
    const TRenameEvent FRenameHandler{this, &TBaseTableInfo::FieldRenamed};
    bool FRefilling = false;
};
