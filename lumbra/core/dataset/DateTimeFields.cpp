#include "lumbra/core/dataset/DateTimeFields.h"

#include "lumbra/core/values/DateTimeConversion.h"
#include "platform/rtl/Localize.h"

QVariant TDLDateTimeField::ToRecordValue(const QVariant& value) const
{
    if (VarType(value) != TVarType::String)
        return TDateTimeField::ToRecordValue(value);
    if (const std::optional<TDateTime> moment = TryISO8601ToDateTime(value.toString(), ntJulianDay))
        return VarFrom(*moment);
    throw EConvertError(Localize("'%s' is not a valid date and time", value.toString()));
}

QString TDLDateTimeField::FormatValue(const QVariant& value, TTextForm) const
{
    const TDateTime moment = VarToDateTime(value);
    switch (GetDataType()) {
    case ftDate: return DateToISOStr(moment);
    case ftTime: return TimeToISOStr(moment);
    default: return DateTimeToISOStr(moment);
    }
}

void InstallDateTimeFields()
{
    for (const TFieldType type : {ftDate, ftTime, ftDateTime})
        SetDefaultFieldClass(type, FieldClassOf<TDLDateTimeField>);
}
