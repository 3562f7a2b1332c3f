#include "lumbra/views/builder/SelectListModel.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/views/builder/model/Terms.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <limits>

namespace {

using enum TSelectListModel::TColumn;

constexpr const char* Captions[ColumnCount] = {"Output",     "Expression", "Aggregate", "Alias",        "Sort Type",
                                               "Sort Order", "Grouping",   "Group By",  "Criteria for", "Criteria"};
constexpr int LastPlace = std::numeric_limits<int>::max();

bool IsTick(int column)
{
    return column == Output || column == Grouping;
}

QString CellText(const TQueryRow& row, int column)
{
    const auto choice = [column](int index) { return TSelectListModel::ChoicesOf(column).at(index); };
    switch (column) {
    case Expression: return row.Expression;
    case Aggregate: return row.Aggregate;
    case Alias: return row.Alias;
    case SortType: return choice(row.SortOrder == 0 ? 0 : row.Descending ? 2 : 1);
    case SortOrder: return row.SortOrder > 0 ? QString::number(row.SortOrder) : QString();
    case GroupBy: return row.GroupOrder > 0 ? Localize("Group") : QString();
    case CriteriaFor: return row.Criteria.isEmpty() && !row.ForGroups ? QString() : choice(row.ForGroups);
    case Criteria: return row.Criteria;
    default: return {};
    }
}

void SetCell(TQueryRows& rows, int index, int column, const QVariant& value)
{
    TQueryRow& row = rows[index];
    const QString text = value.toString().trimmed();
    const qsizetype choice = TSelectListModel::ChoicesOf(column).indexOf(text);
    const bool ticked = value.toInt() == Qt::Checked;
    switch (column) {
    case Output: row.Output = ticked; break;
    case Expression:
        row.Output = row.Output || row == TQueryRow();
        row.Expression = text;
        break;
    case Aggregate:
        row.Aggregate = text;
        row.ForGroups = row.Criteria.isEmpty() ? !text.isEmpty() : row.ForGroups;
        break;
    case Alias: row.Alias = UnquoteIdentifier(text); break;
    case SortType:
        row.Descending = choice == 2;
        MoveInOrder(rows, &TQueryRow::SortOrder, index, choice <= 0 ? 0 : row.SortOrder ? row.SortOrder : LastPlace);
        break;
    case SortOrder: MoveInOrder(rows, &TQueryRow::SortOrder, index, text.toInt()); break;
    case Grouping: MoveInOrder(rows, &TQueryRow::GroupOrder, index, ticked ? LastPlace : 0); break;
    case CriteriaFor: row.ForGroups = choice == 1; break;
    case Criteria: row.Criteria = text; break;
    }
    if (row.Expression.isEmpty() && (column == Expression || row.Criteria.isEmpty())) {
        MoveInOrder(rows, &TQueryRow::SortOrder, index, 0);
        rows.removeAt(index);
    }
}

} // namespace

QStringList TSelectListModel::ChoicesOf(int column)
{
    switch (column) {
    case Aggregate: return QStringList{QString()} + AggregateNames();
    case SortType: return {QString(), Localize("Ascending"), Localize("Descending")};
    case CriteriaFor: return {Localize("For values"), Localize("For groups")};
    default: return {};
    }
}

/// Not a reset, which would take the user out of the current cell.
void TSelectListModel::ShowRows(const TQueryRows& rows)
{
    const int former = int(FRows.size());
    const int count = int(rows.size());
    if (count > former)
        beginInsertRows({}, former + 1, count);
    else if (count < former)
        beginRemoveRows({}, count, former - 1);
    FRows = rows;
    if (count > former)
        endInsertRows();
    else if (count < former)
        endRemoveRows();
    Q_EMIT dataChanged(index(0, 0), index(count, ColumnCount - 1));
}

QVariant TSelectListModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    return orientation == Qt::Horizontal && role == Qt::DisplayRole ? Localize(Captions[section]) : QVariant();
}

Qt::ItemFlags TSelectListModel::flags(const QModelIndex& index) const
{
    const Qt::ItemFlags shown = Qt::ItemIsEnabled | Qt::ItemIsSelectable;
    const int column = index.column();
    const bool needsExpression = column != Expression && column != Criteria && column != CriteriaFor;
    if (column == GroupBy || (needsExpression && FRows.value(index.row()).Expression.isEmpty()))
        return shown;
    return shown | (IsTick(column) ? Qt::ItemIsUserCheckable : Qt::ItemIsEditable);
}

QVariant TSelectListModel::data(const QModelIndex& index, int role) const
{
    if (!index.isValid())
        return {};
    const TQueryRow row = FRows.value(index.row());
    if (role == Qt::CheckStateRole && IsTick(index.column()) && !row.Expression.isEmpty())
        return (index.column() == Output ? row.Output : row.GroupOrder > 0) ? Qt::Checked : Qt::Unchecked;
    if (role == Qt::DisplayRole)
        return CellText(row, index.column()).simplified();
    return role == Qt::EditRole ? CellText(row, index.column()) : QVariant();
}

bool TSelectListModel::setData(const QModelIndex& index, const QVariant& value, int)
{
    bool accepted = false;
    Guard([&] {
        TQueryRows rows = FRows;
        if (index.row() == rows.size())
            rows.emplaceBack();
        SetCell(rows, index.row(), index.column(), value);
        if (rows != FRows)
            OnEdit(rows);
        accepted = true;
    });
    return accepted;
}
