#pragma once

#include "platform/rtl/Object.h"
#include "platform/ui/Color.h"
#include "platform/ui/grid/GridHeader.h"
#include "platform/ui/grid/GridSelection.h"

#include <QAbstractItemView>

#include <memory>

class TGridGestures;

/// Whoever owns the current row of a TGridView. Each move may be refused or raise; the view learns where it has
/// ended through SetCurrentRow.
class IGridCursor {
public:
    virtual ~IGridCursor() = default;

    virtual bool GoToRow(int row) = 0;
    /// Stops at either end, and answers false when there was no row to go to.
    virtual bool MoveBy(int rows) = 0;
    virtual void First() = 0;
    virtual void Last() = 0;
    /// The current cell is about to be left for another of its row; raises to stay.
    virtual void LeaveCell() = 0;
    /// The mouse is pressed in the empty space of a column, or of none (-1). False where that stands for the last row.
    virtual bool PressBelow(int column) = 0;
    /// The mouse is pressed at rows that have just moved: nobody knows which one is meant. Raises to stay.
    virtual void GoNowhere() = 0;
};

/// A plain click, which has made its cell the current one.
struct TCellClick {
    /// In the viewport, with the cell where the click has scrolled it.
    QPoint Position;
    /// The row was the current one before, and looked like it.
    bool OnCurrentRow = true;
    /// So was the cell.
    bool OnCurrentCell = true;
};

/// What the indicator beside the current row shows.
enum class TRowMark { Current, Editing, Inserting };

/// A table view for any number of rows: it scrolls by rows and never looks at one that is not on show.
/// Its columns are those of its header; the item delegate draws what is in a cell. The current cell and the
/// selection are its own, not those of Qt's selection model, and it opens no editors. Main thread only.
class TGridView : public TAnnouncing<QAbstractItemView> {
    Q_OBJECT
public:
    explicit TGridView(QWidget* parent = nullptr);
    ~TGridView() override;

    /// For all grids: the rows follow the scroll bar's thumb while it is dragged, not only when it is dropped.
    static inline bool ThumbTracking = true;
    /// In force with Qt's alternatingRowColors. The first row is even.
    TColor OddRowColor = clBtnFace;
    TColor EvenRowColor = clWindow;

    TGridHeader& GetHeader() const { return *FHeader; }
    /// Not owned. Without one the view only scrolls.
    void SetCursor(IGridCursor* cursor);
    /// A child that stands between the header and the rows while it is not hidden, as wide as the header.
    void SetBand(QWidget* band);
    /// Lays out and paints anew.
    void Invalidate();

    int RowCount() const { return model() ? model()->rowCount() : 0; }
    int ColumnCount() const { return FHeader->count(); }
    int GetTopRow() const;
    /// Those that show at least in part.
    TGridRange GetRowsOnShow() const;
    /// How many whole rows fit; at least 1.
    int VisibleRowCount() const;
    int GetIndicatorWidth() const { return fontMetrics().height(); }
    /// In the viewport; empty for a row that is not on show.
    QRect RowRect(int row) const;
    QRect CellRect(int row, int column) const;
    /// Both answer -1 where there is none.
    int RowAt(int y) const;
    int ColumnAt(int x) const;
    /// The row under the mouse, or -1.
    int GetPointedRow() const;
    /// To be called when rows on show have got other places, and the user has not asked for it. A click in the next 0.4
    /// seconds was aimed at the former ones: it leaves no row current, and so does the second click of a double click.
    void RowsMoved();

    int GetRowHeight() const;
    /// 0 is the height of one line.
    void SetRowHeight(int height);
    /// Each row is as high as the delegate wants its cells.
    bool GetAutoRowHeight() const { return FAutoRowHeight; }
    void SetAutoRowHeight(bool value);

    /// -1 without one. Both setters scroll it into view.
    int GetCurrentRow() const { return FCurrentRow; }
    void SetCurrentRow(int row);
    int GetCurrentColumn() const { return std::min(FCurrentColumn, ColumnCount() - 1); }
    void SetCurrentColumn(int column);
    QModelIndex GetCurrentCell() const;
    void ShowCurrentRow() { ScrollToRow(FCurrentRow); }
    TRowMark GetRowMark() const { return FRowMark; }
    void SetRowMark(TRowMark mark);

    /// The user selects cells instead of rows.
    bool GetCellSelect() const { return FCellSelect; }
    void SetCellSelect(bool value);
    const TGridSelection& GetSelection() const { return FSelection; }
    void SetSelection(const TGridSelection& selection);
    /// From here to the current row a move with Shift selects.
    int GetAnchorRow() const;
    void SetAnchorRow(int row);
    /// The selection or, while that is empty, the current row or cell.
    TGridSelection GetSelectionOrCurrent() const;
    /// Does what a key for moving does in the view; false for any other key.
    bool HandleMoveKey(const QKeyEvent& key);

    void setModel(QAbstractItemModel* model) override;
    void selectAll() override { SetSelection(TGridSelection::All()); }
    QRect visualRect(const QModelIndex& index) const override { return CellRect(index.row(), index.column()); }
    QModelIndex indexAt(const QPoint& point) const override;
    void scrollTo(const QModelIndex& index, ScrollHint hint = EnsureVisible) override;

Q_SIGNALS:
    void CellClicked(const TCellClick& click);
    void CellDoubleClicked();
    void CurrentColumnChanged();
    void SelectionChanged();
    /// Cells may stand elsewhere now, or have another size.
    void CellsMoved();

protected:
    bool viewportEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void changeEvent(QEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void updateGeometries() override;
    void dataChanged(const QModelIndex& topLeft, const QModelIndex& bottomRight, const QList<int>& roles) override;

    // Qt's own cursor and selection are not used.
    QModelIndex moveCursor(CursorAction, Qt::KeyboardModifiers) override { return {}; }
    void setSelection(const QRect&, QItemSelectionModel::SelectionFlags) override {}
    QRegion visualRegionForSelection(const QItemSelection&) const override { return {}; }
    bool isIndexHidden(const QModelIndex&) const override { return false; }
    int horizontalOffset() const override { return FHeader->offset(); }
    int verticalOffset() const override { return GetTopRow(); }

private:
    const QList<int>& GetRowEdges() const;
    int MeasureRow(int row) const;
    void PlaceHeader();
    void UpdateScrollBars();
    void ScrollToRow(int row);
    void ScrollToColumn(int column);
    void PaintRow(QPainter& painter, int row, const TGridSelection& selection) const;
    void PaintIndicator(QPainter& painter, int row) const;

    TGridHeader* FHeader;
    QWidget* FBand = nullptr;
    std::unique_ptr<TGridGestures> FGestures;
    TGridSelection FSelection;
    /// The top of each row on show, and the bottom of the last; empty until it is asked for.
    mutable QList<int> FRowEdges;
    int FRowHeight = 0;
    int FCurrentRow = -1;
    int FCurrentColumn = 0;
    TRowMark FRowMark = TRowMark::Current;
    bool FAutoRowHeight = false;
    bool FCellSelect = false;
    bool FLayingOut = false;
};
