#include "lumbra/ui/grid/SelectionKeeper.h"

#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "lumbra/ui/grid/DataController.h"
#include "platform/data/BriefReading.h"

#include <QDeadlineTimer>
#include <QScopedValueRollback>

#include <limits>

namespace {

using namespace std::chrono_literals;

constexpr qint64 MostRememberedRows = 1000;
/// A refresh that nobody has asked for must not hold the window.
constexpr auto LongestSearch = 500ms;

} // namespace

void TSelectionKeeper::SelectionChanged()
{
    if (FSelectingAgain)
        return;
    const TGridSelection& selection = FData.View.GetSelection();
    const TDataSet* dataSet = FData.GetOpenDataSet();
    FArrangement = dataSet ? dataSet->GetArrangement() : 0;
    FRows = CanRemember(selection) ? ReadRows(selection) : QList<TShownRow>();
}

bool TSelectionKeeper::CanRemember(const TGridSelection& selection) const
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(FData.GetOpenDataSet());
    return rows && !rows->GetKeyFieldNames().isEmpty() && !selection.IsEmpty() && !selection.IsAll() &&
           selection.CountRows(FData.View.RowCount()) <= MostRememberedRows;
}

/// None when they cannot be read at once.
QList<TShownRow> TSelectionKeeper::ReadRows(const TGridSelection& selection) const
{
    QList<TShownRow> rows;
    try {
        const TBriefReading brief;
        for (const TGridRange range : selection.GetRows()) {
            FData.Model.VisitRecords(range.First, range.Last - range.First + 1, [&](const TRecordBuffer& record) {
                rows.append(RememberRow(*FData.GetDataSet(), record));
            });
        }
    } catch (const ELoadRefused&) {
        return {};
    }
    return rows.size() == selection.CountRows(FData.View.RowCount()) ? rows : QList<TShownRow>();
}

void TSelectionKeeper::RowsChanged()
{
    const TGridSelection& selection = FData.View.GetSelection();
    const TDataSet* dataSet = FData.GetOpenDataSet();
    const bool areTheSame = dataSet && dataSet->GetArrangement() == FArrangement;
    if (areTheSame && !FRows.isEmpty())
        SelectAgain();
    else if (!areTheSame || !selection.IsAll())
        FData.View.SetSelection({});
}

/// Where each of the remembered rows stands now, -1 for those that are gone. Nothing when that takes too long.
QList<int> TSelectionKeeper::FindRows() const
{
    const QDeadlineTimer deadline(LongestSearch);
    QList<int> places;
    try {
        for (const TShownRow& row : FRows) {
            if (deadline.hasExpired())
                return {};
            places.append(int(FData.GetOpenDataSet()->IndexOf(row.Bookmark).value_or(-1)));
        }
    } catch (const ELoadRefused&) {
        return {};
    }
    return places;
}

void TSelectionKeeper::SelectAgain()
{
    const QList<int> places = FindRows();
    if (places.isEmpty())
        return FData.View.SetSelection({});
    const TGridSelection& former = FData.View.GetSelection();
    const qsizetype anchor = former.ListRows(std::numeric_limits<int>::max()).indexOf(FData.View.GetAnchorRow());
    const int anchorRow = places.value(anchor, -1);
    FData.View.SetAnchorRow(anchorRow >= 0 ? anchorRow : FData.View.GetCurrentRow());

    TGridSelection selection;
    selection.Columns = former.Columns;
    for (const int row : places)
        selection.AddRows({row, row});
    {
        const QScopedValueRollback selecting(FSelectingAgain, true);
        FData.View.SetSelection(selection);
    }
    // They are on show with their present values now.
    if (const QList<TShownRow> rows = ReadRows(selection); !rows.isEmpty())
        FRows = rows;
}
