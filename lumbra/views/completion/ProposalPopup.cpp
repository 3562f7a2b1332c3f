#include "lumbra/views/completion/ProposalPopup.h"

#include "platform/rtl/Guard.h"

#include <QAbstractTableModel>
#include <QHeaderView>
#include <QKeyEvent>
#include <QTreeView>

using Completion::TProposalItem;

namespace {

enum TColumn { CategoryColumn, NameColumn, ColumnCount };
constexpr int PopupWidth = 400;
constexpr int VisibleItems = 8;

bool MayBeShortcut(const QKeyEvent& key)
{
    const bool isModifier = key.key() >= Qt::Key_Shift && key.key() <= Qt::Key_Alt;
    return (key.key() >= Qt::Key_F1 && key.key() <= Qt::Key_F35) ||
           (!isModifier && (key.modifiers() & (Qt::ControlModifier | Qt::AltModifier)));
}

} // namespace

class TProposalPopup::TModel : public QAbstractTableModel {
public:
    using QAbstractTableModel::QAbstractTableModel;

    const QList<TProposalItem>& Items() const { return FItems; }
    void SetItems(QList<TProposalItem> items)
    {
        beginResetModel();
        FItems = std::move(items);
        endResetModel();
    }

    int rowCount(const QModelIndex& parent) const override { return parent.isValid() ? 0 : int(FItems.size()); }
    int columnCount(const QModelIndex&) const override { return ColumnCount; }
    QVariant data(const QModelIndex& index, int role) const override
    {
        if (index.isValid() && (role == Qt::DisplayRole || role == Qt::EditRole))
            return index.column() == NameColumn ? FItems[index.row()].Name : FItems[index.row()].Category;
        if (role != Qt::FontRole || index.column() != NameColumn)
            return {};
        QFont bold;
        bold.setBold(true);
        return bold;
    }

private:
    QList<TProposalItem> FItems;
};

TProposalPopup::TProposalPopup() : FModel(new TModel(this))
{
    auto* list = new QTreeView;
    list->setRootIsDecorated(false);
    list->setUniformRowHeights(true);
    list->setHeaderHidden(true);
    list->setEditTriggers(QAbstractItemView::NoEditTriggers);
    list->setSelectionBehavior(QAbstractItemView::SelectRows);
    list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setModel(FModel);
    setPopup(list);
    setMaxVisibleItems(VisibleItems);
    ConnectGuarded(list, &QAbstractItemView::clicked, this, [this] { OnClick(); });
}

void TProposalPopup::SetItems(QList<TProposalItem> items)
{
    FItems = std::move(items);
}

void TProposalPopup::Show(QWidget& editor, QRect place, QStringView input, TSelection selection)
{
    QList<TProposalItem> matches;
    std::ranges::copy_if(std::as_const(FItems), std::back_inserter(matches), [input](const TProposalItem& item) {
        return item.Name.startsWith(input, Qt::CaseInsensitive);
    });
    if (matches.isEmpty())
        return Close();
    const auto whole = std::ranges::find(matches, input.size(), [](const auto& item) { return item.Name.size(); });
    const int best = whole == matches.end() ? 0 : int(whole - matches.begin());

    FModel->SetItems(std::move(matches));
    setWidget(&editor);
    auto& list = *static_cast<QTreeView*>(popup());
    const int categoryWidth = list.fontMetrics().horizontalAdvance("entry point  ");
    list.setColumnWidth(CategoryColumn, categoryWidth);
    place.setWidth(
        std::max(PopupWidth, categoryWidth + list.fontMetrics().horizontalAdvance("CREATE TEMPORARY TRIGGER     ")));
    complete(place);
    list.setCurrentIndex(selection == TSelection::Best ? completionModel()->index(best, 0) : QModelIndex());
}

void TProposalPopup::Close()
{
    popup()->hide();
}

bool TProposalPopup::IsOpen() const
{
    return popup()->isVisible();
}

const QList<TProposalItem>& TProposalPopup::ShownItems() const
{
    return FModel->Items();
}

std::optional<TProposalItem> TProposalPopup::SelectedItem() const
{
    const QModelIndexList selected = popup()->selectionModel()->selectedIndexes();
    return selected.isEmpty() ? std::nullopt : std::optional(ShownItems().at(selected.first().row()));
}

bool TProposalPopup::eventFilter(QObject* watched, QEvent* event)
{
    // The window's shortcuts are dead while a popup is open, and this one may have opened unasked.
    if (event->type() == QEvent::ShortcutOverride && IsOpen() && MayBeShortcut(*static_cast<QKeyEvent*>(event)))
        Close();
    return QCompleter::eventFilter(watched, event);
}
