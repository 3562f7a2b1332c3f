#pragma once

#include "lumbra/ui/editor/commands/EditorCommands.h"

enum class TCaseConversion { Upper, Lower, Toggled, Title };

/// The commands that change the case of the word at the caret or of the selection. They go letter by
/// letter, so the text keeps its length: "ß" does not become "SS".
class TCaseChange : public TEditorCommands {
public:
    TCaseChange(TCustomSynEdit& editor, TCaseConversion letterCase) : TEditorCommands(editor), FCase(letterCase) {}

    void ChangeWord() const;
    /// Without a selection the letter behind the caret, which moves on.
    void ChangeBlock() const;

private:
    void Change(const std::vector<TLineSpan>& spans) const;
    char32_t Changed(char32_t letter, int index) const;

    TCaseConversion FCase;
};
