#pragma once

#include "lumbra/core/values/DateTimeConversion.h"
#include "platform/data/FieldClasses.h"

/// A date, a time or both, shown and typed as ISO 8601 whatever the locale and the display format.
/// A text or a number written to it means what TryEnteredMoment says; what means nothing is refused.
class TDLDateTimeField : public TDateTimeField {
    Q_OBJECT
public:
    using TDateTimeField::TDateTimeField;

protected:
    QVariant ToRecordValue(const QVariant& value) const override;
    QString FormatValue(const QVariant& value, TTextForm form) const override;
};

/// What a person means by a text that is entered into a column of that type: a moment in any form that is read from
/// databases, or eight digits as 20210315, or a number of the given kind. None for a time without a day where a day is
/// wanted, nor for a day without a time where a time is.
std::optional<TDateTime> TryEnteredMoment(TFieldType type, const QString& text, TNumTimeType numbers);
/// 09:00 for 9:00, also behind a day: people leave that 0 out, and databases never do. Blanks around the text go.
QString WithFullHour(const QString& text);

/// Makes it the class of every date, time and date-time field created from now on. Part of start-up.
void InstallDateTimeFields();
