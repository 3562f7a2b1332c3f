#pragma once

#include "platform/rtl/Types.h"

#include <QColor>

constexpr TColor RGB(int red, int green, int blue)
{
    return TColor(red | green << 8 | blue << 16);
}

constexpr TColor clBlack = RGB(0, 0, 0);
constexpr TColor clWhite = RGB(255, 255, 255);
constexpr TColor clGray = RGB(128, 128, 128);
constexpr TColor clSilver = RGB(192, 192, 192);
constexpr TColor clRed = RGB(255, 0, 0);
constexpr TColor clGreen = RGB(0, 128, 0);
constexpr TColor clLime = RGB(0, 255, 0);
constexpr TColor clBlue = RGB(0, 0, 255);
constexpr TColor clNavy = RGB(0, 0, 128);
constexpr TColor clAqua = RGB(0, 255, 255);
constexpr TColor clYellow = RGB(255, 255, 0);

/// No colour of its own: whoever draws takes that of the surroundings.
constexpr TColor clNone{0x1FFFFFFF};

/// Stands for a role in the application's palette, and changes with it.
constexpr TColor SystemColor(int index)
{
    return TColor(static_cast<int>(0xFF000000U) | index);
}

constexpr TColor clWindow = SystemColor(5);
constexpr TColor clWindowText = SystemColor(8);
constexpr TColor clHighlight = SystemColor(13);
constexpr TColor clHighlightText = SystemColor(14);
constexpr TColor clBtnFace = SystemColor(15);
constexpr TColor clBtnShadow = SystemColor(16);
constexpr TColor clGrayText = SystemColor(17);
constexpr TColor clBtnText = SystemColor(18);

/// Invalid for clNone. System colours need the main thread.
QColor ToQColor(TColor color);
TColor FromQColor(const QColor& color);

bool IsDarkColor(TColor color);
/// The weight of the first colour runs from 0 to 255.
TColor BlendColors(TColor first, TColor second, int weight);
