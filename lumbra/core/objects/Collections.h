#pragma once

#include "lumbra/core/objects/NotifyProperty.h"
#include "lumbra/core/objects/ObjectProperties.h"
#include "platform/rtl/ObjectList.h"

#include <iterator>
#include <memory>

enum TZentCollectionNotification {
    vnAdded,
    vnRemoved,
    vnExtracted,
    vnModified,
    vnListModified,
    vnBeginUpdate,
    vnEndUpdate
};

/// Its handler gets the list, the item (null where the whole list is meant) and what happened.
using TZentCollectionNotifyEvent = TMethodOf<QObject*, QObject*, TZentCollectionNotification>;

/// An object list that tells its observers what happens to it and, if it owns them, to its items.
/// A removal is announced while the item is still there. Between BeginUpdate and EndUpdate items that
/// come and go are reported at once, and all modifications as one vnListModified at the end.
/// SetItem and the list's own destruction send nothing. Main thread only.
/// This is the type to publish a list property with.
class TZentObjectListBase : public TObjectList, public ICopyProperties {
    Q_OBJECT
    Q_INTERFACES(ICopyProperties)
public:
    Q_INVOKABLE TZentObjectListBase() = default;
    explicit TZentObjectListBase(TOwnership ownership) : TObjectList(ownership) {}
    ~TZentObjectListBase() override;

    void AddObserver(const TZentCollectionNotifyEvent& observer) { FObservers.Add(observer); }
    void RemoveObserver(const TZentCollectionNotifyEvent& observer) { FObservers.Remove(observer); }

    /// The class that editors create new items of. One that the list cannot hold is ignored.
    virtual TClass GetItemClass() const { return FItemClass; }
    virtual void SetItemClass(TClass value);
    /// Adding an item of another class raises EInvalidCast.
    virtual bool CanHold(TClass /*itemClass*/) const { return true; }

    int Add(QObject* item) override;
    void Insert(int index, QObject* item) override;
    void Delete(int index) override;
    int Remove(QObject* item) override;
    QObject* Extract(QObject* item) override;
    void Clear() override;
    void Exchange(int index1, int index2) override;
    void Move(int from, int to) override;
    void Sort(const std::function<bool(QObject*, QObject*)>& less) override;

    /// Takes over the source's ownership: clones of its items if it owns them, else the same items.
    void CopyFrom(const TZentObjectListBase* source);
    void CopyProperties(const QObject* source) override;

    void BeginUpdate();
    void EndUpdate();
    /// Makes the changes inside one update bracket, which is closed after a failure too.
    void Update(const std::function<void()>& changes);

protected:
    virtual void DoNotify(QObject* item, TZentCollectionNotification action);
    virtual void ItemPropertyChanged(QObject* sender, const QString& propertyName);

private:
    void CheckItem(const QObject* item) const;
    void FollowItem(QObject* item, TZentCollectionNotification action);
    /// False when an observer has freed the list.
    bool SurvivesNotify(QObject* item, TZentCollectionNotification action);

    TClass FItemClass = TClass::Of<TObject>();
    TObserverList<TZentCollectionNotifyEvent> FObservers;
    const TPropertyChangedEvent FItemObserver{this, &TZentObjectListBase::ItemPropertyChanged};
    int FUpdateLock = 0;
    int FUpdateCount = 0;
};

/// The typed form: `for (TField* field : fields)`. It has no class of its own at run time, so a list that
/// is cloned or stored derives from it, with Q_OBJECT and a Q_INVOKABLE constructor.
template <class T>
class TZentObjectList : public TZentObjectListBase {
public:
    /// Walks the items as they were when the loop began, so the list may change meanwhile; the loop
    /// must not free items that it has yet to reach.
    class TIterator {
    public:
        using iterator_category = std::forward_iterator_tag;
        using value_type = T*;
        using difference_type = qsizetype;
        using pointer = void;
        using reference = T*;

        TIterator() = default;
        explicit TIterator(QList<QObject*> items) : FItems(std::move(items)) {}

        T* operator*() const { return static_cast<T*>(FItems.at(FIndex)); }
        TIterator& operator++()
        {
            ++FIndex;
            return *this;
        }
        TIterator operator++(int)
        {
            TIterator former = *this;
            ++FIndex;
            return former;
        }
        bool operator==(const TIterator& other) const { return Remaining() == other.Remaining(); }

    private:
        qsizetype Remaining() const { return FItems.size() - FIndex; }

        QList<QObject*> FItems;
        qsizetype FIndex = 0;
    };

    explicit TZentObjectList(TOwnership ownership = TOwnership::OwnsObjects) : TZentObjectListBase(ownership)
    {
        TZentObjectListBase::SetItemClass(TClass::Of<T>());
    }

    bool CanHold(TClass itemClass) const override { return itemClass.InheritsFrom(TClass::Of<T>()); }

    T* GetItems(int index) const { return static_cast<T*>(GetItem(index)); }
    void SetItems(int index, T* item) { SetItem(index, item); }
    T* operator[](int index) const { return GetItems(index); }
    TIterator begin() const { return TIterator(Objects()); }
    TIterator end() const { return {}; }

    /// The first item that satisfies the condition, or null.
    template <class Condition>
    T* FindFirst(Condition condition) const
    {
        for (T* item : *this) {
            if (condition(item))
                return item;
        }
        return nullptr;
    }

    using TZentObjectListBase::Add;
    /// Hands a new item over to an owning list, and answers it.
    template <std::derived_from<T> Item>
    Item* Add(std::unique_ptr<Item> item)
    {
        Assert(GetOwnsObjects(), "The list does not own its items");
        Item* added = item.release();
        Add(added);
        return added;
    }

    using TZentObjectListBase::Extract;
    template <std::derived_from<T> Item>
    Item* Extract(Item* item)
    {
        return static_cast<Item*>(Extract(static_cast<QObject*>(item)));
    }
};
