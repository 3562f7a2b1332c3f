#include "lumbra/sqlite/Storage.h"

#include "lumbra/core/values/DataConversion.h"
#include "lumbra/core/values/GUIDVariant.h"
#include "platform/data/FieldClasses.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Variants.h"

#include <QStringDecoder>

#include <cmath>

namespace {

constexpr TFieldTypes IntegerTypes{ftSmallint, ftInteger,  ftWord, ftAutoInc,
                                   ftLongWord, ftShortint, ftByte, ftLargeint};
constexpr TFieldTypes FloatTypes{ftFloat, ftCurrency, ftBCD, ftFMTBcd};
constexpr TFieldTypes StringTypes = TextFieldTypes + TFieldTypes{ftFixedChar, ftFixedWideChar};
constexpr TFieldTypes BytesTypes = BinaryFieldTypes + TFieldTypes{ftVarBytes};

QVariant DateTimeToNumber(TDateTime value, TNumTimeType kind)
{
    constexpr qint64 Thousand = 1000;
    const double milliseconds = std::round((value - UnixDateDelta) * MSecsPerDay);
    switch (kind) {
    case ntJulianDay: return DateTimeToJulianDay(value);
    case ntUnixTimeSec: return VarToInt64(std::floor(milliseconds / Thousand));
    case ntUnixTimeMilliSec: return VarToInt64(milliseconds);
    case ntUnixTimeMicroSec: return VarMultiply(VarToInt64(milliseconds), Thousand);
    default: return value.Value;
    }
}

QVariant StoreDateTime(TFieldType type, TDateTime value, const TStorageOptions& options)
{
    if (options.TimeType == ttNumeric)
        return DateTimeToNumber(value, options.NumTimeType);
    if (type == ftDate)
        return DateToISOStr(value);
    return type == ftTime ? TimeToISOStr(value) : DateTimeToISOStr(value);
}

QUuid ReadGUID(const QVariant& value)
{
    if (VarType(value) == TVarType::Bytes)
        return BytesToGUID(value.toByteArray());
    if (VarType(value) == TVarType::String) {
        if (const std::optional<QUuid> guid = TryStoredTextToGUID(value.toString()))
            return *guid;
    }
    return VarToGUID(value);
}

QVariant StoreGUID(const QUuid& value, TGuidType form)
{
    if (form == gtBlob)
        return GUIDToBytes(value);
    const QString text = GUIDToString(value);
    return form == gtTextWithBraces ? text : text.sliced(1).chopped(1);
}

} // namespace

TStorageClass StorageClassOf(const QVariant& value)
{
    switch (IsRawText(value) ? TVarType::String : VarType(value)) {
    case TVarType::Null: return TStorageClass::Null;
    case TVarType::Integer: return TStorageClass::Integer;
    case TVarType::Float: return TStorageClass::Float;
    case TVarType::String: return TStorageClass::Text;
    case TVarType::Bytes: return TStorageClass::Blob;
    default: FailAssertion(QString("SQLite cannot store a value of type ") + value.typeName());
    }
}

QVariant TextFromBytes(QByteArrayView bytes)
{
    return bytes.isValidUtf8() ? QVariant(DecodeText(bytes)) : QVariant::fromValue(TRawText{bytes.toByteArray()});
}

QByteArray TextToBytes(const QVariant& text)
{
    return IsRawText(text) ? text.value<TRawText>().Bytes : text.toString().toUtf8();
}

QString DecodeText(QByteArrayView bytes)
{
    using enum QStringDecoder::Flag;
    return QStringDecoder(QStringDecoder::Utf8, Stateless | ConvertInitialBom)(bytes);
}

TStorageOptions& StorageOptions()
{
    static TStorageOptions options;
    return options;
}

std::optional<QVariant> ToStoredValue(TFieldType type, const QVariant& value, const TStorageOptions& options)
{
    if (VarIsNull(value) || IsRawText(value))
        return value;
    if (StringTypes.Contains(type))
        return VarToStr(value);
    if (IntegerTypes.Contains(type))
        return VarToInt64(value);
    if (FloatTypes.Contains(type))
        return IsBeyondDouble(value) ? QVariant(VarToInt64(value)) : QVariant(VarToDouble(value));
    if (type == ftBoolean)
        return qint64(VarToBool(value));
    if (DateTimeFieldTypes.Contains(type))
        return StoreDateTime(type, VarToDateTime(value), options);
    if (type == ftGuid)
        return StoreGUID(ReadGUID(value), options.GuidType);
    if (!BytesTypes.Contains(type))
        return std::nullopt;
    if (VarType(value) != TVarType::Bytes)
        throw EConvertError(Localize("A value of type %s must be bytes", FieldTypeName(type)));
    return value;
}

std::optional<TDateTime> TryStoredToDateTime(const QVariant& stored)
{
    const TNumTimeType numbers = StorageOptions().NumTimeType;
    switch (VarType(stored)) {
    case TVarType::Integer: return TryNumberToDateTime(numbers, stored.toLongLong());
    case TVarType::Float: return TryNumberToDateTime(numbers, stored.toDouble());
    case TVarType::String: return TryISO8601ToDateTime(stored.toString(), numbers);
    default: return std::nullopt;
    }
}

std::optional<QUuid> TryStoredTextToGUID(const QString& text)
{
    return TryStringToGUID(text.startsWith(u'{') ? text : '{' + text + '}');
}
