#include "lumbra/views/builder/SelectList.h"

#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "platform/rtl/Guard.h"

#include <QComboBox>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>
#include <QScopedValueRollback>
#include <QStyledItemDelegate>

namespace {

struct TColumnWidth {
    const char* Name;
    /// Until the user has chosen a width.
    int Letters = 0;
    const char* RoomBesideCaption = "ZZ";

    QString Key() const { return QString("QueryBuilder.") + Name + "ColumnWidth"; }
};

constexpr TColumnWidth ColumnWidths[TSelectListModel::ColumnCount] = {
    {"Select"},    {"Expression", 44},       {"Aggregate"},    {"Alias", 10},          {"SortType", 13},
    {"SortOrder"}, {"Grouping", 0, "ZZZZZ"}, {"GroupingType"}, {"ConditionsType", 13}, {"Conditions", 20}};

/// Edits a cell that has choices in a list, and any other in an edit.
class TCellDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    /// The style's own grid is darker than the window, and so vanishes in a dark look.
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        QStyledItemDelegate::paint(painter, option, index);
        const QRect& cell = option.rect;
        painter->fillRect(cell.right(), cell.top(), 1, cell.height(), option.palette.mid());
        painter->fillRect(cell.left(), cell.bottom(), cell.width(), 1, option.palette.mid());
    }

    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex& index) const override
    {
        const QStringList choices = TSelectListModel::ChoicesOf(index.column());
        if (choices.isEmpty()) {
            auto* edit = new QLineEdit(parent);
            edit->setMaxLength(std::numeric_limits<int>::max());
            return edit;
        }
        auto* box = new QComboBox(parent);
        box->addItems(choices);
        connect(box, &QComboBox::activated, this, [self = const_cast<TCellDelegate*>(this), box] {
            Q_EMIT self->commitData(box);
            Q_EMIT self->closeEditor(box);
        });
        return box;
    }
};

} // namespace

TSelectList::TSelectList(QWidget* parent) : TControl(parent)
{
    setModel(FModel);
    setItemDelegate(new TCellDelegate(this));
    setSelectionMode(SingleSelection);
    setEditTriggers(DoubleClicked | SelectedClicked | EditKeyPressed | AnyKeyPressed);
    setHorizontalScrollMode(ScrollPerPixel);
    setWordWrap(false);
    setTextElideMode(Qt::ElideMiddle);
    setShowGrid(false);
    verticalHeader()->hide();
    horizontalHeader()->setHighlightSections(false);
    ConnectGuarded(horizontalHeader(), &QHeaderView::sectionResized, this, [this](int column, int, int width) {
        if (!FResizing)
            GetKeyValueSettings()->SetValues(ColumnWidths[column].Key(), QString::number(width));
    });
    FMetrics.Add(this, {this, [this](QObject*) { ResizeColumns(); }});
}

void TSelectList::ResizeColumns()
{
    const QScopedValueRollback resizing(FResizing, true);
    for (int column = 0; column < TSelectListModel::ColumnCount; ++column) {
        const TColumnWidth& width = ColumnWidths[column];
        const QString caption = FModel->headerData(column, Qt::Horizontal, Qt::DisplayRole).toString();
        const int stored = GetKeyValueSettings()->GetValues(width.Key()).toInt();
        setColumnWidth(column, std::max(stored > 0 ? stored : width.Letters * fontMetrics().averageCharWidth(),
                                        fontMetrics().horizontalAdvance(caption + width.RoomBesideCaption)));
    }
    verticalHeader()->setDefaultSectionSize(GetUxGuide().GetTextBoxHeight());
}

/// The choices drop down at once, unless a typed letter has picked one already.
bool TSelectList::edit(const QModelIndex& index, EditTrigger trigger, QEvent* event)
{
    const bool wasOpen = indexWidget(index);
    const bool handled = QTableView::edit(index, trigger, event);
    if (auto* box = qobject_cast<QComboBox*>(indexWidget(index)); box && !wasOpen && trigger != AnyKeyPressed)
        box->showPopup();
    return handled;
}

void TSelectList::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Delete && currentIndex().isValid())
        FModel->setData(currentIndex().siblingAtColumn(TSelectListModel::Expression), QString(), Qt::EditRole);
    else
        QTableView::keyPressEvent(event);
}
