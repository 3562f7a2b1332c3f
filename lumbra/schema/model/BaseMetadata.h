#pragma once

#include "lumbra/schema/items/BaseObjects.h"
#include "platform/rtl/Component.h"

/// Lists the objects that a refresh could not read. The refresh itself is complete, and the model usable.
class ESchemaReport : public Exception {
public:
    using Exception::Exception;
};

/// The tables or views of one model, which can also be found by name in constant time.
/// An item has its name by the first search after it was added; later only its case and quotes may change.
template <class T>
class TNamedItemList : public TItemList<T> {
public:
    explicit TNamedItemList(QObject& model) : TItemList<T>(model, {}, [this](T&, auto) { FByKey.reset(); }) {}

    /// Null when there is none.
    T* Find(const TQualifiedName& name) const
    {
        if (!FByKey) {
            FByKey.emplace();
            for (T* item : *this)
                FByKey->insert(ObjectKey(SplitObjectName(item->GetName())), item);
        }
        return FByKey->value(ObjectKey(name));
    }

private:
    mutable std::optional<QHash<QString, T*>> FByKey;
};

/// The list of a model's system tables.
/// It has a class of its own so that the object tree can tell it from the other lists.
class TSystemTableInfoList : public TItemList<TBaseTableInfo> {
    Q_OBJECT

public:
    explicit TSystemTableInfoList(QObject& model) : TItemList(model, TOwnership::RefersOnly) {}
};

/// The schema of one database of any kind. It owns its tables and views; a descendant reads them.
/// A name that is searched for may be quoted and have a schema, by default "main"; its case doesn't matter.
/// Searches answer null when there is no such object. Main thread only.
class TBaseMetadata : public TComponent {
    Q_OBJECT
    Q_PROPERTY(bool IncludeSystemTables READ GetIncludeSystemTables WRITE SetIncludeSystemTables)
    Q_PROPERTY(bool IgnoreRefreshErrors READ GetIgnoreRefreshErrors WRITE SetIgnoreRefreshErrors)
    Q_PROPERTY(TZentObjectListBase* Tables READ GetTables)
    Q_PROPERTY(TZentObjectListBase* UserTables READ GetUserTables)
    Q_PROPERTY(TSystemTableInfoList* SystemTables READ GetSystemTables)
    Q_PROPERTY(TZentObjectListBase* Views READ GetViews)

public:
    using TComponent::TComponent;

    bool GetIncludeSystemTables() const { return FIncludeSystemTables; }
    void SetIncludeSystemTables(bool value) { FIncludeSystemTables = value; }
    /// Switched off, each object that cannot be read is shown by itself, besides being in the report.
    bool GetIgnoreRefreshErrors() const { return FIgnoreRefreshErrors; }
    void SetIgnoreRefreshErrors(bool value) { FIgnoreRefreshErrors = value; }

    TNamedItemList<TBaseTableInfo>* GetTables() const { return &FTables; }
    TZentObjectList<TBaseTableInfo>* GetUserTables() const { return &FUserTables; }
    TSystemTableInfoList* GetSystemTables() const { return &FSystemTables; }
    TNamedItemList<TBaseViewInfo>* GetViews() const { return &FViews; }
    int GetIndexCount() const;
    /// Without those of views.
    int GetTriggerCount() const;

    TBaseTableInfo* FindTable(const QString& tableName) const { return FTables.Find(SplitObjectName(tableName)); }
    TBaseViewInfo* FindView(const QString& viewName) const { return FViews.Find(SplitObjectName(viewName)); }
    virtual TMetadataBaseItem* FindObject(const QString& objectName) const;
    /// Frees the item.
    void RemoveTable(TBaseTableInfo* table);

    virtual void Clear();
    /// Tries every object, and then raises ESchemaReport if some could not be read.
    virtual void Refresh() { RefreshSchema(); }

protected:
    void RefreshSchema();
    virtual void InternalRefreshSchema(QStringList& errors);
    virtual void RefreshTables(QStringList& /*errors*/) {}
    virtual void RefreshViews(QStringList& /*errors*/) {}
    /// Sorts the tables into the lists that only refer to them.
    void RefreshTableLists();
    virtual void ClearTableLists();
    virtual TZentObjectList<TBaseTableInfo>& ListFor(const TBaseTableInfo& table);

private:
    bool FIncludeSystemTables = false;
    bool FIgnoreRefreshErrors = true;
    mutable TNamedItemList<TBaseTableInfo> FTables{*this};
    mutable TNamedItemList<TBaseViewInfo> FViews{*this};
    mutable TItemList<TBaseTableInfo> FUserTables{*this, TOwnership::RefersOnly};
    mutable TSystemTableInfoList FSystemTables{*this};
};
