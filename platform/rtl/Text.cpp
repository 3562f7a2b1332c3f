#include "platform/rtl/Text.h"

#include <QLocale>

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
    const QByteArray ascii = text.toLatin1();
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
    // Horspool's search. Letters share a slot with their other case, and with characters that only shorten a skip.
    constexpr std::size_t Slots = 32;
    const qsizetype last = part.size() - 1;
    std::array<qsizetype, Slots> skips;
    skips.fill(part.size());
    for (qsizetype i = 0; i < last; ++i)
        skips[part[i].unicode() % Slots] = last - i;

    const char16_t lastLetter = UpCase(part[last].unicode());
    for (qsizetype end = last; end < text.size(); end += skips[text[end].unicode() % Slots]) {
        if (UpCase(text[end].unicode()) == lastLetter && StartsText(part, text.sliced(end - last)))
            return true;
    }
    return false;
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
