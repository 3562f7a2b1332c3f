#include "lumbra/ui/objecteditor/layout/ViewControls.h"

#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/ui/controls/Containers.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "platform/rtl/Guard.h"

#include <QBoxLayout>
#include <QKeyEvent>

TObjectViewPanel::TObjectViewPanel(QWidget& container) : TViewPanel(&container)
{
    // Until it is complete, so that no control is laid out on its own.
    hide();
    FillParent(*this);
}

void TObjectViewPanel::FocusFirstControl()
{
    if (QWidget* first = isVisible() ? GetFirstInputControl() : nullptr)
        first->setFocus(Qt::TabFocusReason);
}

void TObjectViewPanel::keyPressEvent(QKeyEvent* event)
{
    if (!event->matches(QKeySequence::Cancel) || !OnEscape)
        return TViewPanel::keyPressEvent(event);
    // A list closes before its key press is delivered, which then arrives here all the same.
    for (TZentCustomComboBox* box : findChildren<TZentCustomComboBox*>()) {
        if (box->IsDroppedDown())
            return box->CloseUp();
    }
    Guard([this] { OnEscape(this); });
}

void TObjectViewPanel::showEvent(QShowEvent* event)
{
    TViewPanel::showEvent(event);
    if (parentWidget()->isWindow() && !event->spontaneous())
        Guard([this] { FocusFirstControl(); });
}

TPageList::TPageList(const QStringList& pages, QWidget* parent) : TZentTreeList(parent)
{
    setHeaderHidden(true);
    setRootIsDecorated(false);
    for (const QString& page : pages)
        addTopLevelItem(new QTreeWidgetItem({page}));
    SetItemIndex(0);
    SetWidth(std::max(GetUxGuide().GetCommandButtonWidth() * 3 / 2, TPageList::minimumSizeHint().width()));
    PropertyBinding().Persist(this, "Width", "ObjectEditorListWidth", "OnDragged");
}

QSize TPageList::minimumSizeHint() const
{
    // By the font: Qt measures only rows that it has laid out, which a hidden list has not.
    int widest = 0;
    for (int index = 0; index < topLevelItemCount(); ++index)
        widest = std::max(widest, fontMetrics().horizontalAdvance(topLevelItem(index)->text(0) + "WW"));
    return {widest, TZentTreeList::minimumSizeHint().height()};
}

TPageBox::TPageBox(QWidget* parent) : QScrollArea(parent)
{
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus);
    setWidgetResizable(true);
    auto* content = new QWidget;
    FGroups = new QVBoxLayout(content);
    FGroups->addStretch(1);
    setWidget(content);
    // The tab sheet shows through.
    content->setAutoFillBackground(false);
    viewport()->setAutoFillBackground(false);
}

void TPageBox::AddGroup(QWidget& group, bool alignToClient)
{
    FGroups->insertWidget(FGroups->count() - 1, &group, alignToClient ? 1 : 0);
    if (alignToClient)
        FGroups->setStretch(FGroups->count() - 1, 0);
}

QSize TPageBox::sizeHint() const
{
    const int roomForEdits = (EditLetters - LeastEditLetters) * GetUxGuide().GetHorzBaseUnits();
    return widget()->sizeHint().expandedTo({widget()->minimumSizeHint().width() + roomForEdits, 0});
}
