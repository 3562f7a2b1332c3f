#pragma once

#include <QString>

#include <compare>
#include <optional>

/// Money: an exact 64-bit count of ten-thousandths. Results are rounded to that, halves to the even
/// neighbour. A value out of range and a division by zero raise EConvertError.
class Currency {
public:
    static constexpr qint64 Scale = 10000;

    constexpr Currency() = default;
    static constexpr Currency FromScaled(qint64 tenThousandths) { return Currency(tenThousandths); }
    static Currency FromInteger(qint64 units);
    static Currency FromDouble(double value);
    /// A number with "."; plain decimals are read exactly.
    static std::optional<Currency> TryParse(QStringView text);

    constexpr qint64 Scaled() const { return FScaled; }
    constexpr double ToDouble() const { return double(FScaled) / Scale; }
    /// To 0 to 4 decimals, halves to the even neighbour.
    Currency Rounded(int decimals) const;
    /// With "." and without trailing zeros.
    QString ToString() const;
    /// With exactly 0 to 4 decimals, halves away from zero as on a receipt.
    QString ToString(int decimals) const;

    auto operator<=>(const Currency&) const = default;
    Currency operator-() const { return Currency() - *this; }
    Currency operator+(Currency other) const;
    Currency operator-(Currency other) const;
    Currency operator*(Currency other) const;
    Currency operator/(Currency other) const;
    Currency& operator+=(Currency other) { return *this = *this + other; }
    Currency& operator-=(Currency other) { return *this = *this - other; }

private:
    constexpr explicit Currency(qint64 scaled) : FScaled(scaled) {}

    qint64 FScaled = 0;
};

/// The nearest whole number, halves to the even neighbour. A division by zero raises EConvertError.
qint64 DivideHalfToEven(qint64 dividend, qint64 divisor);
