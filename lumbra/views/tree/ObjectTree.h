#pragma once

#include "lumbra/core/threads/Async.h"
#include "lumbra/shell/ShellServices.h"
#include "lumbra/shell/common/Events.h"
#include "lumbra/ui/controls/Lists.h"

#include <deque>

class TTreeNodes;

/// The tree of the main window. It shows whatever its adapter offers, and fills the adapter's selection with the
/// items that are highlighted; an item that is freed leaves it at once. Its parent owns it. Main thread only.
class TObjectTree : public TZentTreeList {
    Q_OBJECT
    Q_PROPERTY(QObject* TreeViewAdapter READ GetTreeViewAdapter WRITE SetTreeViewAdapter)
    Q_PROPERTY(QObject* CurrentItem READ GetCurrentItem WRITE SetCurrentItem)
    Q_PROPERTY(TZentObjectListBase* Selection READ GetSelection)
    Q_PROPERTY(bool DisableUI READ GetDisableUI WRITE SetDisableUI)
    Q_PROPERTY(TNotifyEvent OnCurrentItemChange MEMBER OnCurrentItemChange)
    Q_PROPERTY(TCopyObjectsEvent OnCopyObjects MEMBER OnCopyObjects)
public:
    explicit TObjectTree(QWidget* parent = nullptr);
    ~TObjectTree() override;

    /// Deferred, so that a held arrow key doesn't open every table on its way.
    TNotifyEvent OnCurrentItemChange;
    /// Comes before it, and may hold it back.
    TMethodOf<bool&> OnCurrentItemChanging;
    /// Objects have been dropped on another database, or on any node below it.
    TCopyObjectsEvent OnCopyObjects;

    /// An ITreeViewAdapter, not owned.
    QObject* GetTreeViewAdapter() const { return FAdapterEnd.Subject(); }
    void SetTreeViewAdapter(QObject* value);
    /// The item of the focused node.
    QObject* GetCurrentItem() const { return FCurrentItem; }
    void SetCurrentItem(QObject* value);
    /// Null without an adapter.
    TZentObjectListBase* GetSelection() const { return FAdapter ? FAdapter->GetSelection() : nullptr; }
    bool GetDisableUI() const { return !GetEnabled(); }
    void SetDisableUI(bool value) { SetEnabled(!value); }

    /// Nodes that are still wanted stay expanded and selected.
    void RefreshTree();

    // A path is the comma text of the names from the top level down to a node.
    QStringList GetExpandedPaths() const;
    QString GetFocusedPath() const;
    /// Paths that lead nowhere are ignored.
    void RestoreNodes(const QStringList& expandedPaths, const QString& focusedPath);

protected:
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex& index, const QEvent* event) const override;
    bool viewportEvent(QEvent* event) override;
    void startDrag(Qt::DropActions) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    struct TSavedNodes;

    void TreeViewAdapterNotify(QObject* sender, QObject* item, TZentCollectionNotification action);
    void TextChange(QObject* sender, QObject* item);
    /// Makes changes to the nodes, during which Qt moves focus and selection by itself, and puts both right.
    void Update(const char* started, const char* finished, const std::function<void()>& changes);
    void FocusedNodeChanged(QObject* sender);
    void ShowCurrentItem();
    void RebuildSelection(QObject* sender = nullptr);
    void AnnounceCurrentItem();
    /// The database that would get what is being dragged, or null.
    QObject* GetDropTarget(const QDropEvent& event) const;
    QString PathOf(const QTreeWidgetItem* node) const;
    void RestoreBelow(QTreeWidgetItem& parent, const QStringList& parentNames, const TSavedNodes& saved);

    ITreeViewAdapter* FAdapter = nullptr;
    TEndWatch FAdapterEnd;
    std::unique_ptr<TTreeNodes> FNodes;
    QPointer<QObject> FCurrentItem;
    std::deque<TEndWatch> FSelectedEnds;
    bool FUpdating = false;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};
