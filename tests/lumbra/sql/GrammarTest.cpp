#include "lumbra/sql/grammar/BaseParser.h"
#include "lumbra/sql/grammar/Scanner.h"
#include "tests/support/Testing.h"

namespace {

/// An expression's tokens, with each nested expression in braces.
QString Shape(const TSQLList& list)
{
    QStringList parts;
    for (const auto& item : list.Items) {
        const auto* nested = dynamic_cast<const TExpr*>(item.get());
        parts += nested ? "{" + Shape(*nested) + "}" : dynamic_cast<const TSQLItem&>(*item).Value;
    }
    return parts.join(u' ');
}

TEST(SQLScanner, FindsEveryKeywordAndOperatorInAnyCase)
{
    for (int terminal = sym::Semicolon; terminal < sym::NoSymbol; ++terminal) {
        const QString text = QString(sym::Texts[terminal].data()).toLower();
        EXPECT_EQ(SQLiteScanner().Scan(text, 0).Kind, terminal) << text;
    }
}

TEST(SQLScanner, CutsTokensAsSQLiteDoes)
{
    const std::pair<QString, QString> cases[] = {
        {"a!=5", "a:1 !=:140 5:2"},
        {"a&~b !", "a:1 &:154 ~:135 b:1 !:168"},
        {R"("a""b" [a b]] `a``b` 'it''s')", R"("a""b":1 [a b]:1 ]:168 `a``b`:1 'it''s':4)"},
        {"x'0aFF' x'0G' x", "x'0aFF':5 x'0G':168 x:1"},
        {"0x1f 1e5 .5 1. 1.e-2 1e 1_000 t.a", "0x1f:2 1e5:3 .5:3 1.:3 1.e-2:3 1e:168 1_000:168 t:1 .:13 a:1"},
        {"? ?1 :a @a $a :1", "?:6 ?1:6 :a:6 @a:6 $a:6 ::168 1:2"},
        {"<<=<>|||>-", "<<:152 =:90 <>:141 ||:158 |:155 >:150 -:127"},
        {"a--b\rc\n/**/-/*/ */ / /* open", "a:1 -:127 /:156"},
        {"\"a\nb\" [a[b] ſelect", "\"a\nb\":168 [a[b]:168 ſelect:1"},
    };
    for (const auto& [sql, expected] : cases) {
        QStringList tokens;
        for (const TSymbol& symbol : SQLiteScanner().ScanAll(sql))
            tokens += symbol.TextIn(sql).toString() + ":" + QString::number(symbol.Kind);
        EXPECT_EQ(tokens.join(u' '), expected + " :0");
    }
}

TEST(SQLGrammar, NestsWhatFollowsAnOperator)
{
    const std::pair<QString, QString> cases[] = {
        {"a + b * c", "a + {b * {c}}"},
        {"x NOT BETWEEN 1 AND 2 AND y", "x NOT BETWEEN {1} AND {2 AND {y}}"},
        {"a LIKE b || c ESCAPE d OR e", "a LIKE {b || {c}} ESCAPE {d OR {e}}"},
        {"a IS NOT NULL", "a IS {NOT NULL}"},
        {"CAST(x AS VARCHAR(10))", "CAST ( {x} AS VARCHAR ( 10 ) )"},
    };
    for (const auto& [text, expected] : cases) {
        TExpr expr;
        expr.SetText(text);
        EXPECT_EQ(Shape(expr), expected);
    }
}

TEST(SQLGrammar, NamesTheFirstErrorAndItsPlace)
{
    // "^" marks the place and is no part of the text.
    const std::pair<QString, QString> cases[] = {
        {"-- nothing^", "invalid sql_stmt"},
        {"SELECT 1;^;", "EOF expected"},
        {"SELECT 1 ^2", "EOF expected"},
        {"SELECT ^FROM t", "ident expected"},
        {"SELECT a NOT ^b", "invalid operand"},
        {"SELECT CAST(a AS int(1^", "\")\" expected"},
        {"SELECT f() OVER (ROWS 1 ^)", "invalid window_defn"},
        {"SELECT RAISE(^a)", "invalid raise_function"},
        {"SELECT 1 UNION ^", "invalid select_core"},
        {"SELECT * FROM a NATURAL ^b", "invalid join_op"},
        {"WITH a AS (SELECT 1)^", "invalid with_stmt"},
        {"INSERT OR ^INTO t", "invalid insert_stmt"},
        {"INSERT INTO t VALUES (1) ON CONFLICT DO ^x", "invalid insert_stmt"},
        {"UPDATE OR ^t", "invalid update_stmt"},
        {"UPDATE t SET (a, b) = (1^)", "\",\" expected"},
        {"CREATE TEMP ^INDEX", "invalid create_stmt"},
        {"CREATE TABLE t^", "invalid create_table_stmt"},
        {"CREATE TABLE t(a DEFAULT ^)", "invalid column_constraint"},
        {"CREATE TABLE t(a int(^b))", "invalid signed_number"},
        {"CREATE TABLE t(a UNIQUE ON CONFLICT ^x)", "invalid conflict_clause"},
        {"CREATE TABLE t(a, CONSTRAINT c ^)", "invalid table_constraint"},
        {"CREATE TABLE t(a, b, PRIMARY KEY(a, b ^AUTOINCREMENT))", "\")\" expected"},
        {"CREATE TABLE t(a REFERENCES p ON DELETE SET ^x)", "invalid foreign_key_rule"},
        {"CREATE TABLE t(a REFERENCES p DEFERRABLE INITIALLY ^x)", "invalid deferrable_clause"},
        {"CREATE TRIGGER r INSERT ON t FOR EACH ^x", "invalid create_trigger_stmt"},
        {"CREATE TRIGGER r INSERT ON t BEGIN VALUES (1) ^END", "\";\" expected"},
        {"CREATE VIRTUAL TABLE t USING m(a (b^", "\")\" expected"},
        {"ALTER TABLE t ^DROP COLUMN a", "invalid alter_table_stmt"},
        {"DROP ^x", "invalid drop_stmt"},
        {"EXPLAIN ^EXPLAIN", "invalid explain_stmt"},
        {"ATTACH 'f' AS a KEY ^x'0'", "invalid attach_stmt"},
    };
    for (auto [sql, message] : cases) {
        const qsizetype column = sql.indexOf(u'^') + 1;
        const TSQLiteBaseParser parser(sql.remove(u'^'));
        ASSERT_FALSE(parser.GetSuccessful()) << sql;
        EXPECT_EQ(parser.GetErrorList().front().Message, message) << sql;
        EXPECT_EQ(parser.GetErrorList().front().Col, column) << sql;
    }
}

TEST(SQLGrammar, RejectsWhatWouldBeLostWhenWrittenBack)
{
    const QChar nul = QChar::Null;
    for (const QString& sql : QStringList{"CREATE TABLE t(a) STRICT",
                                          "CREATE TABLE t(a PRIMARY KEY) WITHOUT ROWID, STRICT",
                                          "CREATE TABLE t(a INT GENERATED ALWAYS AS (5))",
                                          "CREATE TABLE t(a, b AS (a))",
                                          "DELETE FROM t RETURNING a",
                                          "INSERT INTO t SELECT a FROM u RETURNING a",
                                          "UPDATE t SET a = 1 FROM u",
                                          "SELECT a -> 'x'",
                                          "SELECT * FROM a RIGHT JOIN b",
                                          "SELECT * FROM a FULL JOIN b",
                                          "SELECT * FROM json_each(a) j",
                                          "UPDATE t SET (a, b) = (SELECT -1, 2)",
                                          "ALTER TABLE t ADD CONSTRAINT c CHECK (a)",
                                          "SELECT 1_000",
                                          "SELECT 1 'open; SELECT 2",
                                          "SELECT 1 [open",
                                          "DROP TABLE [open",
                                          "PRAGMA a = 'open; SELECT 2",
                                          "CREATE VIRTUAL TABLE t USING m(\"open)",
                                          "SELECT 1;\x1a SELECT 2",
                                          QString("SELECT 1;") + nul + "SELECT 2",
                                          QString("SELECT 1 --") + nul + "\n+ 2",
                                          QString("SELECT '") + nul + "'"})
        EXPECT_FALSE(TSQLiteBaseParser(sql).GetSuccessful()) << sql;
}

TEST(SQLGrammar, KeepsTheStatementsAroundAnError)
{
    const TSQLiteBaseParser parser("CREATE TABLE select (x); SELECT (1; COMMIT;");
    EXPECT_EQ(parser.GetErrorList().size(), 1);
    EXPECT_EQ(parser.GetSQLList().GetText(), "CREATE TABLE [select]([x]);\r\nSELECT (1;\r\nCOMMIT;\r\n");
}

TEST(SQLGrammar, ChainsOfAnyLengthNeedNoStack)
{
    constexpr int Terms = 30'000;
    for (const QString& expression :
         {"1" + QString(" OR 1").repeated(Terms),
          "1" + QString(" LIKE 1").repeated(Terms) + QString(" ESCAPE 1").repeated(Terms)}) {
        TExpr expr;
        expr.SetText(expression);
        EXPECT_EQ(expr.GetText().simplified(), expression);
    }
}

TEST(SQLGrammar, NestingIsBoundedBeyondWhatSQLiteTakes)
{
    const std::pair<QString, QString> wrappers[] = {
        {"(", ")"},
        {"f(", ")"},
        {"1 IN (", ")"},
        {"(SELECT ", ")"},
        {"CASE WHEN ", " THEN 1 END"},
        {"1 BETWEEN ", " AND 1"},
        {"* FROM (SELECT ", ")"},
        {"f() OVER (ORDER BY ", ")"},
    };
    for (const auto& [open, close] : wrappers) {
        const TSQLiteBaseParser deep("SELECT " + open.repeated(1000) + "1" + close.repeated(1000));
        EXPECT_TRUE(deep.GetSuccessful()) << open;
        EXPECT_EQ(deep.GetSQLList().GetText().count(u')'), 1000 * (open + close).count(u')'));

        const TSQLiteBaseParser endless("SELECT " + open.repeated(10'000));
        EXPECT_EQ(endless.GetErrorList().at(0).ErrorCode, TCocoRGrammar::NestingTooDeep) << open;
    }
    EXPECT_FALSE(TSQLiteBaseParser("SELECT * FROM " + QString(100'000, u'(')).GetSuccessful());
    EXPECT_FALSE(TSQLiteBaseParser(QString("WITH a AS (VALUES (1)) INSERT INTO t ").repeated(5000)).GetSuccessful());
}

} // namespace
