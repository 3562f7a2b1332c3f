#include "lumbra/ui/forms/MemoMessage.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "platform/rtl/Localize.h"

#include <QBoxLayout>

TfrmMemoMessage::TfrmMemoMessage(const QString& caption, const QString& title, const QString& message)
    : TMessageWindow(caption), FTitle(new TZentLabel(title, this)), FMessage(new TZentMemo(this))
{
    const IUxGuide& guide = GetUxGuide();
    SetFrame(TFormFrame::Sizeable);
    SetPosition(TFormPosition::MainFormCenter);
    resize(90 * guide.GetHorzBaseUnits(), 22 * guide.GetVertBaseUnits());

    FTitle->SetName("lblTitle");
    FTitle->setWordWrap(true);
    FMessage->SetName("mmoMessage");
    FMessage->setReadOnly(true);
    FMessage->SetWordWrap(false);
    FMessage->SetText(message);
    FMessage->setFocus();
    Content().setSpacing(guide.GetSpacingTextLabelVert());
    Content().addWidget(FTitle);
    Content().addWidget(FMessage, 1);

    TZentButton* close = AddButton(Localize("Close"), mrOk);
    close->SetName("btnClose");
    close->SetDefault(true);
    close->SetCancel(true);
}

QString TfrmMemoMessage::GetTitle() const
{
    return FTitle->text();
}

QString TfrmMemoMessage::GetMessage() const
{
    return FMessage->GetText();
}

void ShowMemoMessage(const QString& caption, const QString& title, const QString& message)
{
    TfrmMemoMessage(caption, title, message).ShowModal();
}
