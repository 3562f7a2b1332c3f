#include "platform/ui/Color.h"

#include <QGuiApplication>
#include <QPalette>

#include <cmath>

namespace {

QColor FromPalette(TColor color)
{
    constexpr std::pair<TColor, QPalette::ColorRole> Roles[] = {
        {clWindow, QPalette::Base},    {clHighlight, QPalette::Highlight}, {clHighlightText, QPalette::HighlightedText},
        {clBtnFace, QPalette::Button}, {clBtnShadow, QPalette::Mid},       {clBtnText, QPalette::ButtonText}};
    const QPalette palette = QGuiApplication::palette();
    for (const auto& [systemColor, role] : Roles) {
        if (systemColor == color)
            return palette.color(QPalette::Active, role);
    }
    return palette.color(color == clGrayText ? QPalette::Disabled : QPalette::Active, QPalette::Text);
}

} // namespace

QColor ToQColor(TColor color)
{
    if (color == clNone)
        return {};
    if (color.Value < 0)
        return FromPalette(color);
    return {color.Value & 0xFF, color.Value >> 8 & 0xFF, color.Value >> 16 & 0xFF};
}

TColor FromQColor(const QColor& color)
{
    return color.isValid() ? RGB(color.red(), color.green(), color.blue()) : clNone;
}

bool IsDarkColor(TColor color)
{
    // Brightness as the eye weighs it, in hundredths, against a grey of 165.
    const QColor rgb = ToQColor(color);
    return rgb.isValid() && rgb.red() * 30 + rgb.green() * 59 + rgb.blue() * 11 < 16500;
}

TColor BlendColors(TColor first, TColor second, int weight)
{
    const float share = static_cast<float>(weight) / 255;
    const auto blend = [share](int a, int b) {
        return static_cast<int>(std::lrint((1.0 - share) * b + double(share) * a));
    };
    const QColor a = ToQColor(first);
    const QColor b = ToQColor(second);
    return RGB(blend(a.red(), b.red()), blend(a.green(), b.green()), blend(a.blue(), b.blue()));
}
