#include "lumbra/core/dataset/DateTimeFields.h"

#include "lumbra/core/dataset/DataSet.h"
#include "lumbra/core/values/ISO8601Parser.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <QRegularExpression>

#include <algorithm>

QVariant TDLDateTimeField::ToRecordValue(const QVariant& value) const
{
    if (VarType(value) == TVarType::DateTime)
        return TDateTimeField::ToRecordValue(value);
    const auto* rows = qobject_cast<const TDLDataSet*>(GetDataSet());
    const TNumTimeType numbers = rows ? rows->GetNumTimeType() : ntJulianDay;
    if (const auto moment = TryEnteredMoment(GetDataType(), VarToStr(value), numbers))
        return VarFrom(*moment);
    throw EConvertError(Localize("'%s' is not a valid date and time", VarToStr(value)));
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

std::optional<TDateTime> TryEnteredMoment(TFieldType type, const QString& text, TNumTimeType numbers)
{
    constexpr qsizetype HourSize = 2, YearSize = 4, BasicDateSize = 8;
    const QString trimmed = WithFullHour(text);
    const qsizetype colon = trimmed.indexOf(u':');
    const bool isDayAlone = colon < 0 && !trimmed.contains(u'T') && trimmed.indexOf(u'-') == YearSize;
    const bool isTimeAlone = colon == HourSize || trimmed.startsWith(u'T');
    if (type == ftTime ? isDayAlone : isTimeAlone)
        return std::nullopt;
    const auto isDigit = [](QChar c) { return IsAsciiDigit(c.unicode()); };
    if (type != ftTime && trimmed.size() == BasicDateSize && std::ranges::all_of(trimmed, isDigit))
        if (const auto day = ParseISO8601(trimmed))
            return ToDateTime(day->Date);
    const std::optional<TDateTime> moment = TryISO8601ToDateTime(trimmed, numbers);
    return moment && isTimeAlone ? TimeOf(*moment) : moment;
}

QString WithFullHour(const QString& text)
{
    static const QRegularExpression beforeOneDigit("(?<![^T ])(?=\\d:)");
    return text.trimmed().replace(beforeOneDigit, "0");
}

void InstallDateTimeFields()
{
    for (const TFieldType type : {ftDate, ftTime, ftDateTime})
        SetDefaultFieldClass(type, FieldClassOf<TDLDateTimeField>);
}
