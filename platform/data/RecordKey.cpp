#include "platform/data/RecordKey.h"

#include "platform/data/Field.h"
#include "platform/data/RecordBuffer.h"
#include "platform/rtl/Text.h"

namespace {

QVariant ConvertTo(TVarType type, const QVariant& value)
{
    switch (type) {
    case TVarType::Boolean: return VarToBool(value);
    case TVarType::Integer: return VarToInt64(value);
    case TVarType::Currency: return VarFrom(VarToCurrency(value));
    case TVarType::Float: return VarToDouble(value);
    case TVarType::DateTime: return VarFrom(VarToDateTime(value));
    case TVarType::String: return VarToStr(value);
    case TVarType::Bytes: return VarToBytes(value);
    default: return value;
    }
}

bool IsTextSearch(const TField& field, const QVariant& key)
{
    return TextFieldTypes.Contains(field.GetDataType()) && VarType(key) == TVarType::String;
}

} // namespace

TRecordKey::TRecordKey(QList<TField*> fields, QVariantList values, TLocateOptions options)
    : FFields(std::move(fields)), FValues(std::move(values)), FOptions(options)
{
    Assert(FFields.size() == FValues.size(), "A key needs one value for each of its fields");
    for (qsizetype i = 0; i < FValues.size(); ++i)
        FValues[i] = Normalize(*FFields.at(i), FValues.at(i));
}

TRecordKey TRecordKey::Of(const TRecordBuffer& record, const QList<TField*>& fields)
{
    QVariantList values;
    for (const TField* field : fields)
        values.append(field->ValueIn(record));
    return TRecordKey(fields, std::move(values));
}

QVariant TRecordKey::Normalize(const TField& field, const QVariant& value) const
{
    if (IsTextSearch(field, value))
        return NormalizeText(field, value.toString());
    if (VarType(value) == TVarType::Integer || value.typeId() == QMetaType::Float)
        return VarToInt64(value);
    return value;
}

QString TRecordKey::NormalizeText(const TField& field, QString text) const
{
    if (field.GetDataType() == ftString)
        text = TrimRight(text);
    return FOptions.testFlag(loCaseInsensitive) ? std::move(text).toUpper() : text;
}

bool TRecordKey::HasNull() const
{
    return std::ranges::any_of(FValues, VarIsNull);
}

bool TRecordKey::Matches(const TRecordBuffer& record) const
{
    for (qsizetype i = 0; i < FFields.size(); ++i) {
        const TField& field = *FFields[i];
        if (!record.GetFullData(field) || !ValueMatches(field, field.ValueIn(record), FValues[i]))
            return false;
    }
    return true;
}

bool TRecordKey::ValueMatches(const TField& field, const QVariant& value, const QVariant& key) const
{
    if (VarIsNull(value) || VarIsNull(key))
        return VarIsNull(value) && VarIsNull(key);
    if (IsTextSearch(field, key)) {
        const QString text = NormalizeText(field, value.toString());
        return FOptions.testFlag(loPartialKey) ? text.startsWith(key.toString()) : text == key.toString();
    }
    try {
        return VarSameValue(ConvertTo(VarType(key), value), key);
    } catch (const EConvertError&) {
        return false;
    }
}

QVariantList KeyValuesToArray(const QVariant& value)
{
    if (VarIsNull(value))
        return {};
    return value.typeId() == QMetaType::QVariantList ? value.toList() : QVariantList{value};
}
