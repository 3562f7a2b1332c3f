#include "lumbra/formats/TextValues.h"

#include "lumbra/core/SQLLiterals.h"
#include "lumbra/core/dataset/DateTimeFields.h"
#include "lumbra/sqlite/TypeMapping.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <QLocale>
#include <QRegularExpression>

#include <cmath>

namespace {

bool IsNumber(const QVariant& stored)
{
    return VarType(stored) == TVarType::Integer || VarType(stored) == TVarType::Float;
}

/// Null where the number would lose something of the text: leading zeros, or the last digits of a long code.
QVariant NumberForText(const QString& text, TStorageClass former)
{
    static const QRegularExpression Whole("^\\s*[-+]?\\d+\\s*$");
    if (!Whole.match(text).hasMatch()) {
        const std::optional<double> plain = TryStrToFloat(text);
        const std::optional<double> number = plain ? plain : TryStrToLocalFloat(text, TFormatSettings::OfUser());
        return number ? QVariant(*number) : QVariant();
    }
    const std::optional<qint64> whole = TryStrToInt64(text);
    if (!whole || QString::number(*whole) != text.trimmed())
        return {};
    return former == TStorageClass::Integer || IsBeyondDouble(*whole) ? QVariant(*whole) : QVariant(double(*whole));
}

/// Whether a column of that type would drop a part of the moment that the text says.
bool SaysMoreThan(TFieldType type, const QString& text, TDateTime moment)
{
    static const QRegularExpression BelowMilliseconds("[.,]\\d{3}\\d*[1-9]");
    return (type == ftDate && TimeOf(moment) != 0) || (type == ftTime && DateOf(moment) != 0) ||
           text.contains(BelowMilliseconds);
}

/// Whether a moment is stored in the form of its text. Other programs compare texts: to them 08:15 and 08:15:00.000 are
/// two times. So a value keeps to the form of the former one, and where there is none, to any that SQLite reads.
bool KeepsForm(TFieldType type, const QString& text, const QVariant& former)
{
    static const QRegularExpression readBySQLite(
        R"(^(\d{4}-\d\d-\d\d)?((^|[T ])\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[-+]\d\d:\d\d)?)?$)");
    if (const auto moment = VarType(former) == TVarType::String ? TryStoredToDateTime(former) : std::nullopt)
        return ToStoredValue(type, VarFrom(*moment), {.TimeType = ttText}) != former;
    const bool isText = StorageOptions().TimeType == ttText && !IsNumber(former);
    return isText && type != ftDate && readBySQLite.match(text).hasMatch();
}

void AssignMoment(TDLSQLDataSet& rows, TField& field, const QString& entered, const TFormatSettings& settings,
                  const QVariant& former)
{
    const TFieldType type = field.GetDataType();
    const QString text = WithFullHour(entered);
    const std::optional<double> plain = TryStrToFloat(text);
    const bool isNumber = plain || TryStrToLocalFloat(text, settings);
    if (isNumber && IsNumber(former) && !TryStoredToDateTime(former))
        return rows.SetActualValue(field, ReadNumber(text, plain ? TFormatSettings() : settings));
    const std::optional<TDateTime> moment = TryEnteredMoment(type, text, rows.GetNumTimeType());
    if (!moment)
        return field.SetAsString(entered);
    const bool losesNothing = StorageOptions().TimeType == ttNumeric || !SaysMoreThan(type, text, *moment);
    if (isNumber || (losesNothing && !KeepsForm(type, text, former)))
        return field.SetAsVariant(VarFrom(*moment));
    rows.SetActualValue(field, text);
}

/// Null where the field itself has to say what the text means, or that it means nothing.
QVariant StoredValueOf(const TField& field, const QString& text, const TFormatSettings& settings,
                       const QVariant& former)
{
    const TFieldType type = field.GetDataType();
    if (const std::optional<QByteArray> bytes = TryReadBlobLiteral(text))
        return *bytes;
    if (BinaryFieldTypes.Contains(type)) {
        if (text == u"''")
            return QByteArray("");
        return VarIsNull(former) ? QVariant() : ValueForText(text, former);
    }
    QVariant number = field.IsNumber() || type == ftBoolean ? ReadNumber(text, settings) : QVariant();
    // As a text, a boolean field would make 1 of 12.05.
    if (const std::optional<double> plain = TryStrToFloat(text); type == ftBoolean && VarIsNull(number) && plain)
        number = *plain;
    // A column for whole numbers would keep only the first digits of a longer one.
    if (type == ftLargeint && VarType(number) == TVarType::Float && std::abs(number.toDouble()) >= 0x1p63)
        return {};
    if (type != ftBoolean || VarIsNull(number))
        return number;
    // Some programs write true as -1.
    const double truth = VarToDouble(number);
    return truth == 0 || std::abs(truth) == 1 ? QVariant() : number;
}

} // namespace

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
    if (const std::optional<double> number = TryStrToFloatGrouped(text, settings))
        return *number;
    const QString word = Trim(text);
    const bool isTrue = SameText(word, "true");
    return isTrue || SameText(word, "false") ? qint64(isTrue) : QVariant();
}

QVariant ValueForText(const QString& text, const QVariant& former)
{
    if (StorageClassOf(former) == TStorageClass::Blob)
        return text.toUtf8();
    const QVariant number = IsNumber(former) ? NumberForText(text, StorageClassOf(former)) : QVariant();
    return VarIsNull(number) ? text : number;
}

/// Amounts come from a sheet with the sign of the user's currency. Those in another one are other numbers.
static QString WithoutCurrency(const QString& number)
{
    const QString text = number.trimmed();
    // Most have none, and thousands may be pasted.
    if (text.isEmpty() || (text.back().isDigit() && (text.front().isDigit() || text.front() == u'-')))
        return number;
    const QString sign = QLocale().currencySymbol();
    // Rs.500 has the point of a short word, and is no half. A sign like $ has none.
    const bool hasPoint = text.startsWith(sign + u'.') && sign.back().isLetter();
    const QString amount = text.startsWith(sign) ? text.sliced(sign.size() + int{hasPoint}).trimmed()
                           : text.endsWith(sign) ? text.chopped(sign.size()).trimmed()
                                                 : QString();
    // The sign may be letters, which end other texts too.
    return !amount.isEmpty() && amount.back().isDigit() ? amount : number;
}

/// Spreadsheets group thousands with a blank also where the locale has another sign for it.
static QString WithoutBlanksInThousands(QString number)
{
    static const QRegularExpression grouped(R"(^\s*[-+]?[1-9]\d{0,2}(\p{Zs}\d{3})+([^\d\s]\d*)?\s*$)");
    const auto isBlank = [](QChar c) { return c.isSpace(); };
    // Most have none, and thousands may be pasted.
    if (!std::ranges::any_of(number, isBlank) || !grouped.match(number).hasMatch())
        return number;
    return number.removeIf(isBlank);
}

QString ReadableText(const TField& field, const QString& written)
{
    if (TextFieldTypes.Contains(field.GetDataType()))
        return written;
    const QString text = WithLatinDigitsAndNoMarks(written);
    return field.IsNumber() ? WithoutBlanksInThousands(WithoutCurrency(text)) : text;
}

/// The class in which the column holds a text of digits.
static TStorageClass StorageOfDigits(const TField& field)
{
    // What these refuse, or hold in a form of their own, is no number.
    constexpr TFieldTypes OtherForms = DateTimeFieldTypes + BinaryFieldTypes + TFieldTypes{ftGuid};
    auto* rows = qobject_cast<TDLSQLDataSet*>(field.GetDataSet());
    if (!rows || OtherForms.Contains(field.GetDataType()))
        return TStorageClass::Text;
    const QString type = rows->GetDeclaredType(field);
    // ANY is a type of STRICT tables, which keep each value in it as it is.
    return SameText(type, "ANY") ? TStorageClass::Text : StorageOfNumericText(type);
}

static QString DigitsAsStored(const QString& digits, TStorageClass storage)
{
    bool isWhole = false;
    const qint64 whole = digits.toLongLong(&isWhole);
    return isWhole && storage == TStorageClass::Integer ? QString::number(whole)
                                                        : QString::number(digits.toDouble(), 'f', 0);
}

void CheckDigits(const TField& field, const QVariant& value)
{
    // Any number of fewer digits is exact.
    static const QRegularExpression digits(R"(^\s*[-+]?0*([1-9]\d{15,})\s*$)");
    const QRegularExpressionMatch number =
        VarType(value) == TVarType::String ? digits.match(value.toString()) : QRegularExpressionMatch();
    const TStorageClass storage = number.hasMatch() ? StorageOfDigits(field) : TStorageClass::Text;
    if (storage == TStorageClass::Text)
        return;
    const QString text = number.captured(1), stored = DigitsAsStored(text, storage);
    if (stored != text)
        throw EDatabaseError(
            Localize("%s would be stored as %s. Only a column of the type TEXT keeps all digits.", text, stored));
}

std::optional<TOpenNumber> TryReadOpenNumber(const QString& text, const TFormatSettings& settings)
{
    static const QRegularExpression oneGroup(R"(^\s*([-+]?[1-9]\d{0,2})[.](\d{3})\s*$)");
    // Beside another decimal sign than the comma, a "." can only be the one of SQL.
    const bool isOpen = settings.DecimalSeparator == u',' && settings.ThousandSeparator != u'.';
    const QRegularExpressionMatch number = isOpen ? oneGroup.match(text) : QRegularExpressionMatch();
    if (!number.hasMatch())
        return std::nullopt;
    return TOpenNumber{text.trimmed(), number.captured(1) + number.captured(2),
                       FloatToStr(*TryStrToFloat(text)).replace(u'.', settings.DecimalSeparator)};
}

void CheckTypedNumber(const TField& field, const QString& typed, const TFormatSettings& settings,
                      const QVariant& former)
{
    if (!field.IsNumber() && !IsNumber(former))
        return;
    if (const std::optional<TOpenNumber> open = TryReadOpenNumber(ReadableText(field, typed), settings))
        throw EDatabaseError(
            Localize("%s may mean %s or %s. Please write it so.", open->Text, open->Thousands, open->Fraction));
}

void AssignText(TField& field, const QString& written, const TFormatSettings& settings, const QVariant& former)
{
    const TFieldType type = field.GetDataType();
    const QString text = ReadableText(field, written);
    CheckDigits(field, text);
    auto* rows = qobject_cast<TDLSQLDataSet*>(field.GetDataSet());
    if (TextFieldTypes.Contains(type)) {
        if (rows && IsNumber(former))
            return rows->SetActualValue(field, ValueForText(text, former));
        return field.SetAsString(text);
    }
    if (text.isEmpty())
        return field.Clear();
    if (rows && DateTimeFieldTypes.Contains(type) && !IsBlobLiteral(text))
        return AssignMoment(*rows, field, text, settings, former);
    const QVariant value = StoredValueOf(field, text, settings, former);
    if (VarIsNull(value))
        return field.SetAsString(text);
    // SQLite keeps what the field would round or refuse.
    if (rows)
        return rows->SetActualValue(field, value);
    // A field for whole numbers refuses a fraction as a text, and would round it as a number.
    field.SetAsVariant(VarType(value) == TVarType::Float ? FloatToStr(value.toDouble()) : value);
}
