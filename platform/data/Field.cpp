#include "platform/data/Field.h"

#include "platform/data/DataSet.h"
#include "platform/rtl/Localize.h"

#include <QRegularExpression>

namespace {

/// Emptying the editor of a number, a date or the like is how a person enters Null.
bool MeansNull(const TField& field, const QVariant& value)
{
    if (VarIsNull(value))
        return true;
    const bool holdsBlankText = field.IsBlob() || TextFieldTypes.Contains(field.GetDataType());
    return !holdsBlankText && VarType(value) == TVarType::String && value.toString().trimmed().isEmpty();
}

/// Most people type a date as their country writes it, and would go on guessing.
bool NeedsDateForm(const TField& field, const QString& text)
{
    static const QRegularExpression form("^\\s*\\d{4}-\\d\\d-\\d\\d");
    return (field.GetDataType() == ftDate || field.GetDataType() == ftDateTime) && !form.match(text).hasMatch();
}

/// A whole number is all that fits, and the text is another one.
bool NeedsWholeNumber(const TField& field, const QString& text)
{
    static const QRegularExpression fraction("^\\s*[-+]?\\d+[.,]\\d+\\s*$");
    constexpr TFieldTypes WholeNumbers{ftSmallint, ftInteger, ftWord, ftLargeint};
    return WholeNumbers.Contains(field.GetDataType()) && fraction.match(text).hasMatch();
}

/// What the field takes instead of the text; empty where its name says enough.
QString DescribeForm(const TField& field, const QString& text)
{
    if (NeedsDateForm(field, text))
        return Localize("A date is written as 2026-12-15.");
    if (field.GetDataType() == ftTime)
        return Localize("A time is written as 09:00.");
    if (field.GetDataType() == ftBoolean)
        return Localize("Yes is written as 1, no as 0.");
    if (NeedsWholeNumber(field, text))
        return Localize("It takes whole numbers only; one of the type REAL takes others.");
    return {};
}

QString RefusalOf(const TField& field, const QString& text)
{
    const QString refusal = Localize("'%s' is not a valid value for field '%s'", text, field.GetDisplayName());
    const QString form = DescribeForm(field, text);
    return form.isEmpty() ? refusal : refusal + ". " + form;
}

} // namespace

int TField::GetIndex() const
{
    return FDataSet ? FDataSet->GetFields().IndexOf(*this) : -1;
}

void TField::SetIndex(int index)
{
    RequireDataSet().GetFields().Move(*this, index);
}

void TField::SetFieldName(const QString& name)
{
    if (FDataSet)
        FDataSet->GetFields().Rename(*this, name);
    else
        FFieldName = name;
}

void TField::SetFieldKind(TFieldKind kind)
{
    if (FDataSet)
        FDataSet->CheckInactive();
    FFieldKind = kind;
}

bool TField::GetCanModify() const
{
    return !FReadOnly && FFieldKind == fkData && FDataSet && FDataSet->GetCanModify();
}

void TField::SetDisplayLabel(const QString& label)
{
    if (std::exchange(FDisplayLabel, label) != label)
        LayoutChanged();
}

void TField::SetDisplayFormat(const QString& format)
{
    if (std::exchange(FDisplayFormat, format) != format)
        LayoutChanged();
}

void TField::SetVisible(bool visible)
{
    if (std::exchange(FVisible, visible) != visible)
        LayoutChanged();
}

void TField::LayoutChanged()
{
    if (FDataSet && FDataSet->GetActive())
        FDataSet->DataEvent(deLayoutChange);
}

TDataSet& TField::RequireDataSet() const
{
    if (!FDataSet)
        throw EDatabaseError(Localize("Field '%s' has no dataset", GetDisplayName()));
    return *FDataSet;
}

bool TField::IsNull() const
{
    const TRecordBuffer* record = RequireDataSet().GetActiveRecord();
    return !record || !record->GetHasData(*this);
}

QVariant TField::GetRecordValue() const
{
    return RequireDataSet().GetFieldData(*this);
}

QVariant TField::GetAsVariant() const
{
    QVariant value = GetRecordValue();
    return VarIsNull(value) ? QVariant() : FromRecordValue(std::move(value));
}

void TField::SetAsVariant(const QVariant& value)
{
    QVariant recordValue;
    try {
        if (!MeansNull(*this, value))
            recordValue = ToRecordValue(value);
    } catch (const EConvertError&) {
        throw EDatabaseError(RefusalOf(*this, value.toString()), std::current_exception());
    }
    RequireDataSet().SetFieldData(*this, recordValue);
}

QVariant TField::GetOldValue() const
{
    QVariant value = RequireDataSet().GetOldFieldData(*this);
    return VarIsNull(value) ? QVariant() : FromRecordValue(std::move(value));
}

QString TField::GetAsString() const
{
    const QVariant value = GetRecordValue();
    return VarIsNull(value) ? QString() : FormatValue(value, TTextForm::Edit);
}

bool TField::GetAsBoolean() const
{
    return VarToBool(GetRecordValue());
}

int TField::GetAsInteger() const
{
    return VarToInt(GetRecordValue());
}

qint64 TField::GetAsLargeInt() const
{
    return VarToInt64(GetRecordValue());
}

double TField::GetAsFloat() const
{
    return VarToDouble(GetRecordValue());
}

Currency TField::GetAsCurrency() const
{
    return VarToCurrency(GetRecordValue());
}

TDateTime TField::GetAsDateTime() const
{
    return VarToDateTime(GetRecordValue());
}

QByteArray TField::GetAsBytes() const
{
    const QVariant value = GetRecordValue();
    if (VarIsNull(value) || VarType(value) == TVarType::Bytes)
        return value.toByteArray();
    return FormatValue(value, TTextForm::Edit).toUtf8();
}

QString TField::GetDisplayText() const
{
    const TRecordBuffer* record = RequireDataSet().GetActiveRecord();
    return record ? TextIn(*record, TTextForm::Display) : QString();
}

QVariant TField::ValueIn(const TRecordBuffer& record) const
{
    QVariant value = record.GetField(*this);
    return VarIsNull(value) ? QVariant() : FromRecordValue(std::move(value));
}

QString TField::TextIn(const TRecordBuffer& record, TTextForm form) const
{
    if (!record.GetHasData(*this))
        return {};
    if (form == TTextForm::Display && IsBinaryIn(record))
        return Localize("(blob)");
    std::optional<QString> stored = record.GetStoredText(*this);
    return stored ? std::move(*stored) : FormatValue(record.GetField(*this), form);
}

QString TField::EditedTextIn(const TRecordBuffer& record) const
{
    QString text = TextIn(record, TTextForm::Edit);
    if (!IsNumber() || FDisplayFormat.isEmpty())
        return text;
    // Some countries have digits of their own, which the editor doesn't show.
    const QString decimalPoint = QLocale().decimalPoint();
    const auto countDecimals = [&](const QString& number) { return number.section(decimalPoint, 1).size(); };
    const qsizetype zeros = countDecimals(TextIn(record, TTextForm::Display)) - countDecimals(text);
    if (zeros <= 0 || text.contains(u'E', Qt::CaseInsensitive))
        return text;
    return text + (text.contains(decimalPoint) ? QString() : decimalPoint) + QString(zeros, u'0');
}

bool TField::IsBinaryIn(const TRecordBuffer& record) const
{
    return !record.GetFullData(*this) || record.HoldsBytes(*this).value_or(BinaryFieldTypes.Contains(FDataType));
}
