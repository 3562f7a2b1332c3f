#pragma once

#include "lumbra/ui/grid/DataController.h"

class TDLDataSet;
class TDLSQLDataSet;

/// Sorts a grid's dataset at a click on a title: by that column alone, with Shift by that one too, and with Ctrl
/// no longer by it. A statement gets an ORDER BY clause, other rows are sorted in memory.
/// The arrows show the order that is in force, whoever has changed it. The grid owns it.
class TGridSorting {
public:
    explicit TGridSorting(TZentGridDBDataController& data) : FData(data) {}

    const QString& GetOrderClause() const { return FOrder.Clause; }
    bool CanSortBy(int column) const;
    /// After a failure the rows are unsorted; after an interruption they keep the order that they had.
    void TitleClicked(int column, Qt::KeyboardModifiers modifiers);
    /// Somebody else has worked on the dataset.
    void DataSetChanged();
    /// The columns are new.
    void UpdateMarks();

private:
    struct TKey {
        QString FieldName;
        Qt::SortOrder Order = Qt::AscendingOrder;
    };
    struct TOrder {
        QList<TKey> Keys;
        QString Clause;
    };

    QList<TKey> KeysAfterClick(const QString& fieldName, Qt::KeyboardModifiers modifiers) const;
    void SortStatement(TDLSQLDataSet& dataSet, const TOrder& order);
    void SortInMemory(TDLDataSet& dataSet, const TOrder& order);

    TZentGridDBDataController& FData;
    TOrder FOrder;
    bool FSorting = false;
};
