#include "lumbra/ui/grid/DataController.h"

#include "lumbra/formats/RowSource.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "lumbra/sqlite/dataset/UntouchedRow.h"
#include "lumbra/ui/grid/StoppableWork.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QScopedValueRollback>
#include <QScrollBar>

namespace {

/// Its values are the numbers by which SQLite knows the rows.
bool IsNumberedBySQLite(const TField& field)
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(field.GetDataSet());
    return rows && rows->HoldsRowID(field);
}

} // namespace

class TZentGridDBDataController::TLink : public TDataLink {
public:
    explicit TLink(TZentGridDBDataController& controller) : FController(controller) {}

protected:
    void ActiveChanged() override { FController.DataEvent(deLayoutChange); }
    void EditingChanged() override { FController.DataEvent(deUpdateState); }
    void DataEvent(TDataEvent event, TField* field) override
    {
        event == deFocusField ? FController.GoToField(field) : FController.DataEvent(event);
    }

private:
    TZentGridDBDataController& FController;
};

TZentGridDBDataController::TZentGridDBDataController(TGridView& view)
    : View(view), FLink(std::make_unique<TLink>(*this))
{
    View.setModel(&Model);
    View.SetCursor(this);
    // Long work takes no input, and whoever is dragging the scroll bar has not arrived yet.
    Model.OnLongRead = [this](const std::function<void()>& read) {
        if (!View.verticalScrollBar()->isSliderDown())
            OnLongWork(read);
    };
    ConnectGuarded(&Model, &TDataSetTableModel::CurrentRowChanged, &Model,
                   [this](int row) { View.SetCurrentRow(row); });
    ConnectGuarded(&View, &TGridView::SelectionChanged, &Model, [this] { FSelection.SelectionChanged(); });
    ConnectGuarded(&Model, &QAbstractItemModel::modelAboutToBeReset, &Model, [this] { View.SetCurrentRow(-1); });
}

TZentGridDBDataController::~TZentGridDBDataController()
{
    View.SetCursor(nullptr);
    View.setModel(nullptr);
}

void TZentGridDBDataController::SetDataSource(TDataSource* value)
{
    Model.SetDataSource(value);
    FLink->SetDataSource(value);
}

TDataSet* TZentGridDBDataController::GetDataSet() const
{
    return FLink->GetDataSet();
}

TDataSet* TZentGridDBDataController::GetOpenDataSet() const
{
    TDataSet* dataSet = FLink->GetActive() ? FLink->GetDataSet() : nullptr;
    return dataSet && dataSet->GetActive() ? dataSet : nullptr;
}

TDataSet* TZentGridDBDataController::GetWritableDataSet() const
{
    TDataSet* dataSet = GetOpenDataSet();
    return dataSet && !ReadOnly && dataSet->GetCanModify() ? dataSet : nullptr;
}

const TGridColumn* TZentGridDBDataController::FindColumn(int index) const
{
    return index >= 0 && index < Columns.size() ? &Columns[index] : nullptr;
}

bool TZentGridDBDataController::Edit()
{
    return GetWritableDataSet() && FLink->Edit();
}

bool TZentGridDBDataController::HoldsRecords() const
{
    return qobject_cast<const TDLSQLDataSet*>(GetOpenDataSet()) != nullptr;
}

bool TZentGridDBDataController::IsLastRow() const
{
    const TDataSet* dataSet = GetOpenDataSet();
    return dataSet && dataSet->ValidRecordCount() && View.GetCurrentRow() == View.RowCount() - 1;
}

bool TZentGridDBDataController::BeginRow(int column)
{
    TDataSet* dataSet = GetWritableDataSet();
    if (!dataSet)
        return false;
    LeaveCell();
    if (!IsInEmptyRow(*dataSet))
        dataSet->Append();
    View.SetSelection({});
    GoToTypedColumn(column);
    return true;
}

void TZentGridDBDataController::DataEvent(TDataEvent event)
{
    const TDataSet* dataSet = GetOpenDataSet();
    if (!dataSet || !dataSet->ControlsDisabled())
        FollowState(dataSet ? dataSet->GetState() : dsInactive);

    switch (event) {
    case deUpdateRecord: return OnUpdateData();
    case deDisabledStateChange:
        FDisabledStateChanged = true;
        if (dataSet && dataSet->ControlsDisabled() && dataSet->IsRefreshedUnasked())
            FPlace.Remember();
        return;
    case deLayoutChange: DataSetChanged(); break;
    case deDataSetChange:
        if (FDisabledStateChanged)
            DataSetChanged();
        break;
    case deDataSetScroll: View.ShowCurrentRow(); break;
    case deRecordChange: return OnRecordChanged();
    default: return;
    }
    FPlace.Restore();
    if (!FMoving && event == deDataSetScroll)
        View.SetSelection({});
    else if (!FMoving)
        FSelection.RowsChanged();
    OnRecordChanged();
}

/// Not while controls are disabled: a refresh takes an empty new row away and opens it again.
void TZentGridDBDataController::FollowState(TDataSetState state)
{
    const bool wasInserting = View.GetRowMark() == TRowMark::Inserting;
    View.SetRowMark(state == dsInsert ? TRowMark::Inserting : state == dsEdit ? TRowMark::Editing : TRowMark::Current);
    // Whoever has begun the new row, it is typed from there on.
    if (state == dsInsert && !wasInserting)
        GoToTypedColumn(0);
}

void TZentGridDBDataController::DataSetChanged()
{
    FDisabledStateChanged = false;
    // A refresh makes the same fields anew, and the columns must serve until they are rebuilt.
    for (TGridColumn& column : Columns)
        column.Field = Model.GetField(column.Index);
    OnDataSetChanged();
}

std::optional<int> TZentGridDBDataController::FindTypedColumn(int column, int step) const
{
    const TDataSet* dataSet = GetWritableDataSet();
    const auto isPassed = [&](const TField* field) {
        return dataSet && field && (field->GetReadOnly() || IsNumberedBySQLite(*field));
    };
    while (column >= 0 && column < View.ColumnCount() && isPassed(Model.GetField(column)))
        column += step;
    return column >= 0 && column < View.ColumnCount() ? std::optional(column) : std::nullopt;
}

void TZentGridDBDataController::GoToTypedColumn(int column)
{
    if (const std::optional<int> typed = FindTypedColumn(column))
        View.SetCurrentColumn(*typed);
}

bool TZentGridDBDataController::IsAtRowNumber() const
{
    const TDataSet* dataSet = GetOpenDataSet();
    const TField* field = Model.GetField(View.GetCurrentColumn());
    return dataSet && dataSet->GetState() != dsInsert && field && IsNumberedBySQLite(*field);
}

void TZentGridDBDataController::CheckIsNoRowNumber() const
{
    if (IsAtRowNumber())
        throw EDatabaseError(Localize("This is the row's number. Type in another column, or press F2 to change it."));
}

void TZentGridDBDataController::GoToField(const TField* field)
{
    // A search may have found it in the row that was the current one already.
    TDataSet* dataSet = GetOpenDataSet();
    if (dataSet)
        dataSet->ChooseRow();
    for (int column = 0; column < View.ColumnCount(); ++column) {
        if (field && Model.GetField(column) == field)
            View.SetCurrentColumn(column);
    }
    // From the filter row, for one. Esc and what is typed next are meant for the record.
    if (View.isVisible() && !View.viewport()->isAncestorOf(View.window()->focusWidget()))
        View.setFocus();
}

/// The user's own moves leave the selection to the view. Ending an edit does not, as it can move rows.
void TZentGridDBDataController::Move(const std::function<void(TDataSet&)>& move)
{
    TDataSet* dataSet = GetOpenDataSet();
    if (!dataSet)
        return;
    const QScopedValueRollback moving(FMoving, !dataSet->IsEditing());
    // Ending an edit is a write, which must not be stopped.
    if (dataSet->IsEditing())
        return move(*dataSet);
    OnLongWork([&] { MoveOrStay(*dataSet, [&] { move(*dataSet); }); });
}

bool TZentGridDBDataController::GoToRow(int row)
{
    if (row == View.GetCurrentRow())
        return true;
    const int top = View.GetTopRow();
    bool arrived = false;
    Move([&](TDataSet& dataSet) {
        arrived = Model.GoToRow(row);
        if (arrived)
            dataSet.ChooseRow();
    });
    // The record was found elsewhere than it showed, and so would the selected ones be.
    if (const int distance = View.GetCurrentRow() - row; arrived && distance != 0) {
        View.SetSelection({});
        // It stays under the mouse with its neighbours, or the next click would hit another one than is aimed at.
        View.verticalScrollBar()->setValue(top + distance);
        View.ShowCurrentRow();
    }
    return arrived;
}

/// Where no row is current, the one that has come to its place becomes so.
bool TZentGridDBDataController::MoveBy(int rows)
{
    if (TDataSet* dataSet = GetOpenDataSet(); dataSet && !dataSet->IsRowChosen()) {
        dataSet->ChooseRow();
        return true;
    }
    bool moved = false;
    Move([&](TDataSet& dataSet) { moved = dataSet.MoveBy(rows) != 0; });
    return moved;
}

void TZentGridDBDataController::First()
{
    Move(&TDataSet::First);
}

void TZentGridDBDataController::Last()
{
    if (TDataSet* dataSet = GetOpenDataSet(); dataSet && dataSet->IsEditing())
        dataSet->CheckBrowseMode();
    Move(&TDataSet::Last);
}

void TZentGridDBDataController::GoNowhere()
{
    if (TDataSet* dataSet = GetOpenDataSet()) {
        dataSet->CheckBrowseMode();
        dataSet->ChooseNone();
    }
}

void TZentGridDBDataController::VisitRecords(const TGridSelection& selection, const TVisitor& visit) const
{
    const TDataSet* dataSet = GetOpenDataSet();
    if (!dataSet || dataSet->IsEmpty())
        return;
    for (const TGridRange rows : selection.GetRows()) {
        const int count = rows.Last - rows.First + 1;
        int found = 0;
        OnLongWork([&] {
            Model.VisitRecords(rows.First, count, [&](const TRecordBuffer& record) {
                ++found;
                visit(record);
            });
        });
        if (found < count)
            CheckReadCompleted(*dataSet);
    }
}

QList<TShownRow> TZentGridDBDataController::GetShownRows(const TGridSelection& selection) const
{
    QList<TShownRow> rows;
    VisitRecords(selection, [&](const TRecordBuffer& record) {
        // Whoever selects all of them means also those that he has not seen.
        rows.append(selection.IsAll() ? TShownRow{record.GetBookmark()} : RememberRow(*GetOpenDataSet(), record));
    });
    return rows;
}

QList<TShownRow> TZentGridDBDataController::GetShownSelection() const
{
    if (HeldSelection)
        return *HeldSelection;
    if (FSelection.MayHaveMoved()) {
        View.SetSelection({});
        throw EDatabaseError(Localize("Records have been changed meanwhile. Please select them again."));
    }
    if (const TDataSet* dataSet = GetOpenDataSet(); dataSet && View.GetSelection().IsEmpty())
        dataSet->CheckRowIsChosen();
    const QList<TShownRow> remembered = GetRememberedSelection();
    return remembered.isEmpty() ? GetShownRows(View.GetSelectionOrCurrent()) : remembered;
}

void TZentGridDBDataController::SelectRows(const QList<TShownRow>& rows)
{
    TDataSet* dataSet = GetOpenDataSet();
    if (!dataSet || !dataSet->TryGotoBookmark(rows.front().Bookmark))
        return;
    TGridSelection selection;
    for (const TShownRow& row : rows) {
        if (const std::optional<qint64> index = dataSet->IndexOf(row.Bookmark))
            selection.AddRows({int(*index), int(*index)});
    }
    View.SetSelection(selection);
}
