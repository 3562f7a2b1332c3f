#include "lumbra/ui/editor/commands/Movement.h"

#include "lumbra/ui/editor/text/Characters.h"

void TMovement::Execute(TSynEditorCommand command, const TCommandData& data) const
{
    const int lastShownRow = FEditor.GetTopLine() + std::max(FEditor.GetLinesInWindow(), 1) - 1;
    switch (command) {
    case ecLeft: return Left(1);
    case ecRight: return Right(1);
    case ecPageLeft: return Left(FEditor.GetCharsInWindow());
    case ecPageRight: return Right(FEditor.GetCharsInWindow());
    case ecUp: return FEditor.GoToRow(FEditor.GetDisplayY() - 1, FMove);
    case ecDown: return FEditor.GoToRow(FEditor.GetDisplayY() + 1, FMove);
    case ecPageUp: return Page(-1);
    case ecPageDown: return Page(+1);
    case ecWordLeft: return GoTo(FEditor.PrevWordPos());
    case ecWordRight: return GoTo(FEditor.NextWordPos());
    case ecLineStart: return LineStart();
    case ecLineEnd: return LineEnd();
    case ecPageTop: return GoToCell(FEditor.GetDisplayX(), FEditor.GetTopLine());
    case ecPageBottom: return GoToCell(FEditor.GetDisplayX(), lastShownRow);
    case ecEditorTop: return GoTo({1, 1});
    case ecEditorBottom: return GoTo(FLines.End());
    default:
        if (const auto* position = std::get_if<TBufferCoord>(&data))
            GoTo(*position);
    }
}

void TMovement::Left(int count) const
{
    const TBufferCoord caret = Caret();
    const TDisplayCoord cell = FEditor.GetDisplayXY();
    if (caret.Char == 1 && caret.Line > 1 && !Has(eoScrollPastEol))
        GoTo(FLines.EndOfLine(caret.Line - 1));
    else if (count == 1 && cell.Column == 1 && FEditor.LineToRow(caret.Line) < cell.Row)
        GoToCell(FEditor.GetCharsInWindow() + 1, cell.Row - 1);
    else
        GoTo({caret.Char - count, caret.Line});
}

void TMovement::Right(int count) const
{
    const TBufferCoord caret = Caret();
    const QString& line = FLines.Line(caret.Line);
    const bool shownAtEndOfRow = FEditor.GetDisplayXY() != FEditor.BufferToDisplayPos(caret);
    if (caret.Char > line.size() && caret.Line < FLines.Count() && !Has(eoScrollPastEol))
        GoTo({1, caret.Line + 1});
    else if (count == 1 && shownAtEndOfRow)
        GoTo(caret);
    else
        GoTo({caret.Char + count + SplitsSurrogatePair(line, caret.Char - 1 + count), caret.Line});
}

void TMovement::Page(int direction) const
{
    const int rows = FEditor.GetLinesInWindow() / (Has(eoHalfPageScroll) ? 2 : 1) - (Has(eoScrollByOneLess) ? 1 : 0);
    const int distance = direction * std::max(rows, 1);
    FEditor.SetTopLine(FEditor.GetTopLine() + distance);
    FEditor.GoToRow(FEditor.GetDisplayY() + distance, FMove);
}

void TMovement::LineStart() const
{
    const TBufferCoord caret = Caret();
    const TDisplayRow row = FLayout.RowAt(FEditor.GetDisplayY());
    const int firstNonBlank = LeadingBlankCount(FLines.Line(caret.Line)) + 1;
    const bool stopsAtText =
        Has(eoEnhanceHomeKey) && row.BeginsLine() && (caret.Char == 1 || caret.Char > firstNonBlank);
    GoTo({stopsAtText ? firstNonBlank : row.Span.From, caret.Line});
}

void TMovement::LineEnd() const
{
    const TBufferCoord caret = Caret();
    const int rowNumber = FEditor.GetDisplayY();
    const TDisplayRow row = FLayout.RowAt(rowNumber);
    const int behindText = LengthWithoutTrailingBlanks(FLines.Line(caret.Line)) + 1;
    if (!row.EndsLine)
        GoToCell(FLayout.CellsOf(row) + 1, rowNumber);
    else
        GoTo({Has(eoEnhanceEndKey) && caret.Char != behindText ? behindText : row.Span.To, caret.Line});
}

void TMovement::ScrollRows(int rows) const
{
    const int row = FEditor.GetDisplayY();
    const auto nearestShownRow = [&] {
        return std::clamp(row, FEditor.GetTopLine(),
                          FEditor.GetTopLine() + std::max(FEditor.GetLinesInWindow(), 1) - 1);
    };
    if (nearestShownRow() == row) {
        FEditor.SetTopLine(FEditor.GetTopLine() + rows);
        if (nearestShownRow() != row)
            FEditor.GoToRow(nearestShownRow(), FMove);
    }
    FEditor.EnsureCursorPosVisible();
}
