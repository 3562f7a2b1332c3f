#include "platform/ui/grid/GridGestures.h"

#include "platform/rtl/Guard.h"

#include <QApplication>
#include <QKeyEvent>

using namespace std::chrono_literals;

TGridGestures::TGridGestures(TGridView& view) : FView(view)
{
    FScrollTimer.setInterval(40ms);
    ConnectGuarded(&FScrollTimer, &QTimer::timeout, &view, [this] { DragBeyondEdge(); });
}

void TGridGestures::IgnoreClicksForAMoment()
{
    FUnseenMove.setRemainingTime(400ms);
}

void TGridGestures::MouseEvent(const QMouseEvent& event)
{
    const bool left = event.button() == Qt::LeftButton;
    switch (event.type()) {
    case QEvent::MouseButtonDblClick:
        if (IsSecondClick(event))
            return Q_EMIT FView.CellDoubleClicked();
        [[fallthrough]];
    case QEvent::MouseButtonPress: return Press(event);
    case QEvent::MouseButtonRelease:
        FDrag = TDrag::None;
        if (const std::optional<TCellClick> click = std::exchange(FClick, std::nullopt); click && left)
            Q_EMIT FView.CellClicked(*click);
        return;
    default:
        if (event.buttons().testFlag(Qt::LeftButton))
            return Drag(event.pos());
        FDrag = TDrag::None;
        FView.viewport()->setCursor(IsOnRowEdge(event.pos()) ? Qt::SplitVCursor : Qt::ArrowCursor);
    }
}

/// Empty space stands for the nearest row above it, and for the current column.
TGridGestures::TCell TGridGestures::CellNear(QPoint position) const
{
    const int row = FView.RowAt(std::max(position.y(), 0));
    const int column = FView.ColumnAt(position.x());
    return {row >= 0 ? row : FView.GetRowsOnShow().Last, column >= 0 ? column : FView.GetCurrentColumn()};
}

bool TGridGestures::IsOnRowEdge(QPoint position) const
{
    constexpr int Grip = 2;
    const int row = FView.RowAt(position.y());
    return !FView.GetAutoRowHeight() && position.x() < FView.GetIndicatorWidth() && row >= 0 &&
           FView.RowRect(row).bottom() - position.y() < Grip;
}

/// The first click may have moved the rows: it scrolls one that was cut off, and ends an edit elsewhere. So the second
/// one belongs to the cell that the first has made current, whatever lies under the mouse by now.
bool TGridGestures::IsSecondClick(const QMouseEvent& event) const
{
    return event.button() == Qt::LeftButton && event.modifiers() == Qt::NoModifier && FPressedAt &&
           (event.pos() - *FPressedAt).manhattanLength() <= QApplication::startDragDistance();
}

bool TGridGestures::GoToCell(TCell cell)
{
    if (cell == CurrentCell())
        return true;
    Cursor->LeaveCell();
    if (!Cursor->GoToRow(cell.Row))
        return false;
    FView.SetCurrentColumn(cell.Column);
    return true;
}

void TGridGestures::Press(const QMouseEvent& event)
{
    FDrag = TDrag::None;
    FClick.reset();
    FPressedAt.reset();
    const TCell cell = CellNear(event.pos());
    if (!Cursor)
        return;
    // The second click of a double click goes with its first one.
    FIgnoresPress = !FUnseenMove.hasExpired() || (FIgnoresPress && event.type() == QEvent::MouseButtonDblClick);
    // What is typed next was not meant for the former row either.
    if (FIgnoresPress)
        return Cursor->GoNowhere();
    const bool isBelow = FView.RowAt(event.pos().y()) < 0;
    const bool isPlain = event.button() == Qt::LeftButton && event.modifiers() == Qt::NoModifier;
    // The press ends there: a hand that trembles would select the new row and the one above.
    if (isBelow && isPlain && Cursor->PressBelow(FView.ColumnAt(event.pos().x())))
        return;
    if (cell.Row < 0)
        return FView.SetCurrentColumn(cell.Column);
    if (event.button() != Qt::LeftButton)
        return PressForMenu(cell);
    if (IsOnRowEdge(event.pos())) {
        FSizedRowTop = FView.RowRect(cell.Row).top();
        FDrag = TDrag::RowHeight;
        return;
    }

    const TCell former = CurrentCell();
    const QModelIndex pressed = FView.indexAt(event.pos());
    const QPoint inCell = event.pos() - FView.visualRect(pressed).topLeft();
    const bool onCell = pressed.isValid();
    const bool hadSelection = !FView.GetSelection().IsEmpty();
    const bool wasEditing = FView.GetRowMark() != TRowMark::Current;
    if (!GoToCell(cell))
        return;
    FWholeRows = !FView.GetCellSelect() || event.pos().x() < FView.GetIndicatorWidth();
    if (event.modifiers().testFlag(Qt::ControlModifier)) {
        TGridSelection selection = FView.GetSelection();
        // A row that has just been posted may stand elsewhere now.
        if (!hadSelection && !wasEditing && former.Row != cell.Row)
            selection.AddRows({former.Row, former.Row});
        if (!hadSelection && !FWholeRows)
            selection.Columns = TGridRange::Between(former.Column, cell.Column);
        return ToggleRow(FView.GetCurrentRow(), selection);
    }
    if (!event.modifiers().testFlag(Qt::ShiftModifier))
        FAnchor = CurrentCell();
    else if (!hadSelection)
        FAnchor = former;
    SelectFromAnchor();
    FDrag = TDrag::Selection;
    if (event.modifiers() != Qt::NoModifier || !onCell)
        return;
    FPressedAt = event.pos();
    // A cell that was cut off has scrolled, and another part of it lies under the mouse than the one that was meant.
    FClick = {FView.visualRect(FView.GetCurrentCell()).topLeft() + inCell, former.Row == cell.Row, former == cell};
}

/// A menu is to act on the selection, if it is opened there.
void TGridGestures::PressForMenu(TCell cell)
{
    const bool selected = FView.GetSelection().Contains(cell.Row, cell.Column);
    if (GoToCell(cell) && !selected)
        FView.SetSelection({});
}

void TGridGestures::ToggleRow(int row, TGridSelection selection)
{
    if (selection.ContainsRow(row))
        selection.RemoveRow(row);
    else
        selection.AddRows({row, row});
    FAnchor = CurrentCell();
    FView.SetSelection(selection);
}

void TGridGestures::Drag(QPoint position)
{
    FMousePosition = position;
    if (FDrag == TDrag::RowHeight)
        return FView.SetRowHeight(std::max(position.y() - FSizedRowTop, FView.fontMetrics().height()));
    if (FDrag != TDrag::Selection)
        return;
    if (position.y() < 0 || position.y() >= FView.viewport()->height()) {
        if (!FScrollTimer.isActive())
            FScrollTimer.start();
        return;
    }
    // The press may have scrolled a cell that was cut off from under the mouse: that is no drag yet.
    constexpr int Jitter = 4;
    const TCell cell = CellNear(position);
    if (cell == CurrentCell() || (FClick && (position - *FPressedAt).manhattanLength() < Jitter))
        return;
    FClick.reset();
    FPressedAt.reset();
    FDrag = TDrag::None; // stays so after a failure, which is not to be repeated at every move
    if (GoToCell(cell))
        SelectFromAnchor();
    FDrag = TDrag::Selection;
}

void TGridGestures::DragBeyondEdge()
{
    FScrollTimer.stop();
    const int y = FMousePosition.y();
    const int below = y - FView.viewport()->height();
    if (FDrag != TDrag::Selection || (y >= 0 && below < 0))
        return;
    FClick.reset();
    FPressedAt.reset();
    Cursor->MoveBy(y < 0 ? y / FView.GetRowHeight() - 1 : below / FView.GetRowHeight() + 1);
    SelectFromAnchor();
    FScrollTimer.start();
}

void TGridGestures::SelectFromAnchor()
{
    TGridSelection selection;
    const TCell current = CurrentCell();
    if (FAnchor != current || (FWholeRows && FView.GetCellSelect())) {
        selection.AddRows(TGridRange::Between(FAnchor.Row, current.Row));
        if (!FWholeRows)
            selection.Columns = TGridRange::Between(FAnchor.Column, current.Column);
    }
    FView.SetSelection(selection);
}

bool TGridGestures::MoveKey(const QKeyEvent& key)
{
    if (!Cursor || key.modifiers().testAnyFlags(Qt::AltModifier | Qt::MetaModifier))
        return false;
    const TCell former = CurrentCell();
    const bool hadSelection = !FView.GetSelection().IsEmpty();
    if (!Move(key.key(), key.modifiers().testFlag(Qt::ControlModifier)))
        return false;
    if (!key.modifiers().testFlag(Qt::ShiftModifier)) {
        FView.SetSelection({});
        return true;
    }
    if (!hadSelection)
        FAnchor = former;
    FWholeRows = !FView.GetCellSelect();
    SelectFromAnchor();
    return true;
}

bool TGridGestures::Move(int key, bool toEnd)
{
    const auto toColumn = [this](int column) {
        GoToCell({FView.GetCurrentRow(), std::clamp(column, 0, std::max(FView.ColumnCount() - 1, 0))});
    };
    switch (key) {
    case Qt::Key_Up: toEnd ? Cursor->First() : void(Cursor->MoveBy(-1)); break;
    case Qt::Key_Down: toEnd ? Cursor->Last() : void(Cursor->MoveBy(1)); break;
    case Qt::Key_PageUp: Cursor->MoveBy(-FView.VisibleRowCount()); break;
    case Qt::Key_PageDown: Cursor->MoveBy(FView.VisibleRowCount()); break;
    case Qt::Key_Left: toColumn(toEnd ? 0 : FView.GetCurrentColumn() - 1); break;
    case Qt::Key_Right: toColumn(toEnd ? FView.ColumnCount() : FView.GetCurrentColumn() + 1); break;
    case Qt::Key_Home: toEnd ? Cursor->First() : toColumn(0); break;
    case Qt::Key_End: toEnd ? Cursor->Last() : toColumn(FView.ColumnCount()); break;
    default: return false;
    }
    // Also where the cursor could go no further: the user wants to see it.
    FView.ShowCurrentRow();
    return true;
}
