#include "lumbra/ui/forms/Prompts.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/controls/Lists.h"
#include "lumbra/ui/controls/UxGuide.h"

#include <QBoxLayout>

TfrmOptionDialog::TfrmOptionDialog(const QString& caption, const QString& prompt, const QStringList& options,
                                   int defaultAction, int cancelAction)
    : TMessageWindow(caption), FResult(cancelAction)
{
    constexpr int PromptLines = 4;
    auto* label = new TZentLabel(prompt, this);
    label->SetAlignment(taCenter);
    label->setWordWrap(true);
    Content().addWidget(label);

    for (int index = 0; index < options.size(); ++index) {
        TZentButton* button = AddButton(options[index], index == cancelAction ? mrCancel : mrOk);
        button->SetTag(index);
        button->SetCancel(index == cancelAction);
        button->SetDefault(index == defaultAction);
        button->OnClick = [this, index](QObject*) { FResult = index; };
        if (index == defaultAction)
            button->setFocus();
    }
    // A minimum of the label's own would hide from the layout that a long prompt needs more.
    setMinimumHeight(layout()->minimumSize().height() + (PromptLines - 1) * GetUxGuide().GetTextLabelHeight());
}

int TOptionDialogVcl::GetOption(const QString& caption, const QString& prompt, const QStringList& options,
                                int defaultAction, int cancelAction)
{
    TfrmOptionDialog form(caption, prompt, options, defaultAction, cancelAction);
    form.ShowModal();
    return form.GetResult();
}

TfrmGenericTextInput::TfrmGenericTextInput(const QString& caption, const QString& prompt, const QStringList& values,
                                           const QString& value)
    : TDialogForm(caption)
{
    const IUxGuide& guide = GetUxGuide();
    SetPosition(TFormPosition::MainFormCenter);
    QWidget* field = CreateField(values, value);
    field->setMinimumWidth(25 * guide.GetHorzBaseUnits());
    field->setFocus();

    auto* row = new QHBoxLayout;
    row->setSpacing(guide.GetSpacingTextLabelHorz());
    row->addWidget(new TZentLabel(prompt, this));
    row->addWidget(field, 1);
    Content().addLayout(row);
    AddOkAndCancel();
    resize(50 * guide.GetHorzBaseUnits(), height());
}

QWidget* TfrmGenericTextInput::CreateField(const QStringList& values, const QString& value)
{
    if (values.isEmpty()) {
        FValue = new TZentEdit(this);
        FValue->setText(value);
        FValue->selectAll();
        return FValue;
    }
    FValues = new TZentComboBox(this);
    FValues->SetStyle(csDropDownList);
    FValues->GetItems()->SetLines(values);
    FValues->SetText(value);
    return FValues;
}

QString TfrmGenericTextInput::GetValue() const
{
    return FValues ? FValues->currentText() : FValue->text();
}

std::optional<QString> GenericTextInput(const QString& caption, const QString& prompt, const QStringList& items,
                                        const QString& value)
{
    TfrmGenericTextInput form(caption, prompt, items, value);
    if (form.ShowModal() != mrOk)
        return std::nullopt;
    return form.GetValue();
}
