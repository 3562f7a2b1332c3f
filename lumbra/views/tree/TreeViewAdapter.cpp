#include "lumbra/views/tree/TreeViewAdapter.h"

TTreeViewAdapter::TTreeViewAdapter()
{
    FSelection.AddObserver({this, &TTreeViewAdapter::SelectionNotify});
}

void TTreeViewAdapter::SelectionNotify(QObject*, QObject*, TZentCollectionNotification action)
{
    if (action != vnBeginUpdate && action != vnEndUpdate)
        NotifyPropertyChanged("Selection");
}
