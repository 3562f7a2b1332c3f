// Trees that are built or changed by code, not read from text.

#include "lumbra/core/Identifiers.h"
#include "lumbra/sql/SQLBuilder.h"
#include "lumbra/sql/SQLWords.h"
#include "lumbra/sql/model/Commands.h"
#include "lumbra/sql/model/DataChanges.h"
#include "lumbra/sql/model/TriggersAndViews.h"
#include "tests/support/Testing.h"

namespace {

TEST(Builder, QuotesAllButOneCompleteQuotedName)
{
    const std::pair<QString, QString> cases[] = {
        {"a b", "[a b]"},
        {"", "[]"},
        {"*", "[*]"},
        {"\"a\"\"b\"", "\"a\"\"b\""},
        {"'a' || 'b'", "['a' || 'b']"},
        {"[a], [b]", "\"[a], [b]\""},
        {QuoteName("[a]"), "\"[a]\""},
    };
    for (const auto& [value, expected] : cases)
        EXPECT_EQ(TSQLBuilder::GetAsIdentifier(value), expected);

    TSQLBuilder sql;
    EXPECT_EQ(sql.Append("ab").NewLine().AppendObject("s.\"t.u\"").ToString(), "ab\r\n[s].[t.u]");
    EXPECT_EQ(sql.GetCurrentCol(), 9);
}

TEST(Words, KeywordsAndNames)
{
    EXPECT_EQ(SQLKeywords().size(), 126);
    for (const QString& word : SQLKeywords())
        EXPECT_TRUE(IsSQLKeyword(word.toLower())) << word;
    for (const QString word : {"", "NOWHERE", "ſelect"})
        EXPECT_FALSE(IsSQLKeyword(word)) << word;

    for (const QString name : {"a$1", "select", "Ж", "[a b]", "\"a\"\"b\"", "'t'", "`a]`"})
        EXPECT_TRUE(IsValidIdentifier(name)) << name;
    for (const QString name : {"", "\"", "]", "[a", "[a\nb]", "[a[b]", "\"a\"b\"", "1a", "a-b", "a.b", "a!", "~b"})
        EXPECT_FALSE(IsValidIdentifier(name)) << name;
}

TEST(Model, ADefaultMeansWhatAPersonMeansByIt)
{
    for (const QString text : {"NULL", "5", "'a,b'", "'it''s'", "x'00'", "[a-b]", " (1 + (2))", "(')' || [)])"})
        EXPECT_EQ(DefaultValueText(text), text);
    for (const QString text : {"-1", "1.5", "'a' || 'b'", "(1) + (2)", "date('now')", "((1)"})
        EXPECT_EQ(DefaultValueText(text), "(" + text + ")");
    for (const QString text : {"2026-12-27", "2026-12-27 10:30", "2026-12-27T10:30:00.5", "08:00", "00049", "+39"})
        EXPECT_EQ(DefaultValueText(" " + text), "'" + text + "'");
    // SQLite refuses them, where parentheses would make each a sum.
    for (const QString text : {"27/12/2026", "27-12-26", "2026-13-01", "01310-100"})
        EXPECT_EQ(DefaultValueText(text), text);

    const std::pair<QString, QString> arabic[] = {{"٢٥", "25"},     {"-٢٥", "(-25)"}, {"٢٠٢٦-١٢-٢٧", "'2026-12-27'"},
                                                  {"٢٫٥", "2٫5"}, // Refused, as 2,5 is.
                                                  {"'٢٥'", "'٢٥'"}, {"رقم٢", "رقم٢"}};
    for (const auto& [text, value] : arabic)
        EXPECT_EQ(DefaultValueText(text), value);
}

TEST(Model, APragmaValueCannotEndItsStatement)
{
    TPragmaStmt pragma;
    pragma.PragmaName = "p";
    pragma.Value = "'a'; DROP TABLE 't'";
    EXPECT_EQ(pragma.GetText(), "PRAGMA p = '''a''; DROP TABLE ''t'''");
}

TEST(Model, ExpressionsAreSetAsText)
{
    TExpr expr;
    expr.SetText("a+1 AS x");
    EXPECT_EQ(expr.GetText(), "[a] + 1");
    for (const QString text : {"a, b", "*", "a FROM t", "a WHERE b", "a UNION SELECT b", "DISTINCT a"})
        EXPECT_RAISES(expr.SetText(text), Exception, "Could not parse expression") << text;
    EXPECT_RAISES(expr.SetText("1; SELECT 2"), Exception, "Parsing unsuccessful: ");
    EXPECT_RAISES(expr.SetText("a +"), Exception,
                  "Parsing unsuccessful:     1  SELECT a +\r\n*****            ^ invalid operand_inner\r\n");
    expr.SetText("");
    EXPECT_EQ(expr.GetText(), "");
}

TEST(Model, AnIndexColumnIsCopiedWithItsExpression)
{
    TIndexColumn column;
    column.ColumnName = "a";
    column.Collation = "nocase";
    column.OrderDir = "desc";
    column.SetExprText("lower(b)");
    const TIndexColumn copy(column);
    column.SetExprText("");
    EXPECT_EQ(copy.GetText(), "LOWER ([b]) COLLATE [nocase] DESC");
    EXPECT_EQ(column.GetText(), "[a] COLLATE [nocase] DESC");
}

TEST(Model, ATriggerKeepsABodyThatDoesNotParse)
{
    TCreateTriggerStmt trigger;
    trigger.Temporary = true;
    trigger.DatabaseName = "aux";
    trigger.TriggerName = "r";
    trigger.DatabaseEvent = "insert";
    trigger.TableName = "t";
    trigger.SetTriggerBody("select 1");
    EXPECT_TRUE(trigger.HasValidBody());
    EXPECT_EQ(trigger.GetTriggerBody(), "SELECT 1;\r\n");

    trigger.SetTriggerBody("select 1;\nselect a -> 'x\ny'; -- why");
    EXPECT_FALSE(trigger.HasValidBody());
    EXPECT_EQ(trigger.GetText(), "CREATE TEMPORARY TRIGGER [r] INSERT ON [aux].[t]\r\nBEGIN\r\n"
                                 "  select 1;\r\n  select a -> 'x\ny'; -- why\r\nEND");
}

TEST(Model, ATriggerKeepsTheCommentsOfItsBody)
{
    TCreateTriggerStmt trigger;
    const std::pair<const char*, const char*> cases[] = {
        {"select '--' /* why */; -- last\r\n", "select '--' /* why */; -- last\r\n"},
        {"-- first\nselect 1 -- no ; here", "-- first\nselect 1; -- no ; here\r\n"},
        {"select '--', [/*]", "SELECT \r\n       '--', \r\n       [/*];\r\n"},
    };
    for (const auto& [body, expected] : cases) {
        trigger.SetTriggerBody(body);
        EXPECT_EQ(trigger.GetTriggerBody(), expected);
    }
}

TEST(Model, AViewHasItsQueryAsTextOrAsStatement)
{
    TCreateViewStmt view;
    view.ViewName = "v";
    view.SetSelectSQL("select a -> 1 -- why");
    EXPECT_EQ(view.GetText(), "CREATE VIEW [v]\r\nAS\r\nselect a -> 1 -- why\r\n  ");
    view.SetSelectStmt(std::make_unique<TSelectStmt>());
    EXPECT_EQ(view.GetSelectSQL(), "");
}

TEST(Model, AnAssignmentNeedsAValueForEachColumn)
{
    TUpdateItem item;
    item.Columns = {"a"};
    EXPECT_THROW(item.GetText(), EAssertionFailed);
}

} // namespace
