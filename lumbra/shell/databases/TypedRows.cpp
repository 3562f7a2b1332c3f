#include "lumbra/shell/databases/TypedRows.h"

#include "lumbra/schema/model/Metadata.h"
#include "lumbra/schema/viewmodels/RowsViewModel.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Guard.h"
#include "platform/ui/Modal.h"

#include <algorithm>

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
    if (!dataSet->IsEditing())
        return false;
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

void PostTypedRows(const TViewModelList& tabs, const QList<TDLSQLiteMetadata*>& databases)
{
    for (TDataSet* rows : GetTypedRows(tabs, databases))
        rows->CheckBrowseMode();
}

void StoreRowsUnasked(const TViewModelList& tabs, const QList<TDLSQLiteMetadata*>& databases, QDeadlineTimer deadline)
{
    const TDialogsRejected rejected;
    for (TDLSQLiteMetadata* metadata : databases) {
        TDLSQLiteDatabase& database = *metadata->GetDatabase();
        for (TDataSet* rows : RowsOnShow(tabs, {metadata})) {
            if (!rows->GetActive() || database.IsBusy() || database.GetInTransaction())
                continue;
            Guard([&] {
                database.Execute(Format("pragma busy_timeout = %d", deadline.remainingTime()));
                // Not UpdateRecord: a window for one value begins the edit only when it hands that over.
                Guard([&] { rows->DataEvent(deUpdateRecord); });
                if (!rows->IsEditing())
                    return;
                // Else the editors would be asked for their texts again.
                const TControlsDisabled disabled(*rows);
                rows->CheckBrowseMode();
            });
        }
    }
}
