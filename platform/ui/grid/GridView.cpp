#include "platform/ui/grid/GridView.h"

#include "platform/rtl/Guard.h"
#include "platform/ui/grid/GridGestures.h"

#include <QKeyEvent>
#include <QPainter>
#include <QScopedValueRollback>
#include <QScrollBar>

namespace {

constexpr int LinePadding = 5;

} // namespace

TGridView::TGridView(QWidget* parent)
    : TAnnouncing(parent), FHeader(new TGridHeader(this)), FGestures(std::make_unique<TGridGestures>(*this))
{
    setSelectionMode(NoSelection);
    setEditTriggers(NoEditTriggers);
    setHorizontalScrollMode(ScrollPerPixel);
    viewport()->setMouseTracking(true);

    ConnectGuarded(FHeader, &QHeaderView::sectionResized, this, [this] { Invalidate(); });
    ConnectGuarded(FHeader, &QHeaderView::sectionCountChanged, this, [this] { Invalidate(); });
    ConnectGuarded(verticalScrollBar(), &QScrollBar::sliderPressed, this,
                   [this] { verticalScrollBar()->setTracking(ThumbTracking); });
}

TGridView::~TGridView()
{
    FHeader->disconnect(this);
}

void TGridView::setModel(QAbstractItemModel* model)
{
    QAbstractItemView::setModel(model);
    if (!model)
        return;
    const auto invalidate = [this] { Invalidate(); };
    connect(model, &QAbstractItemModel::rowsInserted, this, invalidate);
    connect(model, &QAbstractItemModel::rowsRemoved, this, invalidate);
    connect(model, &QAbstractItemModel::modelReset, this, invalidate);
}

void TGridView::SetCursor(IGridCursor* cursor)
{
    FGestures->Cursor = cursor;
}

void TGridView::SetBand(QWidget* band)
{
    FBand = band;
    Invalidate();
}

void TGridView::Invalidate()
{
    updateGeometries();
    viewport()->update();
}

// Where rows and cells are

int TGridView::GetTopRow() const
{
    return verticalScrollBar()->value();
}

int TGridView::GetRowHeight() const
{
    return FRowHeight > 0 ? FRowHeight : fontMetrics().height() + LinePadding;
}

void TGridView::SetRowHeight(int height)
{
    FRowHeight = height;
    Invalidate();
}

void TGridView::SetAutoRowHeight(bool value)
{
    FAutoRowHeight = value;
    SetRowHeight(0);
}

int TGridView::MeasureRow(int row) const
{
    int height = GetRowHeight();
    if (!FAutoRowHeight)
        return height;
    QStyleOptionViewItem option;
    initViewItemOption(&option);
    for (int column = 0; column < ColumnCount(); ++column) {
        option.rect = QRect(0, 0, FHeader->sectionSize(column) - 1, viewport()->height());
        if (const QModelIndex cell = model()->index(row, column); cell.isValid())
            height = std::max(height, itemDelegate()->sizeHint(option, cell).height() + LinePadding);
    }
    // The rest of a higher row could never be scrolled into view.
    return std::min(height, std::max(viewport()->height(), GetRowHeight()));
}

const QList<int>& TGridView::GetRowEdges() const
{
    if (FRowEdges.isEmpty()) {
        QList<int> edges{0};
        for (int row = GetTopRow(); row < RowCount() && edges.back() < viewport()->height(); ++row)
            edges.append(edges.back() + MeasureRow(row));
        FRowEdges = std::move(edges);
    }
    return FRowEdges;
}

TGridRange TGridView::GetRowsOnShow() const
{
    return {GetTopRow(), GetTopRow() + int(GetRowEdges().size()) - 2};
}

int TGridView::VisibleRowCount() const
{
    if (!FAutoRowHeight)
        return std::max(viewport()->height() / GetRowHeight(), 1);
    const QList<int>& edges = GetRowEdges();
    return std::max(int(edges.size()) - (edges.back() > viewport()->height() ? 2 : 1), 1);
}

QRect TGridView::RowRect(int row) const
{
    if (!GetRowsOnShow().Contains(row))
        return {};
    const int place = row - GetTopRow();
    return {0, FRowEdges[place], viewport()->width(), FRowEdges[place + 1] - FRowEdges[place]};
}

/// Without the lines at its right and below it.
QRect TGridView::CellRect(int row, int column) const
{
    const QRect rowRect = RowRect(row);
    if (rowRect.isNull() || column < 0 || column >= ColumnCount())
        return {};
    return {GetIndicatorWidth() + FHeader->sectionViewportPosition(column), rowRect.top(),
            FHeader->sectionSize(column) - 1, rowRect.height() - 1};
}

int TGridView::RowAt(int y) const
{
    const QList<int>& edges = GetRowEdges();
    if (y < 0 || y >= edges.back())
        return -1;
    return GetTopRow() + int(std::ranges::upper_bound(edges, y) - edges.begin()) - 1;
}

int TGridView::ColumnAt(int x) const
{
    return x < GetIndicatorWidth() ? -1 : FHeader->logicalIndexAt(x - GetIndicatorWidth());
}

void TGridView::RowsMoved()
{
    FGestures->IgnoreClicksForAMoment();
}

int TGridView::GetPointedRow() const
{
    return underMouse() ? RowAt(viewport()->mapFromGlobal(QCursor::pos()).y()) : -1;
}

QModelIndex TGridView::indexAt(const QPoint& point) const
{
    return model() ? model()->index(RowAt(point.y()), ColumnAt(point.x())) : QModelIndex();
}

void TGridView::updateGeometries()
{
    FRowEdges.clear();
    if (FLayingOut)
        return;
    {
        const QScopedValueRollback layingOut(FLayingOut, true);
        PlaceHeader();
        UpdateScrollBars();
    }
    Q_EMIT CellsMoved();
}

void TGridView::PlaceHeader()
{
    const int headerHeight = std::max(FHeader->sizeHint().height(), fontMetrics().height() + LinePadding);
    const int bandHeight = FBand && !FBand->isHidden() ? FBand->sizeHint().height() : 0;
    if (viewportMargins().top() != headerHeight + bandHeight)
        setViewportMargins(0, headerHeight + bandHeight, 0, 0);
    const QRect rows = viewport()->geometry().adjusted(GetIndicatorWidth(), 0, 0, 0);
    FHeader->setGeometry(rows.left(), rows.top() - bandHeight - headerHeight, rows.width(), headerHeight);
    if (FBand)
        FBand->setGeometry(rows.left(), rows.top() - bandHeight, rows.width(), bandHeight);
}

void TGridView::UpdateScrollBars()
{
    // How many of the last rows fit is known only where all have one height, or where they are on show.
    const int page = VisibleRowCount();
    const bool pageIsKnown = !FAutoRowHeight || (GetTopRow() == 0 && page >= RowCount());
    const int last = std::max(RowCount() - (pageIsKnown ? page : 1), 0);
    // Where the empty row at the end goes, the others keep their places: the second of two clicks must hit the same
    // one.
    const bool hasLostOne = verticalScrollBar()->value() == last + 1;
    verticalScrollBar()->setRange(0, last + int{hasLostOne});
    verticalScrollBar()->setPageStep(page);
    verticalScrollBar()->setSingleStep(1);

    horizontalScrollBar()->setRange(0, std::max(FHeader->length() - FHeader->width(), 0));
    horizontalScrollBar()->setPageStep(FHeader->width());
    horizontalScrollBar()->setSingleStep(GetRowHeight());
}

void TGridView::scrollContentsBy(int, int)
{
    FHeader->setOffset(horizontalScrollBar()->value());
    FRowEdges.clear();
    viewport()->update();
    Q_EMIT CellsMoved();
}

void TGridView::dataChanged(const QModelIndex&, const QModelIndex&, const QList<int>&)
{
    if (FAutoRowHeight)
        updateGeometries();
    viewport()->update();
}

void TGridView::scrollTo(const QModelIndex& index, ScrollHint)
{
    ScrollToRow(index.row());
    ScrollToColumn(index.column());
}

void TGridView::ScrollToRow(int row)
{
    if (row < 0 || row >= RowCount())
        return;
    int top = row;
    if (row > GetTopRow()) {
        int room = viewport()->height() - MeasureRow(row);
        while (top > GetTopRow() && (room -= MeasureRow(top - 1)) >= 0)
            --top;
    }
    verticalScrollBar()->setValue(top);
}

void TGridView::ScrollToColumn(int column)
{
    if (column < 0 || column >= ColumnCount())
        return;
    const int left = FHeader->sectionPosition(column);
    const int rightAligned = left + FHeader->sectionSize(column) - FHeader->width();
    horizontalScrollBar()->setValue(std::min(left, std::max(horizontalScrollBar()->value(), rightAligned)));
}

// The current cell and the selection

void TGridView::SetCurrentRow(int row)
{
    FCurrentRow = row;
    ScrollToRow(row);
    viewport()->update();
}

void TGridView::SetCurrentColumn(int column)
{
    const int former = std::exchange(FCurrentColumn, std::max(column, 0));
    ScrollToColumn(column);
    viewport()->update();
    if (former != FCurrentColumn)
        Q_EMIT CurrentColumnChanged();
}

QModelIndex TGridView::GetCurrentCell() const
{
    return model() ? model()->index(FCurrentRow, GetCurrentColumn()) : QModelIndex();
}

void TGridView::SetRowMark(TRowMark mark)
{
    FRowMark = mark;
    viewport()->update();
}

void TGridView::SetCellSelect(bool value)
{
    FCellSelect = value;
    SetSelection({});
}

void TGridView::SetSelection(const TGridSelection& selection)
{
    FSelection = selection;
    viewport()->update();
    Q_EMIT SelectionChanged();
}

int TGridView::GetAnchorRow() const
{
    return FGestures->GetAnchorRow();
}

void TGridView::SetAnchorRow(int row)
{
    FGestures->SetAnchorRow(row);
}

TGridSelection TGridView::GetSelectionOrCurrent() const
{
    if (!FSelection.IsEmpty() || FCurrentRow < 0)
        return FSelection;
    TGridSelection current;
    current.AddRows({FCurrentRow, FCurrentRow});
    if (FCellSelect)
        current.Columns = {GetCurrentColumn(), GetCurrentColumn()};
    return current;
}

// Events

bool TGridView::HandleMoveKey(const QKeyEvent& key)
{
    return FGestures->MoveKey(key);
}

void TGridView::keyPressEvent(QKeyEvent* event)
{
    if (event->matches(QKeySequence::SelectAll))
        selectAll();
    else
        event->setAccepted(GuardOr(true, [&] { return HandleMoveKey(*event); }));
}

bool TGridView::viewportEvent(QEvent* event)
{
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseMove: Guard([&] { FGestures->MouseEvent(*static_cast<QMouseEvent*>(event)); }); return true;
    default: return QAbstractItemView::viewportEvent(event);
    }
}

void TGridView::changeEvent(QEvent* event)
{
    QAbstractItemView::changeEvent(event);
    if (event->type() == QEvent::FontChange || event->type() == QEvent::StyleChange)
        Invalidate();
}

void TGridView::focusInEvent(QFocusEvent*)
{
    viewport()->update();
}

// Painting

void TGridView::paintEvent(QPaintEvent*)
{
    QPainter painter(viewport());
    const TGridSelection selection = GetSelectionOrCurrent();
    const TGridRange rows = GetRowsOnShow();
    for (int row = rows.First; row <= rows.Last && ColumnCount() > 0; ++row) {
        PaintRow(painter, row, selection);
        PaintIndicator(painter, row);
    }
}

void TGridView::PaintRow(QPainter& painter, int row, const TGridSelection& selection) const
{
    QStyleOptionViewItem option;
    initViewItemOption(&option);
    const QColor plain =
        alternatingRowColors() ? ToQColor(row % 2 ? OddRowColor : EvenRowColor) : palette().base().color();
    constexpr int LineWeight = 40;
    const QColor line =
        ToQColor(BlendColors(FromQColor(palette().text().color()), FromQColor(palette().base().color()), LineWeight));

    for (int column = std::max(FHeader->logicalIndexAt(0), 0); column < ColumnCount(); ++column) {
        option.rect = CellRect(row, column);
        if (option.rect.left() >= viewport()->width())
            break;
        const bool selected = selection.Contains(row, column);
        option.state.setFlag(QStyle::State_Selected, selected);
        painter.fillRect(option.rect.adjusted(0, 0, 1, 1), line);
        painter.fillRect(option.rect, selected ? palette().highlight().color() : plain);
        if (const QModelIndex cell = model()->index(row, column); cell.isValid())
            itemDelegate()->paint(&painter, option, cell);
        if (row == FCurrentRow && column == GetCurrentColumn() && hasFocus()) {
            painter.setPen(palette().text().color());
            painter.drawRect(option.rect.adjusted(0, 0, -1, -1));
        }
    }
}

void TGridView::PaintIndicator(QPainter& painter, int row) const
{
    QStyleOptionHeader option;
    option.initFrom(this);
    option.state &= ~(QStyle::State_MouseOver | QStyle::State_HasFocus);
    option.orientation = Qt::Vertical;
    option.rect = RowRect(row);
    option.rect.setWidth(GetIndicatorWidth());
    painter.save();
    style()->drawControl(QStyle::CE_HeaderSection, &option, &painter, FHeader);
    painter.setPen(palette().buttonText().color());
    if (row == FCurrentRow && FRowMark == TRowMark::Current)
        style()->drawPrimitive(QStyle::PE_IndicatorArrowRight, &option, &painter, FHeader);
    else if (row == FCurrentRow)
        painter.drawText(option.rect, Qt::AlignCenter, FRowMark == TRowMark::Editing ? "I" : "*");
    painter.restore();
}
