#pragma once

// Numbers as people write them: with their own decimal separator, and perhaps in groups of three.

#include <QStringView>

#include <optional>

struct TFormatSettings {
    QChar DecimalSeparator = u'.';
    QChar ThousandSeparator = u',';

    static TFormatSettings OfUser();
};

/// Without grouping. A "." is no decimal separator unless the settings say so.
std::optional<double> TryStrToLocalFloat(QStringView text, const TFormatSettings& settings);
/// The first group may have any length, all others have three digits.
std::optional<qint64> TryStrToInt64Grouped(QStringView text, const TFormatSettings& settings);
std::optional<double> TryStrToFloatGrouped(QStringView text, const TFormatSettings& settings);
