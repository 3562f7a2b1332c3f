#include "lumbra/formats/JSONValues.h"

#include "lumbra/core/SQLLiterals.h"
#include "lumbra/core/values/DataConversion.h"
#include "lumbra/core/values/GUIDVariant.h"
#include "lumbra/sqlite/Storage.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <cmath>

using enum TExportValue::TKind;

namespace {

struct TColumnType {
    const char* Name;
    /// What a reader makes of it.
    TFieldType Type;
    TFieldTypes WrittenFor;
    QStringList OtherNames = {};
};

const TColumnType ColumnTypes[] = {
    {"text",
     ftWideMemo,
     TextFieldTypes + TFieldTypes{ftFixedChar, ftFixedWideChar},
     {"String", "WideString", "Memo", "WideMemo", "FixedChar", "FixedWideChar"}},
    {"integer",
     ftLargeint,
     {ftSmallint, ftInteger, ftWord, ftAutoInc, ftLargeint, ftLongWord, ftShortint, ftByte},
     {"Smallint", "Word", "AutoInc", "LongWord", "ShortInt", "Byte", "Largeint", "Int64"}},
    {"float", ftFloat, {ftFloat, ftSingle}, {"Single"}},
    {"boolean", ftBoolean, {ftBoolean}},
    {"currency", ftCurrency, {ftCurrency}},
    {"date", ftDate, {ftDate}},
    {"time", ftTime, {ftTime}},
    {"datetime", ftDateTime, {ftDateTime}},
    {"blob", ftBlob, {ftBlob}},
    {"graphic", ftGraphic, {ftGraphic}},
    {"guid", ftGuid, {ftGuid}},
};

/// In the order of TExportValue::TKind.
constexpr std::string_view StorageNames[] = {"null", "integer", "real", "text", "rawtext", "blob"};
/// In the order of rapidjson::Type.
constexpr const char* JSONClassNames[] = {"TJSONNull",  "TJSONFalse",  "TJSONTrue",  "TJSONObject",
                                          "TJSONArray", "TJSONString", "TJSONNumber"};

const TColumnType* FindColumnType(TFieldType type)
{
    const auto found =
        std::ranges::find_if(ColumnTypes, [&](const auto& row) { return row.WrittenFor.Contains(type); });
    return found == std::end(ColumnTypes) ? nullptr : found;
}

/// Other types stand for those that a reader makes.
TFieldType ReadType(TFieldType type)
{
    const TColumnType* known = FindColumnType(type);
    return known ? known->Type : ftWideMemo;
}

QString ToBase64Lines(QByteArrayView bytes)
{
    constexpr qsizetype LineLength = 76;
    const QByteArray digits = bytes.toByteArray().toBase64();
    QString text;
    for (qsizetype start = 0; start < digits.size(); start += LineLength) {
        if (start > 0)
            text += CrLf;
        text += QLatin1StringView(digits).mid(start, LineLength);
    }
    return text;
}

std::optional<QByteArray> FromBase64Lines(QByteArray text)
{
    text.removeIf([](char c) { return c == '\r' || c == '\n'; });
    const auto decoded = QByteArray::fromBase64Encoding(text, QByteArray::AbortOnBase64DecodingErrors);
    return decoded ? std::optional(*decoded) : std::nullopt;
}

QByteArrayView BytesOf(const TJSONValue& text)
{
    CheckJSONKind(&text, &TJSONValue::IsString, "string");
    return {text.GetString(), qsizetype(text.GetStringLength())};
}

// Dates and GUIDs

/// What a date or GUID column makes of a stored value; Null where it makes nothing of it.
QVariant ReadingOf(const QVariant& stored, TFieldType type)
{
    const TVarType kind = VarType(stored);
    if (type == ftGuid) {
        if (kind == TVarType::Bytes && stored.toByteArray().size() == sizeof(QUuid))
            return BytesToGUID(stored.toByteArray());
        const std::optional<QUuid> guid =
            kind == TVarType::String ? TryStoredTextToGUID(stored.toString()) : std::nullopt;
        return guid ? *guid : QVariant();
    }
    if (!DateTimeFieldTypes.Contains(type))
        return {};
    const std::optional<TDateTime> moment = TryStoredToDateTime(stored);
    return moment ? VarFrom(*moment) : QVariant();
}

QVariant ParseReading(const QString& text, TFieldType type)
{
    if (type == ftGuid)
        return ReadingOf(text, type);
    const std::optional<TDateTime> moment = TryStrToDateTime(text);
    return moment ? VarFrom(*moment) : QVariant();
}

/// The text of a date or GUID, provided that reading it and storing that gives the stored value again.
std::optional<QString> FaithfulReading(const QVariant& stored, TFieldType type)
{
    const QVariant reading = ReadingOf(stored, type);
    if (VarIsNull(reading))
        return std::nullopt;
    const QString text = ToStoredValue(type, reading, {.GuidType = gtTextWithBraces, .TimeType = ttText})->toString();
    const QVariant again = *ToStoredValue(type, ParseReading(text, type), StorageOptions());
    return again.metaType() == stored.metaType() && again == stored ? std::optional(text) : std::nullopt;
}

// Writing

bool FitsNumberColumn(const TExportValue& value, TFieldType type)
{
    constexpr double LargestMoney = 9e14;
    constexpr double LargestExactInteger = 0x1p53;
    if (value.Kind != Integer && value.Kind != Real)
        return false;
    const double number = value.Kind == Integer ? double(value.AsInteger()) : value.AsReal();
    if (type == ftCurrency)
        return std::abs(number) < LargestMoney && Currency::FromDouble(number).ToDouble() == number;
    return value.Kind == Integer ? std::abs(number) < LargestExactInteger : std::isfinite(number);
}

/// JSON null where the type's form would change the value.
TJSONValue TypedJSON(const TExportValue& value, TFieldType type, TJSONAllocator& allocator)
{
    const auto number = [&] {
        return value.Kind == Integer ? TJSONValue(int64_t{value.AsInteger()}) : TJSONValue(value.AsReal());
    };
    switch (type) {
    case ftWideMemo: return value.Kind == Text ? StringToJSON(value.AsText(), allocator) : TJSONValue();
    case ftLargeint: return value.Kind == Integer ? number() : TJSONValue();
    case ftFloat:
    case ftCurrency: return FitsNumberColumn(value, type) ? number() : TJSONValue();
    case ftBoolean:
        return value.Kind == Integer && quint64(value.AsInteger()) <= 1 ? TJSONValue(value.AsInteger() == 1)
                                                                        : TJSONValue();
    case ftBlob:
    case ftGraphic:
        return value.Kind == Blob && !value.Data.isEmpty() ? StringToJSON(ToBase64Lines(value.Data), allocator)
                                                           : TJSONValue();
    default: {
        const std::optional<QString> text = FaithfulReading(value.ToVariant(), type);
        return text ? StringToJSON(*text, allocator) : TJSONValue();
    }
    }
}

QString StoredText(const TExportValue& value)
{
    switch (value.Kind) {
    case Integer: return QString::number(value.AsInteger());
    case Real: return FloatToStr(value.AsReal());
    case Text: return value.AsText().toString();
    case RawText: return BytesToHex(value.Data.toByteArray());
    default: return ToBase64Lines(value.Data);
    }
}

// Reading

template <class Value>
QVariant Required(const std::optional<Value>& value, const QString& text, const char* what)
{
    if (!value)
        throw EConvertError(Localize("'%s' is not a valid %s value", text, what));
    return *value;
}

QVariant StoredFromJSON(const TJSONValue& object)
{
    const std::string_view name = object.MemberCount() == 1 ? object.MemberBegin()->name.GetString() : "";
    const auto kind = TExportValue::TKind(std::ranges::find(StorageNames, name) - std::begin(StorageNames));
    if (kind == Null || kind > Blob)
        throw EConvertError(Localize("Unsupported data type ") + QString::fromUtf8(name.data()));
    const QByteArrayView bytes = BytesOf(object.MemberBegin()->value);
    const QString text = DecodeText(bytes);
    switch (kind) {
    case Integer: return Required(TryStrToInt64(text), text, "integer");
    case Real:
        if (text == u"inf" || text == u"-inf")
            return text.toDouble();
        return Required(TryStrToFloat(text), text, "real");
    case Text: return text;
    case RawText: return TextFromBytes(HexToBytes(text));
    default: return Required(FromBase64Lines(bytes.toByteArray()), text, "blob");
    }
}

/// So that a dataset in memory gets as much of a stored value as its field can hold.
QVariant TypedFromStored(const QVariant& stored, TFieldType type)
{
    const TVarType kind = VarType(stored);
    const bool isNumber = kind == TVarType::Integer || kind == TVarType::Float;
    switch (type) {
    case ftWideMemo: return isNumber || kind == TVarType::String ? stored : QVariant();
    case ftFloat: return isNumber ? stored : QVariant();
    case ftBlob:
    case ftGraphic: return kind == TVarType::Bytes ? stored : QVariant();
    default: return ReadingOf(stored, type);
    }
}

QVariant TypedFromJSON(const TJSONValue& value, TFieldType type)
{
    switch (type) {
    case ftWideMemo:
        return value.IsNumber() || value.IsBool() ? QString::fromLatin1(JSONToText(value)) : DecodeText(BytesOf(value));
    case ftLargeint: CheckJSONKind(&value, &TJSONValue::IsInt64, "Int64"); return qint64{value.GetInt64()};
    case ftFloat:
    case ftCurrency: CheckJSONKind(&value, &TJSONValue::IsNumber, "Double"); return value.GetDouble();
    case ftBoolean: CheckJSONKind(&value, &TJSONValue::IsBool, "Boolean"); return value.GetBool();
    case ftBlob:
    case ftGraphic: {
        const QByteArray bytes = FromBase64Lines(BytesOf(value).toByteArray()).value_or(QByteArray());
        return bytes.isEmpty() ? QVariant() : bytes;
    }
    default: {
        const QString text = DecodeText(BytesOf(value));
        const QVariant reading = ParseReading(text, type);
        return Required(VarIsNull(reading) ? std::nullopt : std::optional(reading), text, FindColumnType(type)->Name);
    }
    }
}

} // namespace

QString JSONTypeName(TFieldType type)
{
    const TColumnType* known = FindColumnType(type);
    return known ? known->Name : QString();
}

TFieldType JSONFieldType(const QString& typeName, int size)
{
    for (const TColumnType& known : ColumnTypes)
        if (SameText(typeName, known.Name) || known.OtherNames.contains(typeName, Qt::CaseInsensitive))
            return known.Type == ftWideMemo && size != 0 ? ftWideString : known.Type;
    throw EConvertError(Localize("Unsupported data type ") + typeName);
}

TJSONValue ValueToJSON(const TExportValue& value, TFieldType type, TJSONAllocator& allocator)
{
    TJSONValue result = TypedJSON(value, ReadType(type), allocator);
    if (result.IsNull())
        result.SetObject().AddMember(rapidjson::StringRef(StorageNames[int(value.Kind)].data()),
                                     StringToJSON(StoredText(value), allocator), allocator);
    return result;
}

TImportedValue ValueFromJSON(const TJSONValue& value, TFieldType type)
{
    if (value.IsNull())
        return {};
    if (!value.IsObject())
        return {TypedFromJSON(value, ReadType(type)), std::nullopt};
    const QVariant stored = StoredFromJSON(value);
    return {TypedFromStored(stored, ReadType(type)), stored};
}

void CheckJSONKind(const TJSONValue* value, bool (TJSONValue::*isWanted)() const, const char* wanted)
{
    if (!value || !(value->*isWanted)())
        throw EConvertError(Localize("Conversion from %0:s to %1:s is not supported",
                                     JSONClassNames[value ? value->GetType() : rapidjson::kNullType], wanted));
}
