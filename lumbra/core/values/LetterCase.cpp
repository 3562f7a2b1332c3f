#include "lumbra/core/values/LetterCase.h"

#include <QLocale>

namespace {

class TLetterPairs {
public:
    QChar Capital(QChar letter) const { return FHasDottedCapital && letter == u'i' ? QChar(u'İ') : letter.toUpper(); }

    QChar Small(QChar letter) const
    {
        if (FHasDottedCapital && (letter == u'I' || letter == u'İ'))
            return letter == u'I' ? u'ı' : u'i';
        return letter.toLower();
    }

private:
    bool FHasDottedCapital = QLocale().toUpper("i") == QChar(u'İ');
};

bool IsWordPart(QChar c)
{
    return c.isLetterOrNumber() || c.isMark() || c == u'_';
}

} // namespace

QString WithCapitals(const QString& text, TCapitals capitals)
{
    // Greek drops the accents of a text in capitals, but not that of a name's first letter.
    if (capitals == TCapitals::All)
        if (const QString whole = QLocale().toUpper(text); whole.size() == text.size())
            return whole;
    const TLetterPairs pairs;
    QString result = text;
    bool inWord = false;
    for (QChar& c : result) {
        const bool beginsWord = !inWord && c.isLetter() && capitals != TCapitals::None;
        inWord = IsWordPart(c);
        c = beginsWord || capitals == TCapitals::All ? pairs.Capital(c) : pairs.Small(c);
        if (beginsWord && capitals == TCapitals::FirstLetter)
            capitals = TCapitals::None;
    }
    return result;
}
