// The editor's caret and selection.

#include "lumbra/ui/editor/SynEdit.h"

#include "lumbra/ui/editor/commands/Blocks.h"

TBufferCoord TCustomSynEdit::AllowedCaret(TBufferCoord position) const
{
    const TBufferCoord inText = GetLines().Clamp(position);
    if (!HasOption(eoScrollPastEol) || inText != GetLines().EndOfLine(inText.Line))
        return inText;
    const bool unlimited = GetWordWrap() || HasOption(eoAutoSizeMaxScrollWidth);
    const int wanted = unlimited ? position.Char : std::min(position.Char, FMaxScrollWidth + 1);
    return {std::max(wanted, inText.Char), inText.Line};
}

void TCustomSynEdit::PutCaret(TBufferCoord position)
{
    FCaret = position;
    FCaretAtEOL = false;
    FLastCaretX.reset();
}

void TCustomSynEdit::Select(TSelection selection)
{
    // Only a column block has corners where there is no text.
    const auto allowed = [&](TBufferCoord end) {
        return selection.Mode == smColumn ? AllowedCaret(end) : GetLines().Clamp(end);
    };
    selection.Anchor = allowed(selection.Anchor);
    selection.Head = HasOption(eoNoSelection) ? selection.Anchor : allowed(selection.Head);
    Update([&] { FSelection = selection; });
}

void TCustomSynEdit::MoveCaretTo(TBufferCoord position)
{
    Update([&] {
        PutCaret(AllowedCaret(position));
        EnsureCursorPosVisible();
    });
}

void TCustomSynEdit::SetCaretXY(TBufferCoord value)
{
    Update([&] {
        MoveCaretTo(value);
        SetBlockBegin(FCaret);
    });
}

void TCustomSynEdit::SetCaretState(const TCaretState& value)
{
    TBufferCoord caret = GetLines().Clamp(value.Caret);
    if (caret == GetLines().EndOfLine(caret.Line))
        caret.Char = std::max(caret.Char, value.Caret.Char);
    Update([&] {
        PutCaret(caret);
        Select(value.Selection);
        EnsureCursorPosVisible();
    });
}

void TCustomSynEdit::SetCaretAndSelection(TBufferCoord caret, TBufferCoord before, TBufferCoord after)
{
    SetCaretState({AllowedCaret(caret), {before, after, FSelection.Mode}});
}

TDisplayCoord TCustomSynEdit::GetDisplayXY() const
{
    const TDisplayCoord position = BufferToDisplayPos(FCaret);
    if (!FCaretAtEOL || position.Column != 1 || FCaret.Char == 1)
        return position;
    return {FLayout.CellsOf(FLayout.RowAt(position.Row - 1)) + 1, position.Row - 1};
}

void TCustomSynEdit::Move(TCaretMove move, const std::function<void()>& moveCaret)
{
    // A column block that has no width yet is no selection, but it has begun.
    const bool hasBegun = GetSelAvail() || (FSelection.Head == FCaret && FSelection.Anchor != FCaret);
    const TBufferCoord anchor = hasBegun ? FSelection.Anchor : FCaret;
    const TSynSelectionMode mode = hasBegun ? FSelection.Mode : FSelectionMode;
    Update([&] {
        FDocument->GetUndoList().AddGroupBreak();
        moveCaret();
        Select(move == TCaretMove::Selecting ? TSelection{anchor, FCaret, mode}
                                             : TSelection{FCaret, FCaret, FSelectionMode});
        EnsureCursorPosVisible();
    });
}

void TCustomSynEdit::GoTo(TBufferCoord position, TCaretMove move)
{
    Move(move, [&] { PutCaret(AllowedCaret(position)); });
}

void TCustomSynEdit::GoTo(TDisplayCoord position, TCaretMove move)
{
    position.Row = std::clamp(position.Row, 1, GetDisplayLineCount());
    if (const auto width = FLayout.GetWrapWidth())
        position.Column = std::min(position.Column, *width + 1);
    Move(move, [&] {
        PutCaret(AllowedCaret(DisplayToBufferPos(position)));
        FCaretAtEOL = BufferToDisplayPos(FCaret).Row > position.Row;
    });
}

void TCustomSynEdit::GoToRow(int row, TCaretMove move)
{
    const TDisplayCoord from = GetDisplayXY();
    const int remembered = FLastCaretX.value_or(from.Column);
    row = std::clamp(row, 1, GetDisplayLineCount());
    Update([&] {
        GoTo(TDisplayCoord{HasOption(eoKeepCaretX) && row != from.Row ? remembered : from.Column, row}, move);
        FLastCaretX = remembered;
    });
}

void TCustomSynEdit::GotoLineAndCenter(int line)
{
    CenterOn({1, line});
}

void TCustomSynEdit::GotoBookMark(int number)
{
    if (const auto position = GetBookMark(number))
        CenterOn(*position);
}

void TCustomSynEdit::CenterOn(TBufferCoord position)
{
    Move(TCaretMove::Plain, [&] {
        PutCaret(AllowedCaret(position));
        EnsureCursorPosVisible(TCaretPlacing::MiddleIfHidden);
    });
}

bool TCustomSynEdit::GetSelAvail() const
{
    if (FSelection.Mode != smColumn || FSelection.Anchor == FSelection.Head)
        return FSelection.Anchor != FSelection.Head;
    const TColumnBlock block = ColumnBlockOf(FLayout, FSelection);
    return block.Left != block.Right;
}

TSelection TCustomSynEdit::UnifiedSelection() const
{
    const auto [left, right] = std::minmax(FSelection.Anchor.Char, FSelection.Head.Char);
    return {{left, GetBlockBegin().Line}, {right, GetBlockEnd().Line}, FSelection.Mode};
}

bool TCustomSynEdit::IsPointInSelection(TBufferCoord position) const
{
    if (!GetSelAvail() || position.Line < GetBlockBegin().Line || position.Line > GetBlockEnd().Line)
        return false;
    if (FSelection.Mode != smColumn)
        return FSelection.Mode == smLine || (GetBlockBegin() <= position && position < GetBlockEnd());
    const TColumnBlock block = ColumnBlockOf(FLayout, FSelection);
    const TDisplayCoord cell = BufferToDisplayPos(position);
    return cell.Column >= block.Left && cell.Column < block.Right && cell.Row >= block.Top && cell.Row <= block.Bottom;
}

bool TCustomSynEdit::GetSelTabBlock() const
{
    return FSelection.Anchor.Line != FSelection.Head.Line && FSelection.Mode != smColumn;
}

bool TCustomSynEdit::GetSelTabLine() const
{
    return GetSelAvail() && GetBlockBegin().Char == 1 && GetBlockEnd().Char > GetLines().Length(FCaret.Line);
}

void TCustomSynEdit::SelectAll()
{
    const TBufferCoord end = GetLines().End();
    SetCaretState({end, {{1, 1}, end, smNormal}});
}

void TCustomSynEdit::SetWordBlock(TBufferCoord position)
{
    const TLineSpan word = GetWords().WordAround(position);
    if (position.Char > GetLines().Length(word.Line) + 1)
        SetCaretXY(word.End());
    else
        SetCaretState({word.End(), {word.Begin(), word.End(), smNormal}});
}

void TCustomSynEdit::SetSelectionMode(TSynSelectionMode value)
{
    FSelectionMode = value;
    SetActiveSelectionMode(value);
}

TBufferCoord TCustomSynEdit::PositionInText(qint64 index) const
{
    return std::min(CharIndexToRowCol(index), GetLines().End());
}

void TCustomSynEdit::SetSelLength(qint64 value)
{
    const qint64 start = GetSelStart();
    const TBufferCoord begin = PositionInText(start);
    const TBufferCoord other = start + value < 0 ? GetLines().End() : PositionInText(start + value);
    if (other < begin)
        SetCaretState({other, {other, begin, FSelectionMode}});
    else
        Select({begin, other, FSelectionMode});
}
