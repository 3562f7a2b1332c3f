#include "lumbra/shell/databases/TypedRows.h"

#include "lumbra/schema/model/Metadata.h"
#include "lumbra/schema/viewmodels/RowsViewModel.h"
#include "lumbra/ui/grid/DBGrid.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Guard.h"
#include "platform/ui/Modal.h"

#include <algorithm>

namespace {

/// Null while no tab shows them in a grid.
TGridView* FindGridView(const TDataSet& rows, const TViewModelList& tabs)
{
    for (const TViewModel* tab : tabs) {
        const QObject* page = tab->GetViewContainer();
        for (const TZentDBGrid* grid : page ? page->findChildren<TZentDBGrid*>() : QList<TZentDBGrid*>()) {
            if (grid->GetDataSet() == &rows)
                return &grid->GetView();
        }
    }
    return nullptr;
}

bool IsNewLast(const TDataSet& rows)
{
    return rows.GetState() == dsInsert && rows.GetActiveRecord()->GetBookmarkFlag() == bfEOF;
}

/// Also by what still stands in an editor.
bool IsModified(TDataSet& rows)
{
    try {
        rows.UpdateRecord();
    } catch (const Exception&) {
        // The field refuses what stands in its editor; "Apply" will say why, and "Do not apply" must stay possible.
        return true;
    }
    return rows.GetModified();
}

} // namespace

QList<TDataSet*> RowsOnShow(const TViewModelList& tabs, const QList<TDLSQLiteMetadata*>& databases)
{
    QList<TDataSet*> dataSets;
    for (const TViewModel* item : tabs) {
        const auto* tab = qobject_cast<const TRowsViewModel*>(item);
        if (tab && std::ranges::count(databases, tab->Rows().GetDatabase(), &TDLSQLiteMetadata::GetDatabase) > 0)
            dataSets.append(&tab->Rows());
    }
    return dataSets;
}

bool HasTypedChanges(TDataSet* dataSet)
{
    return dataSet->GetState() == dsInsert ? IsModified(*dataSet) : dataSet->IsEditing();
}

void CancelUntouchedEdits(const QList<TDataSet*>& dataSets)
{
    for (TDataSet* rows : dataSets) {
        if (rows->GetState() == dsEdit && !IsModified(*rows))
            rows->Cancel();
    }
}

QList<TDataSet*> GetTypedRows(const TViewModelList& tabs, const QList<TDLSQLiteMetadata*>& databases)
{
    QList<TDataSet*> rows = RowsOnShow(tabs, databases);
    rows.removeIf(std::not_fn(HasTypedChanges));
    return rows;
}

void PostTypedRow(TDataSet& rows, const TViewModelList& tabs)
{
    const TGridView* view = FindGridView(rows, tabs);
    const bool isComplete = IsNewLast(rows) && view && view->GetCurrentColumn() == view->ColumnCount() - 1;
    const bool isGoneOnWith = rows.GetState() == dsInsert || !IsModified(rows);
    rows.CheckBrowseMode();
    // Whoever goes on with a list would otherwise type over its last value: in a row that is not being edited, Enter
    // opens that again.
    if (isComplete)
        rows.Append();
    else if (isGoneOnWith)
        Guard([&] { rows.Edit(); });
}

void PostTypedRows(const TViewModelList& tabs, const QList<TDLSQLiteMetadata*>& databases)
{
    for (TDataSet* rows : GetTypedRows(tabs, databases))
        PostTypedRow(*rows, tabs);
}

void StoreRowsUnasked(const TViewModelList& tabs, const QList<TDLSQLiteMetadata*>& databases, QDeadlineTimer deadline)
{
    const TDialogsRejected rejected;
    for (TDLSQLiteMetadata* metadata : databases) {
        TDLSQLiteDatabase& database = *metadata->GetDatabase();
        for (TDataSet* rows : RowsOnShow(tabs, {metadata})) {
            if (!rows->IsEditing() || database.IsBusy() || database.GetInTransaction())
                continue;
            Guard([&] {
                database.Execute(Format("pragma busy_timeout = %d", deadline.remainingTime()));
                Guard([&] { rows->UpdateRecord(); });
                // Else the editors would be asked for their texts again.
                const TControlsDisabled disabled(*rows);
                rows->CheckBrowseMode();
            });
        }
    }
}

void TakeBackTypedRow(TDataSet& rows, const TViewModelList& tabs)
{
    const bool wasNew = rows.GetState() == dsInsert;
    const bool wasLast = IsNewLast(rows);
    rows.Cancel();
    if (!wasNew)
        return;
    // What is typed next is meant for a new row again, and would replace a stored value.
    if (TGridView* view = FindGridView(rows, tabs))
        view->SetCurrentColumn(0);
    wasLast ? rows.Append() : rows.Insert();
}
