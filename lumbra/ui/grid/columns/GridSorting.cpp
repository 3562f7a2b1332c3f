#include "lumbra/ui/grid/columns/GridSorting.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/schema/WaitCursor.h"
#include "lumbra/sqlite/dataset/Table.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Text.h"

#include <QScopedValueRollback>

namespace {

/// The field's name or, where SQLite would not take that for the same column, its position.
QString OrderTerm(TDataSet& dataSet, const QString& fieldName)
{
    const QString name = QuoteName(fieldName);
    auto* statement = qobject_cast<TDLSQLDataSet*>(&dataSet);
    if (!statement || qobject_cast<TDLTable*>(statement))
        return name;

    const TFieldRecordArray columns = statement->GetDatabase()->GetFieldsFromSQL(statement->GetCurrentSQL());
    const auto column = std::ranges::find(columns, fieldName, &TFieldRecord::FieldName);
    if (column == columns.end())
        return name;
    const auto isNamesake = [&](const TFieldRecord& other) { return SameText(other.OriginalFieldName, fieldName); };
    // An unknown name in double quotes would pass as a text, and sort nothing.
    const bool known = isNamesake(*column) && std::ranges::count_if(columns, isNamesake) == 1 &&
                       (!name.startsWith(u'"') || IsPlainIdentifier(fieldName)) &&
                       statement->IsValidOrder("order by " + name);
    return known ? name : QString::number(column - columns.begin() + 1);
}

} // namespace

bool TGridSorting::CanSortBy(int column) const
{
    const auto* dataSet = qobject_cast<TDLDataSet*>(FData.GetOpenDataSet());
    const TField* field = FData.Model.GetField(column);
    return dataSet && field && field->GetFieldKind() == fkData && !TDLRecData::IsRowIndexField(*field) &&
           dataSet->Sortable();
}

QList<TGridSorting::TKey> TGridSorting::KeysAfterClick(const QString& fieldName, Qt::KeyboardModifiers modifiers) const
{
    QList<TKey> keys = FOrder.Keys;
    const auto key = std::ranges::find(keys, fieldName, &TKey::FieldName);
    const bool ascends = key != keys.end() && key->Order == Qt::AscendingOrder;
    const TKey clicked{fieldName, ascends ? Qt::DescendingOrder : Qt::AscendingOrder};
    if (modifiers.testFlag(Qt::ControlModifier))
        keys.removeIf([&](const TKey& other) { return other.FieldName == fieldName; });
    else if (!modifiers.testFlag(Qt::ShiftModifier))
        keys = {clicked};
    else if (key == keys.end())
        keys.append(clicked);
    else
        *key = clicked;
    return keys;
}

void TGridSorting::TitleClicked(int column, Qt::KeyboardModifiers modifiers)
{
    auto& dataSet = *CheckedCast<TDLDataSet>(FData.GetOpenDataSet());
    TOrder order{KeysAfterClick(FData.Model.GetField(column)->GetFieldName(), modifiers), {}};
    dataSet.CheckBrowseMode();
    for (const TKey& key : order.Keys)
        order.Clause += (order.Clause.isEmpty() ? "order by " : ", ") + OrderTerm(dataSet, key.FieldName) +
                        (key.Order == Qt::DescendingOrder ? " DESC" : "");

    const TWaitCursor waitCursor;
    const QScopedValueRollback sorting(FSorting, true);
    const auto showWhatHolds = qScopeGuard([this] { UpdateMarks(); });
    if (auto* statement = qobject_cast<TDLSQLDataSet*>(&dataSet))
        FData.OnLongWork([&] { SortStatement(*statement, order); });
    else
        SortInMemory(dataSet, order);
}

void TGridSorting::SortStatement(TDLSQLDataSet& dataSet, const TOrder& order)
{
    try {
        dataSet.SetOrderClause(order.Clause);
    } catch (const EAbort&) {
        throw;
    } catch (const ELoadRefused&) {
        throw;
    } catch (...) {
        if (!dataSet.GetAborted())
            Guard([&] { dataSet.SetOrderClause({}); });
        throw;
    }
    if (dataSet.GetOrderClause() == order.Clause)
        FOrder = order;
}

/// Each sort keeps the order of equal rows, so the most important key comes last.
void TGridSorting::SortInMemory(TDLDataSet& dataSet, const TOrder& order)
{
    FOrder = {};
    for (auto key = order.Keys.rbegin(); key != order.Keys.rend(); ++key)
        dataSet.Sort(dataSet.FieldByName(key->FieldName), key->Order);
    FOrder = order;
}

void TGridSorting::DataSetChanged()
{
    // Rows in memory are sorted once; a statement keeps its clause, and can be asked.
    if (!FSorting && !qobject_cast<TDLSQLDataSet*>(FData.GetDataSet()))
        FOrder = {};
}

void TGridSorting::UpdateMarks()
{
    const auto* statement = qobject_cast<TDLSQLDataSet*>(FData.GetDataSet());
    if (statement && statement->GetOrderClause() != FOrder.Clause)
        FOrder = {};
    QList<TSortMark> marks;
    for (const TKey& key : FOrder.Keys)
        for (const TGridColumn& column : FData.Columns)
            if (column.Field && column.Field->GetFieldName() == key.FieldName)
                marks.append({column.Index, key.Order});
    FData.View.GetHeader().SetSortMarks(marks);
}
