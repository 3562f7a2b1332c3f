#include "lumbra/shell/tools/ToolDialogs.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/forms/DialogForm.h"
#include "platform/rtl/Localize.h"

#include <QBoxLayout>

TZentButton* CreateBrowseButton(QWidget* parent, const TNotifyEvent& onClick)
{
    auto* button = new TZentButton(parent);
    button->SetName("btnFileName");
    button->SetCaption("...");
    const int side = GetUxGuide().GetCommandButtonHeight();
    button->setFixedSize(side, side);
    button->OnClick = onClick;
    return button;
}

TZentButton* AddStartButton(TDialogForm& form, const TNotifyEvent& onClick)
{
    auto* button = new TZentButton(Localize("Start"), mrNone, &form);
    button->SetName("btnStart");
    button->OnClick = onClick;
    form.ButtonRow().insertWidget(0, button);
    return button;
}

TZentButton* AddCloseButton(TDialogForm& form)
{
    TZentButton* button = form.AddButton(Localize("Close"), mrOk);
    button->SetName("btnClose");
    button->SetCancel(true);
    return button;
}
