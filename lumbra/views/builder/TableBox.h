#pragma once

#include "lumbra/views/builder/model/QueryDesign.h"

#include <QGraphicsObject>

class QWidget;

/// The picture of one source: its title, and some of its columns with their ticks.
/// It only paints and measures, in the font and colours of its diagram, which owns it and handles the mouse.
class TTableBox : public QGraphicsObject {
public:
    explicit TTableBox(const QWidget& diagram);

    void ShowSource(const TQueryDesign& design, int source);
    /// The diagram has another font.
    void Measure();

    /// The column at a point of the box; none on its title and its scroll bar.
    std::optional<QString> ColumnAt(QPointF point) const;
    bool IsOnTick(QPointF point) const { return point.x() < FRowHeight; }
    bool IsOnScrollBar(QPointF point) const;
    /// The height at which a line meets the box: the edge for a column that is scrolled away, else its middle.
    qreal LevelOf(const QString& column) const;
    bool CanScroll() const { return FSource.Columns.size() > ShownRows(); }
    void ScrollBy(int rows);
    /// As if the scroll bar's thumb were dragged there.
    void ScrollTo(QPointF point);

    QRectF boundingRect() const override;
    void paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*) override;

private:
    int ShownRows() const;
    void PaintColumn(QPainter& painter, int column) const;

    const QWidget& FDiagram;
    TQuerySource FSource;
    QList<bool> FTicks;
    int FTopColumn = 0;
    int FRowHeight = 1;
    int FWidth = 1;
};
