#include "lumbra/shell/dialogs/AliasDialogs.h"

#include "lumbra/ui/objecteditor/ObjectEditor.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

namespace {

/// A form with one row, for the alias.
class TAliasViewModel : public TObjectViewModel {
public:
    TAliasViewModel(TClass sourceClass, const QString& title, const QStringList& aliases, TPickListEditorType editor)
        : TObjectViewModel(sourceClass)
    {
        Title = title;
        ShowApplyButton = false;
        auto& alias = Add<TPickListProperty>("Alias", {}, {{"Label", Localize("Alias")}});
        alias.Items = aliases;
        alias.EditorType = editor;
    }
};

template <class Answer>
std::optional<QString> Ask(const QString& proposal, const TEditorContextRef& context)
{
    Answer answer;
    answer.SetAlias(proposal);
    context->SetAcceptSameValue(true);
    return ObjectEditorClass().EditObject(&answer, context) ? std::optional(answer.GetAlias()) : std::nullopt;
}

} // namespace

std::unique_ptr<TObjectViewModel> TPickAliasContext::CreateViewModel(TClass sourceClass)
{
    return std::make_unique<TAliasViewModel>(sourceClass, Localize("Select Alias"), Aliases, plDropDown);
}

void TPickAliasContext::Validate(QObject* source, TStringList& errors)
{
    const QString& alias = CheckedCast<TPickAlias>(source)->GetAlias();
    const auto isSame = [&](const QString& other) { return SameText(alias, other); };
    errors.Clear();
    if (std::ranges::any_of(Aliases, isSame) && !isSame(DefaultAlias))
        errors.Add(Localize("Alias already exists"));
    else if (Trim(alias).isEmpty())
        errors.Add(Localize("Alias is blank"));
}

void TPickAliasContext::SetDefault(QObject* source)
{
    CheckedCast<TPickAlias>(source)->SetAlias(DefaultAlias);
}

std::unique_ptr<TObjectViewModel> TSelectAttachedDatabaseContext::CreateViewModel(TClass sourceClass)
{
    return std::make_unique<TAliasViewModel>(sourceClass, Localize("Select Attached Database"), Aliases,
                                             plDropDownList);
}

std::optional<QString> PickAlias(const QString& proposal, const QStringList& usedAliases)
{
    const auto context = std::make_shared<TPickAliasContext>();
    context->Aliases = usedAliases;
    context->DefaultAlias = proposal;
    return Ask<TPickAlias>(proposal, context);
}

std::optional<QString> SelectAttachedDatabase(const QStringList& aliases)
{
    const auto context = std::make_shared<TSelectAttachedDatabaseContext>();
    context->Aliases = aliases;
    return Ask<TSelectAttachedDatabase>(aliases.value(0), context);
}
