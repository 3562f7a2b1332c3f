#pragma once

#include "lumbra/ui/editor/commands/Blocks.h"

/// Tab and Shift+Tab, at the caret and on a block of lines. They only ever add or remove blanks,
/// apart from a selection that Tab replaces.
class TIndentation : public TBlockEditing {
public:
    using TBlockEditing::TBlockEditing;

    void Tab() const;
    void ShiftTab() const;
    void IndentBlock() const;
    void UnindentBlock() const;

private:
    bool TabsWorkOnBlock() const;
    /// The cells up to the next word in a line above; none without smart tabs or such a line.
    std::optional<int> SmartTabWidth() const;
    int BackTabTarget() const;
    /// For each line of the block, the place at which it is indented.
    std::vector<TBufferCoord> BlockEdge() const;
    /// Keeps the selection on the same text.
    void ChangeBlock(const std::vector<TSpanReplacement>& changes, TSynChangeReason reason) const;
};
