#pragma once

#include "lumbra/ui/editor/text/Lines.h"

class TSynCustomHighlighter;

/// Characters that count as part of a word, or as its end, whatever the language says.
struct TAdditionalWordChars {
    QString Ident;
    QString WordBreak;
};

/// Tells where the words of a text begin and end, by the rules of the highlighter if there is one.
/// It is made for a question or two and must not outlive what it was made from.
class TWordFinder {
public:
    TWordFinder(const TSynEditStringList& lines, const TSynCustomHighlighter* highlighter,
                const TAdditionalWordChars& additional);

    bool IsIdentChar(QChar c) const;
    bool IsWordBreakChar(QChar c) const;
    bool IsWhiteChar(QChar c) const;

    TBufferCoord NextWordPosEx(TBufferCoord position) const;
    TBufferCoord PrevWordPosEx(TBufferCoord position) const;
    TBufferCoord WordStartEx(TBufferCoord position) const;
    TBufferCoord WordEndEx(TBufferCoord position) const;
    /// The identifier characters on both sides of `position`; it may be empty.
    TLineSpan WordAround(TBufferCoord position) const;
    /// Empty unless the character at `position` belongs to a word.
    QString WordAt(TBufferCoord position) const;

private:
    auto Ident() const
    {
        return [this](QChar c) { return IsIdentChar(c); };
    }
    auto NoIdent() const
    {
        return [this](QChar c) { return !IsIdentChar(c); };
    }

    const TSynEditStringList& FLines;
    const TSynCustomHighlighter* FHighlighter;
    const TAdditionalWordChars& FAdditional;
};
