#pragma once

#include "lumbra/ui/editor/commands/Blocks.h"

enum class TCaretAfterBreak { OnNewLine, Stays };

/// The commands that type text and line breaks, and those that delete at the caret.
class TTyping : public TBlockEditing {
public:
    using TBlockEditing::TBlockEditing;

    void Type(const QString& text) const;
    void BreakLine(TCaretAfterBreak caretAfter) const;

    void DeleteLastChar() const;
    void DeleteChar() const;
    void DeleteWord() const;
    void DeleteLine() const;
    /// Between the caret and a place in front of it or behind it.
    void DeleteBackTo(TBufferCoord begin) const;
    void DeleteUpTo(TBufferCoord end) const;

private:
    bool DeleteSelectionByKey() const;
    /// The indentation of the nearest line above the caret that has less than `cells`.
    int OuterIndentation(int cells) const;
    void BackspaceBeyondLineEnd() const;
    void TypeIndentation(const QString& blanks) const;
    void ScrollAheadOf(TBufferCoord caret) const;
};
