#pragma once

// Date-times as databases store them: ISO 8601 texts, or numbers of some kind. The texts are the same
// in every locale. No routine here raises: what cannot be read gives 0, which is 1899-12-30 00:00.

#include "platform/rtl/DateTime.h"

#include <QObject>

#include <optional>

namespace NumTime {
Q_NAMESPACE

/// What a number in a date column means; the last kind is the day count of TDateTime itself.
enum TNumTimeType { ntJulianDay, ntUnixTimeSec, ntUnixTimeMilliSec, ntUnixTimeMicroSec, ntBorland };
Q_ENUM_NS(TNumTimeType)
} // namespace NumTime
using NumTime::TNumTimeType;
using enum NumTime::TNumTimeType;

/// yyyy-mm-dd hh:nn:ss.zzz
QString DateTimeToISOStr(TDateTime value);
QString DateToISOStr(TDateTime value);
QString TimeToISOStr(TDateTime value);

double DateTimeToJulianDay(TDateTime value);
TDateTime JulianDayToDateTime(double value);
/// Unix times are taken to whole seconds, and stay in UTC.
TDateTime FloatToDateTimeByKind(TNumTimeType kind, double value);
/// Unix times keep their fraction of a second, and stay in UTC.
TDateTime Int64ToDateTimeByKind(TNumTimeType kind, qint64 value);

// Whether a value is a date at all. A number is one only within the years 1 to 9999.

std::optional<TDateTime> TryNumberToDateTime(TNumTimeType kind, qint64 value);
std::optional<TDateTime> TryNumberToDateTime(TNumTimeType kind, double value);
/// Reads a date, a time, both, or a number of the given kind. A time with an offset is converted to
/// local time; one without, or with a final "Z", stays as written.
std::optional<TDateTime> TryISO8601ToDateTime(QStringView text, TNumTimeType kind);
TDateTime ISO8601ToDateTime(QStringView text, TNumTimeType kind);

/// All calendar, ordinal and week forms. A time without zone is local time.
std::optional<qint64> TryISO8601ToUnixMs(QStringView text);
TDateTime ISO8601ToLocalDateTime(QStringView text);
TDateTime UnixMsToLocalDateTime(qint64 milliseconds);
/// The minutes to add to local time, right now, to get UTC.
int GetLocalTimeBias();

/// From 1; 0 when the text has no such character.
qsizetype LastCharPos(QChar character, QStringView text);
