#pragma once

#include "platform/data/FieldClasses.h"

/// A date, a time or both, shown and typed as ISO 8601 whatever the locale and the display format.
/// A plain number typed into it is a Julian day; a text that is neither is refused.
class TDLDateTimeField : public TDateTimeField {
    Q_OBJECT
public:
    using TDateTimeField::TDateTimeField;

protected:
    QVariant ToRecordValue(const QVariant& value) const override;
    QString FormatValue(const QVariant& value, TTextForm form) const override;
};

/// Makes it the class of every date, time and date-time field created from now on. Part of start-up.
void InstallDateTimeFields();
