#include "lumbra/core/SQLLiterals.h"

#include "lumbra/core/values/DataConversion.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <tuple>

namespace {

[[noreturn]] void FailHex()
{
    throw EConvertError("Conversion error hex to string");
}

/// What SQLite 3.43 and later read in the shortest text of a positive number: they scale its digits in several steps,
/// and each of them rounds.
double ReadInSteps(double value)
{
    char text[32] = {};
    std::to_chars(std::begin(text), std::end(text), value, std::chars_format::scientific);
    const char* const power = std::strchr(text, 'e');
    int exponent = std::atoi(power + 1) - std::max(int(power - text) - 2, 0);
    quint64 digits = 0;
    for (const char* next = text; next != power; ++next) {
        if (*next != '.')
            digits = digits * 10 + quint64(*next - '0');
    }
    for (; exponent > 0 && digits < std::numeric_limits<quint64>::max() / 10; --exponent)
        digits *= 10;

    constexpr std::tuple<int, long double, long double> steps[] = {
        {100, 1e100L, 1e-100L}, {10, 1e10L, 1e-10L}, {1, 1e1L, 1e-1L}};
    auto scaled = static_cast<long double>(digits);
    for (const auto& [step, up, down] : steps) {
        for (; exponent >= step; exponent -= step)
            scaled *= up;
        for (; exponent <= -step; exponent += step)
            scaled *= down;
    }
    return double(scaled);
}

/// SQLite scales a number's digits in extended precision and then rounds once more, to a double. A text
/// that lies almost halfway between two doubles can so end up at the wrong one.
bool SQLiteReadsBack(const QString& text, double value)
{
    const double magnitude = std::abs(value);
    // Near the ends of the range it scales in two steps, the second in plain doubles.
    if (magnitude < 1e-290 || magnitude > 1e290)
        return value == 0;

    const QByteArray digits = text.toLatin1();
    long double extended = 0;
    std::from_chars(digits.begin(), digits.end(), extended);
    const long double slack = 32 * std::numeric_limits<long double>::epsilon() * extended;
    const bool isClear = double(extended - slack) == value && double(extended + slack) == value;
    // Powers of ten up to 1e27 are exact in extended precision; greater ones bring errors of their own.
    if (isClear || magnitude < 1e-10 || magnitude > 1e27)
        return isClear;
    return double(extended) == value && ReadInSteps(magnitude) == magnitude;
}

} // namespace

int HexDigitValue(QChar digit)
{
    const qsizetype value = QStringView(u"0123456789ABCDEF").indexOf(UpCase(digit.unicode()));
    if (value < 0)
        FailHex();
    return int(value);
}

QByteArray HexToBytes(QStringView text)
{
    if (text.size() % 2 != 0)
        FailHex();
    QByteArray bytes(text.size() / 2, Qt::Uninitialized);
    const QChar* pair = text.data();
    for (char& byte : bytes) {
        byte = char(HexDigitValue(pair[0]) << 4 | HexDigitValue(pair[1]));
        pair += 2;
    }
    return bytes;
}

QString BytesToHex(const QByteArray& bytes)
{
    return QString::fromLatin1(bytes.toHex().toUpper());
}

QString BytesToBlobLiteral(const QByteArray& bytes)
{
    return bytes.isEmpty() ? QStringLiteral("''") : QStringLiteral("x'") + BytesToHex(bytes) + u'\'';
}

QString GUIDToBlobLiteral(const QUuid& value)
{
    return BytesToBlobLiteral(GUIDToBytes(value));
}

bool IsBlobLiteral(QStringView text)
{
    return text.size() >= 3 && StartsText(u"x'", text) && text.endsWith(u'\'');
}

QByteArray BlobLiteralToBytes(QStringView text)
{
    if (IsBlobLiteral(text))
        return HexToBytes(text.sliced(2).chopped(1));
    const bool quoted = text.size() >= 2 && text.startsWith(u'\'') && text.endsWith(u'\'');
    return (quoted ? text.sliced(1).chopped(1) : text).toUtf8();
}

QString FloatToSQLLiteral(double value)
{
    if (std::isnan(value))
        return "null";
    if (std::isinf(value))
        return value > 0 ? "9e999" : "-9e999";
    const QString shortest = FloatToStr(value);
    return SQLiteReadsBack(shortest, value) ? shortest
                                            : QString::number(value, 'g', std::numeric_limits<double>::max_digits10);
}
