#include "lumbra/ui/grid/columns/FilterCriteria.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/core/dataset/DataSet.h"
#include "lumbra/core/values/DateTimeConversion.h"
#include "lumbra/core/values/ISO8601Parser.h"
#include "lumbra/core/values/LetterCase.h"
#include "lumbra/formats/TextValues.h"
#include "lumbra/sql/SQLWords.h"
#include "platform/data/FieldClasses.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

namespace {

using TCondition = std::optional<QString>;

QString FilterName(const QString& name)
{
    const bool isWord = IsSQLKeyword(name) || SameText(name, "true") || SameText(name, "false");
    return isWord || !IsPlainIdentifier(name) ? QuoteName(name) : name;
}

/// Without parentheses around each condition, the filter of a joined, grouped or DISTINCT result is refused.
QString AnyOf(const QStringList& conditions)
{
    return conditions.size() == 1 ? conditions.first() : u'(' + conditions.join(" OR ") + u')';
}

QString LikeCondition(const QString& name, const QString& pattern)
{
    return Format("(%s LIKE %s)", name, QuotedStr(pattern));
}

/// Reads the number as a cell does, and else with the ".", which is how SQL and many documents write it. Other programs
/// leave 1.234,56 as a text in a column of numbers, where it is found as well.
TCondition NumberCondition(const QString& name, const QString& text)
{
    const QString digits = WithLatinDigitsAndNoMarks(text);
    const QVariant own = ReadNumber(digits, TFormatSettings::OfUser());
    const QVariant number = VarIsNull(own) ? ReadNumber(digits, {}) : own;
    if (VarIsNull(number))
        return std::nullopt;
    const QString value = VarType(number) == TVarType::Float ? FloatToStr(number.toDouble()) : number.toString();
    QStringList conditions{Format("(%s = %s)", name, value)};
    if (value != text)
        conditions.append(LikeCondition(name, text));
    return AnyOf(conditions);
}

/// Reads yes and no as a cell does. Other programs leave such words as texts, which are found as well.
TCondition BooleanCondition(const QString& name, const QString& text)
{
    const std::optional<bool> value = TryStrToYesOrNo(text);
    if (!value)
        return std::nullopt;
    QStringList conditions{Format("(%s = %s)", name, *value ? "TRUE" : "FALSE")};
    if (!TryStrToFloat(text))
        conditions.append(LikeCondition(name, text));
    return AnyOf(conditions);
}

TCondition MomentCondition(const QString& name, const QString& text, TFieldType type, const QString& dateFormat)
{
    const std::optional<TWrittenMoment> moment = ParsePlainDateTime(WithLatinDigitsAndNoMarks(text));
    if (!moment || moment->Date.isValid() == (type == ftTime))
        return std::nullopt;
    const QString time = moment->Time.toString("hh:mm:ss.zzz");
    if (type == ftTime)
        return Format("(%s = '%s')", name, time);
    const QString day = FormatDateTime(dateFormat, ToDateTime(moment->Date));
    if (text.contains(u':'))
        return Format("(%s = '%s %s')", name, day, time);
    return Format("(%s >= '%s') AND (%s <= '%s 23:59:59.999')", name, day, name, day);
}

/// LIKE ignores the case of ASCII letters only, so that each other spelling of a name needs one of its own.
QString TextCondition(const QString& name, const QString& text)
{
    const QString pattern = text.contains(u'%') ? text : u'%' + text + u'%';
    QStringList spellings{pattern};
    for (const TCapitals capitals : {TCapitals::None, TCapitals::FirstLetter, TCapitals::EachWord, TCapitals::All}) {
        const QString spelling = WithCapitals(pattern, capitals);
        if (std::ranges::none_of(spellings, [&](const QString& known) { return SameText(known, spelling); }))
            spellings.append(spelling);
    }
    QStringList conditions;
    for (const QString& spelling : spellings)
        conditions.append(LikeCondition(name, spelling));
    return AnyOf(conditions);
}

QString ConditionOf(const TField& field, const QString& text, const QString& dateFormat)
{
    const QString name = FilterName(field.GetFieldName());
    const TFieldType type = field.GetDataType();
    const QString trimmed = Trim(text);
    const TCondition exact = field.IsNumber()                    ? NumberCondition(name, trimmed)
                             : type == ftBoolean                 ? BooleanCondition(name, trimmed)
                             : DateTimeFieldTypes.Contains(type) ? MomentCondition(name, trimmed, type, dateFormat)
                                                                 : TCondition();
    return exact ? *exact : TextCondition(name, text);
}

} // namespace

QString TZentFilterCriteria::GetFilterText(const TDLDataSet& dataSet) const
{
    QStringList conditions;
    for (const TField* field : dataSet.GetFields())
        if (const QString text = Texts.value(field->GetFieldName()); field->GetVisible() && !Trim(text).isEmpty())
            conditions.append(ConditionOf(*field, text, dataSet.GetFilterDateFormat()));
    return conditions.join(" AND ");
}
