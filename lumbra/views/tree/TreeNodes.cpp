#include "lumbra/views/tree/TreeNodes.h"

#include "lumbra/shell/ShellServices.h"
#include "platform/ui/Pictures.h"

#include <QSet>

/// A node that is in the index for as long as it exists.
class TTreeNodes::TNode : public QTreeWidgetItem {
public:
    TNode(QHash<const QObject*, TNode*>& index, QObject* item) : Item(item), FIndex(index), FKey(item)
    {
        index.insert(item, this);
    }

    ~TNode() override
    {
        // A new item may have got the address of one that was freed.
        if (FIndex.value(FKey) == this)
            FIndex.remove(FKey);
    }

    const QPointer<QObject> Item;
    QString IconName;
    bool Populated = false;

private:
    QHash<const QObject*, TNode*>& FIndex;
    const QObject* FKey;
};

QObject* TTreeNodes::ItemOf(const QTreeWidgetItem* node)
{
    QObject* item = node ? static_cast<const TNode*>(node)->Item.data() : nullptr;
    return item && !IsDestroying(item) ? item : nullptr;
}

QTreeWidgetItem* TTreeNodes::Find(const QObject* item) const
{
    TNode* node = FByItem.value(item);
    return node && node->Item == item ? node : nullptr;
}

QTreeWidgetItem* TTreeNodes::Reach(const QObject* item)
{
    constexpr int DeepestLevel = 5;
    if (QTreeWidgetItem* node = Find(item); node || !item)
        return node;
    // Level by level: a table is found without looking at the columns of all those before it.
    QList<QObject*> path;
    for (int depth = 1; depth <= DeepestLevel && !FindPath(FAdapter.GetRoot(), item, depth, path);)
        ++depth;
    for (const QObject* ancestor : std::as_const(path)) {
        if (QTreeWidgetItem* node = Find(ancestor))
            Populate(*node);
    }
    return Find(item);
}

bool TTreeNodes::FindPath(QObject* from, const QObject* target, int depth, QList<QObject*>& path) const
{
    if (depth == 0)
        return from == target;
    const auto leadsThere = [&](QObject* child) { return FindPath(child, target, depth - 1, path); };
    if (std::ranges::none_of(ChildrenOf(from), leadsThere))
        return false;
    path.prepend(from);
    return true;
}

QList<QObject*> TTreeNodes::ChildrenOf(QObject* item) const
{
    QList<QObject*> children(item ? FAdapter.GetItemCount(item) : 0);
    for (int index = 0; index < children.size(); ++index)
        children[index] = FAdapter.GetItem(item, index);
    return children;
}

void TTreeNodes::Populate(QTreeWidgetItem& node)
{
    if (!std::exchange(static_cast<TNode&>(node).Populated, true))
        ReconcileChildren(node, ItemOf(&node));
}

void TTreeNodes::Reconcile()
{
    ReconcileChildren(*FTree.invisibleRootItem(), FAdapter.GetRoot());
}

void TTreeNodes::Reconcile(QTreeWidgetItem& node)
{
    auto& own = static_cast<TNode&>(node);
    Describe(own);
    if (own.Populated)
        ReconcileChildren(node, own.Item);
}

void TTreeNodes::ReconcileChildren(QTreeWidgetItem& parent, QObject* item)
{
    const QList<QObject*> wanted = ChildrenOf(item);
    const QSet<QObject*> stays = parent.childCount() > 0 ? QSet(wanted.begin(), wanted.end()) : QSet<QObject*>();
    for (int index = parent.childCount() - 1; index >= 0; --index) {
        if (!stays.contains(ItemOf(parent.child(index))))
            delete parent.takeChild(index);
    }

    // Neighbours are inserted together: the view lays itself out anew after each insertion.
    QList<QTreeWidgetItem*> added;
    int next = 0;
    const auto insertAdded = [&] {
        parent.insertChildren(next, added);
        next += int(std::exchange(added, {}).size());
    };
    for (QObject* child : wanted) {
        if (ItemOf(parent.child(next)) == child) {
            insertAdded();
            Reconcile(*parent.child(next++));
        } else {
            delete Find(child);
            added.append(CreateNode(child));
        }
    }
    insertAdded();
}

TTreeNodes::TNode* TTreeNodes::CreateNode(QObject* item)
{
    auto* node = new TNode(FByItem, item);
    Describe(*node);
    return node;
}

void TTreeNodes::Describe(TNode& node)
{
    RefreshText(node);
    if (const QString name = FAdapter.GetIconName(node.Item); name != node.IconName) {
        if (!FIcons.contains(name))
            FIcons.insert(name, FindPicture(name));
        node.IconName = name;
        node.setIcon(0, FIcons.value(name));
    }
    const auto policy = FAdapter.GetItemCount(node.Item) > 0 ? TNode::ShowIndicator : TNode::DontShowIndicator;
    if (policy != node.childIndicatorPolicy())
        node.setChildIndicatorPolicy(policy);
}

void TTreeNodes::RefreshText(QTreeWidgetItem& node)
{
    // All rows have the height of the first, and a name may hold line breaks.
    node.setText(0, FAdapter.GetText(ItemOf(&node)).replace(u'\n', u' '));
}
