#include "lumbra/ui/grid/RowStart.h"

#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "lumbra/sqlite/dataset/UntouchedRow.h"
#include "lumbra/ui/grid/DataController.h"
#include "platform/data/FieldClasses.h"

namespace {

constexpr int RowsToCompare = 20;

QString TextIn(const QModelIndex& cell)
{
    return cell.data(Qt::EditRole).toString();
}

/// Codes and house numbers have digits too.
bool HoldsName(const QModelIndex& cell)
{
    const QString text = TextIn(cell);
    return !text.isEmpty() && std::ranges::none_of(text, [](QChar character) { return character.isDigit(); });
}

} // namespace

/// The table whose records SQLite numbers in that column; empty for any other column.
QString TRowStart::GetCountedTable(int column) const
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(FData.GetOpenDataSet());
    const TField* field = FData.Model.GetField(column);
    return rows && field && rows->IsCounted(*field) ? rows->GetTableInfoRecs().value(0).TableName : QString();
}

bool TRowStart::IsNumber(int column) const
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(FData.GetOpenDataSet());
    const TField* field = FData.Model.GetField(column);
    return rows && field && rows->HoldsRowID(*field);
}

int TRowStart::GetFirstColumn() const
{
    const int first = FData.GetTypedColumn(0);
    const QString counted = GetCountedTable(first);
    // A record of nothing but numbers would be stored shifted by one, without a word.
    const int next = !counted.isEmpty() && counted != FNumberedTable ? FData.GetTypedColumn(first + 1) : first;
    return next < FData.View.ColumnCount() ? next : first;
}

bool TRowStart::GoToFirstColumn()
{
    const int number = FData.GetTypedColumn(0);
    const int first = GetFirstColumn();
    FData.GoToTypedColumn(first);
    constexpr int EnoughToKnow = 3;
    if (first != number && FRowsBehindNumber < EnoughToKnow)
        FPassedNumber = number;
    return first != number;
}

void TRowStart::Opened()
{
    FColumn = FOpenedColumn = FData.View.GetCurrentColumn();
}

void TRowStart::Typed(std::optional<int> tabStart, bool isClicked)
{
    const int column = FData.View.GetCurrentColumn();
    if (!isClicked && !GetCountedTable(FData.GetTypedColumn(0)).isEmpty())
        FRowsBehindNumber = tabStart ? 0 : FRowsBehindNumber + 1;
    FNumberedTable = GetCountedTable(column);
    FPassedNumber = tabStart == column - 1 && IsNumber(column - 1) ? tabStart : std::nullopt;
    // Who has come by Tab will do so in the next row too.
    if (!tabStart || FPassedNumber)
        FColumn = column;
}

std::optional<int> TRowStart::TakeTab(bool hasComeByTab)
{
    const int column = FData.View.GetCurrentColumn();
    const TDataSet* dataSet = FData.GetOpenDataSet();
    // Whoever has passed over the number in the first record may do so in each, although the next ones begin behind it.
    if (FPassedNumber == column - 1 && dataSet && IsInEmptyRow(*dataSet) && !hasComeByTab && column == FColumn &&
        !HasGapsAbove())
        return FPassedNumber;
    return MoveTypedNumber() ? std::optional(FColumn) : std::nullopt;
}

/// Where most rows leave out that value, Tab does so too.
bool TRowStart::HasGapsAbove() const
{
    const QModelIndex cell = FData.View.GetCurrentCell();
    const int first = std::max(0, cell.row() - RowsToCompare);
    int gaps = 0;
    for (int row = first; row < cell.row(); ++row)
        gaps += int{cell.siblingAtRow(row).data(TDataSetTableModel::IsNullRole).toBool()};
    return gaps > 0 && 2 * gaps >= cell.row() - first;
}

/// Whoever numbers the records himself types the number first, also where the new row begins behind it, in a column of
/// names. It goes where it belongs, and the name is still to come.
bool TRowStart::MoveTypedNumber()
{
    const QModelIndex cell = FData.View.GetCurrentCell();
    const int number = FData.GetTypedColumn(0);
    if (FData.View.GetRowMark() != TRowMark::Inserting || cell.column() != FOpenedColumn || cell.row() == 0 ||
        cell.column() != number + 1 || !FData.Model.GetField(number)->IsNull())
        return false;
    const qint64 next = TextIn(cell.sibling(cell.row() - 1, number)).toLongLong() + 1;
    if (!TextFieldTypes.Contains(FData.Model.GetField(cell.column())->GetDataType()) ||
        TextIn(cell) != QString::number(next))
        return false;
    for (int row = std::max(0, cell.row() - RowsToCompare); row < cell.row(); ++row) {
        if (!HoldsName(cell.siblingAtRow(row)))
            return false;
    }
    const QString counted = GetCountedTable(number);
    if (counted.isEmpty())
        return false;
    FData.Model.GetField(number)->SetAsLargeInt(next);
    FData.Model.GetField(cell.column())->Clear();
    FNumberedTable = counted;
    FColumn = number;
    return true;
}

void TRowStart::Ended(std::optional<int> tabStart)
{
    // He has only had one value at hand before the others.
    if (!FPassedNumber && tabStart == FOpenedColumn && FOpenedColumn < FColumn)
        FColumn = FOpenedColumn;
}
