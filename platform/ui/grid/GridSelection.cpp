#include "platform/ui/grid/GridSelection.h"

TGridSelection TGridSelection::All()
{
    TGridSelection all;
    all.AddRows(AllRows);
    return all;
}

QList<TGridRange>::const_iterator TGridSelection::FirstReaching(int row) const
{
    return std::partition_point(FRows.begin(), FRows.end(), [row](TGridRange range) { return range.Last < row; });
}

bool TGridSelection::ContainsRow(int row) const
{
    const auto range = FirstReaching(row);
    return range != FRows.end() && range->Contains(row);
}

bool TGridSelection::Contains(int row, int column) const
{
    return (Columns.IsEmpty() || Columns.Contains(column)) && ContainsRow(row);
}

qint64 TGridSelection::CountRows(int rowCount) const
{
    qint64 count = 0;
    for (const TGridRange range : FRows)
        count += std::max(0, std::min(range.Last + 1, rowCount) - range.First);
    return count;
}

QList<int> TGridSelection::ListRows(int rowCount) const
{
    QList<int> rows;
    for (const TGridRange range : FRows)
        for (int row = range.First; row <= range.Last && row < rowCount; ++row)
            rows.append(row);
    return rows;
}

void TGridSelection::AddRows(TGridRange rows)
{
    if (rows.IsEmpty() || rows.First < 0)
        return;
    const qsizetype place = FirstReaching(rows.First - 1) - FRows.cbegin();
    while (place < FRows.size() && FRows[place].First - 1 <= rows.Last) {
        const TGridRange touched = FRows.takeAt(place);
        rows = {std::min(rows.First, touched.First), std::max(rows.Last, touched.Last)};
    }
    FRows.insert(place, rows);
}

void TGridSelection::RemoveRow(int row)
{
    if (!ContainsRow(row))
        return;
    const TGridRange range = FRows.takeAt(FirstReaching(row) - FRows.cbegin());
    AddRows({range.First, row - 1});
    AddRows({row + 1, range.Last});
}
