// The editor's font, its window on the text, and painting.

#include "lumbra/ui/editor/SynEdit.h"

#include "lumbra/ui/editor/input/Keyboard.h"
#include "lumbra/ui/editor/view/GutterPainter.h"
#include "lumbra/ui/editor/view/ScrollBars.h"
#include "lumbra/ui/editor/view/TextPainter.h"
#include "platform/rtl/Guard.h"

#include <QPainter>

#include <cmath>

std::vector<TFontStyles> TCustomSynEdit::StylesInUse() const
{
    std::vector<TFontStyles> styles = {StyleOf(font())};
    const TSynCustomHighlighter* highlighter = GetHighlighter();
    for (int i = 0; highlighter && i < highlighter->GetAttrCount(); ++i) {
        const TFontStyles style = highlighter->GetAttribute(i)->GetStyle() & (fsBold | fsItalic);
        if (std::ranges::find(styles, style) == styles.end())
            styles.push_back(style);
    }
    return styles;
}

void TCustomSynEdit::MeasureFont()
{
    QFont smoothed = font();
    if (FFontSmoothing == fsmNone)
        smoothed.setStyleStrategy(QFont::NoAntialias);
    FMeasuredStyles = StylesInUse();
    // Together: the layout cannot be asked while its rows are those of another font.
    Relayout([&] {
        FMetrics.Measure(smoothed, FMeasuredStyles, FExtraLineSpacing);
        FLayout.Reset(GetLines());
    });
}

void TCustomSynEdit::SetExtraLineSpacing(int value)
{
    FExtraLineSpacing = value;
    MeasureFont();
}

void TCustomSynEdit::SetFontSmoothing(TSynFontSmoothMethod value)
{
    FFontSmoothing = value;
    MeasureFont();
}

void TCustomSynEdit::SetTabWidth(int value)
{
    constexpr int widest = 256;
    value = std::clamp(value, 1, widest);
    if (value != GetTabWidth())
        Relayout([&] { FLayout.SetTabWidth(value); });
}

void TCustomSynEdit::SetWordWrap(bool value)
{
    if (value == GetWordWrap())
        return;
    const bool caretWasInView = CaretInView();
    Update([&] {
        Relayout([&] { FLayout.SetWrapWidth(value ? std::optional(GetCharsInWindow()) : std::nullopt); });
        if (caretWasInView)
            EnsureCursorPosVisible();
    });
}

void TCustomSynEdit::Relayout(const std::function<void()>& change)
{
    Update([&] {
        const TBufferCoord topLeft = DisplayToBufferPos({1, GetTopLine()});
        change();
        FView.ScrollTo({GetLeftChar(), BufferToDisplayPos(topLeft).Row});
        FView.InvalidateAll();
    });
}

void TCustomSynEdit::FitToWindow()
{
    // A scroll bar takes room from the text, which may then need the other one too.
    constexpr int mostRounds = 3;
    for (int round = 1; round <= mostRounds; ++round) {
        FView.Measure();
        const int width = std::max(GetCharsInWindow(), 1);
        if (GetWordWrap() && FLayout.GetWrapWidth() != width)
            Relayout([&] { FLayout.SetWrapWidth(width); });
        if (round == mostRounds || !FScrollBars->ShowThoseNeeded())
            break;
    }
}

void TCustomSynEdit::SettleWindow()
{
    FitToWindow();
    FView.ScrollTo({GetLeftChar(), GetTopLine()});
    if (HasOption(eoAutoSizeMaxScrollWidth) && !GetWordWrap()) {
        const int reached = HasOption(eoScrollPastEol) ? GetLeftChar() + GetCharsInWindow() - 1 : 0;
        FMaxScrollWidth = std::max({FMaxScrollWidth, FLayout.LongestLine(), reached});
    }
    FScrollBars->ShowPosition();
    FView.ShowChanges();
}

void TCustomSynEdit::scrollContentsBy(int dx, int dy)
{
    Guard([&] {
        if (FPaintLock == 0 && (dx != 0 || dy != 0))
            FScrollBars->Moved(dx != 0 ? Qt::Horizontal : Qt::Vertical);
    });
}

void TCustomSynEdit::SetTopLine(int value)
{
    Update([&] { FView.ScrollTo({GetLeftChar(), value}); });
}

void TCustomSynEdit::SetLeftChar(int value)
{
    Update([&] { FView.ScrollTo({value, GetTopLine()}); });
}

bool TCustomSynEdit::IsScrolling() const
{
    return FScrollBars->IsThumbHeld();
}

bool TCustomSynEdit::CaretInView() const
{
    const TDisplayCoord caret = GetDisplayXY();
    const int column = caret.Column - GetLeftChar();
    const int row = caret.Row - GetTopLine();
    return column >= 0 && column <= GetCharsInWindow() && row >= 0 && row <= GetLinesInWindow();
}

void TCustomSynEdit::EnsureCursorPosVisible(TCaretPlacing placing)
{
    Update([&] {
        // The change that moved the caret may have brought a scroll bar, and with it other rows.
        FitToWindow();
        FView.Reveal(GetDisplayXY(), placing);
    });
}

QPoint TCustomSynEdit::RowColumnToPixels(TDisplayCoord position) const
{
    return {FView.XOf(position.Column), FView.YOf(position.Row)};
}

TDisplayCoord TCustomSynEdit::PixelsToRowColumn(QPoint point) const
{
    return {std::max((point.x() - FView.TextLeft()) / GetCharWidth() + GetLeftChar(), 1),
            std::max(point.y() / GetLineHeight() + GetTopLine(), 1)};
}

TDisplayCoord TCustomSynEdit::PixelsToNearestRowColumn(QPoint point) const
{
    const int y = std::max(std::min(point.y(), GetLinesInWindow() * GetLineHeight() - 1), 0);
    const int cells = int(std::lrint(double(point.x() - FView.TextLeft()) / GetCharWidth()));
    return {std::max(GetLeftChar() + cells, 1), y / GetLineHeight() + GetTopLine()};
}

std::optional<TBufferCoord> TCustomSynEdit::GetPositionOfMouse() const
{
    const QPoint point = viewport()->mapFromGlobal(QCursor::pos());
    if (!viewport()->rect().contains(point))
        return std::nullopt;
    return DisplayToBufferPos(PixelsToRowColumn(point));
}

void TCustomSynEdit::InvalidateLines(int firstLine, int lastLine)
{
    Update([&] { FView.InvalidateLines(std::min(firstLine, lastLine), std::max(firstLine, lastLine)); });
}

void TCustomSynEdit::InvalidateGutterLines(int firstLine, int lastLine)
{
    Update([&] { FView.InvalidateGutterLines(std::min(firstLine, lastLine), std::max(firstLine, lastLine)); });
}

void TCustomSynEdit::Repaint()
{
    Update([this] { FView.InvalidateAll(); });
}

void TCustomSynEdit::Paint(const QRect& area)
{
    QPainter painter(viewport());
    const QRect gutter(0, 0, FView.GutterWidth(), viewport()->height());
    if (area.intersects(gutter))
        TGutterPainter(*this, painter).Paint(area & gutter);

    const QRect text = area & viewport()->rect().adjusted(gutter.width(), 0, 0, 0);
    if (!text.isEmpty()) {
        TTextPainter textPainter(*this, painter);
        textPainter.Paint(text);
        textPainter.PaintComposition(FKeyboard->GetComposition());
    }
    painter.setClipping(false);
    painter.setFont(FMetrics.FontFor(StyleOf(font())));
    painter.setPen(ToQColor(FFontColor));
    painter.setBrush(ToQColor(FColor));
    OnPaint(this, painter);
    OnPaintTransient(this, painter);
    FView.PaintCaret(painter);
}
