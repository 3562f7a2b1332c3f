#include "lumbra/sqlite/dataset/SQLiteRecData.h"

#include "lumbra/core/values/DataConversion.h"
#include "lumbra/core/values/GUIDVariant.h"
#include "lumbra/sqlite/dataset/FieldParams.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "platform/data/FieldClasses.h"
#include "platform/rtl/Text.h"
#include "platform/rtl/Variants.h"

#include <cmath>

using enum TStorageClass;

namespace {

constexpr double Int64Range = 0x1p63;
constexpr qsizetype GUIDSize = 16;
/// In place of the storage class, for a text that the record holds as its stored bytes instead of as UTF-16.
constexpr quint8 RawTextTag = quint8(Null) + 1;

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
    if (tag == RawTextTag)
        return Text;
    return tag == 0 || tag == quint8(Null) ? DefaultStorageClass(field.GetDataType()) : TStorageClass(tag);
}

bool TDLSQLiteRecData::HoldsRawText(const TField& field) const
{
    return GetTag(field) == RawTextTag && GetHasData(field);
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
    case Text: return HoldsRawText(field) ? QVariant::fromValue(TRawText{GetRawData(field)}) : GetAsString(field);
    case Blob: return GetRawData(field);
    case Null: break;
    }
    return {};
}

size_t TDLSQLiteRecData::GetDigest(const TField& field) const
{
    const TStorageClass storage = GetStorageClass(field);
    const QByteArrayView bytes = GetRawView(field);
    switch (storage) {
    case Null: return 0;
    case Integer: return qHash(BytesToInt64(bytes), size_t(Integer));
    case Float: {
        const double number = BytesToDouble(bytes);
        const bool isWhole = number >= -Int64Range && number < Int64Range && number == double(qint64(number));
        return isWhole ? qHash(qint64(number), size_t(Integer)) : qHash(number, size_t(Float));
    }
    case Blob:
        if (!GetFullData(field) || bytes.size() > LargestSmallBlob)
            return size_t(Blob);
        break;
    case Text: break;
    }
    return qHashBits(bytes.data(), size_t(bytes.size()), size_t(storage));
}

void TDLSQLiteRecData::LoadActualValue(const TField& field, const QVariant& value)
{
    const auto load = [&](const QByteArray& bytes, TStorageClass storage) {
        SetRawData(field, bytes);
        SetHasData(field, storage != Null);
        SetTag(field, storage == Null ? 0 : quint8(storage));
    };
    if (IsRawText(value))
        return LoadText(field, TextToBytes(value));
    switch (StorageClassOf(value)) {
    case Integer: return load(Int64ToBytes(value.toLongLong()), Integer);
    case Float: return load(DoubleToBytes(value.toDouble()), Float);
    case Text: return load(StringToBytes(value.toString()), Text);
    case Blob: return load(value.toByteArray(), Blob);
    case Null: return load({}, Null);
    }
}

void TDLSQLiteRecData::LoadText(const TField& field, QByteArrayView bytes)
{
    // Most texts are short and plain ASCII, and need neither a decoder nor memory of their own on the way.
    std::array<char16_t, 256> units;
    if (bytes.size() <= std::ssize(units)) {
        char16_t allBits = 0;
        for (qsizetype index = 0; index < bytes.size(); ++index)
            allBits |= units[size_t(index)] = quint8(bytes.data()[index]);
        if (allBits < 0x80)
            return LoadValue(field, RawBytesOf(units).first(bytes.size() * qsizetype(sizeof(char16_t))), quint8(Text));
    }
    if (bytes.isValidUtf8())
        LoadValue(field, RawBytesOf(DecodeText(bytes)), quint8(Text));
    else
        LoadValue(field, bytes, RawTextTag);
}

QString TDLSQLiteRecData::ReadText(const TField& field) const
{
    switch (GetStorageClass(field)) {
    case Integer: return QString::number(BytesToInt64(GetRawView(field)));
    case Float: return FloatToStr(BytesToDouble(GetRawView(field)));
    case Blob: return DecodeText(GetRawView(field));
    default: return HoldsRawText(field) ? DecodeText(GetRawView(field)) : GetAsString(field);
    }
}

qint64 TDLSQLiteRecData::ReadInteger(const TField& field) const
{
    switch (GetStorageClass(field)) {
    case Float: return TruncateOrZero(BytesToDouble(GetRawView(field)));
    case Text: return TryStrToInt64(ReadText(field)).value_or(0);
    default: return BytesToInt64(GetRawView(field));
    }
}

double TDLSQLiteRecData::ReadFloat(const TField& field) const
{
    switch (GetStorageClass(field)) {
    case Integer: return double(BytesToInt64(GetRawView(field)));
    case Text: return TryStrToFloat(ReadText(field)).value_or(0);
    default: return BytesToDouble(GetRawView(field));
    }
}

bool TDLSQLiteRecData::ReadBoolean(const TField& field) const
{
    return ReadInteger(field) != 0 || (GetStorageClass(field) == Text && StartsText("t", ReadText(field)));
}

std::optional<TDateTime> TDLSQLiteRecData::ReadDateTime(const TField& field) const
{
    const TNumTimeType kind = StorageOptions().NumTimeType;
    switch (GetStorageClass(field)) {
    case Integer: return TryNumberToDateTime(kind, ReadInteger(field));
    case Float: return TryNumberToDateTime(kind, ReadFloat(field));
    case Text: break;
    default: return TryISO8601ToDateTime(ReadText(field), kind);
    }
    if (HoldsRawText(field))
        return std::nullopt;
    // Without a copy: a filter reads this value of every row.
    const QByteArrayView bytes = GetRawView(field);
    return TryISO8601ToDateTime(
        QStringView(reinterpret_cast<const char16_t*>(bytes.data()), bytes.size() / qsizetype(sizeof(char16_t))), kind);
}

std::optional<QUuid> TDLSQLiteRecData::ReadGUID(const TField& field) const
{
    const TStorageClass storage = GetStorageClass(field);
    if (storage == Blob && GetRawView(field).size() == GUIDSize)
        return BytesToGUID(GetRawView(field));
    return storage == Text ? TryStoredTextToGUID(ReadText(field)) : std::nullopt;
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
    if (HoldsRawText(field))
        return true;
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
    return field.IsBinaryIn(*this) ? QString() : field.TextIn(*this, TTextForm::Display);
}

std::optional<bool> TDLSQLiteRecData::HoldsBytes(const TField& field) const
{
    if (!GetHasData(field))
        return std::nullopt;
    return GetStorageClass(field) == Blob && !(field.GetDataType() == ftGuid && ReadGUID(field));
}

/// Whether the value is a number that a float or money field reads without losing a digit.
bool TDLSQLiteRecData::FitsNumberField(const TField& field) const
{
    const TStorageClass storage = GetStorageClass(field);
    if (IsNumber(storage) && field.GetDataType() == ftCurrency)
        return VarToDouble(GetField(field)) == ReadFloat(field);
    if (field.GetDataType() != ftFloat)
        return false;
    return storage == Float ||
           (storage == Integer && !field.GetDisplayFormat().isEmpty() && !IsBeyondDouble(ReadInteger(field)));
}

std::optional<QString> TDLSQLiteRecData::GetStoredText(const TField& field) const
{
    const TStorageClass storage = GetStorageClass(field);
    const TFieldType type = field.GetDataType();
    if (storage == Blob || FitsNumberField(field))
        return std::nullopt;
    const bool mayBeMoment = IsNumber(storage) && DateTimeFieldTypes.Contains(type);
    if (const auto moment = mayBeMoment ? ReadDateTime(field) : std::nullopt)
        return ValueToParam(type, VarFrom(*moment), {.TimeType = ttText}).toString();
    return ReadText(field);
}

QByteArray TDLSQLiteRecData::GetBlobData(const TField& field) const
{
    const bool needsConverting = IsNumber(GetStorageClass(field)) || HoldsRawText(field);
    return needsConverting && TextFieldTypes.Contains(field.GetDataType()) ? StringToBytes(ReadText(field))
                                                                           : GetRawData(field);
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
    const bool isDecoded = GetStorageClass(field) == Text && !HoldsRawText(field);
    return isDecoded ? GetEncoding().GetBytes(GetAsString(field)) : GetRawData(field);
}

void TDLSQLiteRecData::SetNativeData(const TField& field, const QByteArray& value)
{
    const TStorageClass storage = GetHasData(field) ? GetStorageClass(field) : DefaultStorageClass(field.GetDataType());
    if (storage == Text && GetEncoding() == TEncoding::UTF8()) {
        LoadText(field, value);
        return SetModified(field, true);
    }
    TDLRecData::SetNativeData(field, storage == Text ? StringToBytes(GetEncoding().GetString(value)) : value);
    SetStorageClass(field, storage);
}
