#include "lumbra/ui/editor/text/UndoList.h"

#include <algorithm>

namespace {

bool Continues(const TUndoStep& previous, const TUndoStep& step)
{
    const bool samePlace = previous.After && step.Before && previous.After->Caret == step.Before->Caret;
    return samePlace && !previous.StandsAlone && !step.StandsAlone &&
           previous.Edits.back().Reason == step.Edits.front().Reason;
}

bool StartsGroup(const TUndoStep& step)
{
    return !step.ContinuesGroup;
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
    FDoneGroups += StartsGroup(step);
    FDone.push_back(std::move(step));
    DropGroupsBeyondLimit();
}

void TSynEditUndoList::Clear()
{
    FOldestChange = CurrentChange();
    FDone.clear();
    FDoneGroups = 0;
    FUndone.clear();
}

const TUndoStep& TSynEditUndoList::TakeUndo()
{
    AddGroupBreak();
    FDoneGroups -= StartsGroup(FDone.back());
    return MoveLast(FDone, FUndone);
}

const TUndoStep& TSynEditUndoList::TakeRedo()
{
    AddGroupBreak();
    FDoneGroups += StartsGroup(FUndone.back());
    return MoveLast(FUndone, FDone);
}

void TSynEditUndoList::SetMaxUndo(int value)
{
    FMaxUndo = std::max(value, 0);
    DropGroupsBeyondLimit();
    // Steps that can be redone lie in reverse order: a group's first step is the last one to be dropped.
    for (auto groups = std::ranges::count_if(FUndone, StartsGroup); groups > FMaxUndo; FUndone.pop_front())
        groups -= StartsGroup(FUndone.front());
    if (FMaxUndo == 0)
        FUndone.clear();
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

void TSynEditUndoList::DropGroupsBeyondLimit()
{
    for (; FDoneGroups > FMaxUndo; --FDoneGroups) {
        do {
            FOldestChange = FDone.front().ChangeNumber;
            FDone.pop_front();
        } while (!FDone.empty() && FDone.front().ContinuesGroup);
    }
}
