#include "lumbra/ui/grid/TypedEnd.h"

#include "lumbra/ui/grid/DataController.h"

void TTypedEnd::Leave()
{
    TDataSet& dataSet = *FData.GetOpenDataSet();
    if (dataSet.GetState() != dsInsert || dataSet.GetActiveRecord()->GetBookmarkFlag() != bfEOF)
        return;
    dataSet.UpdateRecord();
    FIsTyped = dataSet.GetModified();
    FFirstRow = dataSet.GetRecordIndex() - 1;
    const TBookmark above = FData.Model.GetBookmark(int(FFirstRow));
    FRows = above.isEmpty() ? QList<TBookmark>() : QList{above};
}

void TTypedEnd::Clear()
{
    FRows.clear();
    FIsTyped = false;
}

void TTypedEnd::RowEnded()
{
    if (std::exchange(FIsTyped, false) && !FRows.isEmpty())
        FRows.append(FData.GetOpenDataSet()->GetBookmark());
    FIsMending = false;
}

void TTypedEnd::Moved()
{
    // On the way back the rows above are passed again. From further up, another work goes through the whole list.
    constexpr qint64 Nearby = 5;
    const qint64 rowsAbove = FFirstRow - FData.GetOpenDataSet()->GetRecordIndex();
    if ((rowsAbove <= 0 || rowsAbove > Nearby) && GetPlace() < 0)
        Clear();
}

qsizetype TTypedEnd::GetPlace() const
{
    const TDataSet* dataSet = FData.GetOpenDataSet();
    const auto found = std::ranges::find_if(FRows, [&](const TBookmark& row) { return dataSet && dataSet->IsAt(row); });
    return found == FRows.end() ? -1 : found - FRows.begin();
}

bool TTypedEnd::IsBeforeNewRow() const
{
    return FIsMending && !FRows.isEmpty() && GetPlace() == FRows.size() - 1;
}

TBookmark TTypedEnd::GetNextTyped() const
{
    const qsizetype place = GetPlace();
    return place < 0 ? TBookmark() : FRows.value(place + 1);
}
