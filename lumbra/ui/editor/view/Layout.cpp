#include "lumbra/ui/editor/view/Layout.h"

#include "lumbra/ui/editor/text/Characters.h"

namespace {

/// A row ends behind its last blank; without one behind a comma or the like, else where it is full.
int PreferredBreak(QStringView full)
{
    const int behindBlank = SkipBackward(full, int(full.size()), [](QChar c) { return !IsBlank(c); });
    if (behindBlank > LeadingBlankCount(full))
        return behindBlank;
    const int behindSeparator =
        SkipBackward(full, int(full.size()), [](QChar c) { return c != u',' && c != u';' && c != u'(' && c != u')'; });
    return behindSeparator > 0 ? behindSeparator : int(full.size());
}

} // namespace

TEditorLayout::TEditorLayout(const TSynEditStringList& lines, const TCellMetrics& metrics)
    : FLines(&lines), FMetrics(metrics), FRowsAbove([this](int line) { return FExtents[line - 1].Rows; })
{
    Reset(lines);
}

void TEditorLayout::Reset(const TSynEditStringList& lines)
{
    FLines = &lines;
    FWrappedLine = 0;
    FRowCount = 0;
    std::vector<TLineExtent> extents(lines.Count());
    for (int line = 1; line <= lines.Count(); ++line) {
        extents[line - 1] = Measure(line);
        FRowCount += extents[line - 1].Rows;
    }
    FExtents = TGapVector(std::move(extents));
    FRowsAbove.ForgetFrom(1);
    FLongestLine.reset();
}

bool TEditorLayout::LinesReplaced(const TLineChange& change)
{
    const int first = change.Start.Line;
    const int oldRowCount = FRowCount;
    FWrappedLine = 0;

    int widestRemoved = 0;
    for (int line = first; line <= first + change.RemovedBreaks; ++line) {
        FRowCount -= FExtents[line - 1].Rows;
        widestRemoved = std::max(widestRemoved, FExtents[line - 1].Cells);
    }
    int widestAdded = 0;
    std::vector<TLineExtent> added;
    for (int line = first; line <= first + change.InsertedBreaks; ++line) {
        added.push_back(Measure(line));
        FRowCount += added.back().Rows;
        widestAdded = std::max(widestAdded, added.back().Cells);
    }
    if (change.StaysInOneLine())
        FExtents[first - 1] = added.front();
    else
        FExtents.Replace(first - 1, change.RemovedBreaks + 1, std::move(added));

    if (FLongestLine && widestAdded >= *FLongestLine)
        FLongestLine = widestAdded;
    else if (FLongestLine == widestRemoved)
        FLongestLine.reset();

    const bool rowsMoved = !change.StaysInOneLine() || FRowCount != oldRowCount;
    if (rowsMoved)
        FRowsAbove.ForgetFrom(first);
    return rowsMoved;
}

void TEditorLayout::SetTabWidth(int value)
{
    FTabWidth = value;
    Reset(*FLines);
}

void TEditorLayout::SetWrapWidth(std::optional<int> value)
{
    if (value)
        value = std::max(*value, 1);
    if (value == FWrapWidth)
        return;
    FWrapWidth = value;
    FWrappedLine = 0;
    FRowCount = 0;
    for (int line = 1; line <= FExtents.Count(); ++line) {
        TLineExtent& extent = FExtents[line - 1];
        extent.Rows = CountRows(line, extent.Cells);
        FRowCount += extent.Rows;
    }
    FRowsAbove.ForgetFrom(1);
}

int TEditorLayout::LongestLine() const
{
    if (!FLongestLine) {
        int longest = 0;
        for (int i = 0; i < FExtents.Count(); ++i)
            longest = std::max(longest, FExtents[i].Cells);
        FLongestLine = longest;
    }
    return *FLongestLine;
}

TLetter TEditorLayout::LetterAt(QStringView text, int index, int cells) const
{
    if (text[index] == u'\t')
        return {1, FTabWidth - cells % FTabWidth};
    const char32_t letter = CodePointAt(text, index);
    return {QChar::requiresSurrogates(letter) ? 2 : 1, FMetrics.CellsOf(letter)};
}

int TEditorLayout::CellsOf(QStringView text) const
{
    return OffsetOfColumn(text, std::numeric_limits<int>::max()).Cells;
}

int TEditorLayout::CellsOf(TLineSpan span) const
{
    return FLines->IsPlain(span.Line) ? span.Length() : CellsOf(FLines->View(span));
}

int TEditorLayout::CellsOf(const TDisplayRow& row) const
{
    return row.Span.Length() == 0 ? 0 : CellsOf(row.Span);
}

TRowOffset TEditorLayout::OffsetOfColumn(QStringView text, int column) const
{
    TRowOffset offset;
    while (offset.Index < text.size()) {
        const TLetter letter = LetterAt(text, offset.Index, offset.Cells);
        if (offset.Cells + letter.Cells >= column)
            break;
        offset = {offset.Index + letter.Length, offset.Cells + letter.Cells};
    }
    return offset;
}

TRowOffset TEditorLayout::OffsetOfColumn(const TDisplayRow& row, int column) const
{
    if (row.Span.Length() > 0 && !FLines->IsPlain(row.Span.Line))
        return OffsetOfColumn(FLines->View(row.Span), column);
    const int index = std::clamp(column - 1, 0, row.Span.Length());
    return {index, index};
}

TEditorLayout::TLineExtent TEditorLayout::Measure(int line) const
{
    const int cells = CellsOf(TLineSpan{line, 1, FLines->Length(line) + 1});
    return {cells, CountRows(line, cells)};
}

int TEditorLayout::CountRows(int line, int cells) const
{
    return FWrapWidth && cells > *FWrapWidth ? int(RowStarts(line).size()) : 1;
}

int TEditorLayout::EndOfRow(int line, int start) const
{
    const QStringView rest = QStringView(FLines->Line(line)).sliced(start);
    const int fitting =
        FLines->IsPlain(line) ? std::min(*FWrapWidth, int(rest.size())) : OffsetOfColumn(rest, *FWrapWidth + 1).Index;
    if (fitting == rest.size())
        return start + fitting;
    // A row takes a letter even if that doesn't fit, or wrapping would never end.
    return start + (fitting == 0 ? NextCharacter(rest, 0) : PreferredBreak(rest.first(fitting)));
}

const std::vector<int>& TEditorLayout::RowStarts(int line) const
{
    if (line != FWrappedLine) {
        FWrappedLine = line;
        FRowStarts.clear();
        for (int start = 0; start < FLines->Length(line); start = EndOfRow(line, start))
            FRowStarts.push_back(start);
    }
    return FRowStarts;
}

int TEditorLayout::LineToRow(int line) const
{
    if (!FWrapWidth || line < 1)
        return line;
    if (line > FLines->Count())
        return FRowCount + (line - FLines->Count());
    return int(FRowsAbove.Above(line)) + 1;
}

int TEditorLayout::RowToLine(int row) const
{
    if (!FWrapWidth || row < 1)
        return row;
    if (row > FRowCount)
        return FLines->Count() + (row - FRowCount);
    return FRowsAbove.LineAt(row - 1, FLines->Count());
}

TDisplayRow TEditorLayout::RowAt(int row) const
{
    const int line = RowToLine(row);
    const int end = FLines->Length(line) + 1;
    if (end == 1 || FExtents[line - 1].Rows == 1)
        return {{line, 1, end}};
    const std::vector<int>& starts = RowStarts(line);
    const size_t index = row - LineToRow(line);
    const bool isLast = index + 1 == starts.size();
    return {{line, starts[index] + 1, isLast ? end : starts[index + 1] + 1}, isLast};
}

TDisplayCoord TEditorLayout::BufferToDisplayPos(TBufferCoord position) const
{
    const int length = FLines->Length(position.Line);
    int row = LineToRow(position.Line);
    if (length == 0 || position.Char <= 1)
        return {position.Char, row};

    const int inLine = std::min(position.Char, length + 1);
    int rowStart = 0;
    if (FExtents[position.Line - 1].Rows > 1) {
        const std::vector<int>& starts = RowStarts(position.Line);
        const auto own = std::ranges::upper_bound(starts, inLine - 1) - 1;
        rowStart = *own;
        row += int(own - starts.begin());
    }
    return {CellsOf(TLineSpan{position.Line, rowStart + 1, inLine}) + (position.Char - inLine) + 1, row};
}

TBufferCoord TEditorLayout::DisplayToBufferPos(TDisplayCoord position) const
{
    const TDisplayRow row = RowAt(position.Row);
    const TRowOffset offset = OffsetOfColumn(row, position.Column);
    const bool behindLine = row.EndsLine && offset.Index == row.Span.Length();
    const int beyond = behindLine ? std::max(position.Column - 1 - offset.Cells, 0) : 0;
    return {row.Span.From + offset.Index + beyond, row.Span.Line};
}
