#include "lumbra/ui/objecteditor/layout/Validator.h"

#include "lumbra/core/logging/Logging.h"
#include "lumbra/ui/controls/Edits.h"

TValidator::TValidator(TObjectEditorHelper& owner, TZentMemo& memo)
    : TEditorHelper(&owner), FContext(owner.GetContext()), FMemo(&memo)
{}

void TValidator::AddBindings()
{
    GetSource()->AddObserver({this, &TValidator::PropertyChange});
    PropertyChange(GetSource(), {});
}

void TValidator::RemoveBindings()
{
    GetSource()->RemoveObserver({this, &TValidator::PropertyChange});
}

void TValidator::PropertyChange(QObject*, const QString&)
{
    if (!FMemo)
        return;
    const auto trace = TLogging::BeginProc("TValidator.PropertyChange");
    TStringList errors;
    FContext->Validate(GetSource(), errors);
    FMemo->SetText(errors.Lines().join(u'\n'));
    FMemo->setVisible(!errors.IsEmpty());
}
