#include "lumbra/sql/Parser.h"
#include "lumbra/sql/Extensions.h"
#include "lumbra/sql/KeyMasking.h"
#include "tests/support/Testing.h"

#include <thread>

namespace {

using TTextPairs = std::vector<std::pair<QString, QString>>;

TEST(Parser, TellsTheKindEvenOfWhatDoesNotParse)
{
    const std::tuple<QString, TSQLCommand, TSQLCommand> cases[] = {
        {" ", scUnknown, scUnknown},
        {"/* first */ replace into t values (1) returning a", scInsert, scInsert},
        {"update t set a = 1 from u", scUpdate, scUpdate},
        {"deleted", scUnknown, scUnknown},
        {"values (1); drop table t", scSelect, scSelect},
        {"select a -> 1", scSelect, scSelect},
        {"with a as (select 1) delete from t", scWith, scDelete},
        {"with a as (select 1)", scWith, scUnknown},
        {"create table t(a) strict", scCreateTable, scCreateTable},
        {"alter table t drop column a", scAlterTable, scAlterTable},
        {"end", scEnd, scEnd},
        {"// first\nrollback", scRollback, scRollback},
    };
    for (const auto& [sql, command, mainCommand] : cases) {
        const TSQLiteParser parser(sql);
        EXPECT_EQ(parser.GetSQLCommand(), command) << sql;
        EXPECT_EQ(parser.GetMainSQLCommand(), mainCommand) << sql;
        EXPECT_EQ(parser.GetMainStmt() ? parser.GetMainStmt()->SQLCommand : scUnknown, mainCommand) << sql;
    }
}

TEST(Parser, AnswersWhatTheConnectionKeepsTrackOf)
{
    TSQLiteParser parser("rollback to [s 1]");
    EXPECT_EQ(parser.GetSavepointName(), "[s 1]");
    parser.SetSQL("attach 'f' as aux key 'it''s'");
    EXPECT_EQ(parser.GetSavepointName(), "");
    EXPECT_EQ(parser.GetDatabaseName(), "aux");
    EXPECT_EQ(parser.GetEncryptionKey(), "it's");
    parser.SetSQL("detach aux2");
    EXPECT_EQ(parser.GetDatabaseName(), "aux2");
    parser.SetSQL("create table t(a, [b c], primary key([a], \"b c\")) without rowid");
    EXPECT_TRUE(parser.IsWithoutRowID());
    EXPECT_EQ(parser.GetPrimaryKeyColumns(), "a;[b c]");
}

TEST(Parser, KnowsEachTokenOnceAlsoBehindAnError)
{
    const TSQLiteParser parser("update t set a = f(:x) from u where b != ? and '?' = :x");
    EXPECT_EQ(parser.GetParams(), QStringList({":x", "?", ":x"}));
    EXPECT_EQ(parser.GetPreprocessedSQL(), parser.GetSQL());
    ASSERT_EQ(parser.GetTokens().size(), 19);
    const TTokenInfo& from = parser.GetTokens()[9];
    EXPECT_EQ(std::tuple(int(from.InputSymbol), from.CurrentName, from.CurrentString, from.Position, from.Len),
              std::tuple(79, QString("FROM"), QString("from"), 23, 4));
}

TEST(Parser, UsesTheRebuiltTextOnlyWhenItMeansTheSame)
{
    EXPECT_EQ(TSQLiteParser("select a // it's a\nfrom t").GetPreprocessedSQL(), "select a from t");
    for (const QString& sql : {QString("select x'0A' // blob"), QString("select a != 1 -> // no"), QString("// no"),
                               QString("select 1 // cut") + QChar(QChar::Null) + "; select 2"}) {
        const TSQLiteParser parser(sql);
        EXPECT_FALSE(parser.GetSuccessful()) << sql;
        EXPECT_EQ(parser.GetPreprocessedSQL(), sql);
    }
}

TEST(Parser, ListsTheExtensionsThatAQueryLoads)
{
    const TSQLiteParser parser("select LOAD_EXTENSION('it''s'), load_extension('b', 'init'), load_extension(?), "
                               "load_extension('b', 'init'), load_extension('lib' || 'c'), load_extension(");
    TExtensionList list;
    parser.GetExtensionInfo(list);
    EXPECT_TRUE(parser.IsLoadExtension());
    EXPECT_EQ(list.Count(), 2);
    EXPECT_TRUE(list.Find("it's", "") && list.Find("b", "init"));
    EXPECT_FALSE(TSQLiteParser("select 'load_extension(1)'").IsLoadExtension());
}

TEST(Queries, SimpleMeansPlainColumnsOfOneTable)
{
    EXPECT_TRUE(TSQLiteParser("select a, t.b, t.*, * from t where x = 1 order by a + 1").IsSimpleSelect());
    for (const char* sql :
         {"", "select distinct a from t", "select a from t, u", "select a + 1 from t",
          "select a from t where b in (select 1)", "select a from t group by a", "select a from t right join u",
          "select a from t union values (1)", "with q as (values (1)) select a from q", "delete from t"})
        EXPECT_FALSE(TSQLiteParser(sql).IsSimpleSelect()) << sql;
}

TEST(Queries, TablesOrderAndParts)
{
    const TSQLiteParser parser(
        "select a, b from s.[t 1], (select 1 from [u]), (v join u) where exists (select 1 from w) "
        "union select 1, 2 from f(1), \"[x]\" order by a desc, b+1");
    EXPECT_EQ(parser.GetTableNames(), QStringList({"s.[t 1]", "u", "v", "u", "w", "\"[x]\""}));
    EXPECT_TRUE(parser.HasOrderBy());
    EXPECT_EQ(parser.GetOrderBy(), "[a] desc, [b] + 1");
    EXPECT_EQ(parser.SplitSelectStatement().SelectClause, "select a, b ");
    EXPECT_TRUE(parser.SplitSelectStatement().Tail.startsWith("from s."));
    EXPECT_EQ(TSQLiteParser("select 1").SplitSelectStatement().SelectClause, "select 1");
    EXPECT_FALSE(TSQLiteParser("select * from (select 1 order by 1)").HasOrderBy());
}

TEST(Queries, ColumnsAreTracedToTheirTables)
{
    const TTextPairs cases = {
        {"select a, 1 + 2, t.[b c] as \"x\" from t", "0:a: 0:: 0:b c:x from .t."},
        {"select a, t.*, U.b, aux.t.c, z.d from u t, (select 1 from main.[u] as [q r]), aux.t",
         "-1:a: 0:*: 0:b: 2:c: -1:d: from .u.t main.u.[q r] aux.t."},
        {"select a from t; select b from t", "from"},
        {"select a, from (", "-1:a: -1:: from"},
    };
    for (const auto& [sql, expected] : cases) {
        const TSelectInfo info = TSQLiteParser(sql).GetFieldInfo();
        QStringList parts;
        for (const TFieldInfoRec& field : info.Fields)
            parts += QString("%1:%2:%3").arg(field.TableIndex).arg(field.FieldName, field.FieldAlias);
        parts += "from";
        for (const TTableInfoRec& table : info.Tables)
            parts += table.DatabaseName + "." + table.TableName + "." + table.TableAlias;
        EXPECT_EQ(parts.join(u' '), expected);
    }
}

TEST(Queries, EveryQuestionTakesAStatementThatIsCutOffAnywhere)
{
    const QString script =
        "select t.a, (with q(x) as (select 1) update t set (a, b) = (1, 2)) from (select * from s.t x "
        "left join (u) on 1) where a in (select 1 union select 2) union values (1) order by "
        "(with q as (select 1) insert into t select 1 on conflict(a) do update set (a, b) = (1, 2))";
    for (qsizetype length = 0; length <= script.size(); ++length) {
        const TSQLiteParser parser(script.left(length));
        EXPECT_EQ(parser.IsSelectSQL(), length >= 6);
        EXPECT_EQ(parser.GetFieldInfo().Fields.isEmpty(), length < 6);
        EXPECT_TRUE(parser.GetOrderBy().isEmpty() || parser.HasOrderBy());
        EXPECT_LE(parser.GetTableCount(), 2);
        EXPECT_FALSE(parser.IsSimpleSelect() && parser.HasExpressionColumns());
        EXPECT_EQ(parser.GetSQLList().GetText().isEmpty(), length < 6);
    }
}

TEST(ParserCache, ReusesItsPlacesInTurnWithoutChangingAResult)
{
    const auto get = [](int number) { return TSQLiteParser::GetParser(QString("select %1").arg(number)); };
    // A thread has a cache of its own, and so an empty one.
    std::thread([&] {
        std::vector<ISQLiteParser> held;
        for (int i = 0; i <= 64; ++i)
            held.push_back(get(i));
        EXPECT_EQ(TSQLiteParser::GetParser(" select 0\r\n"), held[0]);
        EXPECT_EQ(get(2), held[2]);
        EXPECT_NE(get(1), held[1]);
        EXPECT_EQ(held[1]->GetSQLList().GetText(), "SELECT 1;\r\n");
        EXPECT_NE(TSQLiteParser::GetParser("SELECT 0"), held[0]);
    }).join();
}

TEST(ParserCache, KeepsNeitherKeysNorLargeTexts)
{
    for (const QString& sql : {QString("pragma key = 'k'"), "select '" + QString(1024 * 1024, u'x') + "'"})
        EXPECT_NE(TSQLiteParser::GetParser(sql), TSQLiteParser::GetParser(sql));
}

TEST(ParseSQL, WantsExactlyOneStatement)
{
    const QString listing = "    1  select\r\n    2  1 2\r\n*****    ^ EOF expected\r\n\r\n    1 error";
    QString message = "stale";
    EXPECT_FALSE(TryParseSQL("select 1; select 2", message));
    EXPECT_EQ(message, "");
    EXPECT_FALSE(ParseSQLStatement("select\n1 2"));
    EXPECT_RAISES(ParseSQL("select\n1 2"), Exception, "Parsing unsuccessful: " + listing);
    EXPECT_RAISES(FormatSQL("select\n1 2"), Exception, listing);
    EXPECT_EQ(TSQLiteParser("select\n1 2").GetFriendlyErrorMessage(), listing.section("\r\n\r\n", 0, 0) + "\r\n");
}

TEST(FormatSQL, KeepsEachCommentInFrontOfItsStatement)
{
    TTextPairs cases = {
        {"", ""},
        {"begin;commit", "BEGIN;\n\nCOMMIT;\n\n"},
        {"-- One\nselect /* 'Two */ '--'; /* three */ end -- four", "-- One\n/* 'Two */\nSELECT '--';\n\n"
                                                                    "/* three */\n-- four\nEND;\n\n"},
        {"begin; -- last", "BEGIN;\n\n-- last\n"},
        {"begin /* open", "BEGIN;\n\n/* open\n"},
        {"begin; // it's; here\nend", "BEGIN;\n\n// it's; here\nEND;\n\n"},
        {"create trigger r insert on t begin select 1; /* in */ end",
         "/* in */\nCREATE TRIGGER [r] INSERT ON [t]\nBEGIN\n  SELECT 1;\nEND;\n\n"},
        {"create virtual table t using m(/* out */ a /* in */ b)",
         "/* out */\nCREATE VIRTUAL TABLE [t] USING [m](a /* in */ b);\n\n"},
        {"/* c */ explain create virtual table t using m(a /* c */ b /* d */, e)",
         "/* c */\n/* d */\nEXPLAIN CREATE VIRTUAL TABLE [t] USING [m](\n  a /* c */ b, \n  e);\n\n"},
        {"create virtual table t using m(a /* in */ b) // end",
         "/* in */\n// end\nCREATE VIRTUAL TABLE [t] USING [m](a b);\n\n"},
    };
    for (auto& [sql, expected] : cases)
        EXPECT_EQ(FormatSQL(sql), expected.replace("\n", "\r\n"));
}

TEST(Rewriting, TheQueryBuildersStarsLoseTheirSchema)
{
    EXPECT_EQ(TSQLiteParser("select main.t.*, main.t.a * temp.u.b, temp.u.* from t").PostProcessBuilderOutput(),
              FormatSQL("select t.*, main.t.a * temp.u.b, u.* from t"));
}

TEST(Rewriting, ATerminatorIsAddedUnlessItIsLast)
{
    for (const auto& [sql, expected] : TTextPairs{{"", ";"}, {"a;", "a;"}, {"a; ", "a; ;"}})
        EXPECT_EQ(AddStatementTerminator(sql), expected);
}

TEST(Rewriting, FiltersBecomeConditions)
{
    const TTextPairs cases = {
        {"a = NULL or b<>null or c=NULL", "a IS NULL or b IS NOT null or c IS NULL"},
        {"a == NULL or b != NULL or c = '= NULL'", "a == NULL or b != NULL or c = '= NULL'"},
        {"a -> 1 != x'0A' and b = NULL", "a -> 1 != x'0A' and b IS NULL"},
        {"a = 'born'", "a = 'born'"},
        {"a = 1 and [BORN] > '2020'", ""},
        {"action > '2020'", ""},
        {"", ""},
    };
    for (const auto& [filter, expected] : cases)
        EXPECT_EQ(ConvertFilterToSQL(filter, {"born", "action", "mytable"}), expected);
}

TEST(KeyMasking, HidesKeysAndNothingElse)
{
    const TTextPairs cases = {
        {"attach 'f' as a KEY 'it''s; x'; select 1", "attach 'f' as a KEY '***'; select 1"},
        {"attach ? as key key 'a' || x'00' -- c", "attach ? as key key '***' -- c"},
        {"PRAGMA main.\"ReKey\" = \"x'00'\";pragma hexkey('00')", "PRAGMA main.\"ReKey\" = '***';pragma hexkey('***')"},
        {"pragma/**/key=secret", "pragma/**/key='***'"},
        {"pragma key = 'never closed; a", "pragma key = '***'"},
    };
    for (const auto& [sql, expected] : cases)
        EXPECT_EQ(MaskKeys(sql), expected);
    for (const QString sql : {"attach 'f' as a key ?", "attach 'f' as a key ''", "attach 'key' as key", "pragma key",
                              "pragma foreign_keys = 1", "select 'pragma key = 1', key from t"})
        EXPECT_FALSE(HoldsKey(sql)) << sql;

    EXPECT_THAT(RaisedMessage([] { FormatSQL("pragma key = 'secret'; oops"); }).toStdString(),
                testing::AllOf(testing::HasSubstr("'***'"), testing::Not(testing::HasSubstr("secret"))));
}

} // namespace
