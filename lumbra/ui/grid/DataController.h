#pragma once

#include "lumbra/sqlite/dataset/ShownRow.h"
#include "lumbra/ui/grid/GridColumn.h"
#include "lumbra/ui/grid/PlaceKeeper.h"
#include "lumbra/ui/grid/RowStart.h"
#include "lumbra/ui/grid/SelectionKeeper.h"
#include "lumbra/ui/grid/TypedEnd.h"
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
    TRowStart RowStart{*this};
    bool ReadOnly = false;
    /// Stands for the selected rows while a command asks the user something.
    std::optional<QList<TShownRow>> HeldSelection;

    /// The dataset was opened, closed, exchanged or worked on unseen: its fields may be others.
    TMethodOf<> OnDataSetChanged;
    /// What has been typed is wanted in the record; raises when that cannot be.
    TMethodOf<> OnUpdateData;
    /// The current record is another, or holds other values.
    TMethodOf<> OnRecordChanged;
    /// The handler brings the rows that others have added.
    TMethodOf<> OnLastRow;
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
    /// Its values are the numbers that SQLite gives to the rows.
    bool IsRowIDColumn(int column) const;
    /// Raises where a value that is typed or pasted without looking would give a stored row another number.
    void CheckIsNoRowNumber() const;
    /// That column, or the next that takes the first text of a new row.
    int GetTypedColumn(int column) const;
    void GoToTypedColumn(int column);
    /// Whoever steps down from the last row wants a new one, also when others have added theirs before he could see
    /// them. False, and nothing happens, anywhere else.
    bool BeginRowBehindUnseen();
    bool LacksValueBelow(int column) const;
    /// From the last row to the next one that others have added meanwhile, if that lacks a value in the column: whoever
    /// completes their rows goes on with it. What it holds would be replaced.
    bool GoToAddedRow(int column);
    /// Whether the current row is the one to which that has led.
    bool IsInAddedRow() const;
    /// Whether the current cell is the one that a search has found last. The next word to look for would replace it.
    bool IsInFoundCell() const;
    /// Whether the current row is the last one, as the user knows them.
    bool IsLastRow() const;
    /// Below the current row, and whatever others have added between. False, and nothing happens, where the user has
    /// not just left such a row to mend this one.
    bool GoToTypedRow();
    /// Whether the current row is the new one that was typed last.
    bool IsAtTypedRow() const { return FTypedEnd.IsAtTyped(); }
    /// Begins editing the current record, where that is allowed.
    bool Edit();
    /// Ends a new row that was typed, on the way to the next one.
    void StoreTypedRow();

    bool GoToRow(int row) override;
    bool MoveBy(int rows) override;
    void First() override;
    void Last() override;
    void LeaveCell() override { OnUpdateData(); }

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
    void DataSetChanged();
    void GoToField(const TField& field);
    void Move(const std::function<void(TDataSet&)>& move);
    void EndEdit(const std::function<void()>& end);

    std::unique_ptr<TLink> FLink;
    TSelectionKeeper FSelection{*this};
    TPlaceKeeper FPlace{*this};
    TTypedEnd FTypedEnd{*this};
    TBookmark FAddedRow;
    TBookmark FFoundRow;
    int FFoundColumn = -1;
    bool FDisabledStateChanged = false;
    bool FMoving = false;
};
