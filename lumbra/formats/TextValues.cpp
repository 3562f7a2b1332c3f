#include "lumbra/formats/TextValues.h"

#include "lumbra/core/SQLLiterals.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"

TFormatSettings SettingsFor(QChar decimalSeparator)
{
    return {decimalSeparator, decimalSeparator == u'.' ? u',' : u'.'};
}

std::optional<QByteArray> TryReadBlobLiteral(QStringView text)
{
    if (!IsBlobLiteral(text))
        return std::nullopt;
    const QStringView digits = text.sliced(2).chopped(1);
    const auto isDigit = [](QChar c) { return QStringView(u"0123456789abcdefABCDEF").contains(c); };
    if (digits.size() % 2 != 0 || !std::ranges::all_of(digits, isDigit))
        return std::nullopt;
    return HexToBytes(digits);
}

QVariant ReadNumber(QStringView text, const TFormatSettings& settings)
{
    if (!text.contains(settings.DecimalSeparator))
        if (const std::optional<qint64> whole = TryStrToInt64Grouped(text, settings))
            return *whole;
    const std::optional<double> number = TryStrToFloatGrouped(text, settings);
    return number ? *number : QVariant();
}

void AssignText(TField& field, const QString& text, const TFormatSettings& settings)
{
    const TFieldType type = field.GetDataType();
    if (TextFieldTypes.Contains(type))
        return field.SetAsString(text);
    if (text.isEmpty())
        return field.Clear();

    QVariant value = field.IsNumber() ? ReadNumber(text, settings) : QVariant();
    if (const std::optional<QByteArray> bytes = TryReadBlobLiteral(text))
        value = *bytes;
    else if (text == u"''" && BinaryFieldTypes.Contains(type))
        value = QByteArray("");
    if (VarIsNull(value))
        return field.SetAsString(text);
    // SQLite keeps what the field would round or refuse.
    if (auto* statement = qobject_cast<TDLSQLDataSet*>(field.GetDataSet()))
        return statement->SetActualValue(field, value);
    // A field for whole numbers refuses a fraction as a text, and would round it as a number.
    field.SetAsVariant(VarType(value) == TVarType::Float ? FloatToStr(value.toDouble()) : value);
}
