#include "lumbra/ui/editor/view/Viewport.h"

#include "lumbra/ui/editor/SynEdit.h"

#include <QGuiApplication>
#include <QInputMethod>
#include <QPainter>
#include <QStyleHints>

#include <utility>

namespace {

/// Keeps the product of cells and their size within what a painter can handle.
int ToPixels(qint64 cells, int cellSize)
{
    constexpr qint64 farAway = 1 << 24;
    return int(std::clamp(cells * cellSize, -farAway, farAway));
}

} // namespace

TEditorViewport::TEditorViewport(TCustomSynEdit& editor) : FEditor(editor)
{
    FBlinkTimer.callOnTimeout([this] {
        FCaretLit = !FCaretLit;
        FEditor.viewport()->update(FShownCaret);
    });
}

void TEditorViewport::Measure()
{
    const int gutterWidth = FEditor.GetGutter().RealWidth(FEditor.GetCharWidth(), FEditor.GetLines().Count());
    if (std::exchange(FGutterWidth, gutterWidth) != gutterWidth)
        InvalidateAll();
    // A hidden scroll area has not yet given its viewport the right size.
    const QSize size = FEditor.isVisible() ? FEditor.viewport()->size() : FEditor.maximumViewportSize();
    FCharsInWindow = std::max((size.width() - TextLeft()) / FEditor.GetCharWidth(), 0);
    FLinesInWindow = std::max(size.height() / FEditor.GetLineHeight(), 0);
}

int TEditorViewport::XOf(int column) const
{
    return TextLeft() + ToPixels(qint64(column) - FOrigin.Column, FEditor.GetCharWidth());
}

int TEditorViewport::YOf(int row) const
{
    return ToPixels(qint64(row) - FOrigin.Row, FEditor.GetLineHeight());
}

std::pair<int, int> TEditorViewport::RowsIn(const QRect& area) const
{
    const int height = FEditor.GetLineHeight();
    return {FOrigin.Row + area.top() / height,
            std::min(FOrigin.Row + area.bottom() / height, FEditor.GetDisplayLineCount())};
}

int TEditorViewport::LastTopLine() const
{
    const int rowsAtTheEnd = FEditor.HasOption(eoScrollPastEof) ? 1 : std::max(FLinesInWindow, 1);
    return std::max(FEditor.GetDisplayLineCount() - rowsAtTheEnd + 1, 1);
}

int TEditorViewport::LastLeftChar() const
{
    if (FEditor.GetWordWrap())
        return 1;
    const int beyondLines = FEditor.HasOption(eoScrollPastEol) ? FEditor.GetMaxScrollWidth() : 0;
    return std::max(std::max(FEditor.GetLayout().LongestLine(), beyondLines) - FCharsInWindow + 1, 1);
}

void TEditorViewport::ScrollTo(TDisplayCoord origin)
{
    const bool endless =
        FEditor.HasOption(eoScrollPastEol) && FEditor.HasOption(eoAutoSizeMaxScrollWidth) && !FEditor.GetWordWrap();
    const int lastColumn = endless ? ToTheEnd - FCharsInWindow - 1 : LastLeftChar();
    FOrigin = {std::clamp(origin.Column, 1, lastColumn), std::clamp(origin.Row, 1, LastTopLine())};
}

void TEditorViewport::Reveal(TDisplayCoord cell, TCaretPlacing placing)
{
    const int leftmost = cell.Column - std::max(FCharsInWindow, 1) + 1;
    ScrollTo({std::clamp(FOrigin.Column, leftmost, cell.Column), RowToShow(cell.Row, placing)});
}

int TEditorViewport::RowToShow(int row, TCaretPlacing placing) const
{
    const int rows = std::max(FLinesInWindow, 1);
    if (placing == TCaretPlacing::NearestEdge)
        return std::clamp(FOrigin.Row, row - rows + 1, row);
    // The last row counts as hidden: one wants to see what follows.
    if (row > FOrigin.Row + rows - 2)
        return row - rows + rows / 2 + 1;
    return row < FOrigin.Row || placing == TCaretPlacing::Middle ? row - std::max(rows / 2, 1) + 1 : FOrigin.Row;
}

void TEditorViewport::Include(std::optional<TLineRange>& range, TLineRange lines)
{
    const TLineRange before = range.value_or(lines);
    range = {std::min(before.First, lines.First), std::max(before.Last, lines.Last)};
}

void TEditorViewport::ShowChanges()
{
    QWidget& window = *FEditor.viewport();
    const TCaretState before = std::exchange(FShownState, FEditor.GetCaretState());
    const QRect caret = CaretRect();
    const bool caretMoved = caret != FShownCaret || before.Caret != FShownState.Caret;

    if (std::exchange(FAllInvalid, false) || (caretMoved && FEditor.OnPaintTransient)) {
        window.update();
    } else {
        window.update(FShownCaret);
        ScrollPixels();
        if (FInvalidGutterLines)
            window.update(AreaOf(*FInvalidGutterLines, {0, 0, FGutterWidth, window.height()}));
        if (FInvalidLines)
            RepaintLines(*FInvalidLines);
        RepaintSelectionChange(before.Selection, FShownState.Selection);
        if (FEditor.GetActiveLineColor() != clNone && before.Caret.Line != FShownState.Caret.Line) {
            RepaintLines({before.Caret.Line, before.Caret.Line});
            RepaintLines({FShownState.Caret.Line, FShownState.Caret.Line});
        }
        window.update(caret);
    }
    FInvalidLines.reset();
    FInvalidGutterLines.reset();
    FShownOrigin = FOrigin;
    FShownCaret = caret;
    RestartBlinking();
    if (caretMoved && FEditor.hasFocus())
        QGuiApplication::inputMethod()->update(Qt::ImCursorRectangle);
}

void TEditorViewport::ScrollPixels()
{
    QWidget& window = *FEditor.viewport();
    const int rows = FShownOrigin.Row - FOrigin.Row;
    // Sideways, letters that lean into their neighbours would leave traces at the seam.
    if (FShownOrigin.Column != FOrigin.Column || std::abs(rows) > FLinesInWindow)
        window.update();
    else if (rows != 0)
        window.scroll(0, rows * FEditor.GetLineHeight());
}

QRect TEditorViewport::AreaOf(TLineRange lines, QRect strip) const
{
    const int topLine = FEditor.RowToLine(FOrigin.Row);
    const int bottomLine = FEditor.RowToLine(FOrigin.Row + FLinesInWindow);
    if (lines.Last < topLine || lines.First > bottomLine)
        return {};
    if (lines.First > topLine)
        strip.setTop(YOf(FEditor.LineToRow(lines.First)));
    if (lines.Last < bottomLine)
        strip.setBottom(YOf(FEditor.LineToRow(lines.Last + 1)) - 1);
    return strip;
}

void TEditorViewport::RepaintLines(TLineRange lines) const
{
    FEditor.viewport()->update(AreaOf(lines, FEditor.viewport()->rect().adjusted(FGutterWidth, 0, 0, 0)));
}

void TEditorViewport::RepaintSelectionChange(const TSelection& before, const TSelection& now) const
{
    const auto repaintBetween = [this](TBufferCoord a, TBufferCoord b) {
        if (a != b)
            RepaintLines({std::min(a.Line, b.Line), std::max(a.Line, b.Line)});
    };
    // An edit can move the columns of a block whose corners stay the same characters.
    const bool isColumnBlock = now.Mode == smColumn && (before != now || FInvalidLines);
    if (before.Anchor == now.Anchor && before.Mode == now.Mode && !isColumnBlock) {
        repaintBetween(before.Head, now.Head);
    } else {
        repaintBetween(before.Anchor, before.Head);
        repaintBetween(now.Anchor, now.Head);
    }
}

QRect TEditorViewport::CaretRect() const
{
    TDisplayCoord cell = FEditor.GetDisplayXY();
    if (FEditor.GetWordWrap())
        cell.Column = std::min(cell.Column, FCharsInWindow + 1);
    const QPoint corner(XOf(cell.Column), YOf(cell.Row));
    constexpr int stroke = 2;
    const int width = FEditor.GetCharWidth();
    const int height = FEditor.GetLineHeight() - stroke;
    switch (FEditor.GetInsertMode() ? FEditor.GetInsertCaret() : FEditor.GetOverwriteCaret()) {
    case ctHorizontalLine: return QRect(0, height, width, stroke).translated(corner);
    case ctHalfBlock: return QRect(0, height / 2, width, height / 2).translated(corner);
    case ctBlock: return QRect(0, 0, width, height).translated(corner);
    case ctVerticalLine: break;
    }
    return QRect(-1, 0, stroke, height).translated(corner);
}

bool TEditorViewport::ShowsCaret() const
{
    return (FEditor.hasFocus() || FEditor.GetAlwaysShowCaret()) && !FEditor.HasOption(eoNoCaret);
}

void TEditorViewport::RestartBlinking()
{
    FCaretLit = true;
    const int period = QGuiApplication::styleHints()->cursorFlashTime();
    if (ShowsCaret() && period > 0)
        FBlinkTimer.start(period / 2);
    else
        FBlinkTimer.stop();
}

void TEditorViewport::PaintCaret(QPainter& painter) const
{
    if (!FCaretLit || !ShowsCaret() || FShownCaret.left() < FGutterWidth)
        return;
    // Inverting keeps the letter under a block readable, on any background.
    painter.setCompositionMode(QPainter::CompositionMode_Difference);
    painter.fillRect(FShownCaret, Qt::white);
}
