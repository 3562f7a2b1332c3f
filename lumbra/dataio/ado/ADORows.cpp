#include "lumbra/dataio/ado/ADORows.h"

#include "lumbra/core/dataset/DataSetData.h"
#include "lumbra/dataio/ado/ADOTypes.h"
#include "lumbra/sqlite/Storage.h"
#include "platform/rtl/Text.h"
#include "platform/rtl/Variants.h"

#include <QDeadlineTimer>

#include <charconv>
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

/// Some drivers only widen the four bytes of a number, which makes 9.989999771118164 of 9.99.
double WithoutWidening(double number)
{
    const auto single = float(number);
    if (number != single)
        return number;
    char text[32];
    const char* end = std::to_chars(std::begin(text), std::end(text), single).ptr;
    std::from_chars(std::begin(text), end, number);
    return number;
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

TADOColumnReader::TADOColumnReader(const TOdbcColumn& column, TColumnTyping typing)
    : FSourceType(ADOTypeToFieldType(SQLTypeToADOType(column.SQLType), column.Size, column.Scale)),
      FColumnType(DataTypeToSupportedDataType(FSourceType)), FHasDecimals(column.Scale != 0),
      FIsSingle(SQLTypeToADOType(column.SQLType) == adSingle), FIsUnsigned(column.IsUnsigned),
      FReadsNumbersAsText(
          DecimalFieldTypes.Contains(FSourceType) ||
          (typing == TColumnTyping::Loose && (WholeFieldTypes.Contains(FColumnType) || FSourceType == ftFloat)))
{}

TADOValue TADOColumnReader::Read(TOdbcRecordset& recordset, int column) const
{
    if (WholeFieldTypes.Contains(FColumnType) && !FReadsNumbersAsText)
        return FromInteger(recordset.GetInteger(column));
    if (FSourceType == ftFloat && !FReadsNumbersAsText)
        return FromFloat(recordset.GetFloat(column));
    if (FColumnType == ftBlob)
        return {OrNull(recordset.GetBytes(column)), FColumnType};
    const std::optional<QString> text = recordset.GetText(column);
    return text ? FromText(*text) : TADOValue{{}, FColumnType};
}

TADOValue TADOColumnReader::FromInteger(std::optional<qint64> number) const
{
    // Beyond what SQLite's whole numbers hold.
    if (number && FIsUnsigned && *number < 0)
        return {double(quint64(*number)), ftFloat, true};
    return {OrNull(number), FColumnType};
}

TADOValue TADOColumnReader::FromFloat(std::optional<double> number) const
{
    // SQLite would store it as NULL.
    if (number && std::isnan(*number))
        return {"NaN", ftWideString};
    if (number && FIsSingle)
        number = WithoutWidening(*number);
    return {OrNull(number), FColumnType};
}

TADOValue TADOColumnReader::FromNumberText(const QString& text) const
{
    TADOValue value{text, ftWideString};
    const std::optional<qint64> whole = WholeDecimal(text);
    if (whole)
        value = {*whole, ftLargeint};
    else if (const std::optional<double> number = TryStrToFloat(text))
        value = {*number, ftFloat};
    // A column with decimals is declared FLOAT, and makes floats of whole numbers too.
    value.IsLongNumber =
        DecimalFieldTypes.Contains(FSourceType) && !(whole && !FHasDecimals) && HasMoreDigitsThanAFloat(text);
    return value;
}

/// What cannot be read as a value of the column's type stays the text that it is.
TADOValue TADOColumnReader::FromText(const QString& text) const
{
    if (FReadsNumbersAsText)
        return FromNumberText(text);
    if (DateTimeFieldTypes.Contains(FColumnType)) {
        const std::optional<TDateTime> moment = ExactDateTime(text, FColumnType);
        return moment ? TADOValue{VarFrom(*moment), FColumnType} : TADOValue{text, ftWideString};
    }
    const bool isForeign = FColumnType == ftGuid && !TryStoredTextToGUID(text);
    return {text, isForeign ? ftWideString : FColumnType};
}

TADORowReader::TADORowReader(const TOdbcConnectionRef& connection, const QString& sql) : FRecordset(connection)
{
    FRecordset.Execute(sql);
    const auto typing = connection->GetDBMSName() == u"SQLite" ? TColumnTyping::Loose : TColumnTyping::Strict;
    FColumns = FRecordset.GetColumns();
    for (const TOdbcColumn& column : std::as_const(FColumns))
        FReaders.emplace_back(column, typing);
}

TADORows TADORowReader::ReadRows()
{
    constexpr std::size_t MostRows = 1000;
    // Rows of a slow server, or large ones, are not kept back until there are many.
    constexpr std::chrono::milliseconds MostTime{50};
    const QDeadlineTimer deadline(MostTime);
    TADORows rows;
    while (!FAtEnd && !FReaders.empty() && rows.size() < MostRows && !(deadline.hasExpired() && !rows.empty())) {
        FAtEnd = !FRecordset.Fetch();
        if (FAtEnd)
            break;
        std::vector<TADOValue>& row = rows.emplace_back();
        row.reserve(FReaders.size());
        for (const TADOColumnReader& reader : FReaders)
            row.push_back(reader.Read(FRecordset, int(row.size()) + 1));
    }
    return rows;
}
