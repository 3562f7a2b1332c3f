#pragma once

// Conversion, comparison and arithmetic of variants. An invalid QVariant is Null; an empty text and empty
// bytes are values. True counts as -1 wherever a number is wanted. Numbers in texts have a ".".
// What cannot be converted or computed raises EVariantError.

#include "platform/rtl/Currency.h"
#include "platform/rtl/DateTime.h"
#include "platform/rtl/Exceptions.h"

#include <QVariant>

#include <compare>

class EVariantError : public EConvertError {
public:
    using EConvertError::EConvertError;
};

/// The numbers stand in the order in which arithmetic widens them.
enum class TVarType { Null, Boolean, Integer, Currency, Float, DateTime, String, Bytes, Other };

TVarType VarType(const QVariant& value);

inline bool VarIsNull(const QVariant& value)
{
    return !value.isValid();
}

/// Use these for the two types: a plain QVariant(dateTime) would hold a double.
QVariant VarFrom(TDateTime value);
QVariant VarFrom(Currency value);

// Null converts to the empty text, no bytes, 0 and false.

/// Booleans are "True" and "False", bytes are read as UTF-8, date-times are "yyyy-mm-dd hh:nn:ss[.zzz]"
/// without a date or a time that is zero.
QString VarToStr(const QVariant& value);
QByteArray VarToBytes(const QVariant& value);
/// Fractions are rounded, halves to the even neighbour.
qint64 VarToInt64(const QVariant& value);
/// Raises where the value needs more than 32 bits.
int VarToInt(const QVariant& value);
double VarToDouble(const QVariant& value);
bool VarToBool(const QVariant& value);
Currency VarToCurrency(const QVariant& value);
TDateTime VarToDateTime(const QVariant& value);

/// Null equals Null and is less than everything else. Texts compare exactly, by code units; a text meets
/// a number or a date-time as one, and raises when it is none.
std::partial_ordering VarCompare(const QVariant& a, const QVariant& b);
/// Like VarCompare, but values that cannot be compared are simply different.
bool VarSameValue(const QVariant& a, const QVariant& b);

// A Null operand gives Null. Integers that overflow become floats; the sum of two texts joins them.
QVariant VarAdd(const QVariant& a, const QVariant& b);
QVariant VarSubtract(const QVariant& a, const QVariant& b);
QVariant VarMultiply(const QVariant& a, const QVariant& b);
QVariant VarDivide(const QVariant& a, const QVariant& b);
QVariant VarNegate(const QVariant& value);

// Logical between Booleans, otherwise bitwise on integers. A Null operand gives Null.
QVariant VarAnd(const QVariant& a, const QVariant& b);
QVariant VarOr(const QVariant& a, const QVariant& b);
QVariant VarNot(const QVariant& value);
