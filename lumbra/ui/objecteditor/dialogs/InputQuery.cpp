#include "lumbra/ui/objecteditor/dialogs/InputQuery.h"

#include "lumbra/ui/controls/MemoText.h"
#include "lumbra/ui/objecteditor/ObjectEditor.h"
#include "platform/rtl/Variants.h"

std::unique_ptr<TObjectViewModel> TInputQueryContext::CreateViewModel(TClass sourceClass)
{
    if (!sourceClass.InheritsFrom(TClass::Of<TInputQuery>()))
        return nullptr;
    auto viewModel = std::make_unique<TInputQueryViewModel>();
    viewModel->Title = Caption;
    viewModel->Add<TStringProperty>("Value", "Syntax=Text",
                                    {{"Label", Prompt},
                                     {"AutoSelect", VarToStr(true)},
                                     {"AlignToClient", VarToStr(Multiline)},
                                     {"MultiLine", VarToStr(Multiline)},
                                     {"WantTabs", VarToStr(false)},
                                     {"ShowGutter", VarToStr(ShowGutter)}});
    return viewModel;
}

void TInputQueryContext::SetDefault(QObject* source)
{
    CheckedCast<TInputQuery>(source)->SetValue(DefaultValue);
}

bool InputQuery(const QString& caption, const QString& prompt, QString& value, TInputStyle style, TSameValue sameValue,
                const QString& defaultValue)
{
    const auto context = std::make_shared<TInputQueryContext>();
    context->DefaultValue = defaultValue;
    context->Caption = caption;
    context->Prompt = prompt;
    context->Multiline = style != TInputStyle::OneLine;
    context->ShowGutter = style == TInputStyle::MultilineWithGutter;
    context->SetAcceptSameValue(sameValue == TSameValue::Accept);

    const std::unique_ptr<TInputQuery> query =
        context->Multiline ? std::make_unique<TMultilineInputQuery>() : std::make_unique<TInputQuery>();
    query->SetValue(value);
    if (!ObjectEditorClass().EditObject(query.get(), context))
        return false;
    value = WithoutTypedEnd(query->GetValue(), defaultValue);
    return true;
}

bool InputQuery(const QString& caption, const QString& prompt, const QString& defaultValue, QString& value,
                TInputStyle style)
{
    value = defaultValue;
    return InputQuery(caption, prompt, value, style, TSameValue::Refuse, defaultValue);
}
