#include "lumbra/core/values/DateTimeConversion.h"

#include "lumbra/core/values/GroupedNumbers.h"
#include "lumbra/core/values/ISO8601Parser.h"
#include "platform/rtl/Text.h"

#include <QRegularExpression>

#include <cmath>

namespace {

constexpr double JulianDayOfZero = 2415018.5;
constexpr int SecondsPerMinute = 60;

/// How many units of a Unix time make a second; 0 for the other kinds.
qint64 UnitsPerSecond(TNumTimeType kind)
{
    switch (kind) {
    case ntUnixTimeSec: return 1;
    case ntUnixTimeMilliSec: return 1000;
    case ntUnixTimeMicroSec: return 1'000'000;
    default: return 0;
    }
}

TDateTime UnixSecondsToDateTime(double seconds)
{
    return UnixDateDelta + seconds / SecsPerDay;
}

/// The standard counts a time without date from 1970.
QDate DateOrEpoch(const TWrittenMoment& moment)
{
    return moment.Date.isValid() ? moment.Date : ToQDate(UnixDateDelta);
}

qint64 ToUnixMs(const TWrittenMoment& moment)
{
    const Qt::TimeSpec spec = moment.Offset ? Qt::OffsetFromUTC : Qt::LocalTime;
    return QDateTime(DateOrEpoch(moment), moment.Time, spec, moment.Offset.value_or(0)).toMSecsSinceEpoch();
}

TDateTime ToLocal(const TWrittenMoment& moment)
{
    // Without a zone nothing is converted: the way through UTC would move times around a clock change.
    return moment.Offset ? UnixMsToLocalDateTime(ToUnixMs(moment)) : ToDateTime(DateOrEpoch(moment), moment.Time);
}

std::optional<TDateTime> ReadPlain(QStringView text)
{
    const auto moment = ParsePlainDateTime(text);
    if (!moment)
        return std::nullopt;
    if (moment->Date.isValid())
        return ToDateTime(moment->Date, moment->Time);
    return double(moment->Time.msecsSinceStartOfDay()) / MSecsPerDay;
}

/// Only where a "T" or a zone asks for it: "2020-01" in a date column is no date.
std::optional<TDateTime> ReadStandard(QStringView text)
{
    const auto moment = ParseISO8601(text);
    if (moment && (moment->Offset || text.contains(u'T')))
        return ToLocal(*moment);
    return std::nullopt;
}

/// Some programs write "20200131 10:20:30456".
QString WithSeparators(QStringView text)
{
    static const QRegularExpression basicDate(R"(^([12]\d{3})([01]\d)([0-3]\d))");
    static const QRegularExpression bareFraction(R"(:(\d\d)(\d[^:]*)$)");
    return text.toString().replace(basicDate, R"(\1-\2-\3)").replace(bareFraction, R"(:\1.\2)");
}

std::optional<TDateTime> ReadText(QStringView text)
{
    const auto value = ReadPlain(text);
    return value ? value : ReadStandard(text);
}

std::optional<double> ReadNumber(QStringView text)
{
    const auto number = TryStrToFloat(text);
    return number ? number : TryStrToLocalFloat(text, TFormatSettings::OfUser());
}

/// Beyond the calendar a moment would be shown, and stored, as the nearest day that has a date.
std::optional<TDateTime> InCalendar(TDateTime value)
{
    static const TDateTime First = EncodeDate(1, 1, 1);
    static const TDateTime Beyond = EncodeDate(9999, 12, 31) + 1;
    return value >= First && value < Beyond ? std::optional(value) : std::nullopt;
}

} // namespace

QString DateTimeToISOStr(TDateTime value)
{
    return FormatDateTime(QStringLiteral("yyyy-mm-dd hh:nn:ss.zzz"), value);
}

QString DateToISOStr(TDateTime value)
{
    return FormatDateTime(QStringLiteral("yyyy-mm-dd"), value);
}

QString TimeToISOStr(TDateTime value)
{
    return FormatDateTime(QStringLiteral("hh:nn:ss.zzz"), value);
}

double DateTimeToJulianDay(TDateTime value)
{
    return value + JulianDayOfZero;
}

TDateTime JulianDayToDateTime(double value)
{
    return value - JulianDayOfZero;
}

TDateTime FloatToDateTimeByKind(TNumTimeType kind, double value)
{
    if (const qint64 units = UnitsPerSecond(kind))
        return UnixSecondsToDateTime(std::nearbyint(value / double(units)));
    if (kind == ntJulianDay)
        return JulianDayToDateTime(value);
    return kind == ntBorland ? value : 0;
}

TDateTime Int64ToDateTimeByKind(TNumTimeType kind, qint64 value)
{
    const qint64 units = UnitsPerSecond(kind);
    if (units == 0)
        return FloatToDateTimeByKind(kind, double(value));
    return UnixSecondsToDateTime(double(value / units)) + double(value % units) / double(units * SecsPerDay);
}

std::optional<TDateTime> TryNumberToDateTime(TNumTimeType kind, qint64 value)
{
    return InCalendar(Int64ToDateTimeByKind(kind, value));
}

std::optional<TDateTime> TryNumberToDateTime(TNumTimeType kind, double value)
{
    return InCalendar(FloatToDateTimeByKind(kind, value));
}

std::optional<TDateTime> TryISO8601ToDateTime(QStringView text, TNumTimeType kind)
{
    const QStringView trimmed = text.trimmed();
    const QStringView local = trimmed.endsWith(u'Z') || trimmed.endsWith(u'z') ? trimmed.chopped(1) : trimmed;
    if (const auto value = ReadText(local))
        return InCalendar(*value);
    if (const auto whole = TryStrToInt64(trimmed))
        return TryNumberToDateTime(kind, *whole);
    if (const auto number = ReadNumber(trimmed))
        return TryNumberToDateTime(kind, *number);
    return ReadText(WithSeparators(local));
}

TDateTime ISO8601ToDateTime(QStringView text, TNumTimeType kind)
{
    return TryISO8601ToDateTime(text, kind).value_or(0);
}

std::optional<qint64> TryISO8601ToUnixMs(QStringView text)
{
    const auto moment = ParseISO8601(text);
    return moment ? std::optional(ToUnixMs(*moment)) : std::nullopt;
}

TDateTime ISO8601ToLocalDateTime(QStringView text)
{
    const auto moment = ParseISO8601(text);
    return moment ? ToLocal(*moment) : TDateTime();
}

TDateTime UnixMsToLocalDateTime(qint64 milliseconds)
{
    return ToDateTime(QDateTime::fromMSecsSinceEpoch(milliseconds));
}

int GetLocalTimeBias()
{
    return -QDateTime::currentDateTime().offsetFromUtc() / SecondsPerMinute;
}

qsizetype LastCharPos(QChar character, QStringView text)
{
    return text.lastIndexOf(character) + 1;
}
