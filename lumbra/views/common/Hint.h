#pragma once

#include <QPainter>
#include <QWidget>

/// Tells in the middle of an empty area how it gets its content. The painter works on that widget.
inline void PaintHint(QPainter& painter, const QWidget& area, const QString& text)
{
    const int margin = area.fontMetrics().height();
    painter.setPen(area.palette().color(QPalette::PlaceholderText));
    painter.drawText(area.rect().adjusted(margin, 0, -margin, 0), Qt::AlignCenter | Qt::TextWordWrap, text);
}
