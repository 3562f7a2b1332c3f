#include "lumbra/sql/model/DataChanges.h"

#include "lumbra/sql/SQLBuilder.h"
#include "platform/rtl/Exceptions.h"

namespace {

void WriteWhere(TSQLBuilder& sql, const std::unique_ptr<TExpr>& condition, const char* keyword = "WHERE")
{
    if (condition)
        sql.NewLine().AppendKeyword(keyword).NewIndentedLine().Append(condition);
}

void WriteUpsert(TSQLBuilder& sql, const TInsertStmt& insert)
{
    sql.NewLine().AppendKeyword("ON CONFLICT");
    if (!insert.IndexedColumns.empty()) {
        sql.NewIndentedLine().Append("(");
        for (const auto& column : insert.IndexedColumns) {
            if (column != insert.IndexedColumns.front())
                sql.Append(", ").NewIndentedLine();
            sql.Append(column);
        }
        sql.Append(")");
    }
    WriteWhere(sql, insert.ConflictWhereExpr, "WHERE ");
    sql.NewLine().AppendKeyword("DO");
    if (insert.Nothing)
        sql.AppendKeyword(" NOTHING");
    else
        sql.NewLine().AppendKeyword("UPDATE SET").AppendLines(insert.UpdateList, sql.GetIndentWidth());
}

} // namespace

void TQualifiedTableName::Write(TSQLBuilder& sql) const
{
    sql.AppendQualifier(DatabaseName).AppendIdentifier(TableName);
    WriteIndexHint(sql, IndexedBy, NotIndexed);
}

void TUpdateItem::Write(TSQLBuilder& sql) const
{
    Assert(Columns.size() == std::ssize(Values), "An assignment needs as many values as it has columns");
    if (UseColumnList) {
        sql.AppendEnclosed(Columns).Append(" = ").AppendEnclosed(Values);
        return;
    }
    Assert(Columns.size() == 1, "An assignment without a column list needs exactly one column");
    sql.AppendIdentifier(Columns.front()).Append(" = ").Append(Values.front());
}

void TInsertStmt::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword(InsertKind).AppendKeyword(" INTO ").AppendQualifier(DatabaseName).AppendIdentifier(TableName);
    sql.AppendOptionalIdentifier(" AS ", Alias);
    if (DefaultValues) {
        sql.NewIndentedLine().AppendKeyword("DEFAULT VALUES");
    } else {
        if (!Columns.isEmpty())
            sql.NewIndentedLine().Append("(").AppendCompactLines(Columns, sql.GetIndentWidth()).Append(")");
        sql.NewIndentedLine().Append(SelectStmt);
    }
    if (HasUpsert)
        WriteUpsert(sql, *this);
    WriteWhere(sql, UpdateWhereExpr);
}

void TRowChangeStmt::WriteRowChoice(TSQLBuilder& sql) const
{
    WriteWhere(sql, WhereExpression);
    if (!OrderingTerms.empty())
        sql.NewLine().AppendKeyword("ORDER BY").AppendCompactLines(OrderingTerms, sql.GetIndentWidth(), " ");
    WriteLimit(sql);
}

void TUpdateStmt::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword(UpdateKind).NewIndentedLine().Append(QualifiedTableName);
    sql.NewLine().AppendKeyword("SET").AppendLines(UpdateList, sql.GetIndentWidth());
    WriteRowChoice(sql);
}

void TDeleteStmt::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword("DELETE FROM").NewIndentedLine().Append(QualifiedTableName);
    WriteRowChoice(sql);
}
