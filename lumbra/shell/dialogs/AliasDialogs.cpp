#include "lumbra/shell/dialogs/AliasDialogs.h"

#include "lumbra/ui/forms/Prompts.h"
#include "platform/rtl/Localize.h"

std::optional<QString> PickAlias(const QString& proposal, const QStringList&)
{
    return GenericTextInput(Localize("Select Alias"), Localize("Alias"), {}, proposal);
}

std::optional<QString> SelectAttachedDatabase(const QStringList& aliases)
{
    return GenericTextInput(Localize("Select Attached Database"), Localize("Alias"), aliases, aliases.value(0));
}
