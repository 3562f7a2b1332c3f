#include "lumbra/ui/forms/DialogForm.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "platform/rtl/Localize.h"

#include <QBoxLayout>

TDialogForm::TDialogForm(const QString& caption, QWidget* owner)
    : TViewForm(owner), FContent(new QVBoxLayout), FButtonRow(new QHBoxLayout)
{
    SetCaption(caption);
    SetFrame(TFormFrame::Dialog);
    // Not the default size of a view, which is most of the screen while there is no main form yet.
    resize(1, 1);

    const IUxGuide& guide = GetUxGuide();
    const int horizontal = guide.GetSpacingDialogBoxMarginHorz();
    const int vertical = guide.GetSpacingDialogBoxMarginVert();
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(horizontal, vertical, horizontal, vertical);
    rows->setSpacing(guide.GetSpacingTextParagraphVert());
    rows->addLayout(FContent, 1);
    rows->addLayout(FButtonRow);
    FContent->setSpacing(guide.GetSpacingUnrelatedControlsVert());
    FButtonRow->setSpacing(guide.GetSpacingBetweenButtonsHorz());
    FButtonRow->addStretch();
}

TZentButton* TDialogForm::AddButton(const QString& caption, TModalResult result)
{
    auto* button = new TZentButton(caption, result, this);
    FButtonRow->addWidget(button);
    return button;
}

void TDialogForm::AddOkAndCancel()
{
    AddButton(Localize("OK"), mrOk)->SetDefault(true);
    AddButton(Localize("Cancel"), mrCancel)->SetCancel(true);
}

void TDialogForm::Place()
{
    ensurePolished();
    resize(size().expandedTo(sizeHint()));
    TViewForm::Place();
    // Window managers offer to maximize whatever can be sized, whichever buttons it asks for.
    if (!windowFlags().testFlag(Qt::WindowMaximizeButtonHint))
        setFixedSize(size());
}
