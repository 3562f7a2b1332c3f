#pragma once

#include "platform/ui/grid/GridView.h"

#include <QDeadlineTimer>
#include <QTimer>

/// Turns the mouse and the keys of a TGridView into moves of its cursor and into its selection.
/// The view owns it, and calls it inside Guard.
class TGridGestures {
public:
    explicit TGridGestures(TGridView& view);

    IGridCursor* Cursor = nullptr;

    void MouseEvent(const QMouseEvent& event);
    /// See TGridView::RowsMoved.
    void IgnoreClicksForAMoment();
    bool MoveKey(const QKeyEvent& key);
    int GetAnchorRow() const { return FAnchor.Row; }
    void SetAnchorRow(int row) { FAnchor.Row = row; }

private:
    enum class TDrag { None, Selection, RowHeight };
    struct TCell {
        int Row = -1;
        int Column = 0;

        bool operator==(const TCell&) const = default;
    };

    TCell CurrentCell() const { return {FView.GetCurrentRow(), FView.GetCurrentColumn()}; }
    TCell CellNear(QPoint position) const;
    bool IsOnRowEdge(QPoint position) const;
    bool IsSecondClick(const QMouseEvent& event) const;
    bool GoToCell(TCell cell);
    bool Move(int key, bool toEnd);
    void Press(const QMouseEvent& event);
    void PressForMenu(TCell cell);
    void ToggleRow(int row, TGridSelection selection);
    void Drag(QPoint position);
    void DragBeyondEdge();
    void SelectFromAnchor();

    TGridView& FView;
    QTimer FScrollTimer;
    QDeadlineTimer FUnseenMove;
    /// The last press was aimed at rows that had just moved.
    bool FIgnoresPress = false;
    TDrag FDrag = TDrag::None;
    /// Where the selection began; it reaches from there to the current cell.
    TCell FAnchor;
    bool FWholeRows = false;
    /// The last press, if it was a plain one that has made its cell the current one, and no drag since.
    std::optional<QPoint> FPressedAt;
    QPoint FMousePosition;
    int FSizedRowTop = 0;
    /// From a plain press until the mouse leaves the cell.
    std::optional<TCellClick> FClick;
};
