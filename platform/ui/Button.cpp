#include "platform/ui/Button.h"

#include "platform/rtl/Guard.h"
#include "platform/ui/Form.h"

TButton::TButton(QWidget* parent) : TControl(parent)
{
    setAutoDefault(false);
    ConnectGuarded(this, &QPushButton::clicked, this, [this] { Clicked(); });
}

void TButton::SetDefault(bool value)
{
    FDefault = value;
    setDefault(value);
}

void TButton::SetAction(QAction& action)
{
    if (FAction)
        disconnect(FAction, nullptr, this, nullptr);
    FAction = &action;
    ConnectGuarded(&action, &QAction::changed, this, [this] { FollowAction(); });
    FollowAction();
}

void TButton::FollowAction()
{
    SetCaption(FAction->text());
    setIcon(FAction->icon());
    setToolTip(FAction->toolTip());
    setEnabled(FAction->isEnabled());
    // Showing a button that has no parent yet would open it as a window.
    if (!FAction->isVisible() || parentWidget())
        setVisible(FAction->isVisible());
}

void TButton::Clicked()
{
    const QPointer<TForm> form = TForm::Of(this);
    const TModalResult result = FModalResult;
    const QPointer<QAction> action = FAction;
    OnClick(this);
    if (action)
        action->trigger();
    if (form && result != mrNone)
        form->SetModalResult(result);
}
