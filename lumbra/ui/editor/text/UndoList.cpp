#include "lumbra/ui/editor/text/UndoList.h"

namespace {

bool Continues(const TUndoStep& previous, const TUndoStep& step)
{
    const bool samePlace = previous.After && step.Before && previous.After->Caret == step.Before->Caret;
    return samePlace && !previous.StandsAlone && !step.StandsAlone &&
           previous.Edits.back().Reason == step.Edits.front().Reason;
}

const TUndoStep& MoveLast(std::deque<TUndoStep>& from, std::deque<TUndoStep>& to)
{
    to.push_back(std::move(from.back()));
    from.pop_back();
    return to.back();
}

} // namespace

void TSynEditUndoList::Add(TUndoStep step)
{
    step.ChangeNumber = ++FLastChange;
    step.ContinuesGroup = FGroupOpen && !FDone.empty() && Continues(FDone.back(), step);
    FGroupOpen = true;
    FUndone.clear();
    FDone.push_back(std::move(step));
    DropStepsBeyondLimit();
}

void TSynEditUndoList::Clear()
{
    FOldestChange = CurrentChange();
    FDone.clear();
    FUndone.clear();
}

const TUndoStep& TSynEditUndoList::TakeUndo()
{
    AddGroupBreak();
    return MoveLast(FDone, FUndone);
}

const TUndoStep& TSynEditUndoList::TakeRedo()
{
    AddGroupBreak();
    return MoveLast(FUndone, FDone);
}

void TSynEditUndoList::SetMaxUndo(int value)
{
    FMaxUndo = std::max(value, 0);
    DropStepsBeyondLimit();
}

void TSynEditUndoList::SetModified(bool value)
{
    if (!value) {
        FSavedChange = CurrentChange();
        AddGroupBreak();
    } else if (!GetModified()) {
        FSavedChange.reset();
    }
}

void TSynEditUndoList::DropStepsBeyondLimit()
{
    for (; int(FDone.size()) > FMaxUndo; FDone.pop_front())
        FOldestChange = FDone.front().ChangeNumber;
    while (int(FUndone.size()) > FMaxUndo)
        FUndone.pop_front();
}
