#pragma once

#include "lumbra/ui/editor/text/Document.h"
#include "lumbra/ui/editor/view/CellMetrics.h"

/// One row on the screen, and the characters of its line that it shows.
struct TDisplayRow {
    TLineSpan Span;
    bool EndsLine = true;

    bool BeginsLine() const { return Span.From == 1; }
};

/// A letter as it is drawn: its UTF-16 units and its cells.
struct TLetter {
    int Length = 1;
    int Cells = 1;
};

/// A place in a row: the characters and the cells in front of it.
struct TRowOffset {
    int Index = 0;
    int Cells = 0;
};

/// Maps between places in the text and cells on the screen, with or without word wrap. Every editor
/// has its own, because two views of one document may differ in font and width.
/// Tab stops count from the start of a row.
class TEditorLayout {
public:
    TEditorLayout(const TSynEditStringList& lines, const TCellMetrics& metrics);
    Q_DISABLE_COPY_MOVE(TEditorLayout)

    /// Measures everything anew: for another text, or after the font has changed.
    void Reset(const TSynEditStringList& lines);
    /// Returns whether the rows below the change have moved.
    bool LinesReplaced(const TLineChange& change);

    int GetTabWidth() const { return FTabWidth; }
    void SetTabWidth(int value);
    /// In cells; none means that lines are not wrapped.
    std::optional<int> GetWrapWidth() const { return FWrapWidth; }
    void SetWrapWidth(std::optional<int> value);

    int RowCount() const { return FRowCount; }
    /// As if it were not wrapped.
    int CellsOfLine(int line) const { return FExtents[line - 1].Cells; }
    /// The width of the widest line in cells.
    int LongestLine() const;
    /// Beyond the text every line has one row.
    int LineToRow(int line) const;
    int RowToLine(int row) const;
    TDisplayRow RowAt(int row) const;
    int CellsOf(const TDisplayRow& row) const;

    TDisplayCoord BufferToDisplayPos(TBufferCoord position) const;
    /// A column inside a tab or a wide letter gives that character; behind a row that is continued,
    /// the start of the next one.
    TBufferCoord DisplayToBufferPos(TDisplayCoord position) const;

    /// The letter at `index`, when `cells` cells of the row lie in front of it.
    TLetter LetterAt(QStringView text, int index, int cells) const;
    /// How wide `text` is at the start of a row.
    int CellsOf(QStringView text) const;
    /// The start of the letter that covers `column`, or the end of the text.
    TRowOffset OffsetOfColumn(QStringView text, int column) const;
    TRowOffset OffsetOfColumn(const TDisplayRow& row, int column) const;

private:
    struct TLineExtent {
        int Cells = 0;
        int Rows = 1;
    };

    int CellsOf(TLineSpan span) const;
    TLineExtent Measure(int line) const;
    int CountRows(int line, int cells) const;
    int EndOfRow(int line, int start) const;
    const std::vector<int>& RowStarts(int line) const;

    const TSynEditStringList* FLines;
    const TCellMetrics& FMetrics;
    int FTabWidth = 8;
    std::optional<int> FWrapWidth;
    TGapVector<TLineExtent> FExtents;
    TRunningTotals FRowsAbove;
    int FRowCount = 1;
    mutable std::optional<int> FLongestLine;
    /// The line that was last wrapped, and the indexes at which its rows start.
    mutable int FWrappedLine = 0;
    mutable std::vector<int> FRowStarts;
};
