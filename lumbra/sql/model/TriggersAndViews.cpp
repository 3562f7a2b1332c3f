#include "lumbra/sql/model/TriggersAndViews.h"

#include "lumbra/sql/SQLBuilder.h"
#include "lumbra/sql/grammar/BaseParser.h"
#include "platform/rtl/Text.h"

namespace {

/// With a ";" behind the last statement, which a comment may follow.
QString TerminatedText(const TSQLiteBaseParser& parser)
{
    const TSymbol& last = parser.GetSymbols().back();
    QString text = TrimRight(parser.GetSource());
    if (last.Kind != sym::Semicolon)
        text.insert(last.End(), u';');
    return text;
}

} // namespace

void TCreateTriggerStmt::SetStatements(TSQLStmtList statements)
{
    FStatements = std::move(statements);
    FTriggerBody.clear();
}

QString TCreateTriggerStmt::GetTriggerBody() const
{
    return HasValidBody() ? FStatements.GetText() : FTriggerBody + CrLf;
}

void TCreateTriggerStmt::SetTriggerBody(const QString& body)
{
    TSQLiteBaseParser parser(body);
    if (parser.GetSuccessful() && !HoldsComment(body)) {
        SetStatements(parser.TakeSQLList());
    } else {
        FStatements.clear();
        FTriggerBody = parser.GetSuccessful() ? TerminatedText(parser) : body;
    }
}

void TCreateTriggerStmt::Write(TSQLBuilder& sql) const
{
    WriteCreate(sql, "TRIGGER ");
    sql.AppendQualifier(IsTemporary() ? QString() : DatabaseName).AppendIdentifier(TriggerName);
    sql.AppendOptionalKeyword(" ", WhenClause).Append(" ").AppendKeyword(DatabaseEvent);
    if (SameText(DatabaseEvent, u"UPDATE OF")) {
        const char* separator = " ";
        for (const QString& column : Columns)
            sql.Append(std::exchange(separator, ", ")).AppendIdentifier(column);
    }
    sql.AppendKeyword(" ON ").AppendQualifier(IsTemporary() ? GetTargetSchema() : TableDatabaseName);
    sql.AppendIdentifier(TableName).AppendOptionalKeyword(" ", TriggerAction);
    if (WhenExpression && !WhenExpression->Items.empty())
        sql.AppendKeyword(" WHEN ").Append(WhenExpression);

    sql.NewLine().AppendKeyword("BEGIN").NewLine();
    sql.Append(IndentLines(GetTriggerBody(), sql.GetIndentWidth(), TFirstLine::Indented));
    sql.NewLine().AppendKeyword("END");
}

void TCreateViewStmt::SetSelectStmt(std::unique_ptr<TSQLStmt> statement)
{
    FSelectStmt = std::move(statement);
    FSelectSQL.clear();
}

void TCreateViewStmt::SetSelectSQL(const QString& sql)
{
    FSelectStmt.reset();
    FSelectSQL = sql;
}

void TCreateViewStmt::Write(TSQLBuilder& sql) const
{
    WriteCreate(sql, "VIEW ");
    sql.AppendQualifier(DatabaseName).AppendIdentifier(ViewName);
    if (!Columns.isEmpty())
        sql.Append("(").AppendCompactLines(Columns, sql.GetIndentWidth()).Append(")");
    sql.NewLine().AppendKeyword("AS").NewLine();
    // The text may end in a line comment, which must not swallow the caller's ";".
    if (FSelectStmt)
        sql.Append(FSelectStmt);
    else
        sql.Append(FSelectSQL).NewIndentedLine();
}
