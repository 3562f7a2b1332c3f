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

void TButton::Clicked()
{
    const QPointer<TForm> form = TForm::Of(this);
    const TModalResult result = FModalResult;
    OnClick(this);
    if (form && result != mrNone)
        form->SetModalResult(result);
}
