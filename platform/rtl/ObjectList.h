#pragma once

#include "platform/rtl/Object.h"

#include <QList>

enum class TOwnership { OwnsObjects, RefersOnly };

/// An ordered list of objects. An owning list frees the items that are deleted, removed or replaced, and
/// all of them at its end; such items have no Qt parent. An item leaves the list before it is freed.
/// No operation calls another virtual one. A bad index raises EListError.
class TObjectList : public TObject {
    Q_OBJECT
public:
    Q_INVOKABLE TObjectList() = default;
    explicit TObjectList(TOwnership ownership) : FOwnsObjects(ownership == TOwnership::OwnsObjects) {}
    ~TObjectList() override;

    bool GetOwnsObjects() const { return FOwnsObjects; }
    void SetOwnsObjects(bool value) { FOwnsObjects = value; }

    int Count() const { return int(FItems.size()); }
    QObject* GetItem(int index) const;
    void SetItem(int index, QObject* item);
    /// -1 when the item is not in the list.
    int IndexOf(const QObject* item) const;
    /// Copying this is cheap and gives a snapshot that is safe to walk while the list changes.
    const QList<QObject*>& Objects() const { return FItems; }

    virtual int Add(QObject* item);
    virtual void Insert(int index, QObject* item);
    virtual void Delete(int index);
    /// The item's former index, or -1.
    virtual int Remove(QObject* item);
    /// Takes the item out without freeing it; null when it was not in the list.
    virtual QObject* Extract(QObject* item);
    virtual void Clear();
    virtual void Exchange(int index1, int index2);
    virtual void Move(int from, int to);
    /// Items that compare equal keep their order.
    virtual void Sort(const std::function<bool(QObject*, QObject*)>& less);

private:
    void Release(QObject* item) const;

    QList<QObject*> FItems;
    bool FOwnsObjects = true;
};
