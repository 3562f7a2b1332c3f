#include "platform/rtl/Variants.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <utility>

namespace {

const char* TypeName(TVarType type)
{
    constexpr const char* names[] = {"Null", "Boolean", "Integer", "Currency", "Double",
                                     "Date", "String",  "Bytes",   "Unknown"};
    return names[int(type)];
}

[[noreturn]] void FailConversion(const QVariant& value, TVarType target)
{
    throw EVariantError(
        Format("Could not convert variant of type (%s) into type (%s)", TypeName(VarType(value)), TypeName(target)));
}

template <class T>
T Converted(const std::optional<T>& result, const QVariant& value, TVarType target)
{
    if (!result)
        FailConversion(value, target);
    return *result;
}

/// The content of a variant that is known to hold a T, or a class derived from it.
template <class T>
const T& Held(const QVariant& value)
{
    return *static_cast<const T*>(value.constData());
}

QString DateTimeText(TDateTime value)
{
    const QString time = ToQTime(value).msec() == 0 ? "hh:nn:ss" : "hh:nn:ss.zzz";
    if (DateOf(value) == 0)
        return FormatDateTime(time, value);
    return FormatDateTime(TimeOf(value) == 0 ? "yyyy-mm-dd" : "yyyy-mm-dd " + time, value);
}

/// A text as the kind of value that it meets; Null when it is none.
QVariant TextAs(const QString& text, TVarType other)
{
    if (other == TVarType::DateTime) {
        if (const auto moment = TryStrToDateTime(text))
            return VarFrom(*moment);
    }
    if (const auto integer = TryStrToInt64(text))
        return *integer;
    if (const auto number = TryStrToFloat(text))
        return *number;
    if (const auto flag = TryStrToBool(text))
        return *flag;
    return {};
}

QVariant AsNumber(const QVariant& value, TVarType other)
{
    const TVarType type = VarType(value);
    const QVariant number = type == TVarType::String ? TextAs(value.toString(), other) : value;
    if (VarIsNull(number) || type == TVarType::Bytes || type == TVarType::Other)
        FailConversion(value, other == TVarType::DateTime ? TVarType::DateTime : TVarType::Float);
    return number;
}

/// Two operands as numbers, and the type in which they are computed: the later one in TVarType.
struct TNumbers {
    TNumbers(const QVariant& a, const QVariant& b)
        : A(AsNumber(a, VarType(b))), B(AsNumber(b, VarType(a))),
          Type(std::max({VarType(A), VarType(B), TVarType::Integer}))
    {}

    QVariant A;
    QVariant B;
    TVarType Type;
};

/// Holds every 64-bit integer exactly, which a double does not.
long double Exact(const QVariant& number)
{
    return VarType(number) == TVarType::Integer ? static_cast<long double>(number.toLongLong()) : VarToDouble(number);
}

template <class Operation>
QVariant Compute(const QVariant& a, const QVariant& b, Operation operation)
{
    if (VarIsNull(a) || VarIsNull(b))
        return {};
    const TNumbers numbers(a, b);
    if (numbers.Type == TVarType::Integer) {
        const __int128 result = operation(__int128(VarToInt64(numbers.A)), __int128(VarToInt64(numbers.B)));
        return result == qint64(result) ? QVariant(qint64(result)) : QVariant(double(result));
    }
    if (numbers.Type == TVarType::Currency)
        return VarFrom(operation(VarToCurrency(numbers.A), VarToCurrency(numbers.B)));
    const double result = operation(VarToDouble(numbers.A), VarToDouble(numbers.B));
    const bool movesMoment = !std::is_same_v<Operation, std::multiplies<>> && numbers.Type == TVarType::DateTime &&
                             VarType(numbers.A) != VarType(numbers.B);
    return movesMoment ? VarFrom(TDateTime(result)) : QVariant(result);
}

template <class Operation>
QVariant ComputeBits(const QVariant& a, const QVariant& b, Operation operation)
{
    if (VarType(a) == TVarType::Boolean && VarType(b) == TVarType::Boolean)
        return operation(Held<bool>(a), Held<bool>(b)) != 0;
    if (VarIsNull(a) || VarIsNull(b))
        return {};
    return operation(VarToInt64(a), VarToInt64(b));
}

} // namespace

TVarType VarType(const QVariant& value)
{
    switch (value.typeId()) {
    case QMetaType::UnknownType: return TVarType::Null;
    case QMetaType::Bool: return TVarType::Boolean;
    case QMetaType::SChar:
    case QMetaType::UChar:
    case QMetaType::Short:
    case QMetaType::UShort:
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::Long:
    case QMetaType::ULong:
    case QMetaType::LongLong:
    case QMetaType::ULongLong: return TVarType::Integer;
    case QMetaType::Float:
    case QMetaType::Double: return TVarType::Float;
    case QMetaType::QChar:
    case QMetaType::QString: return TVarType::String;
    case QMetaType::QByteArray: return TVarType::Bytes;
    default: break;
    }
    const QMetaType type = value.metaType();
    if (type == QMetaType::fromType<Currency>())
        return TVarType::Currency;
    const bool isMoment = type == QMetaType::fromType<TDateTime>() || type == QMetaType::fromType<TDate>() ||
                          type == QMetaType::fromType<TTime>();
    return isMoment ? TVarType::DateTime : TVarType::Other;
}

QVariant VarFrom(TDateTime value)
{
    return QVariant::fromValue(value);
}

QVariant VarFrom(Currency value)
{
    return QVariant::fromValue(value);
}

QString VarToStr(const QVariant& value)
{
    // Qt's own conversion looks the type up even when nothing is to be converted.
    if (value.typeId() == QMetaType::QString)
        return Held<QString>(value);
    switch (VarType(value)) {
    case TVarType::Boolean: return value.toBool() ? "True" : "False";
    case TVarType::Currency: return Held<Currency>(value).ToString();
    case TVarType::Float: return FloatToStr(value.toDouble());
    case TVarType::DateTime: return DateTimeText(Held<TDateTime>(value));
    case TVarType::Other:
        if (value.typeId() == QMetaType::QUuid)
            return value.toString().toUpper();
        if (!value.canConvert<QString>())
            FailConversion(value, TVarType::String);
        [[fallthrough]];
    default: return value.toString();
    }
}

QByteArray VarToBytes(const QVariant& value)
{
    return VarType(value) == TVarType::Bytes ? Held<QByteArray>(value) : VarToStr(value).toUtf8();
}

qint64 VarToInt64(const QVariant& value)
{
    switch (VarType(value)) {
    case TVarType::Null: return 0;
    case TVarType::Boolean: return value.toBool() ? -1 : 0;
    case TVarType::Integer: return value.toLongLong();
    case TVarType::Currency: return Held<Currency>(value).Rounded(0).Scaled() / Currency::Scale;
    case TVarType::Float:
    case TVarType::DateTime:
        if (const double rounded = std::nearbyint(VarToDouble(value)); rounded >= -0x1p63 && rounded < 0x1p63)
            return qint64(rounded);
        break;
    case TVarType::String:
        if (const QVariant number = TextAs(value.toString(), TVarType::Integer); !VarIsNull(number))
            return VarToInt64(number);
        break;
    default: break;
    }
    FailConversion(value, TVarType::Integer);
}

int VarToInt(const QVariant& value)
{
    const qint64 number = VarToInt64(value);
    if (!std::in_range<int>(number))
        throw EVariantError(Format("%d does not fit into 32 bits", number));
    return int(number);
}

double VarToDouble(const QVariant& value)
{
    switch (VarType(value)) {
    case TVarType::Null:
    case TVarType::Boolean:
    case TVarType::Integer: return double(VarToInt64(value));
    case TVarType::Currency: return Held<Currency>(value).ToDouble();
    case TVarType::Float: return value.toDouble();
    case TVarType::DateTime: return Held<TDateTime>(value);
    default: return VarToDouble(AsNumber(value, TVarType::Float));
    }
}

bool VarToBool(const QVariant& value)
{
    if (VarType(value) == TVarType::String)
        return Converted(TryStrToBool(value.toString()), value, TVarType::Boolean);
    return VarToDouble(value) != 0;
}

Currency VarToCurrency(const QVariant& value)
{
    switch (VarType(value)) {
    case TVarType::Currency: return Held<Currency>(value);
    case TVarType::Integer: return Currency::FromInteger(value.toLongLong());
    case TVarType::String: return Converted(Currency::TryParse(value.toString()), value, TVarType::Currency);
    default: return Currency::FromDouble(VarToDouble(value));
    }
}

TDateTime VarToDateTime(const QVariant& value)
{
    if (value.metaType() == QMetaType::fromType<TDateTime>())
        return Held<TDateTime>(value);
    return VarIsNull(value) ? 0 : VarToDouble(AsNumber(value, TVarType::DateTime));
}

std::partial_ordering VarCompare(const QVariant& a, const QVariant& b)
{
    const TVarType typeA = VarType(a);
    const TVarType typeB = VarType(b);
    if (typeA == TVarType::Integer && typeB == TVarType::Integer)
        return a.toLongLong() <=> b.toLongLong();
    if (typeA == TVarType::Boolean && typeB == TVarType::Boolean)
        return Held<bool>(b) <=> Held<bool>(a); // true is -1
    if (typeA == TVarType::Null || typeB == TVarType::Null)
        return (typeA != TVarType::Null) <=> (typeB != TVarType::Null);
    if (typeA == TVarType::String && typeB == TVarType::String)
        return a.toString().compare(b.toString()) <=> 0;
    if ((typeA == TVarType::Bytes || typeA == TVarType::String) &&
        (typeB == TVarType::Bytes || typeB == TVarType::String))
        return VarToBytes(a).compare(VarToBytes(b)) <=> 0;
    if (typeA == TVarType::Other && typeB == TVarType::Other)
        return a == b ? std::partial_ordering::equivalent : std::partial_ordering::unordered;
    if (typeA == TVarType::Currency && typeB == TVarType::Currency)
        return Held<Currency>(a) <=> Held<Currency>(b);
    if (typeA <= TVarType::DateTime && typeB <= TVarType::DateTime)
        return Exact(a) <=> Exact(b);
    const TNumbers numbers(a, b);
    return Exact(numbers.A) <=> Exact(numbers.B);
}

bool VarSameValue(const QVariant& a, const QVariant& b)
{
    // Texts of different sizes need not be read, and a bound script may have many megabytes.
    if (VarType(a) == TVarType::String && VarType(b) == TVarType::String)
        return a.toString() == b.toString();
    try {
        return VarCompare(a, b) == 0;
    } catch (const EVariantError&) {
        return false;
    }
}

QVariant VarAdd(const QVariant& a, const QVariant& b)
{
    if (VarType(a) == TVarType::String && VarType(b) == TVarType::String)
        return QString(a.toString() + b.toString());
    return Compute(a, b, std::plus<>());
}

QVariant VarSubtract(const QVariant& a, const QVariant& b)
{
    return Compute(a, b, std::minus<>());
}

QVariant VarMultiply(const QVariant& a, const QVariant& b)
{
    return Compute(a, b, std::multiplies<>());
}

QVariant VarDivide(const QVariant& a, const QVariant& b)
{
    if (VarIsNull(a) || VarIsNull(b))
        return {};
    const double divisor = VarToDouble(b);
    if (divisor == 0)
        throw EVariantError("Division by zero");
    return VarToDouble(a) / divisor;
}

QVariant VarNegate(const QVariant& value)
{
    return VarSubtract(0, value);
}

QVariant VarAnd(const QVariant& a, const QVariant& b)
{
    return ComputeBits(a, b, std::bit_and<>());
}

QVariant VarOr(const QVariant& a, const QVariant& b)
{
    return ComputeBits(a, b, std::bit_or<>());
}

QVariant VarNot(const QVariant& value)
{
    return ComputeBits(value, true, std::bit_xor<>());
}
