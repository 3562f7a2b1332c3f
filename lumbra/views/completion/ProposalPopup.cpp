#include "lumbra/views/completion/ProposalPopup.h"

#include "platform/rtl/Guard.h"

#include <QAbstractTableModel>
#include <QCoreApplication>
#include <QHeaderView>
#include <QTreeView>

using Completion::TProposalItem;

namespace {

enum TColumn { CategoryColumn, NameColumn, ColumnCount };
constexpr int PopupWidth = 400;
constexpr int VisibleItems = 8;

/// In rows; 0 for a key that doesn't move in the list.
int DistanceOf(QKeyCombination key)
{
    switch (key.toCombined()) {
    case Qt::Key_Up: return -1;
    case Qt::Key_Down: return 1;
    case Qt::Key_PageUp: return -VisibleItems;
    case Qt::Key_PageDown: return VisibleItems;
    default: return 0;
    }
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
    // A real popup takes keyboard and mouse for itself: dead keys, shortcuts and the next click would be lost.
    list->setWindowFlags(Qt::ToolTip);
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
    qApp->installEventFilter(this);
    list.setCurrentIndex(selection == TSelection::Best ? completionModel()->index(best, 0) : QModelIndex());
}

void TProposalPopup::Close()
{
    qApp->removeEventFilter(this);
    popup()->hide();
}

bool TProposalPopup::MoveSelection(QKeyCombination key)
{
    const int distance = DistanceOf(key);
    if (distance == 0 || (!SelectedItem() && key.key() != Qt::Key_Down))
        return false;
    const int row = SelectedItem() ? popup()->currentIndex().row() + distance : 0;
    popup()->setCurrentIndex(completionModel()->index(std::clamp(row, 0, int(ShownItems().size()) - 1), 0));
    return true;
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

bool TProposalPopup::TurnsAway(const QObject& receiver, QEvent::Type type) const
{
    switch (type) {
    case QEvent::MouseButtonPress:
    case QEvent::Wheel: return receiver.isWidgetType() && static_cast<const QWidget&>(receiver).window() != popup();
    case QEvent::FocusOut:
    case QEvent::Hide: return &receiver == widget();
    case QEvent::Move:
    case QEvent::Resize: return widget() && &receiver == widget()->window();
    default: return type == QEvent::Shortcut;
    }
}

/// In place of QCompleter's filter, which is made for a popup that has the keyboard.
bool TProposalPopup::eventFilter(QObject* watched, QEvent* event)
{
    if (TurnsAway(*watched, event->type()))
        Close();
    return false;
}
