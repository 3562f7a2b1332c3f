#include "lumbra/ui/editor/view/CellMetrics.h"

#include "lumbra/ui/controls/FixedPitchFont.h"

#include <QFontMetricsF>

#include <cmath>

namespace {

qreal AdvanceOf(const QFont& font)
{
    return QFontMetricsF(font).horizontalAdvance(u'M');
}

} // namespace

TFontStyles StyleOf(const QFont& font)
{
    TFontStyles style;
    style.setFlag(fsBold, font.bold()).setFlag(fsItalic, font.italic());
    return style.setFlag(fsUnderline, font.underline()).setFlag(fsStrikeOut, font.strikeOut());
}

void TCellMetrics::Measure(const QFont& font, const std::vector<TFontStyles>& styles, int extraLineSpacing)
{
    FFont = FixedPitchFont(font);
    FFont.setKerning(false);
    FStyledFonts.clear();
    FCells.clear();

    FCharWidth = 1;
    FBaseline = 1;
    int descent = 0;
    for (const TFontStyles style : styles) {
        const QFont styled = ShapingFontFor(style);
        const QFontMetricsF metrics(styled);
        FCharWidth = std::max(FCharWidth, qRound(AdvanceOf(styled)));
        FBaseline = std::max(FBaseline, qRound(metrics.ascent()));
        descent = std::max(descent, int(std::ceil(metrics.descent())));
    }
    FLineHeight = std::max(FBaseline + descent + extraLineSpacing, 1);
}

QFont TCellMetrics::ShapingFontFor(TFontStyles style) const
{
    QFont font = FFont;
    font.setBold(style & fsBold);
    font.setItalic(style & fsItalic);
    font.setUnderline(style & fsUnderline);
    font.setStrikeOut(style & fsStrikeOut);
    return font;
}

const QFont& TCellMetrics::FontFor(TFontStyles style) const
{
    auto found = FStyledFonts.find(style.toInt());
    if (found == FStyledFonts.end()) {
        // The font's own advance is a fraction, by which a long run would drift off the cells.
        QFont font = ShapingFontFor(style);
        font.setStyleStrategy(QFont::StyleStrategy(font.styleStrategy() | QFont::PreferNoShaping));
        font.setLetterSpacing(QFont::AbsoluteSpacing, FCharWidth - AdvanceOf(font));
        found = FStyledFonts.insert(style.toInt(), font);
    }
    return *found;
}

int TCellMetrics::MeasuredCellsOf(char32_t letter) const
{
    auto found = FCells.constFind(letter);
    if (found != FCells.constEnd())
        return *found;

    // The cell's width is rounded, so an ordinary letter may be up to a pixel wider than its cell.
    constexpr qreal tolerance = 1;
    const qreal width = QFontMetricsF(FFont).horizontalAdvance(QString::fromUcs4(&letter, 1));
    const QChar::Category category = QChar::category(letter);
    const bool isAccent = category == QChar::Mark_NonSpacing || category == QChar::Mark_Enclosing;
    const int cells = isAccent ? 0 : std::max(int(std::ceil((width - tolerance) / FCharWidth)), 1);
    FCells.insert(letter, cells);
    return cells;
}
