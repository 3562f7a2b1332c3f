#include "lumbra/binding/ViewModel.h"

#include "platform/rtl/Text.h"

#include <QScopeGuard>

TViewModelList::~TViewModelList()
{
    AnnounceDestruction();
}

void TViewModelList::SetSelected(TViewModel* value)
{
    if (value == FSelected)
        return;
    FSelected = value;
    FSelectedEnd.Watch(value, [this] { SetSelected(nullptr); });
    // A handler that has selected another item meanwhile has announced that as well.
    if (WhileSelecting([this] { UpdateFlags(); }) && FSelected == value)
        NotifyPropertyChanged(this, QStringLiteral("Selected"));
}

void TViewModelList::NotifyPropertyChanged(QObject* /*sender*/, const QString& propertyName)
{
    FNotifier.NotifyPropertyChanged(this, propertyName);
}

void TViewModelList::DoNotify(QObject* item, TZentCollectionNotification action)
{
    const QPointer self(this);
    const bool leaves = action == vnRemoved || action == vnExtracted;
    if (leaves)
        FLeaving.append(item);
    const auto forget = qScopeGuard([&] {
        if (self && leaves)
            FLeaving.removeOne(item);
    });

    TZentObjectListBase::DoNotify(item, action);
    if (self && (FSelectingDepth == 0 || (leaves && item == FSelected)))
        SetSelected(FlaggedItem());
}

void TViewModelList::ItemPropertyChanged(QObject* sender, const QString& propertyName)
{
    if (!SameText(propertyName, u"Selected"))
        return TZentObjectListBase::ItemPropertyChanged(sender, propertyName);
    const QPointer item(qobject_cast<TViewModel*>(sender));
    const bool alive = WhileSelecting([&] { TZentObjectListBase::ItemPropertyChanged(sender, propertyName); });
    if (alive && item && item->GetSelected() && IndexOf(item) >= 0)
        SetSelected(item);
}

void TViewModelList::UpdateFlags()
{
    // Each flag notifies, and its handlers may change the list, the selection, or free any of it.
    const QPointer self(this);
    const QList<QObject*> items = Objects();
    for (QObject* item : items) {
        if (self && item && IndexOf(item) >= 0)
            static_cast<TViewModel*>(item)->SetSelected(item == FSelected);
    }
}

bool TViewModelList::WhileSelecting(const std::function<void()>& step)
{
    const QPointer self(this);
    ++FSelectingDepth;
    const auto leave = qScopeGuard([&] {
        if (self)
            --FSelectingDepth;
    });
    step();
    return !self.isNull();
}

TViewModel* TViewModelList::FlaggedItem() const
{
    const auto isFlagged = [this](TViewModel* item) { return item && item->GetSelected() && !FLeaving.contains(item); };
    // Only the selection has its flag set, so any other item with one has just asked to be selected.
    TViewModel* newcomer = FindFirst([&](TViewModel* item) { return item != FSelected && isFlagged(item); });
    return newcomer ? newcomer : FindFirst(isFlagged);
}
