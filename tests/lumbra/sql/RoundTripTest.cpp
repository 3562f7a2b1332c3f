// Text that went through the parser and the object model must mean to SQLite what it meant before.

#include "lumbra/core/Identifiers.h"
#include "lumbra/sql/Parser.h"
#include "tests/support/Testing.h"
#include "tests/support/engine/BareEngine.h"

namespace {

const QString Schema = R"(
    CREATE TABLE t(id INTEGER PRIMARY KEY, a, b, c, "a""b", [select], UNIQUE(a));
    CREATE TABLE u(id INTEGER PRIMARY KEY, a, x);
    CREATE TABLE log(what);
    CREATE TABLE "[t]"(z);
    CREATE INDEX tb ON t(b);
    CREATE VIEW v AS SELECT id, a FROM u;
    CREATE TRIGGER tr AFTER DELETE ON u BEGIN SELECT 1; END;
    ATTACH ':memory:' AS aux;
    CREATE TABLE aux.w(k);
)";

void ExpectSameProgram(const std::vector<QString>& statements)
{
    TBareEngine engine(Schema);
    for (const char* quotes : {"\"\"", "[]"}) {
        SetIdentifierQuoteChars(quotes);
        for (const QString& sql : statements) {
            SCOPED_TRACE(sql.left(200));
            const QString written = ParseSQL(sql)->GetText();
            EXPECT_EQ(engine.Program(written), engine.Program(sql)) << written;
            EXPECT_EQ(ParseSQL(written)->GetText(), written);
        }
    }
}

/// Columns, keys, indexes and references of all tables, as SQLite understood them.
QStringList Structure(TBareEngine& engine)
{
    return engine.Run(R"(
        SELECT schema, name, type, ncol, wr FROM pragma_table_list ORDER BY 1, 2;
        SELECT t.name, c.name, replace(c.type, ' ', ''), c."notnull", c.pk, c.hidden
            FROM pragma_table_list t, pragma_table_xinfo(t.name) c ORDER BY 1, c.cid;
        SELECT t.name, i.origin, i."unique", i.partial, c.seqno, c.name, c.desc, c.coll, c.key
            FROM pragma_table_list t, pragma_index_list(t.name) i, pragma_index_xinfo(i.name) c ORDER BY 1, 2, 5, 6, 9;
        SELECT t.name, k."from", k."table", k."to", k.on_update, k.on_delete
            FROM pragma_table_list t, pragma_foreign_key_list(t.name) k ORDER BY 1, 2;
        SELECT type, name, tbl_name FROM sqlite_master WHERE type = 'trigger' UNION ALL
            SELECT 'temp', name, tbl_name FROM sqlite_temp_master WHERE type = 'trigger')");
}

/// The rows that the script gives, or the kind of its failure: the rest of a message may quote the text.
QStringList Outcome(TBareEngine& engine, const QString& script)
{
    try {
        return engine.Run(script);
    } catch (const EDatabaseError& failure) {
        return {failure.Message().section(u':', 0, 0)};
    }
}

TEST(RoundTrip, Expressions)
{
    std::vector<QString> statements;
    for (const char* expression :
         {"a+b*c-1/2%3",
          "a!=5",
          "a&~b",
          "a|b<<2>>1",
          "a==b<>(c<=1)>=0",
          "- -a",
          "a- -1",
          "+~-a",
          "NOT NOT a",
          "a IS NOT -1",
          "a IS NULL = b NOTNULL",
          "a ISNULL OR b NOT NULL AND TRUE",
          "a IS NOT FALSE",
          R"("a""b" || [select] || `c` || main.t.a)",
          "x'0aFF' || 'it''s' || '--' || 'a\nb\x1a'",
          "1.5e-3 + .5 + 1. + 0x1F",
          "? + ?5 + :p!=@q + $r$s",
          "current_timestamp",
          "a NOT BETWEEN b*2+1 AND 9 AND c",
          "a BETWEEN b BETWEEN 1 AND 2 AND 3 OR c",
          "a LIKE b||'%' ESCAPE '\\' AND b NOT GLOB '*' OR c LIKE 'x' ESCAPE c",
          "a IN () OR a NOT IN (1, b) = 0 OR a IN log OR a IN aux.w",
          "a IN (SELECT x FROM u) + 1",
          "a COLLATE nocase = b COLLATE [rtrim] COLLATE binary",
          "(a, b, c) > (1, 2, 3)",
          "(a, b) IN (VALUES (1, 2))",
          "NOT EXISTS (WITH q AS (SELECT 1) SELECT * FROM q)",
          "CAST(a AS decimal(10, -2)) + CAST(b AS int)",
          "CASE a WHEN 1 THEN 'x' WHEN 2 THEN b ELSE NULL END",
          "CASE WHEN a AND b THEN 1 END",
          "count(*) + count(DISTINCT a) + random()",
          "like(a, b) + replace(a, b, c)",
          "sum(a) FILTER (WHERE b > 1)",
          "sum(a) FILTER (WHERE b) OVER ()",
          "sum(a) OVER (PARTITION BY b, c ORDER BY a DESC NULLS LAST, b ROWS BETWEEN 1 PRECEDING AND CURRENT ROW)",
          "sum(a) OVER (ORDER BY a RANGE BETWEEN UNBOUNDED PRECEDING AND UNBOUNDED FOLLOWING)",
          "sum(a) OVER (ROWS 2 PRECEDING)"})
        statements.push_back(QString("SELECT %1 FROM t").arg(expression));
    ExpectSameProgram(statements);
}

TEST(RoundTrip, Queries)
{
    ExpectSameProgram({
        "select distinct a x, b as 'y', t.*, * from main.t indexed by tb where b = 1",
        "select all z from \"[t]\" not indexed",
        "select * from t natural left outer join u cross join v as q using (id), log inner join aux.w on k = what",
        "select * from (t join u on t.id = u.id) j, (select 1 as one) as s, ((select 2))",
        "select value from t, json_each(t.a), main.pragma_table_info('t')",
        "select a, count(*) from t group by a, b having count(*) > 1 order by 2 desc nulls first limit 5 offset 2",
        "select a from t order by a collate nocase desc, b collate nocase || 'x', lower(c collate rtrim) limit 1, 2",
        "select a from t union all select a from u intersect values (1), (2) except select 3 union select 4",
        "select sum(a) over w, sum(b) over x from t window w as (order by a), x as ()",
        "with recursive n(i) as (select 1 union all select i + 1 from n), m as (select 2) select * from n, m",
        "\uFEFFselect /* ; */ 1 -- ;",
    });
}

TEST(RoundTrip, DataChanges)
{
    ExpectSameProgram({
        "insert into t default values",
        "replace into main.t(a) values (1), (2)",
        "insert or ignore into t(a, b) select a, x from u",
        "insert into t(a) values (1) on conflict do nothing",
        "insert into t as n(a) values (1) on conflict(a) where b do update set b = excluded.a, c = n.c where n.b > 0",
        "update or replace main.t indexed by tb set a = 1, (b, c) = (c, b) where b = 2",
        "update t not indexed set a = 1 order by b, c limit 2 offset 1",
        "delete from t where a in (select a from u) order by b limit 1",
        "with q as (select 1) delete from t where a in q",
        "with q as (select 1) insert into log select * from q",
    });
}

TEST(RoundTrip, Commands)
{
    ExpectSameProgram({
        "begin",
        "begin exclusive transaction",
        "commit",
        "end transaction",
        "rollback",
        "savepoint 's 1'",
        "rollback transaction to savepoint s",
        "release savepoint s",
        "release s",
        "attach database 'a''b' as x",
        "attach \"file\" as x",
        "detach database aux",
        "analyze",
        "analyze aux",
        "analyze main.t",
        "reindex",
        "reindex main.tb",
        "vacuum",
        "vacuum aux into 'copy'",
        "pragma user_version",
        "pragma main.user_version = -5",
        "pragma user_version(+7)",
        "pragma table_info([t])",
        "pragma table_info(\"[t]\")",
        "pragma table_info('t')",
        "pragma journal_mode = wal",
        "drop index if exists main.tb",
        "drop table aux.w",
        "drop view v",
        "drop trigger tr",
        "alter table t rename to n",
    });
}

TEST(RoundTrip, SchemaStatements)
{
    const std::pair<const char*, const char*> statementsAndProbes[] = {
        {R"(create table if not exists n(a unsigned big int not null on conflict ignore default -1, b varchar(10, 2)
            default 'a''b' collate nocase unique, c "unique" null default x'00', d default (1 + 2), e default true,
            f default [a-b], g default "s", h default 1.5, i default ('a' || 'b'), j default null))",
         "insert into n default values; insert into n(a, b) values (null, 1); select *, typeof(c) from n"},
        {R"(create table n(id integer, a, constraint pk primary key("ID" desc autoincrement) on conflict replace))",
         "insert into n(a) values (1), (2); delete from n; insert into n values (null, 3), (3, 4); select * from n"},
        {"create table n(id integer primary key desc, a)", "insert into n(a) values (1); select * from n"},
        {"create temp table n(a, b, primary key(a collate nocase desc, b) unique(b) on conflict ignore) without rowid",
         "insert into n values (1, 1), (2, 1); select * from n"},
        {"create table n(a check(a != 5), b, constraint positive check(b > 0 and b < 9))",
         "insert into n values (5, 1)"},
        {R"(create table n(a references t on delete set null not null, b, c, foreign key(b, c) references u(id, a)
            on update cascade on delete no action match simple not deferrable,
            foreign key(c) references t(a) on delete set default on update restrict))",
         "select 1"},
        {"create table n(a references t(id) deferrable initially deferred)",
         "pragma foreign_keys = 1; begin; insert into n values (7); select * from n"},
        {"create table n as select 1 as a, 'x' b", "select * from n"},
        {"alter table main.t rename column b to d", "select d from t"},
        {"alter table t add column d text not null default 'x'", "insert into t(a) values (1); select d from t"},
        {"create unique index if not exists main.i on t(lower(b) collate nocase desc, c, null) where a is not null",
         "explain query plan select 1 from t where lower(b) = 'x' collate nocase and a > 1"},
        {"create temporary view n(p, q) as with k as (select 'a\nb') select *, 2 from k", "select hex(p), q from n"},
        {"create virtual table n using fts4(a, b, matchinfo=fts3, prefix=\"1,2\")",
         "insert into n values ('one', 'two'); select * from n where n match 'tw*'"},
        {"create virtual table n using fts4", "select * from n"},
        {R"(create trigger n after update of a, "a""b" on t for each row when new.a!=5 begin
            insert into log values ('line
            break'); update log set what = what || new."a""b"; delete from u; select 1; end)",
         R"(insert into t(a, "a""b") values (1, 'q'); update t set a = 2; update t set a = 5; select * from log)"},
        {"create trigger n instead of insert on v begin select raise(abort, 'it''s no table'); end",
         "insert into v values (1, 2)"},
        {"create temp trigger n before insert on aux.w begin select raise(ignore); end",
         "insert into w values (1); select count(*) from w"},
    };
    for (const auto& [sql, probe] : statementsAndProbes) {
        const QString written = ParseSQL(sql)->GetText();
        SCOPED_TRACE(written);
        TBareEngine original(Schema + sql);
        TBareEngine rewritten(Schema + written);
        EXPECT_EQ(Structure(rewritten), Structure(original));
        EXPECT_EQ(Outcome(rewritten, probe), Outcome(original, probe));
    }
}

TEST(RoundTrip, ColumnsThatAreNamedAfterTheirTextKeepTheirNames)
{
    for (const char* script : {
             "select [count(*)], b from (select count(*), b from t group by b)",
             "with n as (select count(*) /* all */ from t) select [count(*) /* all */] from n",
             "create view n as select a+1 -- next\n from t; select name from pragma_table_info('n')",
             "create table n as with m as (select 1) select (select max(a+b) from (select a+1, a, b from t)) from m;"
             "select name from pragma_table_info('n')",
         }) {
        const QString formatted = FormatSQL(script);
        SCOPED_TRACE(formatted);
        const QString rows = Schema + "insert into t(a, b) values (1, 2);";
        EXPECT_EQ(TBareEngine(rows).Run(formatted), TBareEngine(rows).Run(script));
        EXPECT_EQ(FormatSQL(formatted), formatted);
    }
}

TEST(RoundTrip, AsLongAsSQLiteTakesThem)
{
    ExpectSameProgram({
        "SELECT 1 FROM t WHERE c = 0" + QString(" OR c = 1").repeated(989),
        "SELECT c" + QString(" LIKE 'x' ESCAPE c AND c").repeated(400) + " FROM t",
        "SELECT 1" + QString(" UNION SELECT 1").repeated(499),
    });
}

} // namespace
