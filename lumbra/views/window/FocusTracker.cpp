#include "lumbra/views/window/FocusTracker.h"

#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/ui/grid/DBGrid.h"
#include "platform/rtl/Guard.h"
#include "platform/ui/Form.h"
#include "platform/ui/WindowMessages.h"

#include <QApplication>
#include <QMenuBar>

namespace {

using namespace std::chrono_literals;

/// Many people click twice more slowly than a double click allows, or look first at what they have clicked. Who types
/// down a column looks at his paper meanwhile.
constexpr auto SlowestNextInput = 4s;
/// From the last move of the mouse to its click.
constexpr auto SlowestClick = 1s;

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

std::chrono::milliseconds TFocusTracker::GetGridRest() const
{
    return FSinceInput.isValid() ? std::chrono::milliseconds(FSinceInput.elapsed()) : std::chrono::milliseconds::max();
}

/// Whoever clicks or types in a list goes by the rows as he has seen them: the next click must not hit another one in
/// the same place, nor the next value go into another one.
bool TFocusTracker::eventFilter(QObject* watched, QEvent* event)
{
    const auto isInGrid = [&] { return GridAround(qobject_cast<QWidget*>(watched)) != nullptr; };
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::KeyPress:
    case QEvent::InputMethod:
        if (isInGrid()) {
            FNextInput.setRemainingTime(SlowestNextInput);
            FSinceInput.start();
        }
        break;
    case QEvent::MouseMove:
        // Most controls hear of it only while a button is pressed, and the windows always.
        if (isInGrid() || watched->isWindowType())
            FNextInput = std::max(FNextInput, QDeadlineTimer(SlowestClick));
        break;
    case QEvent::Hide:
        // Rows that come back into view have yet to be looked at.
        if (qobject_cast<TZentDBGrid*>(watched)) {
            FNextInput = {};
            FSinceInput.invalidate();
        }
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
