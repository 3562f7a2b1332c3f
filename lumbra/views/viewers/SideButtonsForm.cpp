#include "lumbra/views/viewers/SideButtonsForm.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "platform/rtl/Localize.h"

#include <QBoxLayout>
#include <QScreen>

TSideButtonsForm::TSideButtonsForm(const QString& name, const QString& caption)
    : FRow(new QHBoxLayout), FButtons(new QVBoxLayout)
{
    SetName(name);
    SetCaption(caption);
    SetFrame(TFormFrame::Sizeable);
    SetPosition(TFormPosition::MainFormCenter);
    SetPersistPlacement(true);
    resize(QSize(ScaleValue(640), ScaleValue(480)).boundedTo(screen()->size() * 0.9));

    const IUxGuide& guide = GetUxGuide();
    const int horizontal = guide.GetSpacingDialogBoxMarginHorz();
    const int vertical = guide.GetSpacingDialogBoxMarginVert();
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addLayout(FRow, 1);
    FRow->setContentsMargins(horizontal, vertical, horizontal, vertical);
    FRow->setSpacing(horizontal);
    FRow->addLayout(FButtons);
    FButtons->setSpacing(guide.GetSpacingBetweenButtonsVert());
    FButtons->addStretch();
}

void TSideButtonsForm::SetMainControl(QWidget& control)
{
    FRow->insertWidget(0, &control, 1);
    control.setFocus();
}

TZentButton* TSideButtonsForm::AddButton(const char* caption, const char* hint, const std::function<void()>& onClick)
{
    auto* button = new TZentButton(Localize(caption), mrNone, this);
    button->SetHint(Localize(hint));
    if (onClick)
        button->OnClick = {this, [onClick](QObject*) { onClick(); }};
    FButtons->insertWidget(FButtons->count() - 1, button);
    return button;
}

TZentButton* TSideButtonsForm::AddOkAndCancel(const std::function<void()>& accept)
{
    TZentButton* ok = AddButton("OK", "Save changes and close", accept);
    ok->SetModalResult(mrOk);
    TZentButton* cancel = AddButton("Cancel", "Close without saving");
    cancel->SetModalResult(mrCancel);
    cancel->SetCancel(true);
    return ok;
}

void TSideButtonsForm::AddBelowButtons(QWidget& control)
{
    FButtons->addWidget(&control);
}

QSize TSideButtonsForm::SizeAround(QSize mainControl) const
{
    const int below = layout()->sizeHint().height() - FRow->sizeHint().height();
    const QSize beside(FRow->spacing() + FButtons->sizeHint().width(), below);
    return (mainControl.grownBy(FRow->contentsMargins()) + beside).expandedTo(layout()->minimumSize());
}

void TSideButtonsForm::Place()
{
    ensurePolished();
    const QSize least = layout()->minimumSize();
    setMinimumSize(std::max(least.width(), least.height() * 4 / 3), least.height());
    TViewForm::Place();
}
