#include "platform/rtl/Text.h"

#include <QLocale>
#include <QVarLengthArray>

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

namespace {

template <char16_t (*Fold)(char16_t)>
QString Folded(QStringView text)
{
    QString result(text.size(), Qt::Uninitialized);
    std::transform(text.begin(), text.end(), result.data(), [](QChar c) { return QChar(Fold(c.unicode())); });
    return result;
}

QStringView WithoutLeadingBlanks(QStringView text)
{
    while (!text.isEmpty() && text.front() <= u' ')
        text = text.sliced(1);
    return text;
}

QStringView WithoutTrailingBlanks(QStringView text)
{
    while (!text.isEmpty() && text.back() <= u' ')
        text.chop(1);
    return text;
}

template <class Number>
std::optional<Number> ParseNumber(QStringView text)
{
    text = WithoutLeadingBlanks(WithoutTrailingBlanks(text));
    if (text.startsWith(u'+') && !text.startsWith(u"+-"))
        text = text.sliced(1);
    QVarLengthArray<char, 64> ascii(text.size());
    std::ranges::transform(text, ascii.begin(), [](QChar c) { return c.toLatin1(); });
    Number number{};
    const auto [end, error] = std::from_chars(ascii.begin(), ascii.end(), number);
    return error == std::errc() && end == ascii.end() ? std::optional(number) : std::nullopt;
}

} // namespace

QString UpperCase(QStringView text)
{
    return Folded<UpCase>(text);
}

QString LowerCase(QStringView text)
{
    return Folded<LoCase>(text);
}

int CompareText(QStringView a, QStringView b)
{
    const qsizetype common = std::min(a.size(), b.size());
    for (qsizetype i = 0; i < common; ++i) {
        if (const int difference = UpCase(a.utf16()[i]) - UpCase(b.utf16()[i]))
            return difference;
    }
    return (a.size() > common) - (b.size() > common);
}

bool SameText(QStringView a, QStringView b)
{
    return a.size() == b.size() && CompareText(a, b) == 0;
}

bool StartsText(QStringView prefix, QStringView text)
{
    return SameText(prefix, text.left(prefix.size()));
}

bool EndsText(QStringView suffix, QStringView text)
{
    return SameText(suffix, text.right(suffix.size()));
}

bool ContainsText(QStringView text, QStringView part)
{
    if (part.isEmpty())
        return true;
    // Where the first and the last character fit but for the bit that tells a letter's case, the rest is compared.
    constexpr char16_t CaseBit = 0x20;
    const char16_t first = part.front().unicode() | CaseBit;
    const char16_t last = part.back().unicode() | CaseBit;
    const auto mayBeginAt = [&](qsizetype at) {
        const bool firstFits = (text.utf16()[at] | CaseBit) == first;
        const bool lastFits = (text.utf16()[at + part.size() - 1] | CaseBit) == last;
        return firstFits & lastFits;
    };
    const auto beginsWithin = [&](qsizetype at, qsizetype end) {
        while (at < end && !(mayBeginAt(at) && StartsText(part, text.sliced(at))))
            ++at;
        return at < end;
    };
    // The compiler tests a block of a fixed size in a few instructions.
    constexpr qsizetype Block = 16;
    const qsizetype places = text.size() - part.size() + 1;
    qsizetype at = 0;
    for (; at + Block <= places; at += Block) {
        char16_t candidates = 0;
        for (qsizetype offset = 0; offset < Block; ++offset)
            candidates |= char16_t(mayBeginAt(at + offset));
        if (candidates && beginsWithin(at, at + Block))
            return true;
    }
    return beginsWithin(at, places);
}

QString Trim(QStringView text)
{
    return WithoutLeadingBlanks(WithoutTrailingBlanks(text)).toString();
}

QString TrimRight(QStringView text)
{
    return WithoutTrailingBlanks(text).toString();
}

QString QuotedStr(const QString& text, QChar quote)
{
    return quote + QString(text).replace(quote, QString(2, quote)) + quote;
}

QString FloatToStr(double value)
{
    const double magnitude = std::abs(value);
    if (!(magnitude >= 1e-5 && magnitude < 1e15))
        return QString::number(value, magnitude == 0 ? 'f' : 'g', QLocale::FloatingPointShortest);
    // Several times quicker than Qt's way, which exports of millions of numbers feel.
    char text[32];
    const char* end = std::to_chars(std::begin(text), std::end(text), value, std::chars_format::fixed).ptr;
    return QString::fromLatin1(text, end - text);
}

std::optional<double> TryStrToFloat(QStringView text)
{
    const auto number = ParseNumber<double>(text);
    return number && std::isfinite(*number) ? number : std::nullopt;
}

std::optional<qint64> TryStrToInt64(QStringView text)
{
    return ParseNumber<qint64>(text);
}

std::optional<bool> TryStrToBool(QStringView text)
{
    const QString word = Trim(text);
    if (SameText(word, u"true"))
        return true;
    if (SameText(word, u"false"))
        return false;
    const auto number = TryStrToFloat(word);
    return number ? std::optional(*number != 0) : std::nullopt;
}
