#include "platform/net/SoapTypes.h"

#include <QLocale>
#include <QRegularExpression>

#include <cmath>
#include <utility>

namespace {

// A date that must be sent but was never set travels as the schema's first day, and that day is read as "not set".
const QLatin1String FirstDay("0001-01-01");

template <class T>
std::optional<T> If(bool valid, T value)
{
    return valid ? std::optional(std::move(value)) : std::nullopt;
}

template <class T>
std::optional<T> ReadInteger(const QString& text)
{
    bool isNumber = false;
    const qint64 value = text.toLongLong(&isNumber);
    return If(isNumber && std::in_range<T>(value), static_cast<T>(value));
}

} // namespace

QString TXmlScalar<QString>::Write(const QString& value)
{
    return value;
}

std::optional<QString> TXmlScalar<QString>::Read(const QString& text)
{
    return text;
}

QString TXmlScalar<qint16>::Write(const qint16& value)
{
    return QString::number(value);
}

std::optional<qint16> TXmlScalar<qint16>::Read(const QString& text)
{
    return ReadInteger<qint16>(text);
}

QString TXmlScalar<int>::Write(const int& value)
{
    return QString::number(value);
}

std::optional<int> TXmlScalar<int>::Read(const QString& text)
{
    return ReadInteger<int>(text);
}

QString TXmlScalar<qint64>::Write(const qint64& value)
{
    return QString::number(value);
}

std::optional<qint64> TXmlScalar<qint64>::Read(const QString& text)
{
    return ReadInteger<qint64>(text);
}

QString TXmlScalar<double>::Write(const double& value)
{
    if (std::isnan(value))
        return "NaN";
    if (std::isinf(value))
        return value > 0 ? "INF" : "-INF";
    return QString::number(value, 'f', QLocale::FloatingPointShortest);
}

std::optional<double> TXmlScalar<double>::Read(const QString& text)
{
    bool isNumber = false;
    const double value = text.toDouble(&isNumber);
    return If(isNumber, value);
}

QString TXmlScalar<TXSDecimal>::Write(const TXSDecimal& value)
{
    return value.DecimalString;
}

std::optional<TXSDecimal> TXmlScalar<TXSDecimal>::Read(const QString& text)
{
    static const QRegularExpression Form(R"(\A[+-]?(\d+\.?\d*|\.\d+)\z)");
    const QString digits = text.trimmed();
    return If(Form.match(digits).hasMatch(), TXSDecimal{digits});
}

QString TXmlScalar<bool>::Write(const bool& value)
{
    return value ? "true" : "false";
}

std::optional<bool> TXmlScalar<bool>::Read(const QString& text)
{
    const QString word = text.trimmed();
    const bool isTrue = word == "true" || word == "1";
    return If(isTrue || word == "false" || word == "0", isTrue);
}

QString TXmlScalar<QDate>::Write(const QDate& value)
{
    return value.isValid() ? value.toString(Qt::ISODate) : FirstDay;
}

std::optional<QDate> TXmlScalar<QDate>::Read(const QString& text)
{
    const QString day = text.trimmed().left(FirstDay.size());
    const QDate value = QDate::fromString(day, Qt::ISODate);
    return day == FirstDay ? QDate() : If(value.isValid(), value);
}

QString TXmlScalar<QDateTime>::Write(const QDateTime& value)
{
    if (!value.isValid())
        return FirstDay + "T00:00:00";
    // Qt leaves the offset out for a local time, and the peer lives in a zone of its own.
    return value.toOffsetFromUtc(value.offsetFromUtc()).toString(Qt::ISODateWithMs);
}

std::optional<QDateTime> TXmlScalar<QDateTime>::Read(const QString& text)
{
    const QString moment = text.trimmed();
    if (moment.startsWith(FirstDay))
        return QDateTime();
    const QDateTime value = QDateTime::fromString(moment, Qt::ISODateWithMs);
    return If(value.isValid(), value);
}

QString TXmlScalar<QByteArray>::Write(const QByteArray& value)
{
    return QString::fromLatin1(value.toBase64());
}

std::optional<QByteArray> TXmlScalar<QByteArray>::Read(const QString& text)
{
    const auto result = QByteArray::fromBase64Encoding(text.toLatin1().simplified().replace(' ', ""),
                                                       QByteArray::AbortOnBase64DecodingErrors);
    return If(static_cast<bool>(result), result.decoded);
}
