#include "lumbra/ui/grid/DeleteRows.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/schema/WaitCursor.h"
#include "lumbra/sqlite/ForeignKeys.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "lumbra/sqlite/dataset/ShownRow.h"
#include "lumbra/sqlite/dataset/UntouchedRow.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/grid/DataController.h"
#include "lumbra/ui/grid/StoppableWork.h"
#include "platform/rtl/Localize.h"

namespace {

using TShowRows = std::function<void(const QList<TShownRow>&)>;

QString DeletionQuestion(bool several)
{
    return several ? Localize("Delete all selected records?") : Localize("Delete record?");
}

bool ConfirmRowDeletion(const TDataSet& dataSet, bool several)
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(&dataSet);
    QList<TQualifiedName> tables;
    for (const TTableInfoRec& table : rows ? rows->GetTableInfoRecs() : TTableInfoRecs())
        tables.append({table.DatabaseName, SplitQualifiedName(table.TableName).Name});
    const QString cascade = rows ? DescribeCascade(*rows->GetDatabase(), tables) : QString();
    return ConfirmLoss(DeletionQuestion(several) + cascade);
}

QString ChangedText(bool several)
{
    return several ? Localize("Some of the records have been changed meanwhile, and were not deleted.")
                   : Localize("The record has been changed meanwhile, and was not deleted.");
}

/// Deletes the rows of one selection.
class TDeletion {
public:
    TDeletion(TDataSet& dataSet, const QList<TShownRow>& rows)
        : FDataSet(dataSet), FStatement(qobject_cast<TDLSQLDataSet*>(&dataSet)), FRows(rows),
          FProgress(dataSet, Localize("Deleting..."), rows.size())
    {}

    /// Answers the rows that are still there because others have changed them, as they are now.
    QList<TShownRow> Run()
    {
        {
            const TControlsDisabled disabled(FDataSet);
            if (FStatement)
                FStatement->RunInSavepoint([this] { DeleteAll(); }, TOnFailure::KeepChanges);
            else
                DeleteAll();
        }
        // Who is told that his record was not deleted hasn't chosen the one in its place.
        if (!FChanged.isEmpty())
            FDataSet.RefreshUnasked([this] { FDataSet.Refresh(); });
        else if (FFoundGone)
            FDataSet.Refresh();
        return FChanged;
    }

private:
    void DeleteAll()
    {
        // Before the first is deleted: a trigger may then change or take the later ones, which is as it should be.
        if (FStatement)
            FRows.removeIf([this](const TShownRow& row) { return !IsAsShown(row); });
        for (const TShownRow& row : std::as_const(FRows)) {
            FProgress.NextRow();
            if (FDataSet.TryGotoBookmark(row.Bookmark) && FDataSet.RecordStillExists())
                FDataSet.Delete();
            else
                FFoundGone = true;
        }
    }

    bool IsAsShown(const TShownRow& row)
    {
        if (row.Values.isEmpty())
            return true;
        FProgress.CheckStopped();
        const std::optional<TShownRow> stored = FStatement->ReadAsStored(row.Bookmark);
        if (stored && stored->Values != row.Values)
            FChanged.append(*stored);
        FFoundGone |= !stored;
        return stored && stored->Values == row.Values;
    }

    TDataSet& FDataSet;
    TDLSQLDataSet* FStatement;
    QList<TShownRow> FRows;
    QList<TShownRow> FChanged;
    TWriteProgress FProgress;
    bool FFoundGone = false;
};

void DeleteRows(const QPointer<TDataSet>& dataSet, QList<TShownRow> rows, TConfirm confirm, const TShowRows& show)
{
    while (dataSet && dataSet->GetActive() && !rows.isEmpty()) {
        qsizetype changedCount = 0;
        {
            const TWaitCursor waitCursor;
            rows = TDeletion(*dataSet, rows).Run();
            changedCount = rows.size();
            // What has left the filter could not be shown to who is asked about it.
            rows.removeIf([&](const TShownRow& row) { return !dataSet->BookmarkValid(row.Bookmark); });
            if (!rows.isEmpty())
                show(rows);
        }
        const QString changed = ChangedText(changedCount > 1);
        if (changedCount > 0 && (rows.isEmpty() || confirm == TConfirm::No))
            throw EDatabaseError(changed);
        if (!rows.isEmpty() && !ConfirmLoss(changed + u' ' + Localize("Delete what is there now?")))
            return;
    }
}

} // namespace

bool ConfirmDeletion(bool several)
{
    return ShowMessageDlg(DeletionQuestion(several), mtConfirmation, mbYes | mbNo) == mrYes;
}

void DeleteSelection(TZentGridDBDataController& data, TConfirm confirm)
{
    const QPointer<TDataSet> dataSet = data.GetWritableDataSet();
    if (!dataSet || dataSet->IsEmpty())
        return;
    // There is nothing to lose in it.
    if (data.View.GetSelection().IsEmpty() && IsInUntouchedRow(*dataSet))
        return dataSet->TakeBack();
    // While the question stands, rows can move and change. "All" means the same afterwards, and takes long to list.
    const TGridSelection selection = data.View.GetSelectionOrCurrent();
    const bool includesCurrent = selection.ContainsRow(data.View.GetCurrentRow());
    QList<TShownRow> rows = selection.IsAll() ? QList<TShownRow>() : data.GetShownSelection();
    if (confirm == TConfirm::Yes && !ConfirmRowDeletion(*dataSet, selection.CountRows(data.View.RowCount()) > 1))
        return;
    if (!dataSet || dataSet != data.GetWritableDataSet())
        return;

    if (includesCurrent)
        dataSet->Cancel();
    dataSet->CheckBrowseMode();
    if (selection.IsAll()) {
        const TWaitCursor waitCursor;
        rows = data.GetShownRows(selection);
    }
    DeleteRows(dataSet, std::move(rows), confirm, [&](const QList<TShownRow>& changed) { data.SelectRows(changed); });
}

void PromptDeleteRecord(TDataSet& dataSet)
{
    dataSet.CheckRowIsChosen();
    const QPointer<TDataSet> alive(&dataSet);
    const bool isStored = dataSet.GetState() != dsInsert && !dataSet.IsEmpty();
    const QList<TShownRow> rows = isStored ? QList{RememberRow(dataSet, *dataSet.GetOldRecord())} : QList<TShownRow>();
    if (!ConfirmRowDeletion(dataSet, false) || !alive || !alive->GetActive())
        return;
    if (!isStored)
        return dataSet.Delete();
    dataSet.Cancel();
    DeleteRows(alive, rows, TConfirm::Yes,
               [&](const QList<TShownRow>& changed) { alive->TryGotoBookmark(changed.front().Bookmark); });
}
