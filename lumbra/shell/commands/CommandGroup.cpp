#include "lumbra/shell/commands/CommandGroup.h"

#include "lumbra/shell/MainViewModel.h"

#include <QScopeGuard>

void TCommandGroup::Answer(const QString& actionName, std::function<void()> handler, TEnablingRule rule)
{
    const auto execute = [this, handler = std::move(handler)](QObject*) {
        // Nearly every command changes what is possible next, also one that fails.
        const auto enable = qScopeGuard([this] { FMain.RequestEnableActions(); });
        handler();
    };
    FMain.ActionStates().Action(actionName).SetOnExecute({this, execute});
    if (rule)
        FMain.ActionStates().SetRule(actionName, std::move(rule));
}

TDLSQLiteMetadata* TCommandGroup::CurrentMetadata() const
{
    return FMain.GetCurrentMetadata();
}
