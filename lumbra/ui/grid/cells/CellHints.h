#pragma once

#include "lumbra/ui/grid/cells/CellPainter.h"

/// Shows the whole text of a cell that is too small for it, once for each visit of the mouse, and for longer
/// the more there is to read. The grid owns it.
class TCellHints : public QObject {
    Q_OBJECT
public:
    TCellHints(TGridView& view, const TCellPainter& painter);

    bool Enabled = false;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void ShowHint(const QHelpEvent& request);

    TGridView& FView;
    const TCellPainter& FPainter;
    /// Of the cell whose hint has been shown, until the mouse leaves it.
    QRect FHintedRect;
};
