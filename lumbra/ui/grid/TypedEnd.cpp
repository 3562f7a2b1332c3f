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
    // Whoever has gone one row too far wants to see what others add.
    if (!above.isEmpty() && (FIsTyped || above == FTyped))
        FRows = {above};
}

void TTypedEnd::RowEnded()
{
    if (!std::exchange(FIsTyped, false))
        return;
    const TDataSet& dataSet = *FData.GetOpenDataSet();
    FTyped = dataSet.GetBookmark();
    FRows.append(FTyped);
    // Sorted in elsewhere, it isn't the next one.
    if (dataSet.GetRecordIndex() <= FFirstRow)
        FRows.clear();
}

void TTypedEnd::RowBegun()
{
    FRows.clear();
}

void TTypedEnd::Moved()
{
    // On the way back the rows above are passed again. From further up, another work goes through the whole list.
    constexpr qint64 Nearby = 5;
    const qint64 rowsAbove = FFirstRow - FData.GetOpenDataSet()->GetRecordIndex();
    if ((rowsAbove <= 0 || rowsAbove > Nearby) && !GetPlace())
        Clear();
}

void TTypedEnd::Clear()
{
    FTyped.clear();
    FRows.clear();
    FIsTyped = false;
}

std::optional<qsizetype> TTypedEnd::GetPlace() const
{
    const TDataSet* dataSet = FData.GetOpenDataSet();
    const auto found = std::ranges::find_if(FRows, [&](const TBookmark& row) { return dataSet && dataSet->IsAt(row); });
    const qsizetype place = found - FRows.begin();
    // Further up than it stood, it has been sorted anew with all others.
    if (found == FRows.end() || dataSet->GetRecordIndex() < FFirstRow + place)
        return std::nullopt;
    return place;
}

bool TTypedEnd::IsBeforeNewRow() const
{
    return !FRows.isEmpty() && GetPlace() == FRows.size() - 1;
}

bool TTypedEnd::IsAtTyped() const
{
    const TDataSet* dataSet = FData.GetOpenDataSet();
    return dataSet && !FTyped.isEmpty() && dataSet->IsAt(FTyped);
}

TBookmark TTypedEnd::GetNextTyped() const
{
    const std::optional<qsizetype> place = GetPlace();
    const TBookmark next = place ? FRows.value(*place + 1) : TBookmark();
    TDataSet* dataSet = FData.GetOpenDataSet();
    return !next.isEmpty() && dataSet->IndexOf(next) > dataSet->GetRecordIndex() ? next : TBookmark();
}
