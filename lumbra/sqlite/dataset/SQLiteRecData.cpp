#include "lumbra/sqlite/dataset/SQLiteRecData.h"

#include "lumbra/core/values/DataConversion.h"
#include "lumbra/core/values/GUIDVariant.h"
#include "lumbra/sqlite/dataset/FieldParams.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "platform/rtl/Text.h"
#include "platform/rtl/Variants.h"

#include <cmath>

using enum TStorageClass;

namespace {

constexpr double Int64Range = 0x1p63;
constexpr qsizetype GUIDSize = 16;

qint64 TruncateOrZero(double value)
{
    return value >= -Int64Range && value < Int64Range ? qint64(value) : 0;
}

Currency CurrencyOrZero(double value)
{
    constexpr double Largest = 9.2e14;
    return std::abs(value) < Largest ? Currency::FromDouble(value) : Currency();
}

bool IsNumber(TStorageClass storage)
{
    return storage == Integer || storage == Float;
}

} // namespace

TStorageClass TDLSQLiteRecData::DefaultStorageClass(TFieldType type)
{
    switch (type) {
    case ftBoolean:
    case ftInteger:
    case ftLargeint: return Integer;
    case ftFloat:
    case ftCurrency: return Float;
    case ftBlob:
    case ftGraphic:
    case ftGuid: return Blob;
    default: return Text;
    }
}

TStorageClass TDLSQLiteRecData::GetStorageClass(const TField& field) const
{
    if (!GetHasData(field))
        return Null;
    // Bytes that were written without a class, the record's number for one, have that of their field.
    const quint8 tag = GetTag(field);
    return tag == 0 || tag == quint8(Null) ? DefaultStorageClass(field.GetDataType()) : TStorageClass(tag);
}

void TDLSQLiteRecData::Init()
{
    TDLRecData::Init();
    FSourceRow = -1;
}

void TDLSQLiteRecData::Assign(const TDLRecData& source)
{
    TDLRecData::Assign(source);
    FSourceRow = static_cast<const TDLSQLiteRecData&>(source).FSourceRow;
}

QVariant TDLSQLiteRecData::GetActualValue(const TField& field) const
{
    switch (GetStorageClass(field)) {
    case Integer: return BytesToInt64(GetRawView(field));
    case Float: return BytesToDouble(GetRawView(field));
    case Text: return GetAsString(field);
    case Blob: return GetRawData(field);
    case Null: break;
    }
    return {};
}

void TDLSQLiteRecData::LoadActualValue(const TField& field, const QVariant& value)
{
    const auto load = [&](const QByteArray& bytes, TStorageClass storage) {
        SetRawData(field, bytes);
        SetHasData(field, storage != Null);
        SetTag(field, storage == Null ? 0 : quint8(storage));
    };
    switch (VarType(value)) {
    case TVarType::Integer: return load(Int64ToBytes(value.toLongLong()), Integer);
    case TVarType::Float: return load(DoubleToBytes(value.toDouble()), Float);
    case TVarType::String: return load(StringToBytes(value.toString()), Text);
    case TVarType::Bytes: return load(value.toByteArray(), Blob);
    default: return load({}, Null);
    }
}

QString TDLSQLiteRecData::ReadText(const TField& field) const
{
    switch (GetStorageClass(field)) {
    case Integer: return QString::number(BytesToInt64(GetRawView(field)));
    case Float: return FloatToStr(BytesToDouble(GetRawView(field)));
    default: return GetAsString(field);
    }
}

qint64 TDLSQLiteRecData::ReadInteger(const TField& field) const
{
    switch (GetStorageClass(field)) {
    case Float: return TruncateOrZero(BytesToDouble(GetRawView(field)));
    case Text: return TryStrToInt64(GetAsString(field)).value_or(0);
    default: return BytesToInt64(GetRawView(field));
    }
}

double TDLSQLiteRecData::ReadFloat(const TField& field) const
{
    switch (GetStorageClass(field)) {
    case Integer: return double(BytesToInt64(GetRawView(field)));
    case Text: return TryStrToFloat(GetAsString(field)).value_or(0);
    default: return BytesToDouble(GetRawView(field));
    }
}

bool TDLSQLiteRecData::ReadBoolean(const TField& field) const
{
    return ReadInteger(field) != 0 || (GetStorageClass(field) == Text && StartsText("t", GetAsString(field)));
}

std::optional<TDateTime> TDLSQLiteRecData::ReadDateTime(const TField& field) const
{
    const TNumTimeType kind = StorageOptions().NumTimeType;
    switch (GetStorageClass(field)) {
    case Integer: return Int64ToDateTimeByKind(kind, ReadInteger(field));
    case Float: return FloatToDateTimeByKind(kind, ReadFloat(field));
    default: return TryISO8601ToDateTime(GetAsString(field), kind);
    }
}

std::optional<QUuid> TDLSQLiteRecData::ReadGUID(const TField& field) const
{
    const TStorageClass storage = GetStorageClass(field);
    if (storage == Blob && GetRawView(field).size() == GUIDSize)
        return BytesToGUID(GetRawView(field));
    return storage == Text ? TryStoredTextToGUID(GetAsString(field)) : std::nullopt;
}

QVariant TDLSQLiteRecData::GetField(const TField& field) const
{
    if (!GetHasData(field))
        return {};
    switch (field.GetDataType()) {
    case ftString:
    case ftMemo:
    case ftWideString:
    case ftWideMemo: return ReadText(field);
    case ftInteger:
    case ftLargeint: return ReadInteger(field);
    case ftFloat: return ReadFloat(field);
    case ftCurrency: return VarFrom(CurrencyOrZero(ReadFloat(field)));
    case ftBoolean: return ReadBoolean(field);
    case ftDate:
    case ftTime:
    case ftDateTime: return VarFrom(ReadDateTime(field).value_or(TDateTime()));
    case ftGuid: return ReadGUID(field).value_or(QUuid());
    default: return GetRawData(field);
    }
}

void TDLSQLiteRecData::SetField(const TField& field, const QVariant& value)
{
    if (IsRowIndexField(field))
        return;
    LoadActualValue(field, ValueToParam(field.GetDataType(), value, StorageOptions()));
    SetModified(field, true);
}

bool TDLSQLiteRecData::IsSuspicious(const TField& field) const
{
    const TStorageClass storage = GetStorageClass(field);
    const TFieldType type = field.GetDataType();
    if (storage == Null)
        return false;
    if (DateTimeFieldTypes.Contains(type))
        return storage == Blob || !ReadDateTime(field);
    if (type == ftGuid)
        return storage != Blob && !ReadGUID(field);
    if (DefaultStorageClass(type) == Float)
        return !IsNumber(storage);
    return storage != DefaultStorageClass(type);
}

QString TDLSQLiteRecData::GetActualDisplayValue(const TField& field) const
{
    const TStorageClass storage = GetStorageClass(field);
    const TFieldType type = field.GetDataType();
    if (storage == Blob)
        return type == ftGuid && ReadGUID(field) ? GUIDToString(*ReadGUID(field)) : QString();
    if (IsNumber(storage) && type == ftFloat && field.GetPrecision() > 0)
        return field.TextIn(*this, TTextForm::Display);
    if (IsNumber(storage) && DateTimeFieldTypes.Contains(type)) {
        // A number that is no date of the years 1 to 9999 says more as a number.
        static const TDateTime First = EncodeDate(1, 1, 1);
        static const TDateTime Beyond = EncodeDate(9999, 12, 31) + 1;
        if (const TDateTime value = *ReadDateTime(field); value >= First && value < Beyond)
            return ValueToParam(type, VarFrom(value), {.TimeType = ttText}).toString();
    }
    return ReadText(field);
}

QByteArray TDLSQLiteRecData::GetBlobData(const TField& field) const
{
    const bool isNumberAsText = TextFieldTypes.Contains(field.GetDataType()) && IsNumber(GetStorageClass(field));
    return isNumberAsText ? StringToBytes(ReadText(field)) : GetRawData(field);
}

void TDLSQLiteRecData::SetBlobData(const TField& field, const QByteArray& value)
{
    TDLRecData::SetBlobData(field, value);
    SetStorageClass(field, DefaultStorageClass(field.GetDataType()));
}

TEncoding TDLSQLiteRecData::GetEncoding() const
{
    return CheckedCast<TDLSQLDataSet>(&GetDataSetData().GetDataSet())->GetDatabase()->GetEncoding();
}

QByteArray TDLSQLiteRecData::GetNativeData(const TField& field) const
{
    return GetStorageClass(field) == Text ? GetEncoding().GetBytes(GetAsString(field)) : GetRawData(field);
}

void TDLSQLiteRecData::SetNativeData(const TField& field, const QByteArray& value)
{
    const TStorageClass storage = GetHasData(field) ? GetStorageClass(field) : DefaultStorageClass(field.GetDataType());
    TDLRecData::SetNativeData(field, storage == Text ? StringToBytes(GetEncoding().GetString(value)) : value);
    SetStorageClass(field, storage);
}
