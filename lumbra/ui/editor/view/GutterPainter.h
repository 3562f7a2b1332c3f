#pragma once

#include <QRect>

class QPainter;
class TCustomSynEdit;
class TSynEditMark;

/// Paints an editor's gutter: line numbers, the glyph of continued rows, marks and the border.
/// It lives for one paint event.
class TGutterPainter {
public:
    TGutterPainter(TCustomSynEdit& editor, QPainter& painter) : FEditor(editor), FPainter(painter) {}

    void Paint(const QRect& area);

private:
    void PaintBackground(const QRect& area);
    void PaintLineNumber(int line, const QRect& room);
    void PaintWrapGlyph(const QRect& room);
    /// Returns how far the marks reach, without the left margin.
    int PaintMarks(int line, int top);
    void PaintDigit(int digit, QPoint corner);

    TCustomSynEdit& FEditor;
    QPainter& FPainter;
};
