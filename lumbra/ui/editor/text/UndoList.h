#pragma once

#include "lumbra/ui/editor/text/Lines.h"

#include <deque>

/// Why the text changed. Steps that follow each other for the same reason are undone together.
enum TSynChangeReason {
    crInsert,
    crPaste,
    crDragDropInsert,
    crDeleteAfterCursor,
    crDelete,
    crLineBreak,
    crIndent,
    crUnindent,
    crSilentDelete,
    crSilentDeleteAfterCursor,
};

/// One replacement, with the exact text that went and came.
struct TTextEdit {
    TSynChangeReason Reason;
    TBufferCoord Start;
    TTextFragment Removed;
    TTextFragment Inserted;
};

/// All that one command did. The caret states are missing when no editor was involved.
struct TUndoStep {
    std::vector<TTextEdit> Edits;
    std::optional<TCaretState> Before;
    std::optional<TCaretState> After;
    bool StandsAlone = false;
    qint64 ChangeNumber = 0;
    bool ContinuesGroup = false;
};

/// The history of a document: the steps that can be undone, those that can be redone, and which
/// state between them was saved. It only keeps the books; the document applies the steps.
class TSynEditUndoList {
public:
    /// Drops what could be redone, and the oldest groups beyond the limit.
    void Add(TUndoStep step);
    /// The next step is not undone together with the last one.
    void AddGroupBreak() { FGroupOpen = false; }
    /// Forgets all steps. Whether the text counts as modified stays as it is.
    void Clear();

    const TUndoStep* NextUndo() const { return FDone.empty() ? nullptr : &FDone.back(); }
    const TUndoStep* NextRedo() const { return FUndone.empty() ? nullptr : &FUndone.back(); }
    /// Move the next step to the other side and return it.
    const TUndoStep& TakeUndo();
    const TUndoStep& TakeRedo();

    /// Counts groups, however many steps each holds: neither half a command nor half a typed run is dropped.
    int GetMaxUndo() const { return FMaxUndo; }
    void SetMaxUndo(int value);

    bool GetModified() const { return FSavedChange != CurrentChange(); }
    void SetModified(bool value);

private:
    qint64 CurrentChange() const { return FDone.empty() ? FOldestChange : FDone.back().ChangeNumber; }
    void DropGroupsBeyondLimit();

    std::deque<TUndoStep> FDone;
    std::deque<TUndoStep> FUndone;
    int FDoneGroups = 0;
    int FMaxUndo = 1024;
    bool FGroupOpen = false;
    qint64 FLastChange = 0;
    /// Names the state that is reached by undoing everything.
    qint64 FOldestChange = 0;
    std::optional<qint64> FSavedChange = 0;
};
