#pragma once

#include "lumbra/core/threads/Async.h"
#include "lumbra/shell/commands/CommandGroup.h"

class TLumbraDesignViewModel;

/// Begins new designs, and takes the Design tab back to what the database holds when a design is cancelled or a
/// statement has changed the object under it. The main view model owns it, and hands it those two events.
class TDesignCommands : public TCommandGroup {
public:
    explicit TDesignCommands(TLumbraMainViewModel& main);

    void CancelChanges();
    /// Runs for each statement of a dump, and parses no INSERT.
    void AfterExecuteSQL(const QString& sql);

private:
    /// Null while there is no such tab.
    TLumbraDesignViewModel* FindDesignTab() const;
    void NewDesign(TClass sourceClass);
    void ReloadDesign();

    std::unique_ptr<IAsync> FAsync = CreateAsync();
};
