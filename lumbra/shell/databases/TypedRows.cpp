#include "lumbra/shell/databases/TypedRows.h"

#include "lumbra/schema/model/Metadata.h"
#include "lumbra/schema/viewmodels/RowsViewModel.h"
#include "lumbra/ui/grid/DBGrid.h"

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
    if (dataSet->GetState() != dsInsert)
        return dataSet->IsEditing();
    try {
        dataSet->UpdateRecord();
    } catch (const Exception&) {
        // The field refuses what stands in its editor; "Apply" will say why, and "Do not apply" must stay possible.
        return true;
    }
    return dataSet->GetModified();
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
    rows.CheckBrowseMode();
    // Whoever goes on with a list would otherwise type over its last value.
    if (isComplete)
        rows.Append();
}

void PostTypedRows(const TViewModelList& tabs, const QList<TDLSQLiteMetadata*>& databases)
{
    for (TDataSet* rows : GetTypedRows(tabs, databases))
        PostTypedRow(*rows, tabs);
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
