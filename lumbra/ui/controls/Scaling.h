#pragma once

// Qt scales windows to the screen's density by itself: every size in the program is in logical pixels,
// and these answers are the same on every screen.

#include "platform/ui/Bars.h"

constexpr int ScalePercent()
{
    return 100;
}

/// value * numerator / denominator to the nearest integer, halves away from zero.
constexpr int MulDiv(int value, int numerator, int denominator)
{
    return static_cast<int>(qRound64(double(value) * numerator / denominator));
}

constexpr int ScaleValue(int value)
{
    return MulDiv(value, ScalePercent(), 100);
}

constexpr int SmallIconSize()
{
    return TBarManager::SmallIconSide;
}

constexpr int LargeIconSize()
{
    return TBarManager::LargeIconSide;
}
