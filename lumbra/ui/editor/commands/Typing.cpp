#include "lumbra/ui/editor/commands/Typing.h"

#include "lumbra/ui/editor/text/Characters.h"
#include "lumbra/ui/editor/text/RunThen.h"

void TTyping::Type(const QString& text) const
{
    if (text.isEmpty())
        return;
    const TBufferCoord caret = Caret();
    const TLineBreak lineBreak = FLines.NewBreakAt(caret.Line);
    if (FEditor.GetSelAvail())
        return ReplaceSelection(ToFragment(text, lineBreak), FEditor.GetActiveSelectionMode(), crInsert);

    const bool widthIsLimited = FEditor.GetInsertMode() && !FEditor.GetWordWrap() && !Has(eoAutoSizeMaxScrollWidth);
    if (widthIsLimited && caret.Char > FEditor.GetMaxScrollWidth())
        return;

    int end = caret.Char - 1;
    for (int typed = 0; !FEditor.GetInsertMode() && typed < text.size(); typed = NextCharacter(text, typed))
        end = NextCharacter(FLines.Line(caret.Line), end);
    const QString padding = FLines.Length(caret.Line) == 0 ? Blanks(0, caret.Char - 1) : PaddingUpTo(caret);
    const TBufferCoord behind = Write(caret, {end + 1, caret.Line}, ToFragment(padding + text, lineBreak), crInsert);
    ScrollAheadOf(behind);
    PlaceCaret(behind);
}

void TTyping::ScrollAheadOf(TBufferCoord caret) const
{
    // In strides, so that the text doesn't shift with every letter.
    constexpr int stride = 25;
    const int width = FEditor.GetCharsInWindow();
    if (!FEditor.GetWordWrap() && FEditor.BufferToDisplayPos(caret).Column >= FEditor.GetLeftChar() + width)
        FEditor.SetLeftChar(FEditor.GetLeftChar() + std::min(stride, width - 1));
}

void TTyping::BreakLine(TCaretAfterBreak caretAfter) const
{
    const TLineBreak lineBreak = FLines.NewBreakAt(FEditor.GetBlockBegin().Line);
    DeleteSelection(crDelete);
    const TBufferCoord caret = Caret();
    const QString line = FLines.Line(caret.Line);
    const QString indentation = Has(eoAutoIndent) ? line.left(std::min(LeadingBlankCount(line), caret.Char - 1)) : "";
    const bool splitsLine = caret.Char <= line.size();

    const QString blanks = splitsLine ? Blanks(0, FLayout.CellsOf(indentation)) : QString();
    const TBufferCoord behind = Write(caret, caret, ToFragment(u'\n' + blanks, lineBreak), crLineBreak);
    if (caretAfter == TCaretAfterBreak::Stays) {
        PlaceCaret(caret);
    } else if (line.isEmpty() && Has(eoAutoIndent)) {
        int above = caret.Line;
        while (above > 1 && FLines.Length(above) == 0)
            --above;
        FEditor.SetCaretXY({IndentationOf(above) + 1, behind.Line});
    } else {
        PlaceCaret(behind);
        if (!splitsLine)
            TypeIndentation(indentation);
    }
}

void TTyping::TypeIndentation(const QString& blanks) const
{
    // As commands, so that handlers see them. A smart tab would jump to the next word of the line above.
    const bool smartTabs = Has(eoSmartTabs);
    FEditor.SetOption(eoSmartTabs, false);
    RunThen(
        [&] {
            for (const QChar blank : blanks)
                FEditor.CommandProcessor(blank == u'\t' ? TCommandCall{ecTab} : TCommandCall{ecChar, blank});
        },
        [&] { FEditor.SetOption(eoSmartTabs, smartTabs); });
}

bool TTyping::DeleteSelectionByKey() const
{
    const TSelection& selection = FEditor.GetSelection();
    return DeleteSelection(selection.Anchor < selection.Head ? crDelete : crDeleteAfterCursor);
}

int TTyping::OuterIndentation(int cells) const
{
    for (int line = Caret().Line - 1; line >= 1; --line) {
        if (const int indentation = IndentationOf(line); indentation < cells)
            return indentation;
    }
    return 0;
}

void TTyping::DeleteLastChar() const
{
    if (DeleteSelectionByKey())
        return;
    const TBufferCoord caret = Caret();
    const QStringView line = FLines.Line(caret.Line);
    const int index = caret.Char - 1;
    if (index > line.size()) {
        BackspaceBeyondLineEnd();
    } else if (index == 0 && caret.Line > 1) {
        const QString& above = FLines.Line(caret.Line - 1);
        DeleteBackTo(
            {(Has(eoTrimTrailingSpaces) ? LengthWithoutTrailingBlanks(above) : int(above.size())) + 1, caret.Line - 1});
    } else if (index > 0 && index == LeadingBlankCount(line)) {
        const int cells = CellsBefore(caret);
        const int tabWidth = FLayout.GetTabWidth();
        const int kept = Has(eoSmartTabDelete) ? OuterIndentation(cells) : (cells - 1) / tabWidth * tabWidth;
        DeleteBackTo({FLayout.OffsetOfColumn(line, kept + 1).Index + 1, caret.Line});
    } else if (index > 0) {
        DeleteBackTo({PreviousCharacter(line, index) + 1, caret.Line});
    }
}

void TTyping::BackspaceBeyondLineEnd() const
{
    const TBufferCoord caret = Caret();
    if (!Has(eoSmartTabDelete))
        PlaceCaret({caret.Char - 1, caret.Line});
    else if (FLines.Length(caret.Line) == 0)
        PlaceCaret({OuterIndentation(caret.Char - 1) + 1, caret.Line});
    else
        PlaceCaret(FLines.EndOfLine(caret.Line));
}

void TTyping::DeleteChar() const
{
    if (DeleteSelectionByKey())
        return;
    const TBufferCoord caret = Caret();
    const QString& line = FLines.Line(caret.Line);
    if (caret.Char <= line.size())
        DeleteUpTo({NextCharacter(line, caret.Char - 1) + 1, caret.Line});
    else if (caret.Line < FLines.Count())
        DeleteUpTo({1, caret.Line + 1});
}

void TTyping::DeleteWord() const
{
    const TBufferCoord caret = Caret();
    TBufferCoord end = FEditor.WordEnd();
    if (end <= caret) {
        const QString& line = FLines.Line(caret.Line);
        if (caret.Char > line.size())
            end = std::min(TBufferCoord{1, caret.Line + 1}, FLines.End());
        else if (line[caret.Char - 1] != u' ')
            end.Char = NextCharacter(line, caret.Char - 1) + 1;
    }
    DeleteUpTo({SkipForward(FLines.Line(end.Line), end.Char - 1, [](QChar c) { return c == u' '; }) + 1, end.Line});
}

void TTyping::DeleteLine() const
{
    const int line = Caret().Line;
    Delete({1, line}, std::min(TBufferCoord{1, line + 1}, FLines.End()), crSilentDeleteAfterCursor);
}

void TTyping::DeleteBackTo(TBufferCoord begin) const
{
    Delete(begin, Caret(), crSilentDelete);
}

void TTyping::DeleteUpTo(TBufferCoord end) const
{
    const TBufferCoord caret = Caret();
    if (end > caret)
        PlaceCaret(Write(caret, end, ToFragment(PaddingUpTo(caret)), crSilentDeleteAfterCursor));
}
