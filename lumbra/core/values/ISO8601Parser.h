#pragma once

#include <QDate>
#include <QTime>

#include <optional>

/// A moment as a text writes it.
struct TWrittenMoment {
    /// Invalid when the text has a time only.
    QDate Date;
    QTime Time{0, 0};
    /// Seconds east of UTC, when the text names a zone.
    std::optional<int> Offset;
};

/// The whole standard: calendar, ordinal and week dates, in the extended or the basic format.
std::optional<TWrittenMoment> ParseISO8601(QStringView text);

/// The everyday form "[yyyy-mm-dd] [hh:nn[:ss[.fraction]]]", with a "T" or any one sign after the day.
std::optional<TWrittenMoment> ParsePlainDateTime(QStringView text);
