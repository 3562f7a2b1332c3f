#pragma once

#include <QList>

#include <limits>

/// Rows or columns from First to Last, both included; empty when Last is less.
struct TGridRange {
    int First = 0;
    int Last = -1;

    static TGridRange Between(int a, int b) { return {std::min(a, b), std::max(a, b)}; }
    bool IsEmpty() const { return Last < First; }
    bool Contains(int index) const { return index >= First && index <= Last; }
    bool operator==(const TGridRange&) const = default;
};

/// The selected cells of a grid: some columns of some rows. A plain value, whose size is that of the user's
/// clicks and not that of the rows.
class TGridSelection {
public:
    /// Reaches to the end of the data, also where that is not known yet.
    static TGridSelection All();

    /// Empty for whole rows.
    TGridRange Columns;

    bool IsEmpty() const { return FRows.isEmpty(); }
    bool IsAll() const { return FRows == QList{AllRows}; }
    /// Ascending, and never touching each other.
    const QList<TGridRange>& GetRows() const { return FRows; }
    bool ContainsRow(int row) const;
    bool Contains(int row, int column) const;
    /// How many of the first `rowCount` rows are selected.
    qint64 CountRows(int rowCount) const;
    /// Their numbers, ascending.
    QList<int> ListRows(int rowCount) const;

    void AddRows(TGridRange rows);
    void RemoveRow(int row);

private:
    static constexpr TGridRange AllRows{0, std::numeric_limits<int>::max() - 1};

    QList<TGridRange>::const_iterator FirstReaching(int row) const;

    QList<TGridRange> FRows;
};
