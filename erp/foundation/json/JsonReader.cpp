#include "erp/foundation/json/JsonReader.h"

#include "platform/rtl/Text.h"

#include <QRegularExpression>

#include <cmath>

namespace {

bool IsAbsent(const TJSONValue& value)
{
    return value.IsNull() || (value.IsString() && value.GetStringLength() == 0);
}

[[noreturn]] void RaiseUnreadable(const TJSONValue& value, const QString& wanted)
{
    throw EConvertError(QString::fromLatin1(JSONToText(value).left(40)) + " is not " + wanted);
}

std::optional<double> ToFloat(const TJSONValue& value)
{
    if (value.IsNumber())
        return value.GetDouble();
    return value.IsString() ? TryStrToFloat(JSONToString(value)) : std::nullopt;
}

std::optional<qint64> ToInteger(const TJSONValue& value)
{
    if (value.IsInt64())
        return value.GetInt64();
    if (const std::optional<qint64> exact = value.IsString() ? TryStrToInt64(JSONToString(value)) : std::nullopt)
        return exact;
    // "2.00" is a whole number too, as far as a double is exact.
    const std::optional<double> number = ToFloat(value);
    if (number && std::trunc(*number) == *number && std::abs(*number) < 0x1p53)
        return qint64(*number);
    return std::nullopt;
}

std::optional<int> ToInt(const TJSONValue& value)
{
    const std::optional<qint64> number = ToInteger(value);
    return number && std::in_range<int>(*number) ? std::optional(int(*number)) : std::nullopt;
}

std::optional<Currency> ToCurrency(const TJSONValue& value)
{
    if (value.IsNumber())
        return Currency::FromDouble(value.GetDouble());
    return value.IsString() ? Currency::TryParse(JSONToString(value)) : std::nullopt;
}

template <class T>
bool ReadNumber(const TJSONValue& value, T& member, std::optional<T> (*convert)(const TJSONValue&), const char* wanted)
{
    if (IsAbsent(value))
        return false;
    const std::optional<T> number = convert(value);
    if (!number)
        RaiseUnreadable(value, wanted);
    member = *number;
    return true;
}

} // namespace

bool TJsonReader::Read(const TJSONValue& value, QString& text) const
{
    if (value.IsString())
        text = JSONToString(value);
    else if (value.IsNumber())
        text = value.IsInt64() ? QString::number(value.GetInt64()) : FloatToStr(value.GetDouble());
    return value.IsString() || value.IsNumber();
}

bool TJsonReader::Read(const TJSONValue& value, int& number) const
{
    return ReadNumber(value, number, ToInt, "a whole number of 32 bits");
}

bool TJsonReader::Read(const TJSONValue& value, qint64& number) const
{
    return ReadNumber(value, number, ToInteger, "a whole number");
}

bool TJsonReader::Read(const TJSONValue& value, double& number) const
{
    return ReadNumber(value, number, ToFloat, "a number");
}

bool TJsonReader::Read(const TJSONValue& value, Currency& amount) const
{
    return ReadNumber(value, amount, ToCurrency, "an amount");
}

bool TJsonReader::Read(const TJSONValue& value, bool& truth) const
{
    QString text;
    const std::optional<bool> read = value.IsBool()      ? value.GetBool()
                                     : Read(value, text) ? TryStrToBool(text)
                                                         : std::nullopt;
    truth = read.value_or(truth);
    return read.has_value();
}

bool TJsonReader::Read(const TJSONValue& value, QDateTime& moment) const
{
    const QDateTime read = value.IsString() ? ReadISO8601(JSONToString(value)) : QDateTime();
    if (read.isValid())
        moment = read;
    return read.isValid();
}

const TJSONValue* TJsonReader::FindLast(const TJSONValue& object, QByteArrayView key) const
{
    const Qt::CaseSensitivity sensitivity =
        FOptions.Keys == TJsonKeyCase::Exact ? Qt::CaseSensitive : Qt::CaseInsensitive;
    for (auto member = object.MemberEnd(); member != object.MemberBegin();) {
        --member;
        const QByteArrayView name(member->name.GetString(), member->name.GetStringLength());
        if (name.size() == key.size() && name.compare(key, sensitivity) == 0)
            return &member->value;
    }
    return nullptr;
}

QDateTime ReadISO8601(const QString& text)
{
    // Qt would take a time without a zone as local, and move it or find it in a gap.
    static const QRegularExpression Zone(R"(:\d\d(\.\d+)? ?(Z|[+-]\d\d(:?\d\d)?)$)");
    if (!text.contains(':'))
        return QDate::fromString(text, Qt::ISODate).startOfDay(Qt::UTC);
    return QDateTime::fromString(text.contains(Zone) ? text : text + 'Z', Qt::ISODateWithMs).toUTC();
}
