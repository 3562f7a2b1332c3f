#pragma once

// Text routines that never depend on the user's locale. Only ASCII letters have a case here, as in SQL.

#include <QString>

#include <optional>

inline const QString CrLf = QStringLiteral("\r\n");

constexpr char16_t UpCase(char16_t c)
{
    return c >= u'a' && c <= u'z' ? char16_t(c - u'a' + u'A') : c;
}

constexpr char16_t LoCase(char16_t c)
{
    return c >= u'A' && c <= u'Z' ? char16_t(c - u'A' + u'a') : c;
}

constexpr bool IsAsciiDigit(char16_t c)
{
    return c >= u'0' && c <= u'9';
}

constexpr bool IsAsciiLetter(char16_t c)
{
    return UpCase(c) >= u'A' && UpCase(c) <= u'Z';
}

QString UpperCase(QStringView text);
QString LowerCase(QStringView text);

/// Negative, zero or positive, without regard to case.
int CompareText(QStringView a, QStringView b);
bool SameText(QStringView a, QStringView b);
bool StartsText(QStringView prefix, QStringView text);
bool EndsText(QStringView suffix, QStringView text);
/// Many times quicker than QString's own search without case.
bool ContainsText(QStringView text, QStringView part);

// These take a plain "literal" too, at the price of converting it.
inline bool SameText(const QString& a, const QString& b)
{
    return SameText(QStringView(a), QStringView(b));
}

inline bool StartsText(const QString& prefix, const QString& text)
{
    return StartsText(QStringView(prefix), QStringView(text));
}

inline bool EndsText(const QString& suffix, const QString& text)
{
    return EndsText(QStringView(suffix), QStringView(text));
}

/// Without blanks and control characters at the ends; unlike QString::trimmed, other spaces stay.
QString Trim(QStringView text);
QString TrimRight(QStringView text);

/// The text between two quotes, its own quotes doubled.
QString QuotedStr(const QString& text, QChar quote = u'\'');

/// The shortest text that reads back as the same number; no exponent for everyday magnitudes.
QString FloatToStr(double value);
/// Empty unless the whole text, blanks aside, is a finite number with "." and without grouping.
std::optional<double> TryStrToFloat(QStringView text);
std::optional<qint64> TryStrToInt64(QStringView text);
/// "true" or "false" in any case, or a number, of which only 0 is false.
std::optional<bool> TryStrToBool(QStringView text);
