#include "lumbra/ui/grid/PlaceKeeper.h"

#include "lumbra/ui/grid/DataController.h"

#include <QScrollBar>

#include <numeric>

namespace {

using namespace std::chrono_literals;

/// For that long, a key that is pressed was meant for what the list showed before.
constexpr auto TimeToSee = 1s;

} // namespace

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
    FAimed = FData.View.GetAimedRow() < 0 ? -1 : FData.View.GetAimedRow() - rows.First;
    FPointed = FData.View.GetPointedRow() < 0 ? -1 : FData.View.GetPointedRow() - rows.First;
    FCurrent = FData.GetDataSet()->GetBookmark();
    FShowsCurrent = rows.Contains(FData.View.GetCurrentRow());
    const int rowCount = FData.View.RowCount();
    FLast.clear();
    if (!FData.GetDataSet()->ValidRecordCount())
        return;
    // One that is cut off at the lower edge is easily overlooked.
    if (IsLastRow())
        FLast = FCurrent;
    else if (rowCount <= FirstRowBelow())
        FLast = FRows.value(rowCount - 1 - FTopRow);
}

bool TPlaceKeeper::IsLastRow() const
{
    return FData.View.GetCurrentRow() == FData.View.RowCount() - 1;
}

int TPlaceKeeper::FirstRowBelow() const
{
    return FData.View.GetTopRow() + FData.View.VisibleRowCount();
}

bool TPlaceKeeper::IsAtFormerEnd() const
{
    const TDataSet* dataSet = FData.GetOpenDataSet();
    if (!dataSet || FFormerEnd.isEmpty() || !dataSet->IsAt(FFormerEnd))
        return false;
    const bool isHidden = FData.View.GetTopRow() <= FFormerTop && FData.View.GetCurrentRow() + 1 >= FirstRowBelow();
    return !FAddedJustNow.hasExpired() || isHidden;
}

void TPlaceKeeper::Moved()
{
    // The key that has stored the row above may have brought those behind this one.
    const qint64 rowsAbove = FFormerEndRow - FData.GetOpenDataSet()->GetRecordIndex();
    if (rowsAbove < 0 || rowsAbove > 1)
        FFormerEnd.clear();
    else if (rowsAbove == 1)
        FAddedJustNow.setRemainingTime(0);
}

void TPlaceKeeper::EditBegun()
{
    if (IsAtFormerEnd())
        FAddedJustNow = QDeadlineTimer(QDeadlineTimer::Forever);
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
    // Whoever sees the first row also sees those that come in before it, as in a list with the newest first.
    if (FTopRow == 0 && FAimed < 0)
        return 0;
    try {
        QList<int> places(FRows.size());
        std::iota(places.begin(), places.end(), 0);
        if (places.contains(FAimed))
            places.prepend(FAimed);
        for (const int place : std::as_const(places)) {
            if (const std::optional<int> row = RowOf(FRows[place]))
                return *row - place;
        }
    } catch (const ELoadRefused&) {
        return std::nullopt;
    }
    return std::nullopt;
}

/// In a list that begins with that row or fits into the window, nothing can be scrolled to keep it in its place. Behind
/// a long pause the list goes on under the mouse, and the click may still be meant for what was there.
bool TPlaceKeeper::HasLostAim() const
try {
    const TBookmark pointed = FRows.value(FPointed);
    return !pointed.isEmpty() && RowOf(pointed) != FData.View.GetPointedRow();
} catch (const ELoadRefused&) {
    return false;
}

void TPlaceKeeper::Restore()
{
    if (FRows.isEmpty())
        return;
    if (FData.GetOpenDataSet())
        FData.View.verticalScrollBar()->setValue(FindTopRow().value_or(FTopRow));
    if (FData.GetOpenDataSet() && HasLostAim())
        FData.View.RefuseAimedClick();
    FFormerRows = std::exchange(FRows, {});
    const int formerTop = std::exchange(FTopRow, FData.View.GetTopRow());
    // The row that has taken the place of one that is gone is not what the user looks at.
    const TDataSet* dataSet = FData.GetOpenDataSet();
    if (!dataSet || (!FCurrent.isEmpty() && !dataSet->IsAt(FCurrent)))
        return;
    if (FShowsCurrent && (formerTop > 0 || FCurrent.isEmpty()))
        FData.View.ShowCurrentRow();
    if (const std::optional<int> last = FindFormerLast()) {
        FFormerEnd = FLast;
        FFormerEndRow = *last;
        FFormerTop = FTopRow;
        FAddedJustNow.setRemainingTime(TimeToSee);
    }
}

/// None unless others stand behind it now, also where as many are gone or one of them has only got there.
std::optional<int> TPlaceKeeper::FindFormerLast() const
try {
    const std::optional<int> last = FLast.isEmpty() ? std::nullopt : RowOf(FLast);
    return last && *last < FData.View.RowCount() - 1 ? last : std::nullopt;
} catch (const ELoadRefused&) {
    return std::nullopt;
}
