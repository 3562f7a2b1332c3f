#pragma once

#include "lumbra/ui/editor/text/Lines.h"
#include "lumbra/ui/editor/text/UndoList.h"

#include <functional>

/// What one replacement did to the lines: the line of `Start` was rewritten, and so many line breaks
/// went and came behind `Start`.
struct TLineChange {
    TBufferCoord Start;
    int RemovedBreaks = 0;
    int InsertedBreaks = 0;

    bool StaysInOneLine() const { return RemovedBreaks == 0 && InsertedBreaks == 0; }
};

/// Whoever shows a document. All notices come between `ChangeBegins` and `ChangeEnds`; only the
/// latter may run foreign code or fail.
class IDocumentObserver {
public:
    virtual void ChangeBegins() = 0;
    virtual void LinesReplaced(const TLineChange& change) = 0;
    /// Another text has taken the place of the old one, with a new history.
    virtual void TextAssigned() = 0;
    virtual void ChangeEnds() = 0;

protected:
    ~IDocumentObserver() = default;
};

struct TSpanReplacement {
    TLineSpan Span;
    QString Text;
};

enum class TUndoExtent { OneStep, Group };

/// A text with its history, shared by the editors that show it. Every change passes through here and
/// is recorded as the exact old and new text, so no command needs to know how it is undone.
/// Main thread only.
class TSynEditDocument {
public:
    const TSynEditStringList& GetLines() const { return FLines; }
    TSynEditUndoList& GetUndoList() { return FUndoList; }
    /// Grows with every change of the text.
    qint64 GetRevision() const { return FRevision; }

    void AddObserver(IDocumentObserver& observer);
    void RemoveObserver(IDocumentObserver& observer);

    /// Starts a new history, in which the text is not modified.
    void SetText(const QString& text);
    void SetModified(bool value);

    /// Places outside the text are moved into it. Returns where the new text ends.
    TBufferCoord Replace(TBufferCoord begin, TBufferCoord end, TTextFragment text, TSynChangeReason reason);
    /// The spans are in order, don't overlap and refer to the text as it is now; each line is
    /// rewritten once, however many it holds. Returns where the last new text ends.
    TBufferCoord ReplaceSpans(const std::vector<TSpanReplacement>& replacements, TSynChangeReason reason);

    /// All changes up to the outermost `EndBlock` are one step.
    void BeginBlock(std::optional<TCaretState> before = {});
    void EndBlock(std::optional<TCaretState> after = {});
    /// The step of the open block will be undone neither with the one before nor with the one after it.
    void KeepStepApart() { FOpenStep.StandsAlone = true; }
    bool IsInBlock() const { return FBlockCount > 0; }

    /// A change made while locked cannot be undone, and neither can anything before it.
    void LockUndo() { ++FUndoLock; }
    void UnlockUndo();

    /// Both return where the caret belongs, or nothing when there was nothing to do.
    std::optional<TCaretState> Undo(TUndoExtent extent);
    std::optional<TCaretState> Redo(TUndoExtent extent);

private:
    void InBlock(const std::function<void()>& changes);
    void Apply(TBufferCoord start, const TTextFragment& removed, const TTextFragment& inserted);
    void CommitStep();
    void AnnounceEnd();

    TSynEditStringList FLines;
    TSynEditUndoList FUndoList;
    std::vector<IDocumentObserver*> FObservers;
    TUndoStep FOpenStep;
    bool FOpenStepLocked = false;
    int FBlockCount = 0;
    int FUndoLock = 0;
    qint64 FRevision = 0;
};
