#include "lumbra/shell/dialogs/PasswordInput.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "platform/rtl/Localize.h"

#include <QBoxLayout>
#include <QFormLayout>

TfrmPasswordInput::TfrmPasswordInput(const QString& caption, const QString& prompt, const QString& confirmPrompt,
                                     TPasswordConfirmation confirm)
    : TDialogForm(caption)
{
    SetPosition(TFormPosition::MainFormCenter);
    auto* rows = new QFormLayout;
    rows->setHorizontalSpacing(GetUxGuide().GetSpacingTextLabelHorz());
    Content().addLayout(rows);
    FValue = AddEdit(*rows, "edValue", prompt);
    if (confirm == TPasswordConfirmation::TypeTwice)
        FConfirmValue = AddEdit(*rows, "edConfirmValue", confirmPrompt);

    auto* showChars = new TZentCheckBox(Localize("Show characters"), this);
    showChars->OnClick = [this, showChars](QObject*) {
        for (TZentEdit* edit : findChildren<TZentEdit*>())
            edit->setEchoMode(showChars->isChecked() ? QLineEdit::Normal : QLineEdit::Password);
    };
    ButtonRow().insertWidget(0, showChars);

    FOK = AddButton(Localize("OK"), mrOk);
    FOK->SetDefault(true);
    AddButton(Localize("Cancel"), mrCancel)->SetCancel(true);
    FValue->setFocus();
}

QString TfrmPasswordInput::GetValue() const
{
    return FValue->text();
}

TZentEdit* TfrmPasswordInput::AddEdit(QFormLayout& rows, const QString& name, const QString& prompt)
{
    constexpr int LeastLetters = 25;
    auto* edit = new TZentEdit(this);
    edit->SetName(name);
    edit->setEchoMode(QLineEdit::Password);
    edit->setMinimumWidth(LeastLetters * GetUxGuide().GetHorzBaseUnits());
    edit->OnChange = {this, &TfrmPasswordInput::ValueChanged};
    rows.addRow(new TZentLabel(prompt, this), edit);
    return edit;
}

void TfrmPasswordInput::ValueChanged(QObject*)
{
    FOK->setEnabled(!FConfirmValue || FConfirmValue->text() == FValue->text());
}

std::optional<QString> InputPassword(const QString& caption, const QString& prompt, const QString& confirmPrompt,
                                     TPasswordConfirmation confirm)
{
    TfrmPasswordInput form(caption, prompt, confirmPrompt, confirm);
    return form.ShowModal() == mrOk ? std::optional(form.GetValue()) : std::nullopt;
}
