#include "lumbra/ui/editor/view/Scripts.h"

#include "lumbra/ui/editor/text/Characters.h"

namespace {

bool IsAccent(char32_t letter)
{
    return QChar::direction(letter) == QChar::DirNSM;
}

bool MayStandBetweenWords(char32_t letter)
{
    // Persian is not spelled without the two joiners.
    constexpr std::u32string_view signs = U" ,.:!?-\u060C\u200C\u200D";
    return QChar::isDigit(letter) || signs.find(letter) != signs.npos;
}

} // namespace

bool IsHidden(char32_t letter)
{
    // The ideographic space is too wide to be taken for a blank.
    constexpr std::u32string_view plainBlanks = U" \t\u3000";
    constexpr std::u32string_view emptyLetters = U"\u115F\u1160\u2800\u3164\uFFA0";
    switch (QChar::category(letter)) {
    case QChar::Other_Control:
    case QChar::Other_Format:
    case QChar::Separator_Space:
    case QChar::Separator_Line:
    case QChar::Separator_Paragraph: return plainBlanks.find(letter) == plainBlanks.npos;
    default: return emptyLetters.find(letter) != emptyLetters.npos;
    }
}

bool IsRightToLeft(char32_t letter)
{
    const QChar::Direction direction = QChar::direction(letter);
    return (direction == QChar::DirR || direction == QChar::DirAL) && !IsHidden(letter);
}

int EndOfRightToLeft(QStringView text, int index)
{
    int end = index;
    for (; index < text.size(); index = NextCharacter(text, index)) {
        const char32_t letter = CodePointAt(text, index);
        if (IsRightToLeft(letter) || (index == end && IsAccent(letter)))
            end = NextCharacter(text, index);
        else if (!MayStandBetweenWords(letter))
            break;
    }
    return end;
}
