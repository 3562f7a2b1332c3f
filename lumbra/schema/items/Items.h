#pragma once

#include "lumbra/core/objects/Collections.h"
#include "lumbra/core/objects/NotifyProperty.h"
#include "lumbra/schema/items/Identifier.h"

#include <QPointer>

/// Base of all schema items. The list that holds an item owns it; a clone knows the same owner without being
/// in its list, which is how a design finds its model. Every setter notifies. Main thread only.
class TCloneableItem : public TNotifyPropertyChanged, public ICopyProperties {
    Q_OBJECT
    Q_INTERFACES(ICopyProperties)

public:
    Q_INVOKABLE TCloneableItem() = default;

    /// The table, view, index, constraint or model whose list holds the item.
    QObject* GetOwner() const { return FOwner; }
    void SetOwner(QObject* value) { ChangeProperty(FOwner, value, "Owner"); }
    void CopyProperties(const QObject* source) override;

protected:
    /// For a list of this item: notifies its property, and the one that shows it as text.
    std::function<void()> Notifying(const char* propertyName, const char* displayName = nullptr);

private:
    QPointer<QObject> FOwner;
};

/// The side of a TItemList that can be asked without knowing the class of its items.
/// The object tree selects lists too, and needs to know whose they are.
class IItemList {
public:
    virtual ~IItemList() = default;
    virtual QObject* GetOwner() const = 0;
};

/// A list that is a member of a schema item or a model. It tells the items that it owns who their owner is,
/// and the owner about every change, also inside an item.
template <class T>
class TItemList : public TZentObjectList<T>, public IItemList {
public:
    /// A leaving item is still in the list during the call.
    using TMembershipHandler = std::function<void(T& item, TZentCollectionNotification action)>;

    TItemList(QObject& owner, std::function<void()> onChange, TMembershipHandler onMembership = {})
        : FOwner(owner), FOnChange(std::move(onChange)), FOnMembership(std::move(onMembership))
    {}
    TItemList(QObject& owner, TOwnership ownership, std::function<void()> onChange = {})
        : TZentObjectList<T>(ownership), FOwner(owner), FOnChange(std::move(onChange))
    {}

    QObject* GetOwner() const override { return &FOwner; }

    // Like Delete, these two also tell when the item has gone: what is generated from the list waits for that.
    int Remove(QObject* item) override
    {
        const int index = this->IndexOf(item);
        if (index >= 0)
            this->Delete(index);
        return index;
    }
    QObject* Extract(QObject* item) override
    {
        if (this->IndexOf(item) < 0)
            return nullptr;
        TZentObjectListBase::Extract(item);
        DoNotify(nullptr, vnListModified);
        return item;
    }

protected:
    void DoNotify(QObject* item, TZentCollectionNotification action) override
    {
        T* member = this->GetOwnsObjects() ? static_cast<T*>(item) : nullptr;
        const bool leaves = action == vnRemoved || action == vnExtracted;
        if (member && action == vnAdded)
            member->SetOwner(&FOwner);
        TZentObjectListBase::DoNotify(item, action);
        if (member && FOnMembership && (leaves || action == vnAdded))
            FOnMembership(*member, action);
        if (member && leaves)
            member->SetOwner(nullptr);
        if (FOnChange && action != vnBeginUpdate && action != vnEndUpdate)
            FOnChange();
    }

private:
    QObject& FOwner;
    std::function<void()> FOnChange;
    TMembershipHandler FOnMembership;
};

/// The items of a list as the class that they must have; raises EInvalidCast.
template <class T>
QList<T*> ItemsAs(const TObjectList* list)
{
    QList<T*> items;
    items.reserve(list->Count());
    for (QObject* item : list->Objects())
        items.append(CheckedCast<T>(item));
    return items;
}

/// Base of the constraints of which a table may have several.
/// The name is bare, and empty for a constraint without one.
class TBaseConstraintInfo : public TCloneableItem {
    Q_OBJECT
    Q_PROPERTY(TIdentString ConstraintName READ GetConstraintName WRITE SetConstraintName)

public:
    Q_INVOKABLE TBaseConstraintInfo() = default;

    const QString& GetConstraintName() const { return FConstraintName; }
    void SetConstraintName(const QString& value) { ChangeProperty(FConstraintName, value, "ConstraintName"); }

private:
    QString FConstraintName;
};

/// Base of the objects that a database knows by name: tables, views, indexes and triggers.
/// It holds the text that the database stores, which editing the other properties doesn't change.
class TMetadataBaseItem : public TCloneableItem {
    Q_OBJECT

public:
    Q_INVOKABLE TMetadataBaseItem() = default;

    virtual QString GetName() const { return {}; }
    /// In a script, kinds of objects stand in this order.
    virtual int GetSortOrder() const { return 0; }

    const QString& GetSQL() const { return FSQL; }
    void SetSQL(const QString& value) { ChangeProperty(FSQL, value, "SQL"); }
    /// The stored texts of the object and of what belongs to it, as RefreshDDL found them.
    const QString& GetDDL() const { return FDDL; }
    void RefreshDDL() { ChangeProperty(FDDL, BuildDDL(), "DDL"); }

    /// The tables and views that this object uses. A clone has none.
    TZentObjectList<TCloneableItem>* GetReferences() const { return &FReferences; }
    /// Tells nobody when they are the same as before.
    void SetReferences(const QList<QObject*>& items);

    virtual void Clear() { FReferences.Clear(); }

protected:
    virtual QString BuildDDL() const { return {}; }

private:
    void ReferencesChanged();

    QString FSQL;
    QString FDDL;
    mutable TItemList<TCloneableItem> FReferences{*this, TOwnership::RefersOnly, [this] { ReferencesChanged(); }};
    bool FNotifyingReferences = false;
};
