#pragma once

#include "platform/rtl/Currency.h"
#include "platform/rtl/DateTime.h"

#include <QByteArrayView>

#include <algorithm>

// Three-way comparisons for sorting records: negative, 0 or positive. Inline, because a sort calls
// them millions of times.

template <class T>
constexpr int CompareThreeWay(const T& a, const T& b)
{
    if (a == b)
        return 0;
    return a < b ? -1 : 1;
}

inline int CompareBoolean(quint8 a, quint8 b)
{
    constexpr quint8 ValueBits = 0x7F;
    return (a & ValueBits) - (b & ValueBits);
}

inline constexpr auto CompareInteger = CompareThreeWay<qint32>;
inline constexpr auto CompareCardinal = CompareThreeWay<quint32>;
inline constexpr auto CompareInt64 = CompareThreeWay<qint64>;
inline constexpr auto CompareDouble = CompareThreeWay<double>;
inline constexpr auto CompareDateTime = CompareThreeWay<TDateTime>;
inline constexpr auto CompareCurrency = CompareThreeWay<Currency>;

/// The difference of the first unequal pair of unsigned bytes.
inline int CompareByteRange(const char* a, const char* b, qsizetype count)
{
    const auto [left, right] = std::mismatch(a, a + count, b);
    return left == a + count ? 0 : static_cast<quint8>(*left) - static_cast<quint8>(*right);
}

/// An empty value sorts after all others.
inline int CompareBytes(QByteArrayView a, QByteArrayView b)
{
    if (a.isEmpty() || b.isEmpty())
        return int{a.isEmpty()} - int{b.isEmpty()};
    const int difference = CompareByteRange(a.data(), b.data(), std::min(a.size(), b.size()));
    return difference != 0 ? difference : CompareInt64(a.size(), b.size());
}
