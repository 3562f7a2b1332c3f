#include "platform/rtl/DateTime.h"

#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

#include <QLocale>

#include <algorithm>
#include <cmath>

namespace {

/// Qt's number of 1899-12-30.
constexpr qint64 JulianDayOfZero = 2'415'019;
/// 0001-01-01 and 9999-12-31.
constexpr qint64 FirstDay = -693'593;
constexpr qint64 LastDay = 2'958'465;

qint64 MillisecondsSinceFirstDay(TDateTime value)
{
    constexpr qint64 first = FirstDay * MSecsPerDay;
    constexpr qint64 last = (LastDay + 1) * MSecsPerDay - 1;
    const double milliseconds = std::isnan(value) ? 0 : value * double(MSecsPerDay);
    return std::llround(std::clamp(milliseconds, double(first), double(last))) - first;
}

TDateTime Encoded(std::optional<TDateTime> value, const char* what)
{
    if (!value)
        throw EConvertError(Format("Invalid argument to %s encode", what));
    return *value;
}

/// The text for a run of one format letter; empty for other characters.
std::optional<QString> FormatField(char16_t letter, qsizetype length, QDate date, QTime time)
{
    const auto digits = [length](int number, int width = 2) {
        return QString::number(number).rightJustified(length > 1 ? width : 1, u'0');
    };
    const auto nameLength = length == 3 ? QLocale::ShortFormat : QLocale::LongFormat;
    switch (letter) {
    case u'y': return length > 2 ? digits(date.year(), 4) : digits(date.year() % 100);
    case u'm': return length > 2 ? QLocale::c().monthName(date.month(), nameLength) : digits(date.month());
    case u'd': return length > 2 ? QLocale::c().dayName(date.dayOfWeek(), nameLength) : digits(date.day());
    case u'h': return digits(time.hour());
    case u'n': return digits(time.minute());
    case u's': return digits(time.second());
    case u'z': return digits(time.msec(), 3);
    default: return std::nullopt;
    }
}

/// -1 unless the text is one to four digits.
int ReadDigits(QStringView text)
{
    const bool digits = std::all_of(text.begin(), text.end(), [](QChar c) { return IsAsciiDigit(c.unicode()); });
    return digits && !text.isEmpty() && text.size() <= 4 ? text.toInt() : -1;
}

std::optional<TDateTime> ReadDate(QStringView text, const QString& dateFormat)
{
    const QString format = LowerCase(dateFormat);
    const auto separator = std::find_if(format.begin(), format.end(), [](QChar c) { return !c.isLetter(); });
    if (separator == format.end())
        return std::nullopt;
    const QList<QStringView> names = QStringView(format).split(*separator);
    const QList<QStringView> numbers = text.split(*separator);
    if (names.size() != numbers.size())
        return std::nullopt;
    const auto part = [&](char16_t letter) {
        const auto name = std::find_if(names.begin(), names.end(), [&](auto n) { return n.startsWith(letter); });
        return name == names.end() ? -1 : ReadDigits(numbers[name - names.begin()]);
    };
    return TryEncodeDate(part(u'y'), part(u'm'), part(u'd'));
}

std::optional<TDateTime> ReadTime(QStringView text)
{
    int milliseconds = 0;
    if (const qsizetype point = text.indexOf(u'.'); point >= 0) {
        milliseconds = ReadDigits(text.sliced(point + 1).toString().leftJustified(3, u'0').first(3));
        text.truncate(point);
    }
    const QList<QStringView> numbers = text.split(u':');
    if (numbers.size() < 2 || numbers.size() > 3)
        return std::nullopt;
    const int seconds = numbers.size() == 3 ? ReadDigits(numbers[2]) : 0;
    return TryEncodeTime(ReadDigits(numbers[0]), ReadDigits(numbers[1]), seconds, milliseconds);
}

} // namespace

TDateTime Now()
{
    return ToDateTime(QDateTime::currentDateTime());
}

TDateTime DateOf(TDateTime value)
{
    return ToDateTime(ToQDate(value));
}

TDateTime TimeOf(TDateTime value)
{
    return double(MillisecondsSinceFirstDay(value) % MSecsPerDay) / MSecsPerDay;
}

std::optional<TDateTime> TryEncodeDate(int year, int month, int day)
{
    if (year < 1 || year > 9999 || !QDate::isValid(year, month, day))
        return std::nullopt;
    return ToDateTime(QDate(year, month, day));
}

std::optional<TDateTime> TryEncodeTime(int hour, int minute, int second, int millisecond)
{
    if (!QTime::isValid(hour, minute, second, millisecond))
        return std::nullopt;
    return double(QTime(hour, minute, second, millisecond).msecsSinceStartOfDay()) / MSecsPerDay;
}

TDateTime EncodeDate(int year, int month, int day)
{
    return Encoded(TryEncodeDate(year, month, day), "date");
}

TDateTime EncodeTime(int hour, int minute, int second, int millisecond)
{
    return Encoded(TryEncodeTime(hour, minute, second, millisecond), "time");
}

QDate ToQDate(TDateTime value)
{
    return QDate::fromJulianDay(JulianDayOfZero + FirstDay + MillisecondsSinceFirstDay(value) / MSecsPerDay);
}

QTime ToQTime(TDateTime value)
{
    return QTime::fromMSecsSinceStartOfDay(int(MillisecondsSinceFirstDay(value) % MSecsPerDay));
}

QDateTime ToQDateTime(TDateTime value)
{
    return QDateTime(ToQDate(value), ToQTime(value));
}

TDateTime ToDateTime(QDate date, QTime time)
{
    if (!date.isValid())
        return 0;
    return double(date.toJulianDay() - JulianDayOfZero) + double(time.msecsSinceStartOfDay()) / MSecsPerDay;
}

TDateTime ToDateTime(const QDateTime& value)
{
    return ToDateTime(value.date(), value.time());
}

QString FormatDateTime(const QString& format, TDateTime value)
{
    const QDate date = ToQDate(value);
    const QTime time = ToQTime(value);
    QString result;
    char16_t previousLetter = 0;
    for (qsizetype start = 0, end = 0; start < format.size(); start = end) {
        const QChar first = format[start];
        if (first == u'"' || first == u'\'') {
            const qsizetype closing = format.indexOf(first, start + 1);
            end = (closing < 0 ? format.size() : closing) + 1;
            result += QStringView(format).sliced(start + 1, end - start - 2);
            continue;
        }
        char16_t letter = LoCase(first.unicode());
        while (end < format.size() && LoCase(format[end].unicode()) == letter)
            ++end;
        if (letter == u'm' && previousLetter == u'h')
            letter = u'n';
        const auto field = FormatField(letter, end - start, date, time);
        result += field ? *field : format.sliced(start, end - start);
        if (field)
            previousLetter = letter;
    }
    return result;
}

std::optional<TDateTime> TryStrToDateTime(QStringView text, const QString& dateFormat)
{
    text = text.trimmed();
    const auto gap = std::find_if(text.begin(), text.end(), [](QChar c) { return c == u' ' || c == u'T'; });
    if (gap == text.end())
        return text.contains(u':') ? ReadTime(text) : ReadDate(text, dateFormat);
    const auto date = ReadDate(QStringView(text.begin(), gap), dateFormat);
    const auto time = ReadTime(QStringView(gap + 1, text.end()).trimmed());
    return date && time ? std::optional<TDateTime>(*date + *time) : std::nullopt;
}

TDateTime StrToDateTime(QStringView text, const QString& dateFormat)
{
    if (const auto value = TryStrToDateTime(text, dateFormat))
        return *value;
    throw EConvertError(Format("'%s' is not a valid date and time", text));
}
