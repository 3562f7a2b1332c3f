#include "lumbra/core/values/DataConversion.h"

#include <bit>
#include <cstring>

namespace {

static_assert(std::endian::native == std::endian::little, "values are copied as they lie in memory");
static_assert(sizeof(QUuid) == 16, "a GUID is copied as it lies in memory");

template <class T>
T ZeroExtended(QByteArrayView bytes)
{
    T value{};
    if (!bytes.isEmpty() && size_t(bytes.size()) <= sizeof value)
        std::memcpy(static_cast<void*>(&value), bytes.data(), bytes.size());
    return value;
}

template <class T>
T Exactly(QByteArrayView bytes)
{
    return bytes.size() == sizeof(T) ? ZeroExtended<T>(bytes) : T{};
}

} // namespace

QByteArray StringToBytes(QStringView text)
{
    return {reinterpret_cast<const char*>(text.data()), text.size() * qsizetype(sizeof(QChar))};
}

QByteArray WideBufferToBytes(const char16_t* text)
{
    return StringToBytes(text);
}

QString BytesToString(QByteArrayView bytes)
{
    if (bytes.isEmpty())
        return {};
    QString text((bytes.size() + 1) / 2, Qt::Uninitialized);
    text.back() = QChar();
    std::memcpy(static_cast<void*>(text.data()), bytes.data(), bytes.size());
    return text;
}

QByteArray AnsiStringToBytes(QStringView text)
{
    return text.toUtf8();
}

QString BytesToAnsiString(QByteArrayView bytes)
{
    return QString::fromUtf8(bytes);
}

QByteArray ByteToBytes(quint8 value)
{
    return RawBytesOf(value).toByteArray();
}

quint8 BytesToByte(QByteArrayView bytes)
{
    return Exactly<quint8>(bytes);
}

QByteArray IntegerToBytes(qint32 value)
{
    return RawBytesOf(value).toByteArray();
}

qint32 BytesToInteger(QByteArrayView bytes)
{
    return ZeroExtended<qint32>(bytes);
}

QByteArray Int64ToBytes(qint64 value)
{
    return RawBytesOf(value).toByteArray();
}

qint64 BytesToInt64(QByteArrayView bytes)
{
    return ZeroExtended<qint64>(bytes);
}

QByteArray CurrencyToBytes(Currency value)
{
    return RawBytesOf(value.Scaled()).toByteArray();
}

Currency BytesToCurrency(QByteArrayView bytes)
{
    return Currency::FromScaled(Exactly<qint64>(bytes));
}

QByteArray DoubleToBytes(double value)
{
    return RawBytesOf(value).toByteArray();
}

double BytesToDouble(QByteArrayView bytes)
{
    return Exactly<double>(bytes);
}

QByteArray DateTimeToBytes(TDateTime value)
{
    return DoubleToBytes(value);
}

TDateTime BytesToDateTime(QByteArrayView bytes)
{
    return BytesToDouble(bytes);
}

QByteArray GUIDToBytes(const QUuid& value)
{
    return RawBytesOf(value).toByteArray();
}

QUuid BytesToGUID(QByteArrayView bytes)
{
    return Exactly<QUuid>(bytes);
}
