#pragma once

// Numbers as people write them: with their own decimal separator, and perhaps in groups of digits.

#include <QStringView>

#include <optional>

struct TFormatSettings {
    QChar DecimalSeparator = u'.';
    QChar ThousandSeparator = u',';

    static TFormatSettings OfUser();
};

/// Arabic, Persian, Indian and wide digits become those that numbers, dates and times are read in, and so do wide
/// signs. The marks that only say in which direction a text is written go.
QString WithLatinDigitsAndNoMarks(QString text);
/// Without grouping. A "." is no decimal separator unless the settings say so.
std::optional<double> TryStrToLocalFloat(QStringView text, const TFormatSettings& settings);
/// The first group has one to three digits and no leading 0, all others have three. Where the user's own locale writes
/// 12,34,567, that form is taken as well.
std::optional<qint64> TryStrToInt64Grouped(QStringView text, const TFormatSettings& settings);
/// Groups stand only before the decimal separator.
std::optional<double> TryStrToFloatGrouped(QStringView text, const TFormatSettings& settings);
