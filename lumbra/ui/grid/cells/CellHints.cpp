#include "lumbra/ui/grid/cells/CellHints.h"

#include "lumbra/ui/grid/cells/CellText.h"
#include "platform/rtl/Guard.h"
#include "platform/ui/Control.h"

#include <QHelpEvent>
#include <QToolTip>

TCellHints::TCellHints(TGridView& view, const TCellPainter& painter) : FView(view), FPainter(painter)
{
    FView.viewport()->installEventFilter(this);
}

bool TCellHints::eventFilter(QObject*, QEvent* event)
{
    const QEvent::Type type = event->type();
    if (type == QEvent::Leave || type == QEvent::Wheel ||
        (type == QEvent::MouseMove && !FHintedRect.contains(static_cast<QMouseEvent*>(event)->pos())))
        FHintedRect = {};
    if (type != QEvent::ToolTip)
        return false;
    if (Enabled && FHintedRect.isNull())
        Guard([&] { ShowHint(*static_cast<QHelpEvent*>(event)); });
    return true;
}

void TCellHints::ShowHint(const QHelpEvent& request)
{
    constexpr qsizetype MostCharacters = 4000;
    constexpr int HidePauseMs = 2500;
    constexpr int MsPerCharacter = 100;

    const QModelIndex cell = FView.indexAt(request.pos());
    const QString text = FPainter.GetValueText(cell).left(MostCharacters);
    if (text.isEmpty() || FPainter.TextFits(cell))
        return;
    FHintedRect = FView.visualRect(cell);
    QToolTip::showText(request.globalPos(), PlainToolTip(WrapHintText(text)), FView.viewport(), FHintedRect,
                       std::clamp(MsPerCharacter * int(text.size()), HidePauseMs, 10 * HidePauseMs));
}
