#include "lumbra/ui/editor/commands/Blocks.h"

#include "lumbra/ui/editor/text/Characters.h"

namespace {

/// A selection in normal or line mode is one stretch of text.
std::pair<TBufferCoord, TBufferCoord> StretchOf(const TSynEditStringList& lines, const TSelection& selection)
{
    if (selection.Mode != smLine)
        return {lines.Clamp(selection.Begin()), lines.Clamp(selection.End())};
    return {{1, selection.Begin().Line}, std::min(TBufferCoord{1, selection.End().Line + 1}, lines.End())};
}

TLineSpan PieceOf(const TEditorLayout& layout, const TDisplayRow& row, const TColumnBlock& block)
{
    return {row.Span.Line, row.Span.From + layout.OffsetOfColumn(row, block.Left).Index,
            row.Span.From + layout.OffsetOfColumn(row, block.Right).Index};
}

} // namespace

TColumnBlock ColumnBlockOf(const TEditorLayout& layout, const TSelection& selection)
{
    const TDisplayCoord begin = layout.BufferToDisplayPos(selection.Begin());
    const TDisplayCoord end = layout.BufferToDisplayPos(selection.End());
    return {begin.Row, end.Row, std::min(begin.Column, end.Column), std::max(begin.Column, end.Column)};
}

std::vector<TLineSpan> SpansOf(const TCustomSynEdit& editor, const TSelection& selection)
{
    std::vector<TLineSpan> spans;
    if (selection.Mode == smColumn) {
        const TEditorLayout& layout = editor.GetLayout();
        const TColumnBlock block = ColumnBlockOf(layout, selection);
        for (int row = block.Top; row <= block.Bottom; ++row)
            spans.push_back(PieceOf(layout, layout.RowAt(row), block));
        return spans;
    }
    const TSynEditStringList& lines = editor.GetLines();
    const auto [begin, end] = StretchOf(lines, selection);
    for (int line = begin.Line; line <= std::min(end.Line, selection.End().Line); ++line)
        spans.push_back(
            {line, line == begin.Line ? begin.Char : 1, line == end.Line ? end.Char : lines.Length(line) + 1});
    return spans;
}

QString SelectedText(const TCustomSynEdit& editor, TShortRows shortRows)
{
    if (!editor.GetSelAvail())
        return {};
    const TSynEditStringList& lines = editor.GetLines();
    if (editor.GetActiveSelectionMode() != smColumn) {
        const auto [begin, end] = StretchOf(lines, editor.GetSelection());
        return FragmentText(lines.Copy(begin, end));
    }
    const TEditorLayout& layout = editor.GetLayout();
    const TColumnBlock block = ColumnBlockOf(layout, editor.GetSelection());
    QString text;
    for (int number = block.Top; number <= block.Bottom; ++number) {
        const TDisplayRow row = layout.RowAt(number);
        text += lines.View(PieceOf(layout, row, block));
        if (shortRows == TShortRows::FilledUp)
            text += Spaces(block.Right - std::max(block.Left, layout.CellsOf(row) + 1));
        if (number < block.Bottom)
            text += LineBreakText(lines.NewBreakAt(row.Span.Line));
    }
    return text;
}

bool TBlockEditing::DeleteSelection(TSynChangeReason reason) const
{
    if (!FEditor.GetSelAvail())
        return false;
    const TSelection selection = FEditor.GetSelection();
    if (selection.Mode != smColumn) {
        const auto [begin, end] = StretchOf(FLines, selection);
        Delete(begin, end, reason);
        return true;
    }
    const TColumnBlock block = ColumnBlockOf(FLayout, selection);
    const TBufferCoord topLeft = FLayout.DisplayToBufferPos({block.Left, block.Top});
    std::vector<TSpanReplacement> pieces;
    for (const TLineSpan& span : SpansOf(FEditor, selection))
        pieces.push_back({span, {}});
    Write(pieces, reason);
    PlaceCaret(topLeft);
    return true;
}

void TBlockEditing::ReplaceSelection(TTextFragment text, TSynSelectionMode mode, TSynChangeReason reason) const
{
    DeleteSelection(crDelete);
    if (text.size() == 1 && text.front().Text.isEmpty())
        return;
    switch (mode) {
    case smNormal: PlaceCaret(InsertAtCaret(std::move(text), reason)); break;
    case smLine: PlaceCaret(InsertLines(std::move(text), reason)); break;
    case smColumn: PlaceCaret(InsertColumn(text, reason)); break;
    }
}

TBufferCoord TBlockEditing::InsertAtCaret(TTextFragment text, TSynChangeReason reason) const
{
    text.front().Text.prepend(PaddingUpTo(Caret()));
    return Write(Caret(), Caret(), std::move(text), reason);
}

TBufferCoord TBlockEditing::InsertLines(TTextFragment text, TSynChangeReason reason) const
{
    const int line = Caret().Line;
    const int overwritten = FEditor.GetInsertMode() ? 0 : std::min(int(text.size()) - 1, FLines.Count() - line);
    return Write({1, line}, {1, line + overwritten}, std::move(text), reason);
}

TBufferCoord TBlockEditing::InsertColumn(const TTextFragment& text, TSynChangeReason reason) const
{
    const TBufferCoord caret = Caret();
    const int column = FLayout.BufferToDisplayPos(caret).Column;
    const int missingLines = caret.Line + int(text.size()) - 1 - FLines.Count();
    if (missingLines > 0) {
        const TLineBreak lineBreak = FLines.NewBreakAt(FLines.Count());
        Write(FLines.End(), FLines.End(), ToFragment(QString(missingLines, u'\n'), lineBreak), reason);
    }

    std::vector<TSpanReplacement> pieces;
    for (int line = caret.Line; const TTextLine& part : text) {
        const TBufferCoord place =
            line == caret.Line ? caret : FLayout.DisplayToBufferPos({column, FLayout.LineToRow(line)});
        const int inText = FLines.Clamp(place).Char;
        pieces.push_back({{line++, inText, inText}, part.Text.isEmpty() ? QString() : PaddingUpTo(place) + part.Text});
    }
    return Write(pieces, reason);
}
