#include "lumbra/ui/grid/DeleteRows.h"

#include "lumbra/schema/WaitCursor.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/grid/DataController.h"
#include "lumbra/ui/grid/StoppableWork.h"
#include "platform/rtl/Localize.h"

namespace {

void DeleteRecords(TDataSet& dataSet, const QList<TBookmark>& bookmarks)
{
    bool foundGone = false;
    TWriteProgress progress(dataSet, Localize("Deleting..."), bookmarks.size());
    const auto deleteAll = [&] {
        progress.NextRow();
        dataSet.GotoBookmark(bookmarks.front());
        dataSet.Delete();
        // A cascade or a trigger may have taken a later row with an earlier one.
        for (const TBookmark& bookmark : bookmarks.sliced(1)) {
            progress.NextRow();
            if (dataSet.TryGotoBookmark(bookmark) && dataSet.RecordStillExists())
                dataSet.Delete();
            else
                foundGone = true;
        }
    };
    const TControlsDisabled disabled(dataSet);
    if (auto* statement = qobject_cast<TDLSQLDataSet*>(&dataSet))
        statement->RunInSavepoint(deleteAll, TOnFailure::KeepChanges);
    else
        deleteAll();
    if (foundGone)
        dataSet.Refresh();
}

} // namespace

bool ConfirmDeletion(bool several)
{
    const QString question = several ? Localize("Delete all selected records?") : Localize("Delete record?");
    return ShowMessageDlg(question, mtConfirmation, mbYes | mbNo) == mrYes;
}

void DeleteSelection(TZentGridDBDataController& data, TConfirm confirm)
{
    const QPointer<TDataSet> dataSet = data.GetWritableDataSet();
    if (!dataSet || dataSet->IsEmpty())
        return;
    // While the question stands, a refresh can move the rows. "All" means the same afterwards, and takes long to list.
    const TGridSelection selection = data.View.GetSelectionOrCurrent();
    const bool includesCurrent = selection.ContainsRow(data.View.GetCurrentRow());
    QList<TBookmark> bookmarks = selection.IsAll() ? QList<TBookmark>() : data.GetBookmarks(selection);
    if (confirm == TConfirm::Yes && !ConfirmDeletion(selection.CountRows(data.View.RowCount()) > 1))
        return;
    if (!dataSet || dataSet != data.GetWritableDataSet())
        return;

    const TWaitCursor waitCursor;
    if (includesCurrent)
        dataSet->Cancel();
    dataSet->CheckBrowseMode();
    if (selection.IsAll())
        bookmarks = data.GetBookmarks(selection);
    if (!bookmarks.isEmpty())
        DeleteRecords(*dataSet, bookmarks);
}
