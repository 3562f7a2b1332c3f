#pragma once

#include "lumbra/ui/editor/commands/Commands.h"

class TCustomSynEdit;

/// Hands a command to whoever carries it out. Commands that the editor doesn't know do nothing, and
/// neither do those that would change a read-only text.
void DispatchCommand(TCustomSynEdit& editor, const TCommandCall& call);
