#pragma once

#include "lumbra/shell/commands/CommandGroup.h"

class TObjectEditorHelper;

/// Tools, Options. The form takes a while to build, so that waits until it is first opened.
/// From then on it follows changes of the font by itself.
class TOptionsCommand : public TCommandGroup {
public:
    explicit TOptionsCommand(TLumbraMainViewModel& main);

private:
    void ShowOptions();

    std::unique_ptr<QObject> FForm;
    /// The form owns it.
    TObjectEditorHelper* FHelper = nullptr;
};
