#include "lumbra/views/builder/TableBox.h"

#include <QPainter>
#include <QStyleOptionButton>
#include <QWidget>

#include <algorithm>

namespace {

constexpr int MostRows = 10;
constexpr int LeastLetters = 16;
constexpr int MostLetters = 32;
constexpr int Padding = 4;
constexpr int ScrollBarWidth = 10;

void DrawText(QPainter& painter, const QRect& area, const QString& text)
{
    painter.drawText(area, Qt::AlignVCenter | Qt::TextSingleLine,
                     painter.fontMetrics().elidedText(text, Qt::ElideRight, area.width()));
}

} // namespace

TTableBox::TTableBox(const QWidget& diagram) : FDiagram(diagram)
{
    setFlag(ItemIsSelectable);
}

void TTableBox::ShowSource(const TQueryDesign& design, int source)
{
    prepareGeometryChange();
    FSource = design.Sources().at(source);
    FTicks.clear();
    for (const QString& column : std::as_const(FSource.Columns))
        FTicks.append(design.IsOutput({source, column}));
    Measure();
    ScrollBy(0);
}

void TTableBox::Measure()
{
    prepareGeometryChange();
    const QFontMetrics metrics = FDiagram.fontMetrics();
    int widest = metrics.horizontalAdvance(FSource.Title);
    for (const QString& column : std::as_const(FSource.Columns))
        widest = std::max(widest, metrics.horizontalAdvance(column));
    const int letter = metrics.averageCharWidth();
    FRowHeight = metrics.height() + Padding;
    FWidth = std::clamp(widest, LeastLetters * letter, MostLetters * letter) + FRowHeight + ScrollBarWidth + Padding;
}

int TTableBox::ShownRows() const
{
    return std::min(int(FSource.Columns.size()), MostRows);
}

QRectF TTableBox::boundingRect() const
{
    return QRectF(0, 0, FWidth, (1 + ShownRows()) * FRowHeight + Padding);
}

bool TTableBox::IsOnScrollBar(QPointF point) const
{
    return CanScroll() && point.y() >= FRowHeight && point.x() >= FWidth - ScrollBarWidth;
}

std::optional<QString> TTableBox::ColumnAt(QPointF point) const
{
    const int row = int(point.y()) / FRowHeight - 1;
    if (row < 0 || row >= ShownRows() || IsOnScrollBar(point))
        return std::nullopt;
    return FSource.Columns[FTopColumn + row];
}

qreal TTableBox::LevelOf(const QString& column) const
{
    const qsizetype index = FSource.Columns.indexOf(column);
    if (index < 0)
        return FRowHeight / 2.0;
    return FRowHeight * (1 + std::clamp(qreal(index - FTopColumn) + 0.5, 0.0, qreal(ShownRows())));
}

void TTableBox::ScrollBy(int rows)
{
    FTopColumn = std::clamp(FTopColumn + rows, 0, int(FSource.Columns.size()) - ShownRows());
    update();
}

void TTableBox::ScrollTo(QPointF point)
{
    const qreal share = (point.y() - FRowHeight) / std::max(ShownRows() * FRowHeight, 1);
    ScrollBy(qRound(share * qreal(FSource.Columns.size())) - ShownRows() / 2 - FTopColumn);
}

void TTableBox::paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*)
{
    const QPalette& colors = FDiagram.palette();
    const QRect frame = boundingRect().toRect();
    const QRect title(0, 0, FWidth, FRowHeight);
    painter->setRenderHint(QPainter::Antialiasing, false);
    painter->setFont(FDiagram.font());
    painter->fillRect(frame, colors.base());
    painter->fillRect(title, isSelected() ? colors.highlight() : colors.mid());
    painter->setPen(colors.color(isSelected() ? QPalette::HighlightedText : QPalette::WindowText));
    DrawText(*painter, title.adjusted(Padding, 0, -Padding, 0), FSource.Title);

    for (int row = 0; row < ShownRows(); ++row)
        PaintColumn(*painter, FTopColumn + row);
    if (CanScroll()) {
        const qreal perColumn = qreal(ShownRows() * FRowHeight) / qreal(FSource.Columns.size());
        const QRectF thumb(FWidth - ScrollBarWidth, FRowHeight + FTopColumn * perColumn, ScrollBarWidth - 2,
                           std::max<qreal>(ShownRows() * perColumn, Padding));
        painter->fillRect(thumb, colors.mid());
    }
    QPen edge(isSelected() ? colors.highlight() : colors.mid(), 1);
    edge.setJoinStyle(Qt::MiterJoin);
    painter->setPen(edge);
    painter->drawRect(QRectF(frame).adjusted(0.5, 0.5, -0.5, -0.5));
}

void TTableBox::PaintColumn(QPainter& painter, int column) const
{
    const int top = (1 + column - FTopColumn) * FRowHeight;
    QStyleOptionButton tick;
    tick.palette = FDiagram.palette();
    tick.state = QStyle::State_Enabled | (FTicks[column] ? QStyle::State_On : QStyle::State_Off);
    tick.rect = QRect(0, top, FRowHeight, FRowHeight).adjusted(Padding, Padding, 1 - Padding, 1 - Padding);
    FDiagram.style()->drawPrimitive(QStyle::PE_IndicatorCheckBox, &tick, &painter);
    painter.setPen(tick.palette.color(QPalette::Text));
    DrawText(painter, QRect(FRowHeight + 1, top, FWidth - FRowHeight - ScrollBarWidth, FRowHeight),
             FSource.Columns[column]);
}
