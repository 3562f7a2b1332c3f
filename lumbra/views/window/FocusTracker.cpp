#include "lumbra/views/window/FocusTracker.h"

#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/ui/grid/DBGrid.h"
#include "platform/rtl/Guard.h"
#include "platform/ui/Form.h"
#include "platform/ui/WindowMessages.h"

#include <QApplication>
#include <QInputMethodEvent>
#include <QMenuBar>

namespace {

using namespace std::chrono_literals;

constexpr auto SlowestNextInput = 3s;

TZentDBGrid* GridAround(QWidget* control)
{
    while (control && !qobject_cast<TZentDBGrid*>(control))
        control = control->parentWidget();
    return static_cast<TZentDBGrid*>(control);
}

} // namespace

TFocusTracker::TFocusTracker(const TForm& form) : FForm(form)
{
    ConnectGuarded(qApp, &QApplication::focusChanged, this,
                   [this](QWidget*, QWidget* focused) { FocusChanged(focused); });
    // The mouse comes to grids that never had the focus.
    qApp->installEventFilter(this);
}

bool TFocusTracker::IsActive() const
{
    return FForm.isActiveWindow() && !IsInsideCommand();
}

/// Whoever clicks or types in a list goes by the rows as he has seen them: the next click must not hit another one in
/// the same place, nor the next value go into another one.
bool TFocusTracker::eventFilter(QObject* watched, QEvent* event)
{
    const auto isInGrid = [&] { return GridAround(qobject_cast<QWidget*>(watched)) != nullptr; };
    switch (event->type()) {
    case QEvent::InputMethod:
        // Some input methods send an empty one with each focus.
        if (const auto& composed = static_cast<const QInputMethodEvent&>(*event);
            composed.preeditString().isEmpty() && composed.commitString().isEmpty())
            break;
        [[fallthrough]];
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::KeyPress:
    case QEvent::MouseMove:
        // Most controls hear of the mouse only while a button is pressed, and the windows always.
        if (isInGrid() || (event->type() == QEvent::MouseMove && watched->isWindowType()))
            FNextInput.setRemainingTime(SlowestNextInput);
        break;
    case QEvent::Show:
        // Rows that come into view have yet to be looked at.
        if (qobject_cast<TZentDBGrid*>(watched))
            FNextInput = {};
        break;
    default: break;
    }
    return false;
}

/// A click that began on one row, to tick its box perhaps, must not end on another.
bool TFocusTracker::IsEditingInGrid() const
{
    const TZentDBGrid* grid = GridAround(GetCurrentGrid());
    return GetIsGridEditing() || (grid && grid->IsEditorFocused()) || QGuiApplication::mouseButtons() != Qt::NoButton;
}

void TFocusTracker::FocusChanged(QWidget* focused)
{
    if (!focused || focused->window() != &FForm || qobject_cast<QMenuBar*>(focused))
        return;
    TZentDBGrid* grid = GridAround(focused);
    if (grid && grid->IsDestroying())
        grid = nullptr;
    SetActiveControl(focused);
    SetIsGridEditing(grid && focused != &grid->GetView());
    FollowGrid(grid);
    SetCurrentDataSet(grid ? grid->GetDataSet() : nullptr);
}

void TFocusTracker::FollowGrid(TZentDBGrid* grid)
{
    if (grid == GetCurrentGrid())
        return;
    if (GetCurrentGrid())
        PropertyBinding().Remove(GetCurrentGrid(), "SelectedField", this, "CurrentField");
    SetCurrentField(nullptr);
    SetCurrentGrid(grid);
    if (!grid)
        return;
    PropertyBinding().Add(grid, "SelectedField", this, "CurrentField", "OnSelectedFieldChange");
    OnEnterGrid(grid);
}
