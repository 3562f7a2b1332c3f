#include "platform/ui/Bars.h"

#include "platform/rtl/Guard.h"
#include "platform/ui/Form.h"

#include <QAbstractScrollArea>
#include <QActionEvent>
#include <QVBoxLayout>

#include <algorithm>

namespace {

/// Menus are windows of their own, and windows don't follow their parent's font. This runs whenever a menu opens,
/// because menus are filled, and recent files added, long after the font was set.
void PassFontToMenus(const QWidget& holder)
{
    for (const QAction* action : holder.actions()) {
        if (QMenu* menu = action->menu()) {
            menu->setFont(holder.font());
            PassFontToMenus(*menu);
        }
    }
}

} // namespace

TAction::TAction(QObject* owner) : TAnnouncing(owner)
{
    ConnectGuarded(this, &QAction::triggered, this, [this] { OnExecute(this); });
}

void TAction::SetHint(const QString& value)
{
    FHint = value;
    setToolTip(PlainToolTip(StripAccelerators(value)));
}

void TAction::SetEnabled(bool value)
{
    FEnabled = value;
    setEnabled(value);
}

TPopupMenu::TPopupMenu(QWidget* owner) : TControl(owner)
{
    connect(this, &QMenu::aboutToShow, this, [this] { PassFontToMenus(*this); });
}

void TPopupMenu::AttachTo(QWidget& control)
{
    control.setContextMenuPolicy(Qt::CustomContextMenu);
    connect(&control, &QWidget::customContextMenuRequested, this, [this, &control](QPoint position) {
        // Trees, grids and editors count from their viewport.
        const auto* scrollArea = qobject_cast<QAbstractScrollArea*>(&control);
        popup((scrollArea ? scrollArea->viewport() : &control)->mapToGlobal(position));
    });
}

void TMainMenuBar::actionEvent(QActionEvent* event)
{
    QMenuBar::actionEvent(event);
    if (const QMenu* menu = event->type() == QEvent::ActionAdded ? event->action()->menu() : nullptr)
        connect(menu, &QMenu::aboutToShow, this, [this] { PassFontToMenus(*this); });
}

TToolBar::TToolBar(int row, QWidget* owner) : TControl(owner), FRow(row)
{
    setMovable(false);
    setFloatable(false);
}

void TToolBar::AddStretch()
{
    auto* stretch = new QWidget(this);
    stretch->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    addWidget(stretch);
}

TBarManager::TBarManager(TForm& form) : TControl(&form)
{
    setWindowFlags(Qt::Widget);
    setObjectName("BarManager");
    setIconSize({SmallIconSide, SmallIconSide});
    setMenuBar(new TMainMenuBar(this));
    menuBar()->setObjectName("bar_MainMenu");
    auto* layout = new QVBoxLayout(&form);
    layout->setContentsMargins({});
    layout->addWidget(this);
}

void TBarManager::SetLargeIcons(bool value)
{
    if (value == GetLargeIcons())
        return;
    const int side = value ? LargeIconSide : SmallIconSide;
    setIconSize({side, side});
    OnLargeIconsChange(this);
}

TToolBar* TBarManager::AddToolBar(const QString& name, const QString& caption, int row)
{
    auto* added = new TToolBar(row, this);
    added->SetName(name);
    added->setWindowTitle(caption);

    // Qt knows no row numbers, only bars in order with breaks between them. Adding a bar again moves it to the end.
    const QList<TToolBar*> bars = ToolBars();
    for (TToolBar* bar : bars)
        removeToolBarBreak(bar);
    int lastRow = bars.first()->GetRow();
    for (TToolBar* bar : bars) {
        if (std::exchange(lastRow, bar->GetRow()) != bar->GetRow())
            addToolBarBreak();
        addToolBar(bar);
    }
    return added;
}

QList<TToolBar*> TBarManager::ToolBars() const
{
    QList<TToolBar*> bars = findChildren<TToolBar*>(Qt::FindDirectChildrenOnly);
    std::ranges::stable_sort(bars, {}, &TToolBar::GetRow);
    return bars;
}

TToolBar* TBarManager::FindToolBar(const QString& name) const
{
    return findChild<TToolBar*>(name, Qt::FindDirectChildrenOnly);
}
