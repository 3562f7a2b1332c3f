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
    const qint64 arrangement = dataSet ? dataSet->GetArrangement() : 0;
    if (std::exchange(FArrangement, arrangement) != arrangement)
        FRows.clear();
    FRows = CanRemember(selection) ? ReadRows(selection) : TRowsByNumber();
    FFileState = IsByNumber() ? ReadFileState() : QString();
}

/// All of them are all, and the current row is the dataset's own.
bool TSelectionKeeper::IsByNumber() const
{
    const TGridSelection& selection = FData.View.GetSelection();
    return FRows.empty() && !selection.IsEmpty() && !selection.IsAll();
}

bool TSelectionKeeper::MayHaveMoved() const
{
    if (!IsByNumber())
        return false;
    // An open statement of ours would go on showing the file as it was.
    if (const auto* rows = qobject_cast<const TDLSQLDataSet*>(FData.GetOpenDataSet()); rows && rows->GetDatabase())
        rows->GetDatabase()->ResetHandles();
    return ReadFileState() != FFileState;
}

/// Differs after each change of a row, by whomever. Empty while the database doesn't say.
QString TSelectionKeeper::ReadFileState() const
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(FData.GetOpenDataSet());
    TDLSQLiteDatabase* database = rows ? rows->GetDatabase() : nullptr;
    if (!database || database->IsBusy())
        return {};
    QString state = QString::number(database->GetTotalChanges());
    try {
        const TDLSQLiteDatabase::TNoWaiting noWaiting(*database);
        for (const QString& schema : database->GetDatabaseNames()) {
            if (!database->IsTransactionUntouched(schema))
                state += ' ' + database->GetVersionsOf(schema);
        }
    } catch (const ESQLiteException&) {
        return {};
    }
    return state;
}

QList<TShownRow> TSelectionKeeper::GetRows() const
{
    QList<TShownRow> rows;
    for (const auto& [number, row] : FRows)
        rows.append(row);
    return rows;
}

bool TSelectionKeeper::CanRemember(const TGridSelection& selection) const
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(FData.GetOpenDataSet());
    return rows && !rows->GetKeyFieldNames().isEmpty() && !selection.IsEmpty() && !selection.IsAll() &&
           selection.CountRows(FData.View.RowCount()) <= MostRememberedRows;
}

/// None when they cannot be read at once. Rows that were selected before are not read again: until the view gets all
/// rows anew, another program's write may have put others under their numbers.
TSelectionKeeper::TRowsByNumber TSelectionKeeper::ReadRows(const TGridSelection& selection) const
{
    TRowsByNumber rows;
    const auto read = [&](int first, int end) {
        int number = first;
        FData.Model.VisitRecords(first, end - first, [&](const TRecordBuffer& record) {
            rows.emplace(number++, RememberRow(*FData.GetDataSet(), record));
        });
        return number == end;
    };
    try {
        const TBriefReading brief;
        for (const TGridRange range : selection.GetRows()) {
            int next = range.First;
            for (auto known = FRows.lower_bound(next); known != FRows.end() && known->first <= range.Last; ++known) {
                if (!read(next, known->first))
                    return {};
                rows.insert(*known);
                next = known->first + 1;
            }
            if (!read(next, range.Last + 1))
                return {};
        }
    } catch (const ELoadRefused&) {
        return {};
    }
    return rows;
}

void TSelectionKeeper::RowsChanged()
{
    const TGridSelection& selection = FData.View.GetSelection();
    const TDataSet* dataSet = FData.GetOpenDataSet();
    const bool areTheSame = dataSet && dataSet->GetArrangement() == FArrangement;
    if (areTheSame && !FRows.empty())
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
        for (const auto& [number, row] : FRows) {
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
    // Those in view are on show with their present values now. Of the others the user has seen only the former ones,
    // and their numbers may have been given out again.
    const TGridRange onShow = FData.View.GetRowsOnShow();
    TRowsByNumber unseen;
    auto place = places.begin();
    for (const auto& [number, row] : std::exchange(FRows, {})) {
        if (*place >= 0 && !onShow.Contains(*place))
            unseen.emplace(*place, row);
        ++place;
    }
    FRows = std::move(unseen);
    FRows = ReadRows(selection);
    if (FRows.empty())
        FData.View.SetSelection({});
}
