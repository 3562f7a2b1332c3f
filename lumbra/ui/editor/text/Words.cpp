#include "lumbra/ui/editor/text/Words.h"

#include "lumbra/ui/editor/text/Characters.h"
#include "lumbra/ui/highlighters/Highlighter.h"

TWordFinder::TWordFinder(const TSynEditStringList& lines, const TSynCustomHighlighter* highlighter,
                         const TAdditionalWordChars& additional)
    : FLines(lines), FHighlighter(highlighter), FAdditional(additional)
{}

bool TWordFinder::IsWordBreakChar(QChar c) const
{
    if (FAdditional.Ident.contains(c))
        return false;
    return FAdditional.WordBreak.contains(c) || (FHighlighter ? FHighlighter->IsWordBreakChar(c) : IsPunctuation(c));
}

bool TWordFinder::IsIdentChar(QChar c) const
{
    const bool candidate = FAdditional.Ident.contains(c) || (FHighlighter ? FHighlighter->IsIdentChar(c) : c > u' ');
    return candidate && !IsWordBreakChar(c);
}

bool TWordFinder::IsWhiteChar(QChar c) const
{
    return c <= u' ' || (!IsIdentChar(c) && !IsWordBreakChar(c));
}

TBufferCoord TWordFinder::NextWordPosEx(TBufferCoord position) const
{
    position = FLines.Clamp(position);
    const QString& text = FLines.Line(position.Line);
    if (position.Char <= text.size())
        return {SkipForward(text, SkipForward(text, position.Char - 1, Ident()), NoIdent()) + 1, position.Line};
    if (position.Line == FLines.Count())
        return position;
    const QString& next = FLines.Line(position.Line + 1);
    const int word = SkipForward(next, 0, NoIdent());
    return {word < next.size() ? word + 1 : 1, position.Line + 1};
}

TBufferCoord TWordFinder::PrevWordPosEx(TBufferCoord position) const
{
    position = FLines.Clamp(position);
    const QString& text = FLines.Line(position.Line);
    const int wordEnd = SkipBackward(text, position.Char - 1, NoIdent());
    if (wordEnd == 0 && position.Line > 1)
        return FLines.EndOfLine(position.Line - 1);
    return {SkipBackward(text, wordEnd, Ident()) + 1, position.Line};
}

TBufferCoord TWordFinder::WordStartEx(TBufferCoord position) const
{
    position = FLines.Clamp(position);
    const auto noBreak = [this](QChar c) { return !IsWordBreakChar(c); };
    return {SkipBackward(FLines.Line(position.Line), position.Char - 1, noBreak) + 1, position.Line};
}

TBufferCoord TWordFinder::WordEndEx(TBufferCoord position) const
{
    return WordAround(position).End();
}

TLineSpan TWordFinder::WordAround(TBufferCoord position) const
{
    position = FLines.Clamp(position);
    const QString& text = FLines.Line(position.Line);
    const int index = position.Char - 1;
    return {position.Line, SkipBackward(text, index, Ident()) + 1, SkipForward(text, index, Ident()) + 1};
}

QString TWordFinder::WordAt(TBufferCoord position) const
{
    const QString& text = FLines.Line(position.Line);
    if (position.Char < 1 || position.Char > text.size() || !IsIdentChar(text[position.Char - 1]))
        return {};
    return FLines.View(WordAround(position)).toString();
}
