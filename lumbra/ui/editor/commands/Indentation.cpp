#include "lumbra/ui/editor/commands/Indentation.h"

#include "lumbra/ui/editor/text/Characters.h"

namespace {

bool IsNoBlank(QChar c)
{
    return !IsBlank(c);
}

} // namespace

bool TIndentation::TabsWorkOnBlock() const
{
    return Has(eoTabIndent) && (FEditor.GetSelTabBlock() || FEditor.GetSelTabLine());
}

void TIndentation::Tab() const
{
    if (TabsWorkOnBlock())
        return IndentBlock();
    DeleteSelection(crDelete);
    const TBufferCoord caret = Caret();
    const int tabWidth = FLayout.GetTabWidth();
    const std::optional<int> smartWidth = SmartTabWidth();
    const QStringView before = FLines.View({caret.Line, 1, caret.Char});

    QString blanks = "\t";
    if (Has(eoTabsToSpaces))
        blanks = Spaces(smartWidth.value_or(tabWidth - CellsBefore(caret) % tabWidth));
    else if (smartWidth && LeadingBlankCount(before) == before.size())
        blanks = Blanks(CellsBefore(caret), CellsBefore(caret) + *smartWidth);
    ReplaceSelection(ToFragment(blanks), smNormal, crInsert);
}

std::optional<int> TIndentation::SmartTabWidth() const
{
    const int cells = CellsBefore(Caret());
    for (int line = Caret().Line - 1; line >= 1 && Has(eoSmartTabs); --line) {
        if (FLayout.CellsOfLine(line) <= cells)
            continue;
        const QString& text = FLines.Line(line);
        const int above = FLayout.OffsetOfColumn(text, cells + 1).Index;
        return CellsBefore({SkipForward(text, SkipForward(text, above, IsNoBlank), IsBlank) + 1, line}) - cells;
    }
    return std::nullopt;
}

void TIndentation::ShiftTab() const
{
    if (TabsWorkOnBlock())
        return UnindentBlock();
    const TBufferCoord caret = Caret();
    if (caret.Char == 1)
        return;
    const QString& line = FLines.Line(caret.Line);
    const int length = int(line.size());
    const int target = BackTabTarget();
    const int beyondLine = target - FLayout.CellsOf(line);
    if (beyondLine > 0)
        return PlaceCaret({length + beyondLine + 1, caret.Line});
    const int firstBlank = SkipBackward(line, std::min(caret.Char - 1, length), IsBlank);
    const int from = std::max(FLayout.OffsetOfColumn(line, target + 1).Index, firstBlank);
    Delete({from + 1, caret.Line}, caret, crSilentDelete);
}

int TIndentation::BackTabTarget() const
{
    const int cells = CellsBefore(Caret());
    for (int line = Caret().Line - 1; line >= 1 && Has(eoSmartTabs) && cells > 0; --line) {
        if (FLayout.CellsOfLine(line) < cells)
            continue;
        const QString& text = FLines.Line(line);
        const int above = FLayout.OffsetOfColumn(text, cells + 1).Index;
        return CellsBefore({SkipBackward(text, SkipBackward(text, above, IsBlank), IsNoBlank) + 1, line});
    }
    return (cells - 1) / FLayout.GetTabWidth() * FLayout.GetTabWidth();
}

std::vector<TBufferCoord> TIndentation::BlockEdge() const
{
    if (!FEditor.GetSelAvail())
        return {};
    const TSelection& selection = FEditor.GetSelection();
    const int column = selection.Mode == smColumn ? ColumnBlockOf(FLayout, selection).Left : 1;
    std::vector<TBufferCoord> edge;
    for (int line = selection.Begin().Line; line <= selection.LastLine(); ++line)
        edge.push_back({FLayout.OffsetOfColumn(FLines.Line(line), column).Index + 1, line});
    return edge;
}

void TIndentation::IndentBlock() const
{
    const QString indent = Blanks(0, FLayout.GetTabWidth());
    std::vector<TSpanReplacement> changes;
    for (const TBufferCoord place : BlockEdge())
        changes.push_back({{place.Line, place.Char, place.Char}, indent});
    ChangeBlock(changes, crIndent);
}

void TIndentation::UnindentBlock() const
{
    std::vector<TSpanReplacement> changes;
    for (const TBufferCoord place : BlockEdge()) {
        const QStringView room = FLines.View({place.Line, place.Char, place.Char + FLayout.GetTabWidth()});
        const int spaces = SkipForward(room, 0, [](QChar c) { return c == u' '; });
        const int tab = spaces < room.size() && room[spaces] == u'\t' ? 1 : 0;
        changes.push_back({{place.Line, place.Char, place.Char + spaces + tab}, {}});
    }
    ChangeBlock(changes, crUnindent);
}

void TIndentation::ChangeBlock(const std::vector<TSpanReplacement>& changes, TSynChangeReason reason) const
{
    if (changes.empty())
        return;
    TCaretState state = FEditor.GetCaretState();
    // A whole line that is selected stays so, or the next Tab would replace it.
    const bool keepsLineStart = state.Selection.Mode == smNormal && FEditor.GetSelTabLine();
    for (TBufferCoord* place : {&state.Caret, &state.Selection.Anchor, &state.Selection.Head}) {
        const size_t index = place->Line - changes.front().Span.Line;
        if (index >= changes.size() || (keepsLineStart && place->Char == 1))
            continue;
        const TSpanReplacement& change = changes[index];
        if (place->Char >= change.Span.From)
            place->Char = std::max(place->Char - change.Span.Length(), change.Span.From) + int(change.Text.size());
    }
    FEditor.GetDocument().KeepStepApart();
    Write(changes, reason);
    FEditor.SetCaretState(state);
}
