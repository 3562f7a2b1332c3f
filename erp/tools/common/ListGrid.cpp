#include "erp/tools/common/ListGrid.h"

#include "platform/rtl/Guard.h"
#include "platform/ui/Pictures.h"

#include <QAction>
#include <QApplication>
#include <QHeaderView>
#include <QScopedValueRollback>
#include <QSortFilterProxyModel>
#include <QStyledItemDelegate>

namespace {

constexpr int SortRole = Qt::UserRole;

/// Qt would put a picture at the cell's left edge.
class TCenteredPictures : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override
    {
        QStyledItemDelegate::initStyleOption(option, index);
        if (!option->icon.isNull()) {
            option->decorationPosition = QStyleOptionViewItem::Top;
            option->decorationAlignment = Qt::AlignCenter;
        }
    }
};

} // namespace

TCell YesNoPicture(bool yes)
{
    return yes ? TCell{"Sim", "pngYes"} : TCell{"Não", "pngNo"};
}

class TCellGrid::TModel : public QAbstractTableModel {
public:
    TModel(QList<TColumnLook> columns, QObject* owner) : QAbstractTableModel(owner), FColumns(std::move(columns))
    {
        Sorted.setSortRole(SortRole);
        Sorted.setSourceModel(this);
    }

    QSortFilterProxyModel Sorted;

    void SetCells(const QList<QList<TCell>>& rows)
    {
        beginResetModel();
        FRows = rows;
        endResetModel();
    }

    int rowCount(const QModelIndex& parent) const override { return parent.isValid() ? 0 : int(FRows.size()); }
    int columnCount(const QModelIndex& parent) const override { return parent.isValid() ? 0 : int(FColumns.size()); }

    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        return orientation == Qt::Horizontal && role == Qt::DisplayRole ? FColumns[section].Caption : QVariant();
    }

    QVariant data(const QModelIndex& index, int role) const override
    {
        // Ctrl+C asks for the current cell also where there is none.
        if (!index.isValid())
            return {};
        const TCell& cell = FRows[index.row()][index.column()];
        switch (role) {
        case Qt::DisplayRole: return cell.Picture.isEmpty() ? cell.Text : QVariant();
        case Qt::DecorationRole: return cell.Picture.isEmpty() ? QVariant() : FindPicture(cell.Picture);
        case Qt::ToolTipRole:
        case Qt::AccessibleTextRole: return cell.Text;
        case Qt::TextAlignmentRole: return (FColumns[index.column()].Alignment | Qt::AlignVCenter).toInt();
        case Qt::BackgroundRole:
            return index.column() == Sorted.sortColumn() ? QApplication::palette().alternateBase() : QVariant();
        case SortRole: return cell.SortKey.isValid() ? cell.SortKey : cell.Text;
        default: return {};
        }
    }

private:
    const QList<TColumnLook> FColumns;
    QList<QList<TCell>> FRows;
};

TCellGrid::TCellGrid(const QList<TColumnLook>& columns) : FModel(new TModel(columns, this))
{
    setModel(&FModel->Sorted);
    setItemDelegate(new TCenteredPictures(this));
    setSelectionBehavior(SelectRows);
    setSelectionMode(SingleSelection);
    setTabKeyNavigation(false);
    setWordWrap(false);
    setTextElideMode(Qt::ElideMiddle);
    setContextMenuPolicy(Qt::ActionsContextMenu);
    verticalHeader()->hide();
    verticalHeader()->setDefaultSectionSize(verticalHeader()->minimumSectionSize());
    horizontalHeader()->setHighlightSections(false);
    for (int column = 0; column < columns.size(); ++column) {
        horizontalHeader()->setSectionResizeMode(column, columns[column].Stretches ? QHeaderView::Stretch
                                                                                   : QHeaderView::ResizeToContents);
    }
    ConnectGuarded(this, &QTableView::doubleClicked, this, [this](const QModelIndex& cell) {
        if (OnDoubleClick)
            OnDoubleClick(cell.column());
    });
}

void TCellGrid::OrdenarGrade(int column, Qt::SortOrder order)
{
    setSortingEnabled(true);
    sortByColumn(column, order);
    setCurrentIndex(model()->index(0, column));
}

void TCellGrid::AddPopupCommand(const QString& caption, THandler onTriggered)
{
    ConnectGuarded(addAction(caption), &QAction::triggered, this, std::move(onTriggered));
}

void TCellGrid::SetCells(const QList<QList<TCell>>& rows)
{
    {
        const QScopedValueRollback filling(FFilling, true);
        const int row = std::min(std::max(currentIndex().row(), 0), int(rows.size()) - 1);
        const int column = std::max(currentIndex().column(), 0);
        FModel->SetCells(rows);
        setCurrentIndex(model()->index(row, column));
    }
    if (OnCurrentChanged)
        OnCurrentChanged();
}

int TCellGrid::CurrentNumber() const
{
    return FModel->Sorted.mapToSource(currentIndex()).row();
}

void TCellGrid::GoToNumber(int number)
{
    setCurrentIndex(FModel->Sorted.mapFromSource(FModel->index(number, 0)));
}

void TCellGrid::currentChanged(const QModelIndex& current, const QModelIndex& previous)
{
    QTableView::currentChanged(current, previous);
    if (OnCurrentChanged && !FFilling && current.row() != previous.row())
        Guard(OnCurrentChanged);
}
