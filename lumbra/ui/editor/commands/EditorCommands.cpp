#include "lumbra/ui/editor/commands/EditorCommands.h"

#include "lumbra/ui/editor/text/Characters.h"

void TEditorCommands::PlaceCaret(TBufferCoord position) const
{
    FEditor.SetCaretState({position, {position, position, FEditor.GetSelectionMode()}});
}

TBufferCoord TEditorCommands::Write(TBufferCoord begin, TBufferCoord end, TTextFragment text,
                                    TSynChangeReason reason) const
{
    const TBufferCoord lineEnd = FLines.EndOfLine(begin.Line);
    const QString& first = text.front().Text;
    const bool onlyAppendsBlanks =
        text.size() == 1 && begin >= lineEnd && end.Line == begin.Line && LeadingBlankCount(first) == first.size();
    if (onlyAppendsBlanks && Has(eoTrimTrailingSpaces)) {
        const QString& line = FLines.Line(begin.Line);
        return {lineEnd.Char + FLayout.CellsOf(line + first) - FLayout.CellsOf(line), begin.Line};
    }
    return TrimLines(begin.Line, FEditor.GetDocument().Replace(begin, end, std::move(text), reason), reason);
}

TBufferCoord TEditorCommands::Write(const std::vector<TSpanReplacement>& replacements, TSynChangeReason reason) const
{
    if (replacements.empty())
        return Caret();
    return TrimLines(replacements.front().Span.Line, FEditor.GetDocument().ReplaceSpans(replacements, reason), reason);
}

void TEditorCommands::Delete(TBufferCoord begin, TBufferCoord end, TSynChangeReason reason) const
{
    PlaceCaret(Write(begin, end, TTextFragment(1), reason));
}

TBufferCoord TEditorCommands::TrimLines(int firstLine, TBufferCoord end, TSynChangeReason reason) const
{
    if (!Has(eoTrimTrailingSpaces))
        return end;
    const int cells = CellsBefore(end);
    for (int line = firstLine; line <= end.Line; ++line) {
        const TBufferCoord blanks{LengthWithoutTrailingBlanks(FLines.Line(line)) + 1, line};
        FEditor.GetDocument().Replace(blanks, FLines.EndOfLine(line), TTextFragment(1), reason);
    }
    // The place keeps its column, though the tabs that led to it are gone.
    const TBufferCoord inText = FLines.Clamp(end);
    return {inText.Char + cells - CellsBefore(inText), end.Line};
}

QString TEditorCommands::PaddingUpTo(TBufferCoord position) const
{
    return Spaces(position.Char - 1 - FLines.Length(position.Line));
}

int TEditorCommands::CellsBefore(TBufferCoord position) const
{
    const QStringView inText = FLines.View({position.Line, 1, position.Char});
    return FLayout.CellsOf(inText) + (position.Char - 1 - int(inText.size()));
}

int TEditorCommands::IndentationOf(int line) const
{
    return CellsBefore({LeadingBlankCount(FLines.Line(line)) + 1, line});
}

QString TEditorCommands::Blanks(int fromCells, int toCells) const
{
    const int tabWidth = FLayout.GetTabWidth();
    const int tabs = toCells / tabWidth - fromCells / tabWidth;
    if (Has(eoTabsToSpaces) || tabs <= 0)
        return Spaces(toCells - fromCells);
    return QString(tabs, u'\t') + Spaces(toCells % tabWidth);
}
