#pragma once

// Field values as the raw bytes that records keep them in: little-endian numbers, UTF-16 text.
// Reading bytes of a length that the type cannot have gives zero.

#include "platform/rtl/Currency.h"
#include "platform/rtl/DateTime.h"

#include <QByteArray>
#include <QString>
#include <QUuid>

/// The value as it lies in memory, without a copy: valid only as long as the value is.
template <class T>
QByteArrayView RawBytesOf(const T& value)
{
    static_assert(std::is_trivially_copyable_v<T> && Q_BYTE_ORDER == Q_LITTLE_ENDIAN);
    return {reinterpret_cast<const char*>(&value), sizeof value};
}

inline QByteArrayView RawBytesOf(const QString& text)
{
    return {reinterpret_cast<const char*>(text.constData()), text.size() * qsizetype(sizeof(QChar))};
}

QByteArray StringToBytes(QStringView text);
inline QByteArray WideStringToBytes(QStringView text)
{
    return StringToBytes(text);
}
/// Up to the first NUL.
QByteArray WideBufferToBytes(const char16_t* text);
/// An odd last byte becomes a character of its own.
QString BytesToString(QByteArrayView bytes);
/// As UTF-8.
QByteArray AnsiStringToBytes(QStringView text);
QString BytesToAnsiString(QByteArrayView bytes);

QByteArray ByteToBytes(quint8 value);
quint8 BytesToByte(QByteArrayView bytes);
QByteArray IntegerToBytes(qint32 value);
inline QByteArray Int32ToBytes(qint32 value)
{
    return IntegerToBytes(value);
}
/// Fewer than 4 bytes are extended with zeros.
qint32 BytesToInteger(QByteArrayView bytes);
QByteArray Int64ToBytes(qint64 value);
/// Fewer than 8 bytes are extended with zeros.
qint64 BytesToInt64(QByteArrayView bytes);
QByteArray CurrencyToBytes(Currency value);
Currency BytesToCurrency(QByteArrayView bytes);
QByteArray DoubleToBytes(double value);
double BytesToDouble(QByteArrayView bytes);
QByteArray DateTimeToBytes(TDateTime value);
TDateTime BytesToDateTime(QByteArrayView bytes);

/// The first three groups are little-endian, unlike QUuid::toRfc4122.
QByteArray GUIDToBytes(const QUuid& value);
QUuid BytesToGUID(QByteArrayView bytes);
