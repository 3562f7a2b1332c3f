#pragma once

#include "lumbra/shell/commands/CommandGroup.h"

/// The clipboard and comment commands of the text control that has the focus, and the size of the fonts.
/// Any other control, and for a change a read-only one, is left alone.
class TTextCommands : public TCommandGroup {
public:
    explicit TTextCommands(TLumbraMainViewModel& main);

private:
    void ChangeFontSizes(int points);
};
