#include "platform/rtl/Currency.h"

#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Text.h"

#include <cmath>
#include <limits>

namespace {

using TWide = __int128;

constexpr int StoredDecimals = 4;
/// The most decimals that a wide integer holds beside any amount in range.
constexpr int MostExactDecimals = 18;

bool InRange(TWide scaled)
{
    return scaled >= std::numeric_limits<qint64>::min() && scaled <= std::numeric_limits<qint64>::max();
}

[[noreturn]] void FailRange()
{
    throw EConvertError("Currency value out of range");
}

Currency Checked(TWide scaled)
{
    if (!InRange(scaled))
        FailRange();
    return Currency::FromScaled(qint64(scaled));
}

TWide Magnitude(TWide value)
{
    return value < 0 ? -value : value;
}

TWide PowerOfTen(int exponent)
{
    TWide power = 1;
    while (exponent-- > 0)
        power *= 10;
    return power;
}

/// How many ten-thousandths the last of that many decimals is worth.
TWide StepOf(int decimals)
{
    Assert(decimals >= 0 && decimals <= StoredDecimals, "A currency has 0 to 4 decimals");
    return PowerOfTen(StoredDecimals - decimals);
}

TWide DivideToEven(TWide dividend, TWide divisor)
{
    const TWide quotient = dividend / divisor;
    const TWide excess = 2 * Magnitude(dividend % divisor) - Magnitude(divisor);
    if (excess < 0 || (excess == 0 && quotient % 2 == 0))
        return quotient;
    return (dividend < 0) == (divisor < 0) ? quotient + 1 : quotient - 1;
}

/// The text is a valid number without exponent, and not far out of range.
TWide ReadDecimal(QStringView text)
{
    TWide digits = 0;
    std::optional<int> decimals;
    for (const QChar c : text) {
        if (c == u'.') {
            decimals = 0;
        } else if (c.isDigit() && decimals.value_or(0) < MostExactDecimals) {
            digits = digits * 10 + c.digitValue();
            if (decimals)
                ++*decimals;
        }
    }
    return DivideToEven((text.contains(u'-') ? -digits : digits) * Currency::Scale, PowerOfTen(decimals.value_or(0)));
}

} // namespace

Currency Currency::FromInteger(qint64 units)
{
    return Checked(TWide(units) * Scale);
}

Currency Currency::FromDouble(double value)
{
    const long double scaled = std::nearbyint(static_cast<long double>(value) * Scale);
    if (!(std::abs(scaled) < 0x1p63L))
        FailRange();
    return Currency(qint64(scaled));
}

std::optional<Currency> Currency::TryParse(QStringView text)
{
    const auto number = TryStrToFloat(text);
    if (!number || std::abs(*number) >= 1e15)
        return std::nullopt;
    const TWide scaled =
        text.contains(u'e', Qt::CaseInsensitive) ? ReadDecimal(QString::number(*number, 'f', 8)) : ReadDecimal(text);
    return InRange(scaled) ? std::optional(Currency(qint64(scaled))) : std::nullopt;
}

Currency Currency::Rounded(int decimals) const
{
    const TWide step = StepOf(decimals);
    return Checked(DivideToEven(FScaled, step) * step);
}

QString Currency::ToString() const
{
    int decimals = 0;
    while (FScaled % StepOf(decimals) != 0)
        ++decimals;
    return ToString(decimals);
}

QString Currency::ToString(int decimals) const
{
    const TWide step = StepOf(decimals);
    const auto steps = quint64((Magnitude(FScaled) + step / 2) / step);
    QString text = QString::number(steps).rightJustified(decimals + 1, u'0');
    if (decimals > 0)
        text.insert(text.size() - decimals, u'.');
    return FScaled < 0 && steps != 0 ? u'-' + text : text;
}

Currency Currency::operator+(Currency other) const
{
    return Checked(TWide(FScaled) + other.FScaled);
}

Currency Currency::operator-(Currency other) const
{
    return Checked(TWide(FScaled) - other.FScaled);
}

Currency Currency::operator*(Currency other) const
{
    return Checked(DivideToEven(TWide(FScaled) * other.FScaled, Scale));
}

Currency Currency::operator/(Currency other) const
{
    if (other.FScaled == 0)
        throw EConvertError("Division by zero");
    return Checked(DivideToEven(TWide(FScaled) * Scale, other.FScaled));
}

qint64 DivideHalfToEven(qint64 dividend, qint64 divisor)
{
    if (divisor == 0)
        throw EConvertError("Division by zero");
    return Checked(DivideToEven(dividend, divisor)).Scaled();
}
