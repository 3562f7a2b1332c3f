#include "lumbra/sql/Parser.h"
#include "lumbra/sql/SQLBuilder.h"
#include "tests/support/Testing.h"

namespace {

using TLayouts = std::vector<std::pair<QString, QString>>;

/// "\n" in an expected text stands for CR LF.
void ExpectLayouts(const TLayouts& layouts)
{
    for (auto [sql, expected] : layouts)
        EXPECT_EQ(ParseSQL(sql)->GetText(), expected.replace("\n", "\r\n"));
}

TEST(Layout, Queries)
{
    ExpectLayouts({
        {"select count(*) from t", "SELECT COUNT (*)\nFROM   [t]"},
        {"select distinct a x, f(t.b,-1) as y from t where a=1 and b between 1 and 2 or c",
         "SELECT DISTINCT \n                [a] [x], \n                F ([t].[b], - 1) AS [y]\nFROM   [t]\n"
         "WHERE  [a] = 1\n       AND [b] BETWEEN 1 AND 2\n       OR  [c]"},
        {"select * from a not indexed, b indexed by i left join (select 1 from c) s using (x, y) join d as e on 1",
         "SELECT *\nFROM   [a] NOT INDEXED ,\n       [b] INDEXED BY i\n       LEFT JOIN (SELECT 1\n"
         "        FROM   [c]) s USING([x], [y])\n       JOIN [d] AS [e] ON 1"},
        {"select 1 group by a, b having c and d window w as (order by a, b), v as () order by a desc, b limit 1, 2",
         "SELECT 1\nGROUP  BY\n          [a], \n          [b]\nHAVING [c]\n       AND [d]\n"
         "WINDOW w AS (ORDER BY [a], [b]), \n       v AS ()\nORDER  BY\n          [a] desc,\n          [b]\nlimit 1 , "
         "2"},
        {"values (1, 2), (3, 4) union all select 5, 6 group by 1 order by a collate x",
         "VALUES (1, 2), \n       (3, 4)\nUNION ALL\nSELECT \n       5, \n       6\nGROUP  BY 1\n"
         "ORDER  BY [a] COLLATE [x]"},
        {"with recursive a(x) as (select 1 from t), b as (select 2) select 3",
         "WITH RECURSIVE\n  [a]([x]) AS(\n    SELECT 1\n    FROM   [t]\n  ),\n  [b] AS(\n    SELECT 2\n  )\nSELECT 3"},
    });
}

TEST(Layout, DataChanges)
{
    ExpectLayouts({
        {"insert into t default values", "INSERT INTO [t]\n  DEFAULT VALUES"},
        {"insert or ignore into t(a) values (1) on conflict(a) do nothing",
         "INSERT OR IGNORE INTO [t]\n  ([a])\n  VALUES (1)\nON CONFLICT\n  ([a])\nDO NOTHING"},
        {"insert into s.t as n(a, b) values (1, 2) on conflict(a, b) where c do update set a = 1, b = 2 where d",
         "INSERT INTO [s].[t] AS [n]\n  (\n  [a], \n  [b])\n  VALUES (1, 2)\nON CONFLICT\n  ([a], \n  [b])\n"
         "WHERE \n  [c]\nDO\nUPDATE SET\n  [a] = 1, \n  [b] = 2\nWHERE\n  [d]"},
        {"update t set (a, b) = (1, 2) where c order by a LIMIT 1 Offset 2",
         "UPDATE\n  [t]\nSET\n  ([a], [b]) = (1, 2)\nWHERE\n  [c]\nORDER BY [a]\nLIMIT 1 Offset 2"},
        {"delete from t order by a, b", "DELETE FROM\n  [t]\nORDER BY\n  [a], \n  [b]"},
    });
}

TEST(Layout, SchemaStatements)
{
    const QString name(57, u'i');
    ExpectLayouts({
        {"create table t(a, unique(a), check(a), constraint f foreign key(a) references p(x), primary key(a desc))",
         "CREATE TABLE [t]([a], \n  PRIMARY KEY([a] DESC), \n  CONSTRAINT [f] FOREIGN KEY([a]) REFERENCES [p]([x]), \n"
         "  CHECK([a]), \n  UNIQUE([a]))"},
        {"create temp table t(id [integer] primary key autoincrement, b double precision(1,2) check(b) collate x "
         "default -1 unique constraint n not null on conflict fail) without rowid",
         "CREATE TEMP TABLE [t](\n  [id] integer PRIMARY KEY AUTOINCREMENT, \n  [b] double precision(1, 2) "
         "CONSTRAINT [n] NOT NULL ON CONFLICT FAIL UNIQUE DEFAULT (-1) COLLATE x CHECK([b])) WITHOUT ROWID"},
        {"create index " + name + " on t(a)", "CREATE INDEX [" + name + "]\nON [t]([a])"},
        {"create index " + name.left(53) + " on t(a)", "CREATE INDEX [" + name.left(53) + "] ON [t]([a])"},
        {"create index i on t(a, b) where c", "CREATE INDEX [i]\nON [t](\n  [a], \n  [b])\nWHERE\n  [c]"},
        {"create virtual table t using m", "CREATE VIRTUAL TABLE [t] USING [m](\n)"},
        {"create virtual table t using m()", "CREATE VIRTUAL TABLE [t] USING [m]()"},
        {"create virtual table t using m( a  decimal(1,2) , b=c)",
         "CREATE VIRTUAL TABLE [t] USING [m](\n  a  decimal(1,2), \n  b=c)"},
        {"create view v(a, b) as select 1", "CREATE VIEW [v](\n  [a], \n  [b])\nAS\nSELECT 1"},
        {"create trigger s.r instead of update of a, b on t for each row when 1 begin delete from u; select 1; end",
         "CREATE TRIGGER [s].[r] INSTEAD OF UPDATE OF [a], [b] ON [t] FOR EACH ROW WHEN 1\nBEGIN\n"
         "  DELETE FROM\n    [u];\n  SELECT 1;\nEND"},
        {"create trigger r insert on main.t begin select 1; end",
         "CREATE TRIGGER [r] INSERT ON [main].[t]\nBEGIN\n  SELECT 1;\nEND"},
        {"alter table t add c", "ALTER TABLE [t] ADD [c]"},
    });
}

TEST(Layout, Commands)
{
    ExpectLayouts({
        {"rollback", "ROLLBACK "},
        {"reindex", "REINDEX "},
        {"explain query plan end", "EXPLAIN QUERY PLAN END"},
        {"pragma s.journal_mode=WAL", "PRAGMA [s].journal_mode = 'WAL'"},
        {"pragma cache_size(-10)", "PRAGMA cache_size(-10)"},
        {"pragma key = 'it''s'", "PRAGMA key = 'it''s'"},
        {"attach 'f' as a key 'a''b'", "ATTACH 'f' AS [a] KEY x'612762'"},
        {"attach 'f' as a key X'0a'", "ATTACH 'f' AS [a] KEY x'0A'"},
        {"attach 'f' as a key ''", "ATTACH 'f' AS [a] KEY ''"},
    });
}

TEST(Layout, FollowsTheUsersOptions)
{
    const TSQLOutputOptions former = std::exchange(SQLOutputOptions(), {TLetterCase::Lower, TLetterCase::Lower, 4});
    ExpectLayouts({
        {"SELECT MAX(Ä) AS B FROM T AS C", "select max ([Ä]) AS [B]\nfrom   [T] as [C]"},
        {"CREATE TABLE T(A DEFAULT FALSE, B DEFAULT NULL)",
         "create table [T](\n    [A] default false, \n    [B] default null)"},
    });
    SQLOutputOptions() = former;
}

TEST(Layout, LeavesLineBreaksInLiteralsAlone)
{
    EXPECT_EQ(ParseSQL("select 1 from (select 'a\nb\r')")->GetText(), "SELECT 1\r\nFROM   (SELECT 'a\nb\r')");

    const std::pair<QString, QString> cases[] = {
        {"", ""},
        {"a\nb\r\n\rc\n", " a\r\n b\r\n \r\n c"},
        {"'a\n''b' \"c\nd\" [e\nf] `g\nh`\ni", " 'a\n''b' \"c\nd\" [e\nf] `g\nh`\r\n i"},
        {"-- it's\r\na /* it's\n */\nb", " -- it's\r\n a /* it's\n */\r\n b"},
        {"-- still\rthe comment\na", " -- still\rthe comment\r\n a"},
    };
    for (const auto& [sql, expected] : cases)
        EXPECT_EQ(IndentLines(sql, 1, TFirstLine::Indented), expected);
    EXPECT_EQ(IndentLines(u"a\nb", 2, TFirstLine::AsItIs), "a\r\n  b");
}

} // namespace
