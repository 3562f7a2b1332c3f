#include "lumbra/dataio/ado/ADODataSet.h"

#include "lumbra/core/dataset/DataSetData.h"
#include "lumbra/dataio/ado/ADOTypes.h"
#include "lumbra/sqlite/Storage.h"
#include "platform/rtl/Text.h"
#include "platform/rtl/Variants.h"

#include <cmath>

namespace {

constexpr TFieldTypes WholeFieldTypes{ftInteger, ftLargeint, ftBoolean};

template <class Value>
QVariant OrNull(std::optional<Value> value)
{
    return value ? QVariant(std::move(*value)) : QVariant();
}

/// The digits behind the point, without the zeros at their end.
qsizetype CountDecimals(QStringView text)
{
    const qsizetype point = text.indexOf(u'.');
    while (point >= 0 && text.endsWith(u'0'))
        text.chop(1);
    return point < 0 ? 0 : text.size() - point - 1;
}

bool HasMoreDigitsThanAFloat(QStringView text)
{
    constexpr int SureDigits = std::numeric_limits<double>::digits10;
    int counted = 0;
    for (const QChar c : text) {
        if (c.isDigit() && (counted > 0 || c != u'0') && ++counted > SureDigits && c != u'0')
            return true;
    }
    return false;
}

std::optional<qint64> WholeDecimal(const QString& text)
{
    return CountDecimals(text) == 0 ? TryStrToInt64(text.section(u'.', 0, 0)) : std::nullopt;
}

std::optional<TDateTime> ExactDateTime(const QString& text, TFieldType type)
{
    constexpr int MillisecondDigits = 3;
    if (CountDecimals(text) > MillisecondDigits)
        return std::nullopt;
    const std::optional<TDateTime> value = TryStrToDateTime(text);
    // Some sources keep a time of day in their dates.
    return value && type == ftDate && DateOf(*value) != *value ? std::nullopt : value;
}

} // namespace

TZentAdoField::TZentAdoField(TOdbcColumn column, TColumnTyping typing)
    : FColumn(std::move(column)),
      FSourceType(ADOTypeToFieldType(SQLTypeToADOType(FColumn.SQLType), FColumn.Size, FColumn.Scale)),
      FColumnType(DataTypeToSupportedDataType(FSourceType)), FValueType(FColumnType),
      FReadsNumbersAsText(
          DecimalFieldTypes.Contains(FSourceType) ||
          (typing == TColumnTyping::Loose && (WholeFieldTypes.Contains(FColumnType) || FSourceType == ftFloat)))
{}

void TZentAdoField::Read(TOdbcRecordset& recordset, int column)
{
    FValueType = FColumnType;
    if (WholeFieldTypes.Contains(FColumnType) && !FReadsNumbersAsText)
        FValue = OrNull(recordset.GetInteger(column));
    else if (FSourceType == ftFloat && !FReadsNumbersAsText)
        SetFromFloat(recordset.GetFloat(column));
    else if (FColumnType == ftBlob)
        FValue = OrNull(recordset.GetBytes(column));
    else if (const std::optional<QString> text = recordset.GetText(column))
        SetFromText(*text);
    else
        FValue.clear();
}

void TZentAdoField::SetFromFloat(std::optional<double> number)
{
    FValue = OrNull(number);
    // SQLite would store it as NULL.
    if (number && std::isnan(*number))
        std::tie(FValue, FValueType) = std::pair(QString("NaN"), ftWideString);
}

void TZentAdoField::SetFromNumberText(const QString& text)
{
    const std::optional<qint64> whole = WholeDecimal(text);
    if (whole)
        std::tie(FValue, FValueType) = std::pair(*whole, ftLargeint);
    else if (const std::optional<double> number = TryStrToFloat(text))
        std::tie(FValue, FValueType) = std::pair(*number, ftFloat);
    else
        FValueType = ftWideString;
    // A column with decimals is declared FLOAT, and makes floats of whole numbers too.
    if (DecimalFieldTypes.Contains(FSourceType) && !(whole && FColumn.Scale == 0))
        FHasLongNumbers = FHasLongNumbers || HasMoreDigitsThanAFloat(text);
}

/// What cannot be read as a value of the column's type stays the text that it is.
void TZentAdoField::SetFromText(const QString& text)
{
    FValue = text;
    if (FReadsNumbersAsText) {
        SetFromNumberText(text);
    } else if (DateTimeFieldTypes.Contains(FColumnType)) {
        if (const std::optional<TDateTime> moment = ExactDateTime(text, FColumnType))
            FValue = VarFrom(*moment);
        else
            FValueType = ftWideString;
    } else if (FColumnType == ftGuid && !TryStoredTextToGUID(text)) {
        FValueType = ftWideString;
    }
}

TZentAdoDataSet::TZentAdoDataSet(TOdbcConnectionRef connection, QString sql)
    : FConnection(std::move(connection)), FSQL(std::move(sql))
{
    ExecuteCommand();
    const auto typing = FConnection->GetDBMSName() == u"SQLite" ? TColumnTyping::Loose : TColumnTyping::Strict;
    for (const TOdbcColumn& column : FRecordset->GetColumns())
        FFields.emplace_back(column, typing);
    Fetch();
}

void TZentAdoDataSet::ExecuteCommand()
{
    FRecordset.emplace(FConnection);
    FRecordset->Execute(FSQL);
}

void TZentAdoDataSet::Fetch()
{
    FEof = FFields.empty() || !FRecordset->Fetch();
    for (int index = 0; !FEof && index < GetFieldCount(); ++index)
        FFields[index].Read(*FRecordset, index + 1);
}

IZentField* TZentAdoDataSet::FieldByName(const QString& name)
{
    const auto found =
        std::ranges::find_if(FFields, [&](const TZentAdoField& field) { return SameText(field.GetFieldName(), name); });
    return found == FFields.end() ? nullptr : &*found;
}

IZentField* TZentAdoDataSet::GetFields(int index)
{
    return index >= 0 && index < GetFieldCount() ? &FFields[index] : nullptr;
}

void TZentAdoDataSet::First()
{
    if (std::exchange(FBof, true))
        return;
    ExecuteCommand();
    Fetch();
}

void TZentAdoDataSet::Next()
{
    if (FEof)
        return;
    FBof = false;
    Fetch();
}
