#pragma once

#include "lumbra/ui/editor/text/Coords.h"

#include <QRect>
#include <QTimer>

#include <limits>
#include <optional>

class QPainter;
class TCustomSynEdit;

/// Where in the window a cell is brought that is to be seen.
enum class TCaretPlacing { NearestEdge, MiddleIfHidden, Middle };

/// The window through which an editor shows its text: how much fits into it, how far it is scrolled,
/// where the caret blinks, and which part of it is out of date. It collects changes and hands them
/// to Qt when the editor's update ends, so a command costs one repaint of the rows that it touched.
class TEditorViewport {
public:
    static constexpr int ToTheEnd = std::numeric_limits<int>::max();

    explicit TEditorViewport(TCustomSynEdit& editor);

    void Measure();
    int GutterWidth() const { return FGutterWidth; }
    /// Where the first column that is shown begins.
    int TextLeft() const { return FGutterWidth + Margin; }
    /// Whole cells only.
    int CharsInWindow() const { return FCharsInWindow; }
    int LinesInWindow() const { return FLinesInWindow; }
    /// Far outside the window these are no longer exact.
    int XOf(int column) const;
    int YOf(int row) const;
    /// The rows that `area` touches, as far as the text has them.
    std::pair<int, int> RowsIn(const QRect& area) const;

    /// The cell in the top left corner.
    TDisplayCoord Origin() const { return FOrigin; }
    /// The origin at the ends of the scroll bars.
    int LastTopLine() const;
    int LastLeftChar() const;
    void ScrollTo(TDisplayCoord origin);
    void Reveal(TDisplayCoord cell, TCaretPlacing placing);

    /// Their text, not their gutter.
    void InvalidateLines(int firstLine, int lastLine) { Include(FInvalidLines, {firstLine, lastLine}); }
    void InvalidateGutterLines(int firstLine, int lastLine) { Include(FInvalidGutterLines, {firstLine, lastLine}); }
    void InvalidateAll() { FAllInvalid = true; }
    void ShowChanges();

    QRect CaretRect() const;
    void PaintCaret(QPainter& painter) const;

private:
    /// Between gutter and text, in pixels.
    static constexpr int Margin = 2;

    struct TLineRange {
        int First;
        int Last;
    };

    static void Include(std::optional<TLineRange>& range, TLineRange lines);
    int RowToShow(int row, TCaretPlacing placing) const;
    void ScrollPixels();
    /// The part of `strip` that shows these lines.
    QRect AreaOf(TLineRange lines, QRect strip) const;
    void RepaintLines(TLineRange lines) const;
    void RepaintSelectionChange(const TSelection& before, const TSelection& now) const;
    bool ShowsCaret() const;
    void RestartBlinking();

    TCustomSynEdit& FEditor;
    int FGutterWidth = 0;
    int FCharsInWindow = 0;
    int FLinesInWindow = 0;
    TDisplayCoord FOrigin;

    bool FAllInvalid = true;
    std::optional<TLineRange> FInvalidGutterLines;
    std::optional<TLineRange> FInvalidLines;
    /// What the pixels stand for once Qt has painted all that it was asked to.
    TDisplayCoord FShownOrigin;
    TCaretState FShownState;
    QRect FShownCaret;

    QTimer FBlinkTimer;
    bool FCaretLit = true;
};
