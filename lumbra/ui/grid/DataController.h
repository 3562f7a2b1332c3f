#pragma once

#include "lumbra/sqlite/dataset/ShownRow.h"
#include "lumbra/ui/grid/GridColumn.h"
#include "lumbra/ui/grid/PlaceKeeper.h"
#include "lumbra/ui/grid/SelectionKeeper.h"
#include "platform/data/DataSetTableModel.h"
#include "platform/ui/grid/GridView.h"

/// What the parts of a data grid share: its view, the model over its dataset, and its columns. It keeps the
/// view's current row on the dataset's, and the selection on the rows that were selected, or on none.
/// The grid owns it; the moves raise what the dataset raises.
class TZentGridDBDataController : public IGridCursor {
public:
    explicit TZentGridDBDataController(TGridView& view);
    ~TZentGridDBDataController() override;

    TGridView& View;
    TDataSetTableModel Model;
    QList<TGridColumn> Columns;
    bool ReadOnly = false;
    /// Stands for the selected rows while a command asks the user something.
    std::optional<QList<TShownRow>> HeldSelection;

    /// The dataset was opened, closed, exchanged or worked on unseen: its fields may be others.
    TMethodOf<> OnDataSetChanged;
    /// What has been typed is wanted in the record; raises when that cannot be.
    TMethodOf<> OnUpdateData;
    /// The current record is another, or holds other values.
    TMethodOf<> OnRecordChanged;
    /// The handler runs work that only reads, but may take long.
    TMethodOf<const std::function<void()>&> OnLongWork = [](const std::function<void()>& work) { work(); };

    TDataSource* GetDataSource() const { return Model.GetDataSource(); }
    void SetDataSource(TDataSource* value);
    TDataSet* GetDataSet() const;
    /// Null unless it is open.
    TDataSet* GetOpenDataSet() const;
    /// Null unless the user may change its rows.
    TDataSet* GetWritableDataSet() const;
    /// Null for a column that does not exist.
    const TGridColumn* FindColumn(int index) const;
    /// The rows are records of a database, and no list of a design.
    bool HoldsRecords() const;
    /// Where somebody types on the way to the right (1) or to the left (-1): that column, or the next one that can be
    /// written and is not numbered by SQLite.
    std::optional<int> FindTypedColumn(int column, int step = 1) const;
    /// To where that leads, if there is such a column.
    void GoToTypedColumn(int column);
    /// Whether the current cell holds the number by which SQLite knows a stored row.
    bool IsAtRowNumber() const;
    /// Raises there: a value that is typed or pasted without looking would make it another row.
    void CheckIsNoRowNumber() const;
    bool IsLastRow() const;
    /// Stores what is being typed and opens a new row behind the last one, in that column or the next that is typed. An
    /// empty new row stays. False, and nothing happens, where the rows can't be changed.
    bool BeginRow(int column);
    /// Begins editing the current record, where that is allowed.
    bool Edit();

    bool GoToRow(int row) override;
    bool MoveBy(int rows) override;
    void First() override;
    void Last() override;
    void LeaveCell() override { OnUpdateData(); }
    bool PressBelow(int column) override { return HoldsRecords() && BeginRow(column); }
    void GoNowhere() override;

    /// As they are on show. Raises when a row cannot be read.
    QList<TShownRow> GetShownRows(const TGridSelection& selection) const;
    /// The same for the selected rows, or the current one.
    QList<TShownRow> GetShownSelection() const;
    /// The selected rows as they were selected; none where there were too many to remember, or none are selected.
    QList<TShownRow> GetRememberedSelection() const { return FSelection.GetRows(); }
    /// The first of them becomes the current row.
    void SelectRows(const QList<TShownRow>& rows);

private:
    class TLink;

    using TVisitor = std::function<void(const TRecordBuffer&)>;

    void VisitRecords(const TGridSelection& selection, const TVisitor& visit) const;
    void DataEvent(TDataEvent event);
    void FollowState(TDataSetState state);
    void DataSetChanged();
    /// Of the current record. None leaves the column as it is.
    void GoToField(const TField* field);
    void Move(const std::function<void(TDataSet&)>& move);

    std::unique_ptr<TLink> FLink;
    TSelectionKeeper FSelection{*this};
    TPlaceKeeper FPlace{*this};
    bool FDisabledStateChanged = false;
    bool FMoving = false;
};
