#include "lumbra/ui/editor/text/Document.h"

#include "lumbra/ui/editor/text/RunThen.h"
#include "platform/rtl/Exceptions.h"

#include <exception>
#include <utility>

void TSynEditDocument::AddObserver(IDocumentObserver& observer)
{
    Assert(!IsInBlock(), "An editor cannot join a document while that is being changed");
    FObservers.push_back(&observer);
}

void TSynEditDocument::RemoveObserver(IDocumentObserver& observer)
{
    std::erase(FObservers, &observer);
}

void TSynEditDocument::SetText(const QString& text)
{
    InBlock([&] {
        FLines.SetText(text);
        ++FRevision;
        FOpenStep = {};
        FUndoList.Clear();
        FUndoList.SetModified(false);
        for (IDocumentObserver* observer : FObservers)
            observer->TextAssigned();
    });
}

void TSynEditDocument::SetModified(bool value)
{
    InBlock([&] { FUndoList.SetModified(value); });
}

TBufferCoord TSynEditDocument::Replace(TBufferCoord begin, TBufferCoord end, TTextFragment text,
                                       TSynChangeReason reason)
{
    begin = FLines.Clamp(begin);
    end = std::max(begin, FLines.Clamp(end));
    const TBufferCoord newEnd = EndOfFragment(begin, text);
    if (begin == end && newEnd == begin)
        return begin;
    InBlock([&] {
        TTextEdit edit{reason, begin, FLines.Copy(begin, end), std::move(text)};
        Apply(begin, edit.Removed, edit.Inserted);
        FOpenStep.Edits.push_back(std::move(edit));
        FOpenStepLocked = FOpenStepLocked || FUndoLock > 0;
    });
    return newEnd;
}

TBufferCoord TSynEditDocument::ReplaceSpans(const std::vector<TSpanReplacement>& replacements, TSynChangeReason reason)
{
    TBufferCoord newEnd;
    InBlock([&] {
        int addedLines = 0;
        for (auto next = replacements.begin(); next != replacements.end();) {
            const int oldLine = next->Span.Line;
            TLineSpan whole{oldLine + addedLines, next->Span.From, next->Span.From};
            QString text;
            for (; next != replacements.end() && next->Span.Line == oldLine; ++next) {
                text.append(FLines.View({whole.Line, whole.To, next->Span.From})).append(next->Text);
                whole.To = next->Span.To;
            }
            newEnd = Replace(whole.Begin(), whole.End(), ToFragment(text), reason);
            addedLines = newEnd.Line - oldLine;
        }
    });
    return newEnd;
}

void TSynEditDocument::Apply(TBufferCoord start, const TTextFragment& removed, const TTextFragment& inserted)
{
    FLines.Replace(start, EndOfFragment(start, removed), inserted);
    ++FRevision;
    const TLineChange change{start, int(removed.size()) - 1, int(inserted.size()) - 1};
    for (IDocumentObserver* observer : FObservers)
        observer->LinesReplaced(change);
}

void TSynEditDocument::InBlock(const std::function<void()>& changes)
{
    BeginBlock();
    RunThen(changes, [this] { EndBlock(); });
}

void TSynEditDocument::BeginBlock(std::optional<TCaretState> before)
{
    if (FBlockCount++ > 0)
        return;
    FOpenStep.Before = before;
    for (IDocumentObserver* observer : FObservers)
        observer->ChangeBegins();
}

void TSynEditDocument::EndBlock(std::optional<TCaretState> after)
{
    Assert(IsInBlock(), "No undo block is open");
    if (--FBlockCount > 0)
        return;
    FOpenStep.After = after;
    CommitStep();
    AnnounceEnd();
}

void TSynEditDocument::CommitStep()
{
    TUndoStep step = std::exchange(FOpenStep, {});
    if (!step.Edits.empty())
        FUndoList.Add(std::move(step));
    if (std::exchange(FOpenStepLocked, false))
        FUndoList.Clear();
}

void TSynEditDocument::AnnounceEnd()
{
    // Every editor has to hear the end, or it stays locked; and a handler may close one of them.
    std::exception_ptr firstFailure;
    for (IDocumentObserver* observer : std::vector(FObservers)) {
        if (std::ranges::find(FObservers, observer) == FObservers.end())
            continue;
        try {
            observer->ChangeEnds();
        } catch (...) {
            firstFailure = firstFailure ? firstFailure : std::current_exception();
        }
    }
    if (firstFailure)
        std::rethrow_exception(firstFailure);
}

void TSynEditDocument::UnlockUndo()
{
    Assert(FUndoLock > 0, "Undo is not locked");
    --FUndoLock;
}

std::optional<TCaretState> TSynEditDocument::Undo(TUndoExtent extent)
{
    Assert(!IsInBlock(), "Nothing can be undone inside an undo block");
    std::optional<TCaretState> caret;
    InBlock([&] {
        for (bool more = true; more && FUndoList.NextUndo();) {
            const TUndoStep& step = FUndoList.TakeUndo();
            for (auto edit = step.Edits.rbegin(); edit != step.Edits.rend(); ++edit)
                Apply(edit->Start, edit->Inserted, edit->Removed);
            caret = step.Before.value_or(TCaretState::At(step.Edits.front().Start));
            more = extent == TUndoExtent::Group && step.ContinuesGroup;
        }
    });
    return caret;
}

std::optional<TCaretState> TSynEditDocument::Redo(TUndoExtent extent)
{
    Assert(!IsInBlock(), "Nothing can be redone inside an undo block");
    std::optional<TCaretState> caret;
    InBlock([&] {
        for (bool more = FUndoList.NextRedo(); more;) {
            const TUndoStep& step = FUndoList.TakeRedo();
            for (const TTextEdit& edit : step.Edits)
                Apply(edit.Start, edit.Removed, edit.Inserted);
            const TTextEdit& last = step.Edits.back();
            caret = step.After.value_or(TCaretState::At(EndOfFragment(last.Start, last.Inserted)));
            more = extent == TUndoExtent::Group && FUndoList.NextRedo() && FUndoList.NextRedo()->ContinuesGroup;
        }
    });
    return caret;
}
