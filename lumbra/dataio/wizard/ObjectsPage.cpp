#include "lumbra/dataio/wizard/ObjectsPage.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Lists.h"
#include "platform/rtl/Localize.h"

#include <QBoxLayout>
#include <QHeaderView>

namespace {

constexpr int KeyRole = Qt::UserRole;

QTreeWidgetItem* CreateItem(const TObjectNode& node)
{
    auto* item = new QTreeWidgetItem({node.Text, node.Type});
    item->setData(0, KeyRole, node.Key);
    item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsUserCheckable | Qt::ItemIsAutoTristate);
    item->setCheckState(0, node.Checked ? Qt::Checked : Qt::Unchecked);
    for (const TObjectNode& child : node.Children)
        item->addChild(CreateItem(child));
    return item;
}

} // namespace

TObjectsPage::TObjectsPage(QWidget* parent) : QWidget(parent), FObjectsTree(new TZentTreeList(this))
{
    FObjectsTree->setHeaderLabels({Localize("Name"), Localize("Type")});
    FObjectsTree->setHeaderHidden(false);
    FObjectsTree->setRootIsDecorated(true);
    FObjectsTree->setUniformRowHeights(true);
    FObjectsTree->header()->setSectionsMovable(false);

    auto* buttons = new QVBoxLayout;
    for (const auto& [caption, state] : {std::pair("Select all", Qt::Checked), {"Unselect all", Qt::Unchecked}}) {
        auto* button = new TZentButton(Localize(caption), mrNone, this);
        button->OnClick = {this, [this, state = state](QObject*) { CheckAll(state); }};
        buttons->addWidget(button);
    }
    buttons->addStretch();
    auto* columns = new QHBoxLayout(this);
    columns->setContentsMargins({});
    columns->addWidget(FObjectsTree, 1);
    columns->addLayout(buttons);
}

bool TObjectsPage::IsEmpty() const
{
    return FObjectsTree->topLevelItemCount() == 0;
}

void TObjectsPage::Clear()
{
    FObjectsTree->clear();
}

void TObjectsPage::Fill(const QList<TObjectNode>& nodes)
{
    QList<QTreeWidgetItem*> items;
    for (const TObjectNode& node : nodes)
        items.append(CreateItem(node));
    FObjectsTree->addTopLevelItems(items);
    // Without a current row, nothing shows that the list has the focus.
    FObjectsTree->setCurrentItem(items.value(0));
}

TObjectSelection TObjectsPage::GetSelection() const
{
    TObjectSelection selection;
    for (QTreeWidgetItemIterator item(FObjectsTree); *item; ++item) {
        if ((*item)->checkState(0) != Qt::Unchecked)
            selection.insert((*item)->data(0, KeyRole).toString());
    }
    return selection;
}

void TObjectsPage::CheckAll(Qt::CheckState state)
{
    for (int index = 0; index < FObjectsTree->topLevelItemCount(); ++index)
        FObjectsTree->topLevelItem(index)->setCheckState(0, state);
}

void TObjectsPage::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    FObjectsTree->setColumnWidth(0, FObjectsTree->viewport()->width() * 2 / 3);
}
