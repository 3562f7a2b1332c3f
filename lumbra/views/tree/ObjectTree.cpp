#include "lumbra/views/tree/ObjectTree.h"

#include "lumbra/binding/Progress.h"
#include "lumbra/views/tree/DraggedObjects.h"
#include "lumbra/views/tree/TreeNodes.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QDrag>
#include <QHelpEvent>
#include <QScopedValueRollback>
#include <QToolTip>

namespace {

QStringList SplitPath(const QString& path)
{
    TStringList names;
    names.SetCommaText(path);
    return names.Lines();
}

} // namespace

struct TObjectTree::TSavedNodes {
    QSet<QStringList> Expanded;
    QStringList Focused;
    /// The nodes that have one of these below them.
    QSet<QStringList> Ancestors;
};

TObjectTree::TObjectTree(QWidget* parent) : TZentTreeList(parent)
{
    setHeaderHidden(true);
    setSelectionMode(ExtendedSelection);
    setEditTriggers(NoEditTriggers);
    setDragDropMode(DragDrop);
    OnFocusedNodeChanged = {this, &TObjectTree::FocusedNodeChanged};
    OnSelectionChanged = {this, &TObjectTree::RebuildSelection};
    ConnectGuarded(this, &QTreeWidget::itemExpanded, this, [this](QTreeWidgetItem* node) { FNodes->Populate(*node); });
}

TObjectTree::~TObjectTree()
{
    SetTreeViewAdapter(nullptr);
}

void TObjectTree::SetTreeViewAdapter(QObject* value)
{
    const TZentCollectionNotifyEvent observer(this, &TObjectTree::TreeViewAdapterNotify);
    if (FAdapter) {
        const QScopedValueRollback updating(FUpdating, true);
        FAdapter->RemoveObserver(observer);
        FAdapter->OnTextChange = nullptr;
        FSelectedEnds.clear();
        FAdapter->GetSelection()->Clear();
        FNodes.reset();
    }
    FAdapter = CheckedCast<ITreeViewAdapter>(value);
    FAdapterEnd.Watch(value, [this] { SetTreeViewAdapter(nullptr); });
    if (!FAdapter)
        return;
    FAdapter->AddObserver(observer);
    FAdapter->OnTextChange = {this, &TObjectTree::TextChange};
    FNodes = std::make_unique<TTreeNodes>(*this, *FAdapter);
    RefreshTree();
}

void TObjectTree::RefreshTree()
{
    if (FNodes)
        Update("Rebuilding tree...", "Finished rebuilding tree.", [this] { FNodes->Reconcile(); });
}

void TObjectTree::TreeViewAdapterNotify(QObject*, QObject* item, TZentCollectionNotification action)
{
    if (action == vnBeginUpdate || action == vnEndUpdate)
        return;
    if (action == vnListModified)
        return RefreshTree();
    Update("Updating tree...", "Finished updating tree.", [&] {
        QTreeWidgetItem* node = FNodes->Find(item);
        if (action == vnAdded)
            FNodes->Reconcile();
        else if (action == vnModified && node)
            FNodes->Reconcile(*node);
        else
            delete node;
    });
}

void TObjectTree::TextChange(QObject*, QObject* item)
{
    if (QTreeWidgetItem* node = FNodes->Find(item))
        FNodes->RefreshText(*node);
}

void TObjectTree::Update(const char* started, const char* finished, const std::function<void()>& changes)
{
    GetProgress().DoProgress(Localize(started), 0, 0);
    {
        const QScopedValueRollback updating(FUpdating, true);
        changes();
        // A database opens out when it first has something to show. One that the user has closed up stays so.
        for (int index = 0; index < topLevelItemCount(); ++index) {
            if (QTreeWidgetItem& node = *topLevelItem(index); node.childCount() == 0) {
                FNodes->Populate(node);
                node.setExpanded(true);
            }
        }
    }
    ShowCurrentItem();
    GetProgress().DoProgress(Localize(finished), 0, 0);
}

void TObjectTree::SetCurrentItem(QObject* value)
{
    FCurrentItem = value;
    if (FNodes && !FUpdating)
        ShowCurrentItem();
}

void TObjectTree::ShowCurrentItem()
{
    {
        const QScopedValueRollback updating(FUpdating, true);
        if (QTreeWidgetItem* node = FNodes->Reach(FCurrentItem); node != currentItem()) {
            setCurrentItem(node, 0, QItemSelectionModel::ClearAndSelect);
            scrollToItem(node);
        }
    }
    RebuildSelection();
}

void TObjectTree::FocusedNodeChanged(QObject*)
{
    if (FUpdating)
        return;
    FCurrentItem = TTreeNodes::ItemOf(currentItem());
    FAsync->DoLater({this, &TObjectTree::AnnounceCurrentItem}, toIfNotQueued);
}

void TObjectTree::AnnounceCurrentItem()
{
    bool mayChange = true;
    OnCurrentItemChanging(mayChange);
    if (mayChange)
        OnCurrentItemChange(this);
}

void TObjectTree::RebuildSelection(QObject*)
{
    TZentObjectListBase* selection = GetSelection();
    if (FUpdating || !selection)
        return;
    QList<QObject*> items;
    for (const QTreeWidgetItem* node : selectedItems()) {
        if (QObject* item = TTreeNodes::ItemOf(node))
            items.append(item);
    }
    if (std::ranges::equal(items, selection->Objects()))
        return;
    FSelectedEnds.clear();
    selection->Update([&] {
        selection->Clear();
        for (QObject* item : std::as_const(items)) {
            selection->Add(item);
            FSelectedEnds.emplace_back(item, [selection, item] { selection->Remove(item); });
        }
    });
}

QString TObjectTree::PathOf(const QTreeWidgetItem* node) const
{
    QStringList names;
    for (; node; node = node->parent())
        names.prepend(FAdapter->GetName(TTreeNodes::ItemOf(node)));
    return TStringList(names).GetCommaText();
}

QStringList TObjectTree::GetExpandedPaths() const
{
    QStringList paths;
    for (QTreeWidgetItemIterator node(const_cast<TObjectTree*>(this)); *node; ++node) {
        if ((*node)->isExpanded())
            paths.append(PathOf(*node));
    }
    return paths;
}

QString TObjectTree::GetFocusedPath() const
{
    return PathOf(currentItem());
}

void TObjectTree::RestoreNodes(const QStringList& expandedPaths, const QString& focusedPath)
{
    TSavedNodes saved{{}, SplitPath(focusedPath), {}};
    for (const QString& path : expandedPaths)
        saved.Expanded.insert(SplitPath(path));
    for (const QStringList& names : saved.Expanded + QSet<QStringList>{saved.Focused}) {
        for (qsizetype depth = 1; depth < names.size(); ++depth)
            saved.Ancestors.insert(names.first(depth));
    }
    scrollToTop();
    RestoreBelow(*invisibleRootItem(), {}, saved);
    scrollToItem(currentItem());
    // Now: a file named on the command line is opened next, and must be the current one afterwards.
    AnnounceCurrentItem();
}

void TObjectTree::RestoreBelow(QTreeWidgetItem& parent, const QStringList& parentNames, const TSavedNodes& saved)
{
    for (int index = 0; index < parent.childCount(); ++index) {
        QTreeWidgetItem& node = *parent.child(index);
        const QStringList names = parentNames + QStringList{FAdapter->GetName(TTreeNodes::ItemOf(&node))};
        if (saved.Expanded.contains(names) || saved.Ancestors.contains(names))
            FNodes->Populate(node);
        if (saved.Expanded.contains(names))
            node.setExpanded(true);
        if (names == saved.Focused)
            SetCurrentItem(TTreeNodes::ItemOf(&node));
        if (saved.Ancestors.contains(names))
            RestoreBelow(node, names, saved);
    }
}

/// Shows a text that is cut off as a hint.
bool TObjectTree::viewportEvent(QEvent* event)
{
    if (event->type() != QEvent::ToolTip)
        return TZentTreeList::viewportEvent(event);
    const auto& help = *static_cast<QHelpEvent*>(event);
    const QModelIndex index = indexAt(help.pos());
    const bool isCut = index.isValid() && sizeHintForIndex(index).width() > visualRect(index).width();
    QToolTip::showText(help.globalPos(), isCut ? PlainToolTip(index.data().toString()) : QString(), this);
    return true;
}

/// With Ctrl, Qt moves without selecting, and the window would show another table than the highlighted one.
QItemSelectionModel::SelectionFlags TObjectTree::selectionCommand(const QModelIndex& index, const QEvent* event) const
{
    const auto command = TZentTreeList::selectionCommand(index, event);
    const bool isKey = event && event->type() == QEvent::KeyPress;
    return isKey && command == QItemSelectionModel::NoUpdate ? QItemSelectionModel::ClearAndSelect : command;
}

void TObjectTree::startDrag(Qt::DropActions)
{
    Guard([this] {
        std::unique_ptr<TDraggedObjects> objects = TDraggedObjects::Of(GetSelection()->Objects());
        if (!objects)
            return;
        auto* drag = new QDrag(this);
        drag->setMimeData(objects.release());
        drag->exec(Qt::CopyAction);
    });
}

void TObjectTree::dragEnterEvent(QDragEnterEvent* event)
{
    event->setAccepted(TDraggedObjects::In(*event) != nullptr);
    if (event->isAccepted())
        setState(DraggingState);
}

void TObjectTree::dragMoveEvent(QDragMoveEvent* event)
{
    // It scrolls the tree near its edges.
    TZentTreeList::dragMoveEvent(event);
    event->setAccepted(GetDropTarget(*event) != nullptr);
}

void TObjectTree::dropEvent(QDropEvent* event)
{
    stopAutoScroll();
    setState(NoState);
    const QPointer<QObject> target = GetDropTarget(*event);
    event->setAccepted(target);
    if (!target)
        return;
    // Later, because a question could not be answered while the drag holds the mouse.
    FAsync->DoLater([this, target, dragged = TDraggedObjects::In(*event)->GetContent()] {
        if (target && dragged.Source)
            OnCopyObjects(this, dragged.GetObjects(), dragged.Source, target);
    });
}

QObject* TObjectTree::GetDropTarget(const QDropEvent& event) const
{
    const TDraggedObjects* dragged = TDraggedObjects::In(event);
    const QTreeWidgetItem* node = itemAt(event.position().toPoint());
    while (node && node->parent())
        node = node->parent();
    QObject* database = TTreeNodes::ItemOf(node);
    return dragged && database != dragged->GetContent().Source ? database : nullptr;
}
