#pragma once

#include <QDateTime>
#include <QString>

#include <optional>

/// A wall-clock moment as days since 1899-12-30, the fraction being the time of day. The count is
/// continuous: -0.25 is 18:00 on the day before. It converts to and from double by itself, and is a
/// type of its own only so that variants and properties can tell it from a number.
struct TDateTime {
    constexpr TDateTime(double value = 0) : Value(value) {}
    constexpr operator double() const { return Value; }

    double Value;
};

struct TDate : TDateTime {
    using TDateTime::TDateTime;
    constexpr TDate(TDateTime value) : TDateTime(value) {}
};

struct TTime : TDateTime {
    using TDateTime::TDateTime;
    constexpr TTime(TDateTime value) : TDateTime(value) {}
};

inline constexpr qint64 SecsPerDay = 86'400;
inline constexpr qint64 MSecsPerDay = SecsPerDay * 1000;
/// 1970-01-01.
inline constexpr int UnixDateDelta = 25'569;

/// The local time.
TDateTime Now();
TDateTime DateOf(TDateTime value);
TDateTime TimeOf(TDateTime value);

/// Years run from 1 to 9999. The forms without Try raise EConvertError.
std::optional<TDateTime> TryEncodeDate(int year, int month, int day);
std::optional<TDateTime> TryEncodeTime(int hour, int minute, int second = 0, int millisecond = 0);
TDateTime EncodeDate(int year, int month, int day);
TDateTime EncodeTime(int hour, int minute, int second = 0, int millisecond = 0);

/// Rounded to milliseconds. Values before year 1 or after 9999 count as the nearest moment of that
/// range, and "not a number" as 0.
QDate ToQDate(TDateTime value);
QTime ToQTime(TDateTime value);
/// As local time.
QDateTime ToQDateTime(TDateTime value);
/// The date and time as written, whatever their zone; 0 for an invalid date.
TDateTime ToDateTime(QDate date, QTime time = QTime(0, 0));
TDateTime ToDateTime(const QDateTime& value);

/// Letters of the format, in either case: yyyy yy, mm m (minutes right after an hour), dd d, hh h, nn n,
/// ss s, zzz z; mmm, mmmm, ddd and dddd are English names. Everything else, "/" and ":" too, and any
/// text in quotes stands for itself.
QString FormatDateTime(const QString& format, TDateTime value);

/// Reads a date, a time "h:n[:s[.fraction]]", or both with a blank or "T" between them. The date format
/// gives the separator and the order of year, month and day.
std::optional<TDateTime> TryStrToDateTime(QStringView text, const QString& dateFormat = "yyyy-mm-dd");
/// Raises EConvertError.
TDateTime StrToDateTime(QStringView text, const QString& dateFormat = "yyyy-mm-dd");
