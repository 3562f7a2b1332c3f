#include "platform/data/FieldClasses.h"

#include "platform/rtl/Localize.h"
#include "platform/rtl/Streams.h"
#include "platform/rtl/Text.h"

#include <QLocale>
#include <QUuid>

#include <array>
#include <cmath>
#include <cstring>

namespace {

using TFieldClassTable = std::array<TFieldClass, FieldTypeCount>;

TFieldClassTable BuiltInFieldClasses()
{
    const std::pair<TFieldClass, TFieldTypes> families[] = {
        {FieldClassOf<TStringField>, {ftString, ftWideString}},
        {FieldClassOf<TIntegerField>, {ftSmallint, ftInteger, ftWord, ftAutoInc, ftLargeint}},
        {FieldClassOf<TBooleanField>, {ftBoolean}},
        {FieldClassOf<TFloatField>, {ftFloat}},
        {FieldClassOf<TCurrencyField>, {ftCurrency}},
        {FieldClassOf<TDateTimeField>, DateTimeFieldTypes},
        {FieldClassOf<TGuidField>, {ftGuid}},
        {FieldClassOf<TBlobField>, {ftBlob, ftGraphic, ftFmtMemo, ftParadoxOle, ftDBaseOle, ftTypedBinary, ftOraBlob}},
        {FieldClassOf<TMemoField>, {ftMemo, ftWideMemo, ftOraClob}},
    };
    TFieldClassTable table{};
    for (const auto& [fieldClass, types] : families)
        for (int type = 0; type < FieldTypeCount; ++type)
            if (types.Contains(TFieldType(type)))
                table[type] = fieldClass;
    return table;
}

TFieldClass& DefaultFieldClass(TFieldType type)
{
    static TFieldClassTable table = BuiltInFieldClasses();
    CheckIndex(type, FieldTypeCount);
    return table[type];
}

bool IsText(const QVariant& value)
{
    return VarType(value) == TVarType::String;
}

/// A text that stands for a number may be TRUE or FALSE, as spreadsheets write them, or have the user's decimal
/// separator in place of the ".".
QVariant NumberText(const QVariant& value)
{
    if (!IsText(value))
        return value;
    QString text = Trim(value.toString());
    if (SameText(text, "true"))
        return 1;
    if (SameText(text, "false"))
        return 0;
    return text.replace(QLocale().decimalPoint(), ".");
}

QString WithUserSeparator(QString number)
{
    return number.replace(u'.', QLocale().decimalPoint());
}

/// After the ".", each "0" is a decimal that is always written and each "#" one that is unless it is a
/// trailing zero; a "," asks for groups of thousands.
QString FormatFloat(const QString& format, double value)
{
    const QString decimals = format.section(u'.', 1);
    const qsizetype optional = decimals.count(u'#');
    QLocale locale;
    locale.setNumberOptions(format.contains(u',') ? QLocale::DefaultNumberOptions : QLocale::OmitGroupSeparator);

    QString text = locale.toString(value, 'f', int(decimals.count(u'0') + optional));
    for (qsizetype i = 0; i < optional && text.endsWith(locale.zeroDigit()); ++i)
        text.chop(1);
    if (text.endsWith(locale.decimalPoint()))
        text.chop(locale.decimalPoint().size());
    return text;
}

} // namespace

bool IsBeyondDouble(const QVariant& value)
{
    constexpr qint64 Largest = qint64{1} << std::numeric_limits<double>::digits;
    return VarType(value) == TVarType::Integer && (value.toLongLong() > Largest || value.toLongLong() < -Largest);
}

TFieldClass GetDefaultFieldClass(TFieldType type)
{
    return DefaultFieldClass(type);
}

void SetDefaultFieldClass(TFieldType type, TFieldClass fieldClass)
{
    DefaultFieldClass(type) = fieldClass;
}

QVariant TStringField::ToRecordValue(const QVariant& value) const
{
    return VarToStr(value);
}

QVariant TIntegerField::ToRecordValue(const QVariant& value) const
{
    const QVariant number = NumberText(value);
    // A typed fraction is a mistake to point out, not something to round away.
    if (IsText(number) && !TryStrToInt64(number.toString()))
        throw EConvertError(Localize("'%s' is not a valid integer value", value.toString()));
    return GetDataType() == ftLargeint ? VarToInt64(number) : qint64{VarToInt(number)};
}

QVariant TBooleanField::ToRecordValue(const QVariant& value) const
{
    const std::optional<bool> entered = IsText(value) ? TryStrToYesOrNo(value.toString()) : std::nullopt;
    return entered ? *entered : VarToBool(value);
}

std::optional<bool> TryStrToYesOrNo(const QString& text)
{
    const QString word = Trim(text);
    const auto begins = [&](const QString& name) { return !word.isEmpty() && StartsText(word, name); };
    if (begins("true") || begins("yes") || begins(Localize("Yes")))
        return true;
    if (begins("false") || begins("no") || begins(Localize("No")))
        return false;
    return TryStrToBool(word);
}

QVariant TFloatField::ToRecordValue(const QVariant& value) const
{
    const std::optional<qint64> typed = IsText(value) ? TryStrToInt64(Trim(value.toString())) : std::nullopt;
    const QVariant number = typed ? QVariant(*typed) : NumberText(value);
    return IsBeyondDouble(number) ? number : QVariant(VarToDouble(number));
}

QString TFloatField::FormatValue(const QVariant& value, TTextForm form) const
{
    const double number = VarToDouble(value);
    if (form == TTextForm::Display && !GetDisplayFormat().isEmpty() && std::isfinite(number))
        return FormatFloat(GetDisplayFormat(), number);
    return WithUserSeparator(FloatToStr(number));
}

QVariant TCurrencyField::ToRecordValue(const QVariant& value) const
{
    return VarFrom(VarToCurrency(NumberText(value)));
}

QString TCurrencyField::FormatValue(const QVariant& value, TTextForm form) const
{
    if (form == TTextForm::Display && !GetDisplayFormat().isEmpty())
        return TFloatField::FormatValue(value, form);
    return WithUserSeparator(VarToCurrency(value).ToString());
}

QVariant TDateTimeField::ToRecordValue(const QVariant& value) const
{
    return VarFrom(VarToDateTime(value));
}

QString TDateTimeField::FormatValue(const QVariant& value, TTextForm form) const
{
    if (form == TTextForm::Display && !GetDisplayFormat().isEmpty())
        return FormatDateTime(GetDisplayFormat(), VarToDateTime(value));
    return VarToStr(value);
}

QVariant TGuidField::ToRecordValue(const QVariant& value) const
{
    if (value.typeId() == QMetaType::QUuid)
        return value;
    // QUuid answers the zero GUID for any bad text and ignores what follows a good one.
    const QString text = Trim(VarToStr(value));
    const QUuid guid = QUuid::fromString(text);
    if (!SameText(text, guid.toString(text.startsWith(u'{') ? QUuid::WithBraces : QUuid::WithoutBraces)))
        throw EConvertError(Localize("'%s' is not a valid GUID value", text));
    return guid;
}

QString TGuidField::FormatValue(const QVariant& value, TTextForm) const
{
    return UpperCase(value.toUuid().toString());
}

QVariant TBlobField::ToRecordValue(const QVariant& value) const
{
    return VarToBytes(value);
}

QString TBlobField::GetAsWideString() const
{
    const QByteArray bytes = GetAsBytes();
    QString text(bytes.size() / qsizetype(sizeof(QChar)), Qt::Uninitialized);
    std::memcpy(text.data(), bytes.constData(), text.size() * sizeof(QChar));
    return text;
}

void TBlobField::LoadFromStream(QIODevice& stream)
{
    SetAsBytes(ReadBuffer(stream, stream.bytesAvailable()));
}

void TBlobField::SaveToStream(QIODevice& stream) const
{
    WriteBuffer(stream, GetAsBytes());
}
