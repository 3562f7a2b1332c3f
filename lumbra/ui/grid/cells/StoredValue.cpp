#include "lumbra/ui/grid/cells/StoredValue.h"

#include "lumbra/core/files/Encoding.h"
#include "lumbra/core/values/DataConversion.h"
#include "lumbra/formats/TextValues.h"
#include "lumbra/sqlite/Database.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "lumbra/ui/controls/Picture.h"
#include "platform/data/FieldClasses.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <cmath>

using enum TStorageClass;

namespace {

constexpr qsizetype NumberSize = 8;

TEncoding EncodingOf(const TField& field)
{
    const auto* rows = qobject_cast<TDLSQLDataSet*>(field.GetDataSet());
    return rows ? rows->GetDatabase()->GetEncoding() : TEncoding::UTF8();
}

/// A number has the ".", whatever the locale, where the field cannot write it itself.
TFormatSettings SettingsOfShownText(const TField& field, const QVariant& stored)
{
    const QString shown = field.GetDisplayText();
    const bool hasPoint = VarType(stored) == TVarType::Float && shown.contains(u'.') && shown == StoredText(stored);
    return hasPoint ? TFormatSettings() : TFormatSettings::OfUser();
}

} // namespace

QVariant ReadStoredValue(TField& field)
{
    if (field.IsNull())
        return {};
    if (auto* rows = qobject_cast<TDLDataSet*>(field.GetDataSet()); rows && !rows->RequestFullData(field))
        throw EDatabaseError(Localize("Could not load data for field %s", field.GetDisplayName()));
    if (auto* rows = qobject_cast<TDLSQLDataSet*>(field.GetDataSet()))
        return rows->GetActualValue(field);
    return BinaryFieldTypes.Contains(field.GetDataType()) ? QVariant(field.GetAsBytes()) : field.GetAsString();
}

void WriteStoredValue(TField& field, const QVariant& value)
{
    CheckDigits(field, value);
    TDataSet& dataSet = *field.GetDataSet();
    if (!dataSet.IsEditing())
        dataSet.Edit();
    if (auto* rows = qobject_cast<TDLSQLDataSet*>(&dataSet))
        rows->SetActualValue(field, value);
    else
        field.SetAsVariant(value);
}

TShownCell::TShownCell(TField& field)
    : FField(&field), FRecord(field.GetDataSet()->GetBookmark()), FValue(ReadStoredValue(field))
{}

TField& TShownCell::Field() const
{
    if (!FField)
        throw EDatabaseError(Localize("The record is no longer open"));
    return *FField;
}

void TShownCell::Write(const QVariant& value) const
{
    TField& field = Field();
    TDataSet& dataSet = *field.GetDataSet();
    if (!dataSet.IsEditing()) {
        if (dataSet.GetBookmark() != FRecord)
            dataSet.GotoBookmark(FRecord);
        if (ReadStoredValue(field) != FValue)
            throw EDatabaseError(Localize("The record has been changed meanwhile, so nothing was written."));
        // Whoever has seen the cell in a window of its own means this record.
        dataSet.ChooseRow();
    }
    WriteStoredValue(field, value);
}

QString StoredText(const QVariant& value)
{
    switch (StorageClassOf(value)) {
    case Float: return FloatToStr(value.toDouble());
    case Blob: return DecodeText(value.toByteArray());
    default: return IsRawText(value) ? DecodeText(TextToBytes(value)) : value.toString();
    }
}

QString ComingValue(const TField& field)
{
    auto* rows = qobject_cast<TDLSQLDataSet*>(field.GetDataSet());
    if (!rows || rows->GetState() != dsInsert || !field.IsNull())
        return {};
    const bool isKept = rows->NewRecordKeepsNulls() && rows->GetActiveRecData()->GetModified(field);
    const QString value = isKept ? QString() : rows->GetDefaultValue(field);
    return SameText(value, "null") ? QString() : value;
}

bool IsValidText(const QVariant& value)
{
    if (StorageClassOf(value) == Blob)
        return value.toByteArray().isValidUtf8();
    return !IsRawText(value) && value.toString().isValidUtf16();
}

void WriteTypedText(TField& field, const QString& text)
{
    const auto* rows = qobject_cast<TDLSQLDataSet*>(field.GetDataSet());
    if (!rows)
        return field.SetText(text);
    if (text.isEmpty() && rows->IsNullWhenEmpty(field))
        return field.Clear();
    const QVariant former = ReadStoredValue(field);
    const TFormatSettings settings = SettingsOfShownText(field, former);
    CheckTypedNumber(field, text, settings, former);
    const TFieldType type = field.GetDataType();
    // Copied fractions and bytes are stored as they are. A typed text must be one that the field reads itself.
    if (type == ftLargeint || (TryReadBlobLiteral(text) && !TextFieldTypes.Contains(type)))
        return field.SetText(ReadableText(field, text));
    AssignText(field, text, settings, former);
}

QByteArray StoredBytes(const QVariant& value, const TField& field)
{
    switch (StorageClassOf(value)) {
    case Integer: return Int64ToBytes(value.toLongLong());
    case Float: return DoubleToBytes(value.toDouble());
    case Text: return IsRawText(value) ? TextToBytes(value) : EncodingOf(field).GetBytes(value.toString());
    default: return value.toByteArray();
    }
}

QVariant ValueForBytes(const QByteArray& bytes, const QVariant& former, const TField& field)
{
    const TStorageClass storage = StorageClassOf(former);
    if (bytes.isEmpty())
        return {};
    if (storage == Integer && bytes.size() == NumberSize)
        return BytesToInt64(bytes);
    // SQLite would store a NaN as Null.
    if (storage == Float && bytes.size() == NumberSize && !std::isnan(BytesToDouble(bytes)))
        return BytesToDouble(bytes);
    if (storage == Text) {
        const TEncoding encoding = EncodingOf(field);
        if (const QString text = encoding.GetString(bytes); text.isValidUtf16() && encoding.GetBytes(text) == bytes)
            return text;
    }
    return bytes;
}

bool IsSupportedImage(const QVariant& value)
{
    return StorageClassOf(value) == Blob && IsSupportedImageFormat(DetectImageFormat(value.toByteArray()).Format);
}
