#include "lumbra/ui/editor/input/Mouse.h"

#include "lumbra/ui/editor/SynEdit.h"

#include <QApplication>
#include <QInputMethod>
#include <QMouseEvent>

#include <utility>

TMouseInput::TMouseInput(TCustomSynEdit& editor)
    : FEditor(editor), FAutoScroller(editor, [this](QPoint point) { SelectUpTo(point); })
{}

bool TMouseInput::IsInGutter(QPoint point) const
{
    return point.x() < FEditor.GetView().GutterWidth();
}

bool TMouseInput::IsOnSelection(QPoint point) const
{
    return point.x() >= FEditor.GetView().TextLeft() &&
           FEditor.IsPointInSelection(FEditor.DisplayToBufferPos(FEditor.PixelsToRowColumn(point)));
}

bool TMouseInput::CanDragFrom(QPoint point) const
{
    return FEditor.HasOption(eoDragDropEditing) && FEditor.GetActiveSelectionMode() == smNormal && IsOnSelection(point);
}

void TMouseInput::Press(const QMouseEvent& event)
{
    FEditor.SetFocus();
    // What is being composed belongs where it was begun, not where the click takes the caret.
    QGuiApplication::inputMethod()->commit();
    FPressPoint = event.pos();
    FEditor.OnMouseDown(&FEditor, event);
    FEditor.GetKbdHandler().MouseDown.Notify(&FEditor, event);

    if (event.button() == Qt::LeftButton) {
        PressLeft(event);
    } else if (event.button() == Qt::RightButton) {
        if (FEditor.HasOption(eoRightMouseMovesCursor) && !IsOnSelection(FPressPoint))
            FEditor.GoTo(FEditor.PixelsToNearestRowColumn(FPressPoint), TCaretMove::Plain);
        if (IsInGutter(FPressPoint))
            ReportGutterClick(event);
    }
}

void TMouseInput::PressLeft(const QMouseEvent& event)
{
    FGesture = CanDragFrom(FPressPoint) ? TGesture::PressedOnSelection : TGesture::Selecting;
    if (FGesture == TGesture::Selecting)
        Click(event);
}

void TMouseInput::Click(const QMouseEvent& event)
{
    if (event.modifiers().testFlag(Qt::ShiftModifier))
        return SelectUpTo(event.pos());
    FEditor.Update([&] {
        if (FEditor.HasOption(eoAltSetsColumnMode) && FEditor.GetActiveSelectionMode() != smLine)
            FEditor.SetSelectionMode(event.modifiers().testFlag(Qt::AltModifier) ? smColumn : smNormal);
        FEditor.GoTo(FEditor.PixelsToNearestRowColumn(event.pos()), TCaretMove::Plain);
    });
}

void TMouseInput::SelectUpTo(QPoint point)
{
    FEditor.GoTo(FEditor.PixelsToNearestRowColumn(point), TCaretMove::Selecting);
}

void TMouseInput::DoubleClick(const QMouseEvent& event)
{
    if (event.button() != Qt::LeftButton)
        return Press(event);
    FGesture = TGesture::None;
    FEditor.OnMouseDown(&FEditor, event);
    if (event.pos().x() >= FEditor.GetView().TextLeft() && !FEditor.HasOption(eoNoSelection))
        FEditor.SetSelWord();
    FEditor.OnDblClick(&FEditor);
}

TMouseInput::TIntent TMouseInput::Move(const QMouseEvent& event)
{
    if (!event.buttons().testFlag(Qt::LeftButton))
        FGesture = TGesture::None;
    if (FGesture == TGesture::Selecting)
        SelectUpTo(FAutoScroller.Follow(event.pos()));
    ShowCursorFor(event.pos());
    FEditor.OnMouseMove(&FEditor, event);

    const bool farEnough = (event.pos() - FPressPoint).manhattanLength() >= QApplication::startDragDistance();
    if (FGesture != TGesture::PressedOnSelection || !farEnough)
        return TIntent::None;
    FGesture = TGesture::None;
    return TIntent::Drag;
}

void TMouseInput::Release(const QMouseEvent& event)
{
    FAutoScroller.Stop();
    if (std::exchange(FGesture, TGesture::None) == TGesture::PressedOnSelection)
        Click(event);
    FEditor.OnMouseUp(&FEditor, event);
    FEditor.GetKbdHandler().MouseUp.Notify(&FEditor, event);
    if (event.button() != Qt::RightButton && IsInGutter(FPressPoint) && IsInGutter(event.pos()))
        ReportGutterClick(event);
}

void TMouseInput::ReportGutterClick(const QMouseEvent& event)
{
    const int line = FEditor.RowToLine(FEditor.PixelsToRowColumn(event.pos()).Row);
    if (line > FEditor.GetLines().Count())
        return;
    const std::vector<TSynEditMark*> marks = FEditor.GetMarks().GetMarksForLine(line);
    const size_t hit = std::max(event.pos().x(), 0) / std::max(FEditor.GetBookMarkOptions().Xoffset, 1);
    FEditor.OnGutterClick(&FEditor, event.button(), event.pos(), line, hit < marks.size() ? marks[hit] : nullptr);
}

void TMouseInput::ShowCursorFor(QPoint point)
{
    Qt::CursorShape shape = Qt::IBeamCursor;
    if (IsInGutter(point))
        shape = FEditor.GetGutter().Cursor;
    else if (FGesture != TGesture::Selecting && CanDragFrom(point))
        shape = Qt::ArrowCursor;
    const TBufferCoord position = FEditor.DisplayToBufferPos(FEditor.PixelsToRowColumn(point));
    FEditor.OnMouseCursor(&FEditor, position, shape);
    FEditor.GetKbdHandler().MouseCursor.Notify(&FEditor, position, shape);
    FEditor.viewport()->setCursor(shape);
}

void TMouseInput::Wheel(const QWheelEvent& event)
{
    constexpr int cellsPerNotch = 3;
    const int rowsPerPage = FEditor.GetLinesInWindow() / (FEditor.HasOption(eoHalfPageScroll) ? 2 : 1);
    const int rowsPerNotch = event.modifiers().testFlag(Qt::ControlModifier) ? rowsPerPage : cellsPerNotch;

    // Touchpads and fine wheels send fractions of a notch.
    FWheelRest += event.angleDelta();
    const QPoint notches(FWheelRest.x() / QWheelEvent::DefaultDeltasPerStep,
                         FWheelRest.y() / QWheelEvent::DefaultDeltasPerStep);
    FWheelRest -= notches * int(QWheelEvent::DefaultDeltasPerStep);
    if (notches.x() != 0) {
        FEditor.SetLeftChar(FEditor.GetLeftChar() - notches.x() * cellsPerNotch);
        FEditor.OnScroll(&FEditor, Qt::Horizontal);
    }
    if (notches.y() != 0) {
        FEditor.SetTopLine(FEditor.GetTopLine() - notches.y() * rowsPerNotch);
        FEditor.OnScroll(&FEditor, Qt::Vertical);
    }
}
