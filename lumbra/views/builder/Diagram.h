#pragma once

#include "lumbra/views/builder/TableBox.h"
#include "platform/ui/Control.h"

#include <QGraphicsView>

/// The boxes and lines of a query. It moves and scrolls boxes by itself; every other wish of the user is an event,
/// after which its owner shows it the changed query. Main thread only.
class TQueryDiagram : public TControl<QGraphicsView> {
    Q_OBJECT
    PUBLISHED_CONTROL
public:
    explicit TQueryDiagram(QWidget* parent);

    TMethodOf<const TQueryColumn&> OnTick;
    TMethodOf<const TQueryColumn&, const TQueryColumn&> OnJoin;
    /// With the number of the source.
    TMethodOf<int> OnDelete;
    TMethodOf<> OnMoved;

    /// A source without a position gets a free place.
    void ShowDesign(const TQueryDesign& design, const QList<QPoint>& positions);
    QList<QPoint> Positions() const;
    const QList<TTableBox*>& Boxes() const { return FBoxes; }
    /// In the scene.
    QPainterPath LineOf(int join) const;
    /// At a point of the viewport.
    std::optional<int> JoinAt(QPoint point) const;
    std::optional<int> SelectedSource() const;

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override { mousePressEvent(event); }
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void changeEvent(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void drawBackground(QPainter* painter, const QRectF& area) override;
    void drawForeground(QPainter* painter, const QRectF&) override;

private:
    /// What the left button is doing.
    struct TDrag {
        enum { Moving, Scrolling, Joining } Kind;
        int Source;
        /// Where the box was grabbed, in its own coordinates.
        QPointF Grip;
        QString Column;
        QPointF Cursor;
    };

    /// -1 for none.
    int SourceAt(QPoint point) const;
    QPointF InBox(int source, QPoint point) const { return FBoxes[source]->mapFromScene(mapToScene(point)); }
    QPoint FreePlace(const TTableBox& box, const QList<TTableBox*>& placed) const;
    void FitScene();
    /// The box that many places behind the selected one, in a circle.
    void SelectNext(int step);

    QList<TTableBox*> FBoxes;
    QList<TQueryJoin> FJoins;
    std::optional<TDrag> FDrag;
    /// What a touchpad has scrolled beyond whole rows.
    int FWheelUnits = 0;
};
