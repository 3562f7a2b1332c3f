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

/// Many people click twice more slowly than a double click allows, or look first at what they have clicked.
constexpr auto SlowestNextClick = 4s;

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
}

bool TFocusTracker::IsActive() const
{
    return FForm.isActiveWindow() && !IsInsideCommand();
}

bool TFocusTracker::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick)
        FNextClick.setRemainingTime(SlowestNextClick);
    return false;
}

/// A click that began on one row, to tick its box perhaps, must not end on another, nor must the next one hit another
/// in the same place.
bool TFocusTracker::IsEditingInGrid() const
{
    const TZentDBGrid* grid = GridAround(GetCurrentGrid());
    return GetIsGridEditing() || (grid && grid->IsEditorFocused()) || !FNextClick.hasExpired() ||
           QGuiApplication::mouseButtons() != Qt::NoButton;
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
    grid->GetView().viewport()->installEventFilter(this);
    OnEnterGrid(grid);
}
