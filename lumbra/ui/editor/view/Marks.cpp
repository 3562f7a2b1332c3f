#include "lumbra/ui/editor/view/Marks.h"

void TSynEditMark::Changed()
{
    if (FList)
        FList->FOnChange();
}

TSynEditMark* TSynEditMarkList::FindBookmark(int number) const
{
    const auto found = std::ranges::find(FMarks, number, &TSynEditMark::FBookmarkNumber);
    return number >= 0 && found != FMarks.end() ? found->get() : nullptr;
}

std::vector<TSynEditMark*> TSynEditMarkList::GetMarksForLine(int line) const
{
    constexpr size_t mostPerLine = 16;
    std::vector<TSynEditMark*> marks;
    for (const auto& mark : FMarks) {
        if (mark->GetLine() == line && marks.size() < mostPerLine)
            marks.push_back(mark.get());
    }
    return marks;
}

TSynEditMark* TSynEditMarkList::Add(std::unique_ptr<TSynEditMark> mark)
{
    TSynEditMark* added = FMarks.emplace_back(std::move(mark)).get();
    added->FList = this;
    FOnChange();
    return added;
}

std::unique_ptr<TSynEditMark> TSynEditMarkList::Extract(const TSynEditMark* mark)
{
    const auto found = std::ranges::find_if(FMarks, [mark](const auto& own) { return own.get() == mark; });
    if (found == FMarks.end())
        return nullptr;
    std::unique_ptr<TSynEditMark> extracted = std::move(*found);
    FMarks.erase(found);
    extracted->FList = nullptr;
    FOnChange();
    return extracted;
}

void TSynEditMarkList::ClearLine(int line)
{
    std::erase_if(FMarks, [line](const auto& mark) { return mark->GetLine() == line && !mark->IsBookmark(); });
    FOnChange();
}

void TSynEditMarkList::Clear()
{
    FMarks.clear();
    FOnChange();
}

void TSynEditMarkList::LinesReplaced(const TLineChange& change, int newLineCount)
{
    if (change.StaysInOneLine())
        return;
    // A line stays where it is as long as its beginning does.
    const int first = change.Start.Line + (change.Start.Char > 1 ? 1 : 0);
    for (const auto& mark : FMarks) {
        int& line = mark->FPosition.Line;
        if (line >= first + change.RemovedBreaks)
            line += change.InsertedBreaks - change.RemovedBreaks;
        else if (line >= first)
            line = first;
        line = std::min(line, newLineCount);
    }
}
