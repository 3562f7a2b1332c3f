#pragma once

#include "lumbra/shell/commands/CommandGroup.h"
#include "lumbra/shell/updates/VersionCheck.h"

/// "Check For New Version", and the silent check after a start when the last one is older than the settings allow.
/// Unless lumbra.ini names the addresses, the command stays hidden and nothing is ever contacted.
class TUpdateCommand : public TCommandGroup {
public:
    explicit TUpdateCommand(TLumbraMainViewModel& main);
    /// Stores the time of the last check.
    ~TUpdateCommand() override;

private:
    void ScheduledUpdateCheck();

    TUpdateInfo FInfo;
    TVersionCheck FCheck;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};
