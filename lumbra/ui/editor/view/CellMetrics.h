#pragma once

#include "platform/ui/Font.h"

#include <QFont>
#include <QHash>

#include <vector>

/// The grid on which text is drawn: the size of a cell, how many cells a letter takes, and the fonts
/// that keep a run of ASCII letters on that grid. Main thread only.
class TCellMetrics {
public:
    /// A cell holds a letter in any of `styles`. A proportional font is replaced by the system's
    /// fixed one.
    void Measure(const QFont& font, const std::vector<TFontStyles>& styles, int extraLineSpacing);

    int CharWidth() const { return FCharWidth; }
    int LineHeight() const { return FLineHeight; }
    int Baseline() const { return FBaseline; }
    /// For letters that stand each for itself: it saves the time of joining them.
    const QFont& FontFor(TFontStyles style) const;
    /// For a letter with accents, and for text that need not keep to the cells.
    QFont ShapingFontFor(TFontStyles style) const;

    /// 0 for an accent that sits on the letter in front of it. Not for tabs.
    int CellsOf(char32_t letter) const { return letter < FirstMeasured ? 1 : MeasuredCellsOf(letter); }

private:
    /// Below it lie ASCII and the control characters, which are shown by a symbol of one cell.
    static constexpr char32_t FirstMeasured = 0xA0;

    int MeasuredCellsOf(char32_t letter) const;

    QFont FFont;
    int FCharWidth = 1;
    int FLineHeight = 1;
    int FBaseline = 1;
    mutable QHash<int, QFont> FStyledFonts;
    mutable QHash<char32_t, int> FCells;
};

TFontStyles StyleOf(const QFont& font);
