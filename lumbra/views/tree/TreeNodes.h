#pragma once

#include <QHash>
#include <QIcon>
#include <QPointer>
#include <QTreeWidgetItem>

class ITreeViewAdapter;

/// Keeps the nodes of a tree widget in step with the items of an adapter. A node stays with its item wherever that
/// moves, and gets its children only when they are first needed. Tree and adapter outlive it. Main thread only.
class TTreeNodes {
public:
    TTreeNodes(QTreeWidget& tree, ITreeViewAdapter& adapter) : FTree(tree), FAdapter(adapter) {}
    ~TTreeNodes() { FTree.clear(); }
    Q_DISABLE_COPY_MOVE(TTreeNodes)

    /// Null without a node, and when its item has been freed.
    static QObject* ItemOf(const QTreeWidgetItem* node);
    /// Only among the nodes that exist; null when there is none.
    QTreeWidgetItem* Find(const QObject* item) const;
    /// Creates the nodes on the way to the item; null when the adapter doesn't offer it.
    QTreeWidgetItem* Reach(const QObject* item);

    /// Gives the node its children, unless it has them already.
    void Populate(QTreeWidgetItem& node);
    /// The whole tree, or one node with all that exists below it.
    void Reconcile();
    void Reconcile(QTreeWidgetItem& node);
    void RefreshText(QTreeWidgetItem& node);

private:
    class TNode;

    QList<QObject*> ChildrenOf(QObject* item) const;
    bool FindPath(QObject* from, const QObject* target, int depth, QList<QObject*>& path) const;
    void ReconcileChildren(QTreeWidgetItem& parent, QObject* item);
    TNode* CreateNode(QObject* item);
    void Describe(TNode& node);

    QTreeWidget& FTree;
    ITreeViewAdapter& FAdapter;
    QHash<const QObject*, TNode*> FByItem;
    QHash<QString, QIcon> FIcons;
};
