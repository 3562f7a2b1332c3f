#include "lumbra/ui/editor/view/GutterPainter.h"

#include "lumbra/ui/editor/SynEdit.h"

#include <QPainter>

namespace {

constexpr int BorderWidth = 2;

void PaintGradient(QPainter& painter, const QRect& strip, const TSynGutter& gutter)
{
    const QColor start = ToQColor(gutter.GradientStartColor);
    const QColor end = ToQColor(gutter.GradientEndColor);
    const int steps = std::max(std::min(gutter.GradientSteps, strip.width()), 2);
    for (int step = 0; step < steps; ++step) {
        const auto between = [&](int from, int to) { return from + (to - from) * step / (steps - 1); };
        const QColor color(between(start.red(), end.red()), between(start.green(), end.green()),
                           between(start.blue(), end.blue()));
        const int left = strip.width() * step / steps;
        painter.fillRect(left, strip.top(), strip.width() * (step + 1) / steps - left, strip.height(), color);
    }
}

} // namespace

void TGutterPainter::Paint(const QRect& area)
{
    const TEditorViewport& view = FEditor.GetView();
    const TSynGutter& gutter = FEditor.GetGutter();
    FPainter.setClipRect(area);
    PaintBackground(area);

    const auto [firstRow, lastRow] = view.RowsIn(area);
    for (int row = firstRow; row <= lastRow; ++row) {
        const int line = FEditor.RowToLine(row);
        const QRect room(0, view.YOf(row), view.GutterWidth() - gutter.RightOffset - BorderWidth,
                         FEditor.GetLineHeight());
        if (FEditor.LineToRow(line) != row) {
            PaintWrapGlyph(room);
            continue;
        }
        if (gutter.ShowLineNumbers)
            PaintLineNumber(line, room);
        const int marksWidth = FEditor.GetBookMarkOptions().GlyphsVisible ? PaintMarks(line, room.top()) : 0;
        FEditor.OnGutterPaint(&FEditor, FPainter, line, {marksWidth, room.top()});
    }
}

void TGutterPainter::PaintBackground(const QRect& area)
{
    const TSynGutter& gutter = FEditor.GetGutter();
    const int width = FEditor.GetView().GutterWidth();
    if (gutter.Gradient)
        PaintGradient(FPainter, {0, area.top(), width, area.height()}, gutter);
    else
        FPainter.fillRect(area, ToQColor(gutter.Color));
    if (gutter.BorderStyle != gbsNone) {
        const int x = width - (gutter.BorderStyle == gbsMiddle ? BorderWidth : 1);
        FPainter.fillRect(x, area.top(), 1, area.height(), ToQColor(gutter.BorderColor));
    }
}

void TGutterPainter::PaintLineNumber(int line, const QRect& room)
{
    QString text = QString::number(line);
    FEditor.OnGutterGetText(&FEditor, line, text);
    const TSynGutter& gutter = FEditor.GetGutter();
    const TCellMetrics& metrics = FEditor.GetMetrics();
    FPainter.setFont(gutter.Font.value_or(metrics.FontFor({})));
    FPainter.setPen(ToQColor(gutter.FontColor));
    if (gutter.Font)
        return FPainter.drawText(room, Qt::AlignRight | Qt::AlignVCenter, text);
    const int width = FEditor.GetLayout().CellsOf(text) * metrics.CharWidth();
    FPainter.drawText(room.width() - width, room.top() + metrics.Baseline(), text);
}

void TGutterPainter::PaintWrapGlyph(const QRect& room)
{
    const TSynGlyph& glyph = FEditor.GetWordWrapGlyph();
    if (!glyph.Visible)
        return;
    if (!glyph.Glyph.isNull()) {
        FPainter.drawPixmap(room.width() - glyph.Glyph.width(), room.top(), glyph.Glyph);
        return;
    }
    // A hook that ends in an arrowhead, in units of a quarter of a cell from its tip.
    const int unit = std::max(FEditor.GetCharWidth() / 4, 1);
    const QPoint tip(room.right() - 1, room.center().y() + unit);
    const auto at = [&](int x, int y) { return tip + QPoint(x, y) * unit; };
    FPainter.setPen(ToQColor(FEditor.GetGutter().FontColor));
    FPainter.drawPolyline(QPolygon({at(-3, -3), at(-3, 0), tip}));
    FPainter.drawPolyline(QPolygon({at(-1, -1), tip, at(-1, 1)}));
}

int TGutterPainter::PaintMarks(int line, int top)
{
    const TSynBookMarkOpt& options = FEditor.GetBookMarkOptions();
    const auto comesFirst = [&](const TSynEditMark* mark) { return mark->IsBookmark() == options.DrawBookmarksFirst; };
    std::vector<TSynEditMark*> marks = FEditor.GetMarks().GetMarksForLine(line);
    std::stable_partition(marks.begin(), marks.end(), comesFirst);

    constexpr int digitCount = 10;
    int offset = 0;
    for (const TSynEditMark* mark : marks) {
        const bool isDigit = mark->GetInternalImage() || options.BookmarkImages.isEmpty();
        const int index = mark->GetImageIndex();
        if (!mark->GetVisible() || index < 0 || index >= (isDigit ? digitCount : options.BookmarkImages.size()))
            continue;
        if (!isDigit) {
            offset = comesFirst(mark) ? 0 : std::max(offset, options.Xoffset);
            FPainter.drawPixmap(options.LeftMargin + offset, top, options.BookmarkImages[index]);
        } else if (offset == 0) {
            PaintDigit(index, {options.LeftMargin, top});
        }
        offset += options.Xoffset;
    }
    return offset;
}

void TGutterPainter::PaintDigit(int digit, QPoint corner)
{
    constexpr int rounding = 3;
    const TCellMetrics& metrics = FEditor.GetMetrics();
    const QRect badge(corner + QPoint(0, 1), QSize(metrics.CharWidth() + rounding + 1, metrics.LineHeight() - 2));
    FPainter.save();
    FPainter.setRenderHint(QPainter::Antialiasing);
    FPainter.setPen(Qt::NoPen);
    FPainter.setBrush(ToQColor(clHighlight));
    FPainter.drawRoundedRect(badge, rounding, rounding);
    FPainter.setPen(ToQColor(clHighlightText));
    FPainter.setFont(metrics.FontFor(fsBold));
    FPainter.drawText(badge, Qt::AlignCenter, QString::number(digit));
    FPainter.restore();
}
