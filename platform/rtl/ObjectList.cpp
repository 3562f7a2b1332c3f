#include "platform/rtl/ObjectList.h"

#include <algorithm>

TObjectList::~TObjectList()
{
    AnnounceDestruction();
    TObjectList::Clear();
}

QObject* TObjectList::GetItem(int index) const
{
    CheckIndex(index, Count());
    return FItems.at(index);
}

void TObjectList::SetItem(int index, QObject* item)
{
    CheckIndex(index, Count());
    if (FItems.at(index) != item)
        Release(std::exchange(FItems[index], item));
}

int TObjectList::IndexOf(const QObject* item) const
{
    return int(FItems.indexOf(const_cast<QObject*>(item)));
}

int TObjectList::Add(QObject* item)
{
    FItems.append(item);
    return Count() - 1;
}

void TObjectList::Insert(int index, QObject* item)
{
    CheckIndex(index, Count() + 1);
    FItems.insert(index, item);
}

void TObjectList::Delete(int index)
{
    CheckIndex(index, Count());
    Release(FItems.takeAt(index));
}

int TObjectList::Remove(QObject* item)
{
    const int index = IndexOf(item);
    if (index >= 0)
        Release(FItems.takeAt(index));
    return index;
}

QObject* TObjectList::Extract(QObject* item)
{
    return FItems.removeOne(item) ? item : nullptr;
}

void TObjectList::Clear()
{
    while (!FItems.isEmpty())
        Release(FItems.takeLast());
}

void TObjectList::Exchange(int index1, int index2)
{
    CheckIndex(index1, Count());
    CheckIndex(index2, Count());
    FItems.swapItemsAt(index1, index2);
}

void TObjectList::Move(int from, int to)
{
    CheckIndex(from, Count());
    CheckIndex(to, Count());
    FItems.move(from, to);
}

void TObjectList::Sort(const std::function<bool(QObject*, QObject*)>& less)
{
    // A comparison that throws would leave items doubled and lost in the list being sorted.
    QList<QObject*> sorted = FItems;
    std::stable_sort(sorted.begin(), sorted.end(), less);
    FItems = std::move(sorted);
}

void TObjectList::Release(QObject* item) const
{
    if (FOwnsObjects)
        delete item;
}
