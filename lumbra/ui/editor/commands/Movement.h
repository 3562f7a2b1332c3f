#pragma once

#include "lumbra/ui/editor/commands/EditorCommands.h"

/// The commands that move the caret, with or without selecting, and those that only scroll.
class TMovement : public TEditorCommands {
public:
    TMovement(TCustomSynEdit& editor, TCaretMove move) : TEditorCommands(editor), FMove(move) {}

    /// `command` is one from `ecLeft` to `ecGotoXY`.
    void Execute(TSynEditorCommand command, const TCommandData& data) const;
    /// The caret is only taken along when it would leave the window.
    void ScrollRows(int rows) const;

private:
    void Left(int count) const;
    void Right(int count) const;
    void Page(int direction) const;
    void LineStart() const;
    void LineEnd() const;
    void GoTo(TBufferCoord position) const { FEditor.GoTo(position, FMove); }
    void GoToCell(int column, int row) const { FEditor.GoTo(TDisplayCoord{column, row}, FMove); }

    TCaretMove FMove;
};
