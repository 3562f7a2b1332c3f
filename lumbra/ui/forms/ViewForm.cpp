#include "lumbra/ui/forms/ViewForm.h"

#include "lumbra/core/ServiceLocator.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/StringList.h"

#include <QGuiApplication>
#include <QScreen>

std::optional<TWindowPlacement> FindStoredPlacement(const QString& formName)
{
    const auto settings = TryGetService<IPlacementSettings>();
    const QString text = settings ? settings->GetPlacements()->GetValue(formName) : QString();
    if (text.isEmpty())
        return std::nullopt;
    try {
        return TWindowPlacement::FromText(text);
    } catch (const Exception& failure) {
        TLogging::Log("Ignored the placement of " + formName, failure.Message());
        return std::nullopt;
    }
}

void TZentForm::DoClose()
{
    // Before OnClose, whose handler may free the form.
    const auto settings = FPersistPlacement && isVisible() ? TryGetService<IPlacementSettings>() : nullptr;
    if (settings && !GetName().isEmpty()) {
        const QRect normal = normalGeometry().isValid() ? normalGeometry() : geometry();
        settings->GetPlacements()->SetValue(GetName(), TWindowPlacement{normal, isMaximized()}.ToText());
    }
    TForm::DoClose();
}

void TZentForm::Place()
{
    const auto stored = FPersistPlacement ? FindStoredPlacement(GetName()) : std::nullopt;
    if (!stored) {
        TForm::Place();
        return;
    }
    QList<QRect> monitors;
    for (const QScreen* screen : QGuiApplication::screens())
        monitors.append(UsableArea(*screen));
    std::optional<QRect> target;
    if (const TForm* mainForm = MainForm(); mainForm && mainForm != this)
        target = UsableArea(*mainForm->screen());
    setGeometry(PlacedOnMonitor(stored->NormalGeometry, monitors, target));
    if (stored->Maximized)
        setWindowState(Qt::WindowMaximized);
}

TViewForm::TViewForm(QWidget* owner) : TZentForm(owner)
{
    const IUxGuide& guide = GetUxGuide();
    if (guide.GetMainForm()) {
        setFont(guide.GetMainFont());
        resize(50 * guide.GetHorzBaseUnits(), 5 * guide.GetVertBaseUnits());
    } else {
        const QSize whole = screen()->size();
        resize(whole.width() * 4 / 5, whole.height() * 4 / 5);
    }
    FDefaultSize = size();
    // The way out of grids and editors, which keep Tab for themselves.
    AddShortcut(Qt::Key_F6, [this] { focusNextChild(); });
    AddShortcut(Qt::SHIFT | Qt::Key_F6, [this] { focusPreviousChild(); });
}

void TViewForm::SetSelected(bool value)
{
    if (std::exchange(FSelected, value) != value)
        OnSelectedChanged(this);
}

void TViewForm::Execute(QObject*)
{
    const QPointer<TViewForm> self = this;
    ShowModal();
    if (self)
        deleteLater();
}

void TViewForm::Place()
{
    ensurePolished();
    if (size() == FDefaultSize)
        resize(size().expandedTo(sizeHint()));
    TZentForm::Place();
}

void TViewForm::changeEvent(QEvent* event)
{
    TZentForm::changeEvent(event);
    if (event->type() == QEvent::ActivationChange)
        Guard([this] { SetSelected(isActiveWindow()); });
}
