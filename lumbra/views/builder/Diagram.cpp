#include "lumbra/views/builder/Diagram.h"

#include "lumbra/views/common/Hint.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QMouseEvent>

#include <algorithm>

namespace {

constexpr int Border = 16;
constexpr int Gap = 48;
/// How far a line runs straight out of its box.
constexpr qreal Stub = 14;
constexpr qreal LineWidth = 1.5;
constexpr qreal LineReach = 10;
constexpr qreal EndRadius = 3.5;
constexpr int WheelUnitsPerRow = 40;

} // namespace

TQueryDiagram::TQueryDiagram(QWidget* parent) : TControl(parent)
{
    setScene(new QGraphicsScene(this));
    setAlignment(Qt::AlignLeft | Qt::AlignTop);
    // The lines are no items, and follow every box.
    setViewportUpdateMode(FullViewportUpdate);
    setRenderHint(QPainter::Antialiasing);
}

void TQueryDiagram::ShowDesign(const TQueryDesign& design, const QList<QPoint>& positions)
{
    FDrag.reset();
    FJoins = design.Joins();
    while (FBoxes.size() > design.Sources().size())
        delete FBoxes.takeLast();
    for (int source = 0; source < design.Sources().size(); ++source) {
        if (source == FBoxes.size())
            scene()->addItem(FBoxes.emplaceBack(new TTableBox(*this)));
        TTableBox& box = *FBoxes[source];
        box.ShowSource(design, source);
        box.setPos(source < positions.size() ? positions[source] : FreePlace(box, FBoxes.first(source)));
    }
    FitScene();
}

QPoint TQueryDiagram::FreePlace(const TTableBox& box, const QList<TTableBox*>& placed) const
{
    for (QPoint place(Border, Border);; place.rx() += Border) {
        if (place.x() > Border && place.x() + box.boundingRect().width() > viewport()->width())
            place = {Border, place.y() + Border};
        const QRectF room = box.boundingRect().translated(place).adjusted(-Gap, -Border, Gap, Border);
        if (std::ranges::none_of(placed,
                                 [&](const auto* other) { return other->sceneBoundingRect().intersects(room); }))
            return place;
    }
}

void TQueryDiagram::FitScene()
{
    setSceneRect(QRectF(QPointF(), scene()->itemsBoundingRect().bottomRight() + QPointF(Border, Border)));
    viewport()->update();
}

QList<QPoint> TQueryDiagram::Positions() const
{
    QList<QPoint> positions;
    for (const TTableBox* box : FBoxes)
        positions.append(box->pos().toPoint());
    return positions;
}

QPainterPath TQueryDiagram::LineOf(int join) const
{
    const auto endAt = [this](const TQueryColumn& column, const TQueryColumn& other) {
        const QRectF box = FBoxes[column.Source]->sceneBoundingRect();
        const bool leftwards = FBoxes[other.Source]->sceneBoundingRect().right() < box.left();
        const QPointF edge(leftwards ? box.left() : box.right(),
                           box.top() + FBoxes[column.Source]->LevelOf(column.Column));
        return QLineF(edge, edge + QPointF(leftwards ? -Stub : Stub, 0));
    };
    const QLineF from = endAt(FJoins[join].From, FJoins[join].To);
    const QLineF to = endAt(FJoins[join].To, FJoins[join].From);
    QPainterPath line;
    line.addPolygon(QPolygonF({from.p1(), from.p2(), to.p2(), to.p1()}));
    return line;
}

std::optional<int> TQueryDiagram::JoinAt(QPoint point) const
{
    const QPainterPathStroker reach(QPen(QBrush(), LineReach));
    for (int join = 0; join < FJoins.size() && SourceAt(point) < 0; ++join) {
        if (reach.createStroke(LineOf(join)).contains(mapToScene(point)))
            return join;
    }
    return std::nullopt;
}

std::optional<int> TQueryDiagram::SelectedSource() const
{
    const auto selected = std::ranges::find_if(FBoxes, &TTableBox::isSelected);
    return selected != FBoxes.end() ? std::optional(int(selected - FBoxes.begin())) : std::nullopt;
}

void TQueryDiagram::SelectNext(int step)
{
    const int from = SelectedSource().value_or(step > 0 ? -1 : 0);
    TTableBox* next = FBoxes[(from + step + FBoxes.size()) % FBoxes.size()];
    scene()->clearSelection();
    next->setSelected(true);
    ensureVisible(next, 0, 0);
}

int TQueryDiagram::SourceAt(QPoint point) const
{
    return int(FBoxes.indexOf(static_cast<TTableBox*>(itemAt(point))));
}

void TQueryDiagram::mousePressEvent(QMouseEvent* event)
{
    const int source = SourceAt(event->pos());
    scene()->clearSelection();
    if (source < 0)
        return;
    TTableBox& box = *FBoxes[source];
    box.setSelected(true);
    if (event->button() != Qt::LeftButton)
        return;

    const QPointF grip = InBox(source, event->pos());
    const std::optional<QString> column = box.ColumnAt(grip);
    if (column && box.IsOnTick(grip)) {
        Guard([&] { OnTick({source, *column}); });
        return;
    }
    const auto kind = column ? TDrag::Joining : box.IsOnScrollBar(grip) ? TDrag::Scrolling : TDrag::Moving;
    FDrag = TDrag{kind, source, grip, column.value_or(QString()), {}};
    mouseMoveEvent(event);
}

void TQueryDiagram::mouseMoveEvent(QMouseEvent* event)
{
    if (!FDrag)
        return;
    TTableBox& box = *FBoxes[FDrag->Source];
    FDrag->Cursor = mapToScene(event->pos());
    const QPoint place = (FDrag->Cursor - FDrag->Grip).toPoint();
    if (FDrag->Kind == TDrag::Moving)
        box.setPos(std::max(place.x(), 0), std::max(place.y(), 0));
    else if (FDrag->Kind == TDrag::Scrolling)
        box.ScrollTo(InBox(FDrag->Source, event->pos()));
    viewport()->update();
}

void TQueryDiagram::mouseReleaseEvent(QMouseEvent* event)
{
    const std::optional<TDrag> drag = std::exchange(FDrag, std::nullopt);
    const int target = SourceAt(event->pos());
    const auto column = target >= 0 ? FBoxes[target]->ColumnAt(InBox(target, event->pos())) : std::nullopt;
    FitScene();
    Guard([&] {
        if (drag && drag->Kind == TDrag::Moving)
            OnMoved();
        else if (drag && drag->Kind == TDrag::Joining && column && target != drag->Source)
            OnJoin({drag->Source, drag->Column}, {target, *column});
    });
}

void TQueryDiagram::wheelEvent(QWheelEvent* event)
{
    const int source = SourceAt(event->position().toPoint());
    if (source < 0 || !FBoxes[source]->CanScroll())
        return QGraphicsView::wheelEvent(event);
    FWheelUnits += event->angleDelta().y();
    FBoxes[source]->ScrollBy(-FWheelUnits / WheelUnitsPerRow);
    FWheelUnits %= WheelUnitsPerRow;
}

void TQueryDiagram::keyPressEvent(QKeyEvent* event)
{
    const std::optional<int> selected = SelectedSource();
    if (event->key() == Qt::Key_Delete && selected)
        Guard([&] { OnDelete(*selected); });
    else if ((event->key() == Qt::Key_Left || event->key() == Qt::Key_Right) && !FBoxes.isEmpty())
        SelectNext(event->key() == Qt::Key_Left ? -1 : 1);
    else
        QGraphicsView::keyPressEvent(event);
}

void TQueryDiagram::changeEvent(QEvent* event)
{
    QGraphicsView::changeEvent(event);
    if (event->type() != QEvent::FontChange || FBoxes.isEmpty())
        return;
    std::ranges::for_each(FBoxes, &TTableBox::Measure);
    FitScene();
}

void TQueryDiagram::paintEvent(QPaintEvent* event)
{
    QGraphicsView::paintEvent(event);
    if (!FBoxes.isEmpty())
        return;
    QPainter painter(viewport());
    Guard([&] {
        PaintHint(painter, *viewport(),
                  Localize("Double-click a table or a view on the right to add it.\n"
                           "Tick its columns, and drag one column onto another to join them.\n"
                           "Right-click to build the SQL."));
    });
}

/// The optional side of a left join has a hollow end, and its line is dashed.
void TQueryDiagram::drawBackground(QPainter* painter, const QRectF& area)
{
    const QBrush ink = palette().windowText();
    painter->fillRect(area, palette().window());
    for (int join = 0; join < FJoins.size(); ++join) {
        const bool isLeft = FJoins[join].Kind == TJoinKind::Left;
        const QPainterPath line = LineOf(join);
        painter->strokePath(line, QPen(ink, LineWidth, isLeft ? Qt::DashLine : Qt::SolidLine));
        painter->setPen(QPen(ink, LineWidth));
        painter->setBrush(ink);
        painter->drawEllipse(line.pointAtPercent(line.percentAtLength(EndRadius)), EndRadius, EndRadius);
        painter->setBrush(isLeft ? palette().window() : ink);
        painter->drawEllipse(line.pointAtPercent(1 - line.percentAtLength(EndRadius)), EndRadius, EndRadius);
    }
}

void TQueryDiagram::drawForeground(QPainter* painter, const QRectF&)
{
    if (!FDrag || FDrag->Kind != TDrag::Joining)
        return;
    painter->setPen(QPen(palette().highlight(), LineWidth));
    painter->drawLine(FBoxes[FDrag->Source]->mapToScene(FDrag->Grip), FDrag->Cursor);
}
