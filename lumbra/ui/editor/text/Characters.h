#pragma once

#include <QString>

// Indexes count from 0 here and may lie beyond the text, where every place is one character wide.

inline bool IsBlank(QChar c)
{
    return c == u' ' || c == u'\t';
}

inline bool SplitsSurrogatePair(QStringView text, int index)
{
    return index > 0 && index < text.size() && text[index].isLowSurrogate() && text[index - 1].isHighSurrogate();
}

/// `index`, or the start of the surrogate pair that it points into.
inline int CharacterStart(QStringView text, int index)
{
    return SplitsSurrogatePair(text, index) ? index - 1 : index;
}

inline int NextCharacter(QStringView text, int index)
{
    return SplitsSurrogatePair(text, index + 1) ? index + 2 : index + 1;
}

inline int PreviousCharacter(QStringView text, int index)
{
    return CharacterStart(text, index - 1);
}

inline char32_t CodePointAt(QStringView text, int index)
{
    return SplitsSurrogatePair(text, index + 1) ? QChar::surrogateToUcs4(text[index], text[index + 1])
                                                : text[index].unicode();
}

/// The first index from `index` on whose character fails `test`, or the end of the text.
template <typename Test>
int SkipForward(QStringView text, int index, Test test)
{
    while (index < text.size() && test(text[index]))
        ++index;
    return index;
}

/// The start of the run of characters that pass `test` and end in front of `index`.
template <typename Test>
int SkipBackward(QStringView text, int index, Test test)
{
    while (index > 0 && index <= text.size() && test(text[index - 1]))
        --index;
    return index;
}

inline int LeadingBlankCount(QStringView text)
{
    return SkipForward(text, 0, IsBlank);
}

inline int LengthWithoutTrailingBlanks(QStringView text)
{
    return SkipBackward(text, int(text.size()), IsBlank);
}

/// As many spaces, or none for a negative count.
inline QString Spaces(int count)
{
    return QString(std::max(count, 0), u' ');
}
