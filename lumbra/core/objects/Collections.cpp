#include "lumbra/core/objects/Collections.h"

#include <vector>

namespace {

bool ChangesMembership(TZentCollectionNotification action)
{
    return action == vnAdded || action == vnRemoved || action == vnExtracted;
}

} // namespace

TZentObjectListBase::~TZentObjectListBase()
{
    // Items that notify while the base class frees them must not reach this part any more.
    AnnounceDestruction();
}

void TZentObjectListBase::SetItemClass(TClass value)
{
    if (CanHold(value))
        FItemClass = value;
}

int TZentObjectListBase::Add(QObject* item)
{
    CheckItem(item);
    const int index = TObjectList::Add(item);
    DoNotify(item, vnAdded);
    return index;
}

void TZentObjectListBase::Insert(int index, QObject* item)
{
    CheckItem(item);
    TObjectList::Insert(index, item);
    DoNotify(item, vnAdded);
}

void TZentObjectListBase::Delete(int index)
{
    QObject* item = GetItem(index);
    const QPointer self(this);
    if (!SurvivesNotify(item, vnRemoved))
        return;
    // An observer may have moved the item, or removed it already.
    if (index < Count() && GetItem(index) == item)
        TObjectList::Delete(index);
    else
        TObjectList::Remove(item);
    if (self)
        DoNotify(nullptr, vnListModified);
}

int TZentObjectListBase::Remove(QObject* item)
{
    // Null is mostly the answer of a search that found nothing, and observers count on an item.
    if (!item && IndexOf(item) < 0)
        return -1;
    return SurvivesNotify(item, vnRemoved) ? TObjectList::Remove(item) : -1;
}

QObject* TZentObjectListBase::Extract(QObject* item)
{
    if (!item && IndexOf(item) < 0)
        return nullptr;
    return SurvivesNotify(item, vnExtracted) ? TObjectList::Extract(item) : nullptr;
}

void TZentObjectListBase::Clear()
{
    Update([self = QPointer(this)] {
        while (self && self->Count() > 0)
            self->Delete(self->Count() - 1);
    });
}

void TZentObjectListBase::Exchange(int index1, int index2)
{
    TObjectList::Exchange(index1, index2);
    DoNotify(nullptr, vnListModified);
}

void TZentObjectListBase::Move(int from, int to)
{
    TObjectList::Move(from, to);
    DoNotify(nullptr, vnListModified);
}

void TZentObjectListBase::Sort(const std::function<bool(QObject*, QObject*)>& less)
{
    TObjectList::Sort(less);
    DoNotify(nullptr, vnListModified);
}

void TZentObjectListBase::CopyFrom(const TZentObjectListBase* source)
{
    Assert(source != nullptr, "CopyFrom needs a list");
    if (source == this)
        return;
    // Clones come first: when one fails, this list is still as it was.
    const bool owning = source->GetOwnsObjects();
    const QList<QObject*> items = source->Objects();
    std::vector<std::unique_ptr<QObject>> clones;
    for (const QObject* item : items) {
        CheckItem(item);
        if (owning)
            clones.push_back(item ? CloneObject(item) : nullptr);
    }
    Update([&] {
        Clear();
        SetOwnsObjects(owning);
        for (qsizetype i = 0; i < items.size(); ++i)
            Add(owning ? clones[i].release() : items[i]);
    });
}

void TZentObjectListBase::CopyProperties(const QObject* source)
{
    CopyFrom(CheckedCast<const TZentObjectListBase>(source));
}

void TZentObjectListBase::BeginUpdate()
{
    if (FUpdateLock == 0) {
        FUpdateCount = 0;
        if (!SurvivesNotify(nullptr, vnBeginUpdate))
            return;
    }
    ++FUpdateLock;
}

void TZentObjectListBase::EndUpdate()
{
    if (FUpdateLock == 0 || --FUpdateLock > 0)
        return;
    if (std::exchange(FUpdateCount, 0) == 0 || SurvivesNotify(nullptr, vnListModified))
        DoNotify(nullptr, vnEndUpdate);
}

void TZentObjectListBase::Update(const std::function<void()>& changes)
{
    const QPointer self(this);
    BeginUpdate();
    std::exception_ptr failure;
    try {
        if (self)
            changes();
    } catch (...) {
        failure = std::current_exception();
    }
    if (self)
        EndUpdate();
    if (failure)
        std::rethrow_exception(failure);
}

void TZentObjectListBase::DoNotify(QObject* item, TZentCollectionNotification action)
{
    if (ChangesMembership(action))
        FollowItem(item, action);
    if (FUpdateLock > 0)
        ++FUpdateCount;
    if (FUpdateLock == 0 || ChangesMembership(action))
        FObservers.Notify(this, item, action);
}

void TZentObjectListBase::ItemPropertyChanged(QObject* sender, const QString& /*propertyName*/)
{
    DoNotify(sender, vnModified);
}

void TZentObjectListBase::CheckItem(const QObject* item) const
{
    if (item && !CanHold(ClassOf(item)))
        throw EInvalidCast();
}

void TZentObjectListBase::FollowItem(QObject* item, TZentCollectionNotification action)
{
    auto* notifying = GetOwnsObjects() ? qobject_cast<TNotifyPropertyChanged*>(item) : nullptr;
    if (!notifying)
        return;
    if (action == vnAdded)
        notifying->AddObserver(FItemObserver);
    else
        notifying->RemoveObserver(FItemObserver);
}

bool TZentObjectListBase::SurvivesNotify(QObject* item, TZentCollectionNotification action)
{
    const QPointer self(this);
    DoNotify(item, action);
    return !self.isNull();
}
