#include "lumbra/sqlite/Database.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sqlite/ForeignKeys.h"
#include "lumbra/sqlite/dataset/FieldParams.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "lumbra/sqlite/dataset/ZentDataSet.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Variants.h"

#include <QScopeGuard>

namespace {

/// The row as it was before the edit in progress. It is found only while these fields still hold what they showed.
TRowKey RequireOldRow(TDLDataSet& dataSet, const QList<const TField*>& fields)
{
    const auto* statement = qobject_cast<const TDLSQLDataSet*>(&dataSet);
    TRowKey row = statement ? statement->GetRowAsShown(fields) : OldKeyOf(dataSet);
    if (row.Columns.isEmpty())
        throw Exception(Localize("Cannot update a read-only dataset"));
    return row;
}

/// SQLite names neither the table nor the value.
template <class Write>
TRowChange NamingForeignKey(TDLSQLiteDatabase& database, const TDLDataSet& rows, const QString& tableName, Write write)
{
    const QString message = "FOREIGN KEY constraint failed";
    try {
        return write();
    } catch (const ESQLiteException& failure) {
        const TBrokenKey key =
            failure.Message().startsWith(message) ? FindBrokenKey(database, rows, tableName) : TBrokenKey();
        if (key.Reason.isEmpty())
            throw;
        ESQLiteException named =
            database.CreateError(message + ". " + key.Reason, failure.ErrorCode(), failure.GetParam("SQL"));
        named.SetParam("Column", key.Column);
        throw named;
    }
}

} // namespace

TRowChange TDLSQLiteDatabase::ChangeRow(const QString& sql, const QVariantList& values)
{
    const qint64 totalBefore = GetTotalChanges();
    const std::shared_ptr<TSQLHandle> handle = PrepareCached(sql, values);
    // The statement stays prepared, but its copy of a large value need not stay with it.
    const auto forgetValues = qScopeGuard([&] { handle->ClearBindings(); });
    RunToEnd(*handle);
    const TRowChange change{GetChanges(), GetTotalChanges() - totalBefore, GetLastInsertRowID()};
    // The row is written. A caller who took a listener's failure for its own would write it again.
    Guard([&] { DoAfterExecute(handle->Info()); });
    return change;
}

TRowChange TDLSQLiteDatabase::InsertRow(const QString& tableName, const QStringList& columns,
                                        const QVariantList& values)
{
    if (FLastInsert && FLastInsert->TableName == tableName && FLastInsert->Columns == columns)
        return ChangeRow(QString(FLastInsert->SQL), values);

    const TTableShape shape = GetTableShape(tableName);
    QStringList written;
    QVariantList writtenValues;
    for (qsizetype index = 0; index < columns.size(); ++index) {
        const TTableShape::TColumn* column = shape.FindColumn(columns[index]);
        // A NULL for the row id would win over the key that was typed, and make SQLite invent another.
        const bool isEmptyRowID = VarIsNull(values[index]) && shape.IsRowIDName(columns[index]);
        if (isEmptyRowID || (column && column->Generated))
            continue;
        written.append(columns[index]);
        writtenValues.append(values[index]);
    }
    if (columns.isEmpty())
        throw Exception(Localize("Could not insert empty record"));
    const QString row = written.isEmpty() ? " default values"
                                          : Format("(%s) values(%s)", JoinQuotedNames(written),
                                                   QStringList(written.size(), "?").join(u", "));
    const QString sql = "insert into " + QuoteTableName(tableName) + row;
    const auto isRowID = [&](const QString& name) { return shape.IsRowIDName(name); };
    if (written == columns && std::ranges::none_of(columns, isRowID))
        FLastInsert = {tableName, columns, sql};
    return ChangeRow(sql, writtenValues);
}

TRowChange TDLSQLiteDatabase::InsertCurrentRecord(TDataSet& dataSet, const QString& tableName, TInsertNulls nulls)
{
    const auto* ours = qobject_cast<const TDLDataSet*>(&dataSet);
    const auto isLeftOut = [&](const TField& field) {
        if (!ours || nulls == TInsertNulls::Include || !field.IsNull())
            return false;
        return nulls == TInsertNulls::Skip || !ours->GetActiveRecData()->GetModified(field);
    };
    QStringList columns;
    QVariantList values;
    for (const TField* field : dataSet.GetFields()) {
        if (field->GetFieldKind() != fkData || isLeftOut(*field))
            continue;
        columns.append(ours ? FieldOriginName(*field) : field->GetFieldName());
        values.append(FieldToParam(*field));
    }
    return InsertRow(tableName, columns, values);
}

TRowChange TDLSQLiteDatabase::InsertCurrentRecord(IZentDataSet& dataSet, const QString& tableName)
{
    QStringList columns;
    QVariantList values;
    columns.reserve(dataSet.GetFieldCount());
    values.reserve(dataSet.GetFieldCount());
    for (int index = 0; index < dataSet.GetFieldCount(); ++index) {
        const IZentField& field = *dataSet.GetFields(index);
        columns.append(field.GetFieldName());
        values.append(ValueToParam(field.GetDataType(), field.GetAsVariant(), {}));
    }
    return InsertRow(tableName, columns, values);
}

void TDLSQLiteDatabase::InsertDataSet(TDLDataSet& dataSet, const QString& tableName, TInsertNulls nulls)
{
    const auto* statement = qobject_cast<const TDLSQLDataSet*>(&dataSet);
    for (dataSet.First(); !dataSet.Eof(); dataSet.Next())
        InsertCurrentRecord(dataSet, tableName, nulls);
    // An interrupted read looks like the end of the rows.
    if (statement && statement->GetAborted())
        throw EAbort();
    if (statement)
        statement->CheckReadable();
}

TRowChange TDLSQLiteDatabase::PerformInsert(TDLSQLDataSet& dataSet, const QString& tableName)
{
    const TInsertNulls nulls = dataSet.NewRecordKeepsNulls() ? TInsertNulls::IfSet : TInsertNulls::Skip;
    return NamingForeignKey(*this, dataSet, tableName, [&] { return InsertCurrentRecord(dataSet, tableName, nulls); });
}

std::optional<TRowChange> TDLSQLiteDatabase::PerformUpdate(TDLDataSet& dataSet, const QString& tableName)
{
    QList<const TField*> written;
    QStringList assignments;
    QVariantList values;
    for (const TField* field : dataSet.GetFields()) {
        if (field->GetFieldKind() == fkData && dataSet.GetActiveRecData()->GetModified(*field)) {
            written.append(field);
            assignments.append(QuoteName(FieldOriginName(*field)) + " = ?");
            values.append(FieldToParam(*field));
        }
    }
    const TRowKey row = RequireOldRow(dataSet, written);
    if (assignments.isEmpty())
        return std::nullopt;
    const QString sql =
        Format("update %s set %s %s", QuoteTableName(tableName), assignments.join(u", "), row.WhereClause());
    return NamingForeignKey(*this, dataSet, tableName, [&] { return ChangeRow(sql, values + row.Values); });
}

TRowChange TDLSQLiteDatabase::PerformDelete(TDLDataSet& dataSet, const QString& tableName)
{
    const TRowKey row = RequireOldRow(dataSet, {dataSet.GetFields().begin(), dataSet.GetFields().end()});
    const QString sql = Format("delete from %s %s", QuoteTableName(tableName), row.WhereClause());
    return NamingForeignKey(*this, dataSet, tableName, [&] { return ChangeRow(sql, row.Values); });
}

QString TDLSQLiteDatabase::GetKeyWhereClause(TDLDataSet& dataSet)
{
    return OldKeyOf(dataSet).WhereClause();
}

QString TDLSQLiteDatabase::FormatFieldsList(const QString& value)
{
    return JoinQuotedNames(SplitIdentifierList(value, u';'));
}
