#include "lumbra/ui/controls/ViewPanel.h"

#include "lumbra/ui/controls/Containers.h"
#include "platform/rtl/Guard.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QHeaderView>
#include <QLineEdit>
#include <QListView>
#include <QMenuBar>
#include <QPushButton>
#include <QRadioButton>
#include <QScrollArea>
#include <QTreeView>

#include <algorithm>

namespace {

template <class... Classes>
bool IsAnyOf(const QWidget* control)
{
    return (qobject_cast<const Classes*>(control) || ...);
}

} // namespace

bool IsInputControl(const QWidget* control)
{
    if (const auto* radioButton = qobject_cast<const QRadioButton*>(control))
        return radioButton->isChecked();
    // Text editors and grids stand in rooms after this one: they are the scroll areas that are nothing else.
    if (IsAnyOf<QAbstractScrollArea>(control))
        return !IsAnyOf<QListView, QTreeView, QHeaderView, QScrollArea>(control);
    return IsAnyOf<QLineEdit, QComboBox, QAbstractSpinBox, QCheckBox, QPushButton>(control);
}

TViewPanel::TViewPanel(QWidget* parent) : TControl(parent)
{
    setAutoFillBackground(true);
    ConnectGuarded(qApp, &QApplication::focusChanged, this,
                   [this](QWidget*, QWidget* focused) { FocusChanged(focused); });
}

TViewPanel::~TViewPanel()
{
    // The focus moves once more while the panel's children are being destroyed.
    disconnect(qApp, &QApplication::focusChanged, this, nullptr);
}

void TViewPanel::SetSelected(bool value)
{
    if (value == FSelected)
        return;
    FSelected = value;
    const QWidget* active = window()->focusWidget();
    // Qt's focus can stay on a control that has been hidden; and a user who is inside needs no bringing.
    const bool userIsBusy = active && active->isVisibleTo(window()) && (IsInputControl(active) || isAncestorOf(active));
    if (value && !userIsBusy)
        BringForward();
    OnSelectedChange(this);
}

void TViewPanel::setVisible(bool visible)
{
    const bool wasVisible = GetVisible();
    QWidget::setVisible(visible);
    if (visible && !wasVisible)
        Guard([this] { DoOnShow(); });
}

QWidget* TViewPanel::GetFirstInputControl() const
{
    QList<QWidget*> controls = findChildren<QWidget*>();
    controls.removeIf([this](const QWidget* control) {
        const bool canFocus = control->isEnabled() && control->focusPolicy() != Qt::NoFocus && !control->focusProxy() &&
                              isAncestorOf(control) && control->isVisibleTo(this);
        return !canFocus || !IsInputControl(control);
    });
    const auto first = std::ranges::min_element(controls, {}, [this](const QWidget* control) {
        const QPoint position = control->mapTo(this, QPoint());
        return std::pair(position.y(), position.x());
    });
    return first != controls.end() ? *first : nullptr;
}

void TViewPanel::FocusChanged(const QWidget* focused)
{
    // A menu, a dialog or another program takes the focus only for a while: the user hasn't left the view.
    if (!focused || focused->window() != window() || IsAnyOf<QMenuBar>(focused) || IsDestroying())
        return;
    const bool inside = isAncestorOf(focused);
    if (std::exchange(FHasFocus, inside) == inside)
        return;
    if (inside)
        DoEnter();
    else
        DoExit();
}

void TViewPanel::BringForward()
{
    for (QWidget* parent = parentWidget(); parent; parent = parent->parentWidget()) {
        if (auto* sheet = qobject_cast<TZentTabSheet*>(parent)) {
            sheet->GetPageControl().setCurrentWidget(sheet);
            if (sheet->GetPageControl().GetActivePage() != sheet)
                return;
        }
    }
    if (QWidget* first = GetFirstInputControl())
        first->setFocus();
}
