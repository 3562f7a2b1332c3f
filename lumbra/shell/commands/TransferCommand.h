#pragma once

#include "lumbra/shell/commands/CommandGroup.h"

/// Tools, Data Transfer Wizard. Without the wizard's service the command is hidden.
class TTransferCommand : public TCommandGroup {
public:
    explicit TTransferCommand(TLumbraMainViewModel& main);

private:
    void ShowWizard();
};
