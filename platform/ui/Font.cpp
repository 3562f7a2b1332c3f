#include "platform/ui/Font.h"

#include <QGuiApplication>

#include <algorithm>
#include <cmath>

namespace {

/// Qt scales by itself, so a logical inch always has 96 pixels.
constexpr double PointsPerPixel = 72.0 / 96;
/// Keeps a damaged settings file from making every window unusable.
constexpr double LargestPointSize = 200;

int HeightOf(double points)
{
    return -qRound(std::clamp(points, -LargestPointSize, LargestPointSize) / PointsPerPixel);
}

} // namespace

TFont::TFont()
{
    Assign(QGuiApplication::font());
}

void TFont::Assign(const QFont& source)
{
    TState state = FState;
    state.Name = source.family();
    state.Height = source.pointSizeF() > 0 ? HeightOf(source.pointSizeF()) : -source.pixelSize();
    state.Pitch = source.fixedPitch() ? fpFixed : fpDefault;
    state.Style.setFlag(fsBold, source.weight() >= QFont::Bold);
    state.Style.setFlag(fsItalic, source.italic());
    state.Style.setFlag(fsUnderline, source.underline());
    state.Style.setFlag(fsStrikeOut, source.strikeOut());
    Change(FState, state);
}

QFont TFont::ToQFont() const
{
    QFont font(FState.Name);
    if (FState.Height != 0)
        font.setPointSizeF(std::min(std::abs(FState.Height * PointsPerPixel), LargestPointSize));
    font.setBold(FState.Style.testFlag(fsBold));
    font.setItalic(FState.Style.testFlag(fsItalic));
    font.setUnderline(FState.Style.testFlag(fsUnderline));
    font.setStrikeOut(FState.Style.testFlag(fsStrikeOut));
    if (FState.Pitch == fpFixed) {
        font.setFixedPitch(true);
        font.setStyleHint(QFont::Monospace);
    }
    if (FState.Quality == fqNonAntialiased)
        font.setStyleStrategy(QFont::NoAntialias);
    return font;
}

int TFont::GetSize() const
{
    return -qRound(FState.Height * PointsPerPixel);
}

void TFont::SetSize(int value)
{
    // Files hold both numbers, and Height is the finer one.
    if (value != GetSize())
        SetHeight(HeightOf(value));
}
