#pragma once

#include "lumbra/shell/commands/ActionStates.h"

/// The handlers of some commands, with whatever they remember. The constructor says which actions the group answers;
/// a new command is a row in ActionTable.cpp, an entry in Menus.cpp and one call of Answer, a new group a line in
/// CommandGroups.cpp. The main view model owns the groups. A handler's failure reaches whoever executed the action.
class TCommandGroup : public TObject {
protected:
    explicit TCommandGroup(TLumbraMainViewModel& main) : FMain(main) {}

    /// The rule, if there is one, replaces that of the action table.
    void Answer(const QString& actionName, std::function<void()> handler, TEnablingRule rule = {});

    TLumbraMainViewModel& FMain;
};

using TCommandGroups = std::vector<std::unique_ptr<TCommandGroup>>;

TCommandGroups CreateCommandGroups(TLumbraMainViewModel& main);
