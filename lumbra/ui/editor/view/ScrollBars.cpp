#include "lumbra/ui/editor/view/ScrollBars.h"

#include "lumbra/ui/editor/SynEdit.h"
#include "platform/rtl/Localize.h"

#include <QScrollBar>
#include <QToolTip>

namespace {

void Show(QScrollBar& bar, int position, int last, int page)
{
    bar.setRange(1, std::max(last, position));
    bar.setPageStep(std::max(page, 1));
    bar.setValue(position);
}

} // namespace

TEditorScrollBars::TEditorScrollBars(TCustomSynEdit& editor) : FEditor(editor)
{
    QObject::connect(editor.verticalScrollBar(), &QScrollBar::sliderReleased, &editor, [this] {
        if (FHint)
            FHint->hide();
    });
}

Qt::ScrollBarPolicy TEditorScrollBars::PolicyFor(Qt::Orientation orientation) const
{
    const bool isVertical = orientation == Qt::Vertical;
    const TScrollStyle style = FEditor.GetScrollBars();
    if ((style != ssBoth && style != (isVertical ? ssVertical : ssHorizontal)) ||
        (!isVertical && FEditor.GetWordWrap()))
        return Qt::ScrollBarAlwaysOff;
    const bool canScroll = (isVertical ? FEditor.GetView().LastTopLine() : FEditor.GetView().LastLeftChar()) > 1;
    return canScroll || !FEditor.HasOption(eoHideShowScrollbars) ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAlwaysOff;
}

bool TEditorScrollBars::ShowThoseNeeded()
{
    // Not left to Qt's "as needed", which acts later: the size of the window has to be known at once.
    const Qt::ScrollBarPolicy horizontal = PolicyFor(Qt::Horizontal);
    const Qt::ScrollBarPolicy vertical = PolicyFor(Qt::Vertical);
    if (horizontal == FEditor.horizontalScrollBarPolicy() && vertical == FEditor.verticalScrollBarPolicy())
        return false;
    FEditor.setHorizontalScrollBarPolicy(horizontal);
    FEditor.setVerticalScrollBarPolicy(vertical);
    return true;
}

void TEditorScrollBars::ShowPosition()
{
    const TEditorViewport& view = FEditor.GetView();
    const int rowsPerPage = view.LinesInWindow() / (FEditor.HasOption(eoHalfPageScroll) ? 2 : 1);
    Show(*FEditor.horizontalScrollBar(), FEditor.GetLeftChar(), view.LastLeftChar(), view.CharsInWindow());
    Show(*FEditor.verticalScrollBar(), FEditor.GetTopLine(), view.LastTopLine(), rowsPerPage);
}

void TEditorScrollBars::Moved(Qt::Orientation orientation)
{
    if (orientation == Qt::Horizontal) {
        FEditor.SetLeftChar(FEditor.horizontalScrollBar()->value());
    } else {
        FEditor.SetTopLine(FEditor.verticalScrollBar()->value());
        if (FEditor.verticalScrollBar()->isSliderDown() && FEditor.HasOption(eoShowScrollHint))
            ShowHint();
    }
    FEditor.SetFocus();
    FEditor.OnScroll(&FEditor, orientation);
}

bool TEditorScrollBars::IsThumbHeld() const
{
    return FEditor.horizontalScrollBar()->isSliderDown() || FEditor.verticalScrollBar()->isSliderDown();
}

QString TEditorScrollBars::HintText() const
{
    const int topLine = FEditor.RowToLine(FEditor.GetTopLine());
    if (FEditor.GetScrollHintFormat() == shfTopLineOnly)
        return Localize("Top Line: %d", topLine);
    const int bottomRow = std::min(FEditor.GetTopLine() + FEditor.GetLinesInWindow(), FEditor.GetDisplayLineCount());
    return Localize("%d - %d", topLine, FEditor.RowToLine(bottomRow));
}

void TEditorScrollBars::ShowHint()
{
    constexpr int padding = 2;
    constexpr QPoint fromCorner(-4, 10);
    if (!FHint) {
        FHint = new QLabel(&FEditor, Qt::ToolTip);
        FHint->setFrameShape(QFrame::Box);
        FHint->setMargin(padding);
        FHint->setBackgroundRole(QPalette::ToolTipBase);
        FHint->setForegroundRole(QPalette::ToolTipText);
    }
    QPalette palette = QToolTip::palette();
    if (FEditor.GetScrollHintColor() != clNone)
        palette.setColor(QPalette::ToolTipBase, ToQColor(FEditor.GetScrollHintColor()));
    FHint->setPalette(palette);
    FHint->setText(HintText());
    FHint->adjustSize();

    const QWidget& window = *FEditor.viewport();
    QPoint place = QPoint(window.width() - FHint->width(), 0) + fromCorner;
    if (FEditor.HasOption(eoScrollHintFollows))
        place.setY(
            int(qint64(window.height() - FHint->height()) * FEditor.GetTopLine() / FEditor.GetView().LastTopLine()));
    FHint->move(window.mapToGlobal(place));
    FHint->show();
}
