#include "lumbra/dataio/rows/SetCells.h"

#include "lumbra/schema/WaitCursor.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "lumbra/ui/grid/DBGrid.h"
#include "lumbra/ui/grid/StoppableWork.h"
#include "platform/rtl/Localize.h"

void SetSelectedCellsValue(TZentDBGrid& grid, const QVariant& value)
{
    auto* rows = CheckedCast<TDLSQLDataSet>(grid.GetDataSet());
    if (!rows || !rows->GetActive())
        return;
    const TWaitCursor waitCursor;
    rows->CheckBrowseMode();
    const QList<TBookmark> bookmarks = grid.GetSelectedBookmarks();
    QList<TField*> fields = grid.GetSelectedFields();
    if (fields.isEmpty())
        fields.append(grid.GetSelectedField());
    fields.removeIf([](const TField* field) { return !field || TDLRecData::IsRowIndexField(*field); });
    if (bookmarks.isEmpty() || fields.isEmpty())
        return;

    TWriteProgress progress(*rows, Localize("Updating..."), bookmarks.size());
    const TControlsDisabled disabled(*rows);
    rows->RunInSavepoint([&] {
        for (const TBookmark& bookmark : bookmarks) {
            progress.NextRow();
            rows->GotoBookmark(bookmark);
            rows->Edit();
            for (TField* field : std::as_const(fields))
                field->SetAsVariant(value);
            rows->Post();
        }
    });
}
