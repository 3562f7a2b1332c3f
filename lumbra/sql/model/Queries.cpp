#include "lumbra/sql/model/Queries.h"

#include "lumbra/sql/SQLBuilder.h"
#include "platform/rtl/Text.h"

namespace {

/// The keywords of a SELECT are padded to this width, so that their clauses line up.
constexpr int ClauseWidth = 7;
/// The same for GROUP BY and ORDER BY.
constexpr int TermsWidth = 10;

void WriteClause(TSQLBuilder& sql, const char* keyword, const TSQLBase* clause)
{
    if (clause)
        sql.NewLine().AppendKeyword(keyword).AppendIndented(clause, ClauseWidth);
}

/// Entries that stand below each other behind one keyword.
template <class List, class WriteEntry>
void WriteAligned(TSQLBuilder& sql, const char* keyword, const List& entries, WriteEntry writeEntry)
{
    sql.AppendKeyword(keyword);
    for (const auto& entry : entries) {
        if (&entry != &entries.front())
            sql.Append(", ").NewLine(ClauseWidth);
        writeEntry(entry);
    }
}

} // namespace

void WriteIndexHint(TSQLBuilder& sql, const QString& indexedBy, bool notIndexed)
{
    sql.AppendOptionalText(" INDEXED BY ", indexedBy).AppendKeywordIf(notIndexed, " NOT INDEXED ");
}

void TResultColumn::Write(TSQLBuilder& sql) const
{
    if (!NamingText.isEmpty())
        sql.Append(CloseLineComment(NamingText));
    else if (Expr)
        sql.Append(Expr);
    else if (All)
        sql.AppendQualifier(DatabaseName).AppendQualifier(TableName).Append("*");
    else
        sql.AppendQualifier(DatabaseName).AppendQualifier(TableName).AppendOptionalIdentifier("", ColumnName);

    // Unlike every other keyword, this AS is always in upper case.
    if (!ColumnAlias.isEmpty())
        sql.Append(UseAs ? " AS " : " ").AppendIdentifier(ColumnAlias);
}

void TSingleSourceTable::Write(TSQLBuilder& sql) const
{
    sql.AppendQualifier(DatabaseName).AppendIdentifier(TableName);
    sql.AppendOptionalIdentifier(UseAs ? " AS " : " ", TableAlias);
    WriteIndexHint(sql, IndexedBy, NotIndexed);
}

void TSingleSourceSelect::Write(TSQLBuilder& sql) const
{
    const TSQLBase* content = JoinSource.get();
    sql.Append("(").AppendIndented(content ? content : SelectStmt.get(), 1).Append(")");
    sql.AppendOptionalText(UseAs ? " AS " : " ", SelectAlias);
}

void TSingleSourceJoin::Write(TSQLBuilder& sql) const
{
    sql.Append("(").Append(JoinSource).Append(")");
}

void TSingleSourceFunction::Write(TSQLBuilder& sql) const
{
    sql.AppendQualifier(DatabaseName).Append(Expr);
}

void TJoinConstraint::Write(TSQLBuilder& sql) const
{
    if (SameText(Kind, u"ON"))
        sql.AppendKeyword("ON ").Append(Expr);
    else
        sql.AppendKeyword("USING").AppendEnclosed(Columns);
}

void TJoinItem::Write(TSQLBuilder& sql) const
{
    if (JoinOp == u",")
        sql.Append(",").NewLine();
    else
        sql.NewLine().AppendKeyword(JoinOp).Append(" ");
    sql.Append(SingleSource);
    if (JoinConstraint)
        sql.Append(" ").Append(JoinConstraint);
}

void TJoinSource::Write(TSQLBuilder& sql) const
{
    sql.Append(SingleSource);
    for (const auto& join : Joins)
        sql.Append(join);
}

void TSelectCore::Write(TSQLBuilder& sql) const
{
    if (!Values.empty()) {
        WriteAligned(sql, "VALUES ", Values, [&](const auto& row) { sql.AppendEnclosed(row); });
        return;
    }

    const qsizetype start = sql.ToString().size();
    sql.AppendKeyword("SELECT ").AppendKeywordIf(All, "ALL ").AppendKeywordIf(Distinct, "DISTINCT ");
    sql.AppendCompactLines(Columns, static_cast<int>(sql.ToString().size() - start));

    WriteClause(sql, "FROM   ", JoinSource.get());
    WriteClause(sql, "WHERE  ", Where.get());
    if (!GroupByTerms.empty()) {
        sql.NewLine().AppendKeyword("GROUP  BY").AppendCompactLines(GroupByTerms, TermsWidth, " ");
        WriteClause(sql, "HAVING ", Having.get());
    }
    if (!WindowDefns.empty()) {
        WriteAligned(sql.NewLine(), "WINDOW ", WindowDefns,
                     [&](const auto& window) { sql.Append(window->Name).AppendKeyword(" AS ").Append(window); });
    }
}

void TCompoundSelectCore::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword(CompoundOperator).NewLine().Append(SelectCore);
}

void TOrderedStmt::WriteLimit(TSQLBuilder& sql) const
{
    if (!Limit.isEmpty() || !Offset.isEmpty())
        sql.NewLine();
    if (!Limit.isEmpty())
        sql.Append(Limit).Append(" ").Append(LimitExpr);
    if (!Offset.isEmpty())
        sql.Append(" ").Append(Offset).Append(" ").Append(OffsetExpr);
}

void TSelectStmt::Write(TSQLBuilder& sql) const
{
    sql.Append(SelectCore);
    for (const auto& core : CompoundSelectCores)
        sql.NewLine().Append(core);
    if (!OrderingTerms.empty())
        sql.NewLine().AppendKeyword("ORDER  BY").AppendCompactLines(OrderingTerms, TermsWidth, " ", ",");
    WriteLimit(sql);
}

void TCteTableName::Write(TSQLBuilder& sql) const
{
    sql.AppendIdentifier(TableName).AppendEnclosed(Columns);
}

void TCte::Write(TSQLBuilder& sql) const
{
    sql.Append(CteTableName).AppendKeyword(" AS(").NewIndentedLine();
    sql.AppendIndented(SelectStmt.get(), sql.GetIndentWidth()).NewLine().Append(")");
}

void TWithStmt::Write(TSQLBuilder& sql) const
{
    sql.AppendKeyword("WITH").AppendKeywordIf(Recursive, " RECURSIVE");
    const char* separator = "";
    for (const auto& cte : Ctes)
        sql.Append(std::exchange(separator, ",")).NewIndentedLine().AppendIndented(cte.get(), sql.GetIndentWidth());
    sql.NewLine().Append(MainStmt);
}
