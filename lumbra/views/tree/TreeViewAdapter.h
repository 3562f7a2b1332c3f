#pragma once

#include "lumbra/core/objects/NotifyProperty.h"
#include "lumbra/shell/ShellServices.h"

/// What every source of a tree has: its observers, and the list of the selected items, which the tree fills.
/// Each change of that list notifies "Selection". Main thread only.
class TTreeViewAdapter : public TNotifyPropertyChanged, public ITreeViewAdapter {
    Q_OBJECT
    Q_INTERFACES(ITreeViewAdapter)
public:
    TTreeViewAdapter();

    TZentObjectListBase* GetSelection() override { return &FSelection; }

    using TNotifyPropertyChanged::AddObserver;
    using TNotifyPropertyChanged::RemoveObserver;
    void AddObserver(const TZentCollectionNotifyEvent& observer) override { FObservers.Add(observer); }
    void RemoveObserver(const TZentCollectionNotifyEvent& observer) override { FObservers.Remove(observer); }

protected:
    void Notify(QObject* item, TZentCollectionNotification action) { FObservers.Notify(this, item, action); }
    virtual void DoTextChange(QObject* item) { OnTextChange(this, item); }

private:
    void SelectionNotify(QObject* sender, QObject* item, TZentCollectionNotification action);

    TZentObjectListBase FSelection{TOwnership::RefersOnly};
    TObserverList<TZentCollectionNotifyEvent> FObservers;
};
