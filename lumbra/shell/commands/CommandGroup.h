#pragma once

#include "lumbra/shell/commands/ActionStates.h"

class TDLSQLiteMetadata;

/// The handlers of some commands, with whatever they remember. The constructor says which actions the group answers;
/// a new command is a row in ActionTable.cpp, an entry in Menus.cpp and one call of Answer, a new group a line in
/// CommandGroups.cpp. The main view model owns the groups. A handler's failure reaches whoever executed the action.
class TCommandGroup : public TObject {
protected:
    explicit TCommandGroup(TLumbraMainViewModel& main) : FMain(main) {}

    /// The rule, if there is one, replaces that of the action table.
    void Answer(const QString& actionName, std::function<void()> handler, TEnablingRule rule = {});
    /// The handler gets the current database, and is not called without one.
    template <class Group>
    void AnswerWithDatabase(const QString& actionName, void (Group::*handler)(TDLSQLiteMetadata&))
    {
        Answer(actionName, [this, handler] {
            if (TDLSQLiteMetadata* metadata = CurrentMetadata())
                (static_cast<Group*>(this)->*handler)(*metadata);
        });
    }

    TLumbraMainViewModel& FMain;

private:
    TDLSQLiteMetadata* CurrentMetadata() const;
};

using TCommandGroups = std::vector<std::unique_ptr<TCommandGroup>>;

TCommandGroups CreateCommandGroups(TLumbraMainViewModel& main);
