#include "lumbra/ui/grid/PlaceKeeper.h"

#include "lumbra/ui/grid/DataController.h"

#include <QScrollBar>

#include <numeric>

void TPlaceKeeper::Remember()
{
    const TGridRange rows = FData.View.GetRowsOnShow();
    QList<TBookmark> bookmarks;
    for (int row = rows.First; row <= rows.Last; ++row)
        bookmarks.append(FData.Model.GetBookmark(row));
    // Right behind another refresh they have not been read yet, and are still those that it has left there.
    const bool areRead = std::ranges::any_of(bookmarks, [](const TBookmark& each) { return !each.isEmpty(); });
    FRows = areRead || rows.First != FTopRow ? bookmarks : FFormerRows;
    FTopRow = rows.First;
    FPointed = FData.View.GetPointedRow() < 0 ? -1 : FData.View.GetPointedRow() - rows.First;
    FCurrent = FData.GetDataSet()->GetBookmark();
    FShowsCurrent = rows.Contains(FData.View.GetCurrentRow());
}

std::optional<int> TPlaceKeeper::RowOf(const TBookmark& record) const
{
    TDataSet& dataSet = *FData.GetDataSet();
    const std::optional<qint64> index = dataSet.IndexOf(record);
    // A new row that is still being typed stands before the stored one of the same index.
    const bool isBehindNew = dataSet.GetState() == dsInsert && index >= dataSet.GetRecordIndex();
    return index ? std::optional(int(*index) + int{isBehindNew}) : std::nullopt;
}

/// None when all rows on show are gone, or cannot be looked for now.
std::optional<int> TPlaceKeeper::FindTopRow() const
{
    // Where the first row is on show, those that come in before it are shown too, as in a list with the newest first.
    if (FTopRow == 0 && FPointed < 0)
        return 0;
    try {
        QList<int> places(FRows.size());
        std::iota(places.begin(), places.end(), 0);
        if (places.contains(FPointed))
            places.prepend(FPointed);
        for (const int place : std::as_const(places)) {
            if (const std::optional<int> row = RowOf(FRows[place]))
                return *row - place;
        }
    } catch (const ELoadRefused&) {
        return std::nullopt;
    }
    return std::nullopt;
}

/// Those between the first and the last one go with them.
bool TPlaceKeeper::HaveRowsMoved() const
{
    const auto isElsewhere = [this](int place) {
        return !FRows[place].isEmpty() && RowOf(FRows[place]) != FData.View.GetTopRow() + place;
    };
    try {
        return isElsewhere(0) || isElsewhere(int(FRows.size()) - 1);
    } catch (const ELoadRefused&) {
        return false;
    }
}

void TPlaceKeeper::Restore()
{
    if (FRows.isEmpty())
        return;
    if (FData.GetOpenDataSet()) {
        FData.View.verticalScrollBar()->setValue(FindTopRow().value_or(FTopRow));
        if (HaveRowsMoved())
            FData.View.RowsMoved();
    }
    FFormerRows = std::exchange(FRows, {});
    const int formerTop = std::exchange(FTopRow, FData.View.GetTopRow());
    // The row that has taken the place of one that is gone is not what the user looks at.
    const TDataSet* dataSet = FData.GetOpenDataSet();
    if (!dataSet || (!FCurrent.isEmpty() && !dataSet->IsAt(FCurrent)))
        return;
    if (FShowsCurrent && (formerTop > 0 || FCurrent.isEmpty()))
        FData.View.ShowCurrentRow();
}
