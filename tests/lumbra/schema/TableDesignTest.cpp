#include "lumbra/schema/design/ConvertedValues.h"
#include "platform/rtl/Format.h"
#include "tests/lumbra/schema/Workbench.h"

namespace {

const QString Shop = R"(
    create table customers(id integer primary key autoincrement, name text not null check (name <> ''), note);
    create unique index by_name on customers(lower(name)) where name <> 'x' /* kept */;
    create table orders(id integer primary key, customer references customers(id) on delete cascade, total);
    create table log(entry);
    create trigger added after insert on customers begin
        insert into log select name from customers where id = new.id; -- kept
    end;
    create trigger ordered after insert on orders begin
        insert into log select name from customers where id = new.customer;
    end;
    create view totals as select c.name as who, o.total from customers c join orders o on o.customer = c.id;
    insert into customers values (1, 'Ann', 'a'), (2, 'Bob', 'b'), (9, 'Gone', null);
    delete from customers where id = 9;
    insert into orders values (1, 1, 10), (2, 2, 20);
    delete from log)";

const QString Pairs = "create table t(a, b); create index i on t(a); insert into t(rowid, a, b) values (5, 1, 2)";

QString OneLine(const QString& script)
{
    return script.simplified();
}

TEST(TableDesign, ARebuildKeepsRowsCounterIndexesTriggersAndReferences)
{
    TWorkbench bench(Shop);
    const QString others = "select sql from sqlite_master where name <> 'customers' order by name;";
    const QString before = bench.Shell(others);

    AddColumn(bench.Design("customers"), "city", "'Rome'");
    bench.Apply();

    EXPECT_EQ(bench.Shell(others), before);
    EXPECT_EQ(bench.Shell("select * from customers; select * from totals; select count(*) from log;"
                          "pragma foreign_key_check; pragma integrity_check;"),
              "1|Ann|a|Rome 2|Bob|b|Rome Ann|10 Bob|20 0 ok");
    EXPECT_EQ(bench.Shell("insert into customers(name) values ('Cy') returning id; select * from log;"), "10 Cy");
    EXPECT_EQ(bench.Rows("pragma foreign_keys") + bench.Rows("pragma legacy_alter_table"), "10");
    EXPECT_EQ(bench.Stored("customers").GetFieldNames().last(), "city");
}

TEST(TableDesign, RenamesReachChildrenViewsAndTriggers)
{
    for (const bool withRebuild : {false, true}) {
        SCOPED_TRACE(withRebuild);
        TWorkbench bench(Shop);
        const QString root = bench.Rows("select rootpage from sqlite_master where name = 'customers'");
        TSQLiteTableInfo& design = bench.Design("customers");
        design.SetTableName("my clients");
        Column(design, "id").SetFieldName("no");
        Column(design, "name").SetFieldName("[full] name");
        if (withRebuild)
            DeleteColumn(design, "note");
        bench.Apply();

        EXPECT_EQ(bench.Shell("pragma foreign_keys = on; insert into [my clients](\"[full] name\") values ('Cy');"
                              "insert into orders values (3, 10, 30); delete from [my clients] where no = 1;"
                              "select * from totals; select * from log; select count(*) from orders;"),
                  "Bob|20 Cy|30 Cy Cy 2");
        EXPECT_EQ(bench.Rows("select rootpage from sqlite_master where name = 'my clients'") != root, withRebuild);
        EXPECT_EQ(bench.Databases.GetCurrentObject(), &bench.Stored("[my clients]"));
    }
}

TEST(TableDesign, ValuesAndIndexesStayWithTheirColumns)
{
    struct TCase {
        const char* Name;
        std::function<void(TWorkbench&, TSQLiteTableInfo&)> Edit;
        const char* Expected;
    };
    const TCase cases[] = {
        {"swap", [](auto&, auto& t) { SwapNames(t, "a", "b"); }, "b,a,n 5|1|2| b"},
        {"to rowid", [](auto&, auto& t) { Column(t, "b").SetFieldName("rowid"); }, "a,rowid,n 5|1|2| a"},
        {"new rowid", [](auto&, auto& t) { AddColumn(t, "rowid"); }, "a,b,rowid,n 5|1|2|| a"},
        {"case", [](auto&, auto& t) { Column(t, "a").SetFieldName("A"); }, "A,b,n 5|1|2| A"},
        {"move", [](auto&, auto& t) { t.GetFields()->Move(0, 1); }, "b,a,n 5|2|1| a"},
        {"becomes the row id",
         [](auto&, TSQLiteTableInfo& t) {
             Column(t, "b").SetSQLType("INTEGER");
             AddItem<TSQLitePrimaryKeyFieldInfo>(t.GetPrimaryKeyColumns()).SetFieldName("b");
         },
         "a,b,n 2|1|2| a"},
        {"name cleared and given again",
         [](auto&, auto& t) {
             auto& column = Column(t, "a");
             column.SetFieldName({});
             column.SetFieldName("c");
         },
         "c,b,n 5|1|2| c"},
        {"old name reused",
         [](auto&, auto& t) {
             Column(t, "a").SetFieldName("c");
             AddColumn(t, "a", "7");
         },
         "c,b,a,n 5|1|2|7| c"},
        {"name of a deleted column taken",
         [](auto&, auto& t) {
             DeleteColumn(t, "b");
             Column(t, "a").SetFieldName("b");
         },
         "b,n 5|1| b"},
        {"deleted and made again",
         [](auto&, auto& t) {
             DeleteColumn(t, "b");
             AddColumn(t, "B", "7");
         },
         "a,B,n 5|1|2| a"},
        {"cancel",
         [](auto& bench, auto& t) {
             DeleteColumn(t, "a");
             bench.Designer().Cancel();
         },
         "a,b,n 5|1|2| a"},
    };
    for (const TCase& test : cases) {
        SCOPED_TRACE(test.Name);
        TWorkbench bench(Pairs);
        TSQLiteTableInfo& design = bench.Design("t");
        test.Edit(bench, design);
        AddColumn(design, "n");
        bench.Apply();
        EXPECT_EQ(bench.Shell("select group_concat(name) from pragma_table_info('t'); select _rowid_, * from t;"
                              "select name from pragma_index_info('i');"),
                  test.Expected);
    }
}

TEST(TableDesign, AddingAColumnLeavesIndexedExpressionsAlone)
{
    TWorkbench bench(Shop);
    TSQLiteTableInfo& design = bench.Design("customers");
    design.GetFields()->Remove(&AddItem<TSQLiteFieldInfo>(design.GetFields()));
    AddColumn(design, "city");
    bench.Apply();
    EXPECT_TRUE(RaisedMessage([&] {
                    bench.Connection().Execute("insert into customers(name, city) values ('ANN', 1)");
                }).contains("UNIQUE constraint failed: index 'by_name'"));
}

TEST(TableDesign, WhatIsWrittenBesideARenameUsesTheNewNames)
{
    TWorkbench bench("create table t(a check (a < 10), b); create table log(x); insert into t values (1, 20)");
    TSQLiteTableInfo& design = bench.Design("t");
    SwapNames(design, "a", "b");
    design.SetTableName("u");
    AddCheck(design, "a > 15 -- the former b");
    auto& trigger = AddItem<TSQLiteTriggerInfo>(design.GetTriggers());
    trigger.SetTriggerName("noted");
    trigger.SetWhenClause("AFTER");
    trigger.SetDatabaseEvent("INSERT");
    trigger.SetTriggerBody("insert into log select max(a) from u");
    bench.Apply();
    EXPECT_EQ(bench.Shell("insert or ignore into u(a, b) values (30, 2), (30, 10), (15, 2);"
                          "select a, b from u; select * from log;"),
              "20|1 30|2 30");
}

TEST(TableDesign, KeysKeepTheirMeaning)
{
    const std::pair<const char*, const char*> cases[] = {
        {"id integer, a, primary key (id desc)", "1|7"},
        {"id integer primary key desc, a", "|7"},
        {"id integer, a, primary key (id autoincrement)", "1|7"},
        {"id int primary key default 3, a", "3|7"},
    };
    for (const auto& [columns, expected] : cases) {
        TWorkbench bench(QString("create table t(%1)").arg(columns));
        AddColumn(bench.Design("t"), "b");
        bench.Apply();
        EXPECT_EQ(bench.Shell("insert into t(a) values (7); select id, a from t;"), expected) << columns;
    }
}

TEST(TableDesign, ARebuildKeepsEveryConstraintAsSQLiteSeesIt)
{
    TWorkbench bench(R"(
        create table p(x, y, z primary key, unique (x, y));
        create table "t ""1"""(
            "select" "my type" constraint nn not null on conflict fail default -1.5 collate nocase,
            "[b]" double precision unique default 'it''s' references p on delete set null deferrable initially deferred,
            c default (1 + 2) check (c in ("one", 3)), d default CURRENT_DATE, e default x'00', "" default true,
            constraint pk primary key ("select" collate rtrim desc, c) on conflict rollback,
            foreign key (c, d) references p(x, y) on update cascade, unique (d desc, e)) without rowid;
        insert into "t ""1"""("[b]", d, "") values (null, null, 8))");
    const QString describe = R"(
        select * from pragma_table_info('t "1"') where name <> 'n' and name <> 'select';
        select type, "notnull", pk from pragma_table_info('t "1"') where name = 'select';
        select "table", "from", "to", on_update, on_delete from pragma_foreign_key_list('t "1"') order by 2;
        select l.origin, x.name, x."desc", upper(x.coll) from pragma_index_list('t "1"') l, pragma_index_xinfo(l.name) x
            where x.key order by 1, 2;
        select "select", c, hex(e), "" from "t ""1""";)";
    const QString before = bench.Shell(describe);
    AddColumn(bench.Design(R"([t "1"])"), "n");
    bench.Apply();
    EXPECT_EQ(bench.Shell(describe), before);
    for (const char* part : {"CONSTRAINT [nn] NOT NULL ON CONFLICT FAIL DEFAULT (-1.5) COLLATE nocase",
                             "DEFERRABLE INITIALLY DEFERRED", "ON CONFLICT ROLLBACK", "(\"one\", 3)", "WITHOUT ROWID"})
        EXPECT_TRUE(bench.Stored(R"([t "1"])").GetSQL().contains(part)) << part;
}

TEST(TableDesign, TheActionsOfKeysToOneParentKeepTheirOrder)
{
    TWorkbench bench(
        "create table p(x primary key); insert into p values (1);"
        "create table t(a, b references p on delete restrict, foreign key (a) references p on delete cascade);"
        "insert into t values (1, 1)");
    AddColumn(bench.Design("t"), "n");
    bench.Apply();
    EXPECT_EQ(bench.Shell("pragma foreign_keys = on; delete from p; select count(*) from t;"), "0");
}

TEST(TableDesign, ANewIndexLeavesTheTablesTextAsItWasWritten)
{
    const QString text = "CREATE TABLE t(\n  a check (a>0), -- in cents\n  b)";
    TWorkbench bench(text + "; insert into t values (1, 2)");
    auto& index = AddItem<TSQLiteIndexInfo>(bench.Design("t").GetIndexes());
    index.SetIndexName("i");
    AddItem<TSQLiteIndexFieldInfo>(index.GetIndexFields()).SetFieldName("b");
    bench.Apply();
    EXPECT_EQ(bench.Stored("t").GetSQL(), text);
    EXPECT_EQ(bench.Shell("select * from t indexed by i where b = 2;"), "1|2");
}

TEST(TableDesign, CommentsStayAtTheirColumnsAndConstraints)
{
    const QString commented = R"(create table t( -- people
  -- one for each
  id integer
    -- counted
    primary key, -- the number
  /* first
     and last */
  name text, -- as in the passport
  town /* small */ text, -- where they live
  age int /* in years */ check (age /* today */ > 0),
  -- no namesakes
  unique (name, age), -- in one town
  foreign key (town) references towns(name) -- no cascade
  -- to do: phone
))";
    struct TCase {
        const char* Name;
        std::function<void(TSQLiteTableInfo&)> Edit;
        const char* Expected;
    };
    const TCase cases[] = {
        {"new column and constraint",
         [](auto& t) {
             AddColumn(t, "n");
             AddCheck(t, "town > '' /* today */");
         },
         R"(CREATE TABLE [t]( -- people
  -- one for each
  -- counted
  [id] integer PRIMARY KEY, -- the number
  /* first
     and last */
  [name] text, -- as in the passport
  /* small */
  -- no cascade
  [town] text REFERENCES [towns]([name]), -- where they live
  /* in years */
  [age] int, /* today */
  [n],
  CHECK([age] > 0),
  CHECK(town > '' /* today */),
  -- no namesakes
  UNIQUE([name], [age]) -- in one town
  -- to do: phone
))"},
        {"deleted columns",
         [](auto& t) {
             DeleteColumn(t, "id");
             DeleteColumn(t, "town");
         },
         R"(CREATE TABLE [t]( -- people
  -- one for each
  /* first
     and last */
  [name] text, -- as in the passport
  /* in years */
  [age] int, /* today */
  CHECK([age] > 0),
  -- no namesakes
  UNIQUE([name], [age]) -- in one town
  -- no cascade
  -- to do: phone
))"},
        {"edited constraint",
         [](auto& t) {
             t.GetCheckConstraints()->GetItems(0)->SetExpression("age /* today */ > 17 and name <> '--' -- the number");
         },
         R"(CREATE TABLE [t]( -- people
  -- one for each
  -- counted
  [id] integer PRIMARY KEY, -- the number
  /* first
     and last */
  [name] text, -- as in the passport
  /* small */
  -- no cascade
  [town] text REFERENCES [towns]([name]), -- where they live
  [age] int, /* in years */
  CHECK(age /* today */ > 17 and name <> '--' -- the number
/**/),
  -- no namesakes
  UNIQUE([name], [age]) -- in one town
  -- to do: phone
))"},
    };
    for (const TCase& test : cases) {
        SCOPED_TRACE(test.Name);
        TWorkbench bench("create table towns(name unique);" + commented);
        test.Edit(bench.Design("t"));
        bench.Apply();
        EXPECT_EQ(QString(bench.Stored("t").GetSQL()).remove(u'\r'), test.Expected);
    }
}

TEST(TableDesign, ATextThatReadsLikeADeletedColumnIsNoObstacle)
{
    TWorkbench bench("create table t(a, b); insert into t values (1, 2); create table o(b); insert into o values (3);"
                     "create view v as select 'b', \"a text\", (select \"b\" from o) from t");
    DeleteColumn(bench.Design("t"), "b");
    bench.Apply();
    EXPECT_EQ(bench.Shell("select * from v;"), "b|a text|3");
}

TEST(TableDesign, ATypeMayBeTypedWithItsSize)
{
    TWorkbench bench(Pairs);
    Column(bench.Design("t"), "b").SetSQLType("decimal(10, 2)");
    bench.Apply();
    EXPECT_EQ(bench.Shell("select type from pragma_table_info('t') where name = 'b';"), "decimal(10, 2)");
}

TEST(TableDesign, OnlyATableThatHadStatisticsHasThemAfterwards)
{
    TWorkbench bench(Pairs + "; analyze; create table u(a unique); insert into u values (1)");
    for (const char* table : {"t", "u"}) {
        AddColumn(bench.Design(table), "n");
        bench.Apply();
    }
    EXPECT_EQ(bench.Shell("select * from sqlite_stat1;"), "t|i|1 1");
}

TEST(TableDesign, WhatWouldLoseSomethingIsRefusedAndChangesNothing)
{
    struct TCase {
        QString Script;
        std::function<void(TSQLiteTableInfo&)> Edit;
        const char* Reason;
    };
    const QString t = "create table t(a primary key, b); insert into t values (1, 5), (2, 5), (3, null);";
    const auto deleteB = [](auto& design) { DeleteColumn(design, "b"); };
    const auto addColumn = [](auto& design) { AddColumn(design, "n"); };
    const TCase cases[] = {
        {t,
         [](auto& design) {
             Column(design, "b").SetUnique(true);
             Column(design, "b").SetUniqueConflictClause("REPLACE");
         },
         "UNIQUE constraint failed"},
        {t,
         [](auto& design) {
             Column(design, "b").SetNotNull(true);
             Column(design, "b").SetNotNullConflictClause("IGNORE");
         },
         "NOT NULL constraint failed"},
        {"create table t(a text, b, c, unique (a, c) on conflict replace); insert into t values ('x', 1, 0), ('X', 2, "
         "0)",
         [](auto& design) { Column(design, "a").SetCollateValue("NOCASE"); }, "UNIQUE constraint failed"},
        {t + "create view broken as select gone from nowhere", [](auto& design) { design.SetTableName("u"); },
         "the view broken must be mended or dropped first"},
        {t + "create table c(x references t(a))", [](auto& design) { design.GetPrimaryKeyColumns()->Clear(); },
         "a foreign key of c would no longer fit"},
        {t + "create table p(x primary key); insert into p values (1)",
         [](auto& design) {
             auto& key = AddItem<TSQLiteForeignKeyInfo>(design.GetForeignKeys());
             key.GetChildKey()->Add("b");
             key.SetParentTableName("p");
         },
         "2 row(s) of t would violate a foreign key"},
        {t + "create table c(x references t)", [](auto& design) { design.SetIsTemporary(true); },
         "c has a foreign key to it"},
        {t + "create view v as select * from t; create view w as select b from v", deleteB, "because w or"},
        {t + "create view v as select \"b\" from t", deleteB, "because v or"},
        {t + "create view v as select \"b\" from t",
         [](auto& design) {
             DeleteColumn(design, "b");
             Column(design, "a").SetFieldName("c");
         },
         "because v or"},
        {t + "create trigger g after update on t begin select \"b\" from t; end", deleteB, "because t or"},
        {t + "create table o(x); create trigger g after insert on o begin update o set x = (select \"b\" from t); end",
         deleteB, "because o or"},
        {t + "create view v as select \"B\", \"a text\", 'b' from t", deleteB, "because v or"},
        {t + "create trigger g after update of b on t begin select 1; end", deleteB, "The trigger g would have no"},
        {"create table t(a, b, unique (b))", deleteB, "The unique constraint 1 would have no"},
        {t + "create trigger g after update on t begin select new.b; end", deleteB, "no such column: new.b"},
        {t + "create table o(x); create trigger g after delete on o begin insert into t values (1, 2); end", addColumn,
         "because o or"},
        {t + "create virtual table f using fts5(b, content = t)", [](auto& design) { design.SetTableName("u"); },
         "because f or"},
        {t + "create index i on t(b)", deleteB, "The index i would have no"},
        {"create table t(a, b, check (\"b\" <> \"text\"))", deleteB, "no such column: b"},
        {t, [](auto& design) { AddCheck(design, "\"typo\" > 0"); }, "no such column: "},
        {t, [](auto& design) { AddCheck(design, "1)); commit; select ((1"); }, "more than one statement"},
        {t, [](auto& design) { Column(design, "a").SetFieldName("b"); }, "duplicate column name"},
        {t, [](auto& design) { AddColumn(design, "n", "Sao Paulo"); },
         "Sao Paulo is no default value for the column n"},
        {t, [](auto& design) { AddColumn(design, "n", "D'Avila; 1"); }, "Texts need quotes"},
        {t, [](auto& design) { AddColumn(design, "n", "27/12/2026"); }, "dates as 2026-12-27"},
        {t + "create table u(x)", [](auto& design) { design.SetTableName("u"), AddColumn(design, "n"); },
         "there is already another table"},
    };
    for (const TCase& test : cases) {
        SCOPED_TRACE(test.Reason);
        TWorkbench bench(test.Script);
        test.Edit(bench.Design("t"));
        bench.ExpectRefusal(test.Reason);
    }
}

TEST(TableDesign, FaultsThatWereThereBeforeDoNotStandInTheWay)
{
    TWorkbench bench("create table t(a primary key, b references p); create table c(x references t);"
                     "create view v as select gone from t; insert into t values (1, 1); insert into c values (2)");
    AddColumn(bench.Design("t"), "n");
    bench.Apply();
    EXPECT_EQ(bench.Shell("select * from t;"), "1|1|");
}

TEST(TableDesign, ABlobUnderAFullTextIndexIsNoObstacle)
{
    TWorkbench bench("create table t(a, b); insert into t values (x'01', x'616263646566');"
                     "create virtual table f using fts5(a, b, content = t); insert into f(f) values ('rebuild')");
    Column(bench.Design("t"), "b").SetNotNull(true);
    bench.Apply();
    EXPECT_EQ(bench.Shell("select quote(a), quote(b) from f('abcdef');"), "X'01'|X'616263646566'");
}

TEST(TableDesign, AFailureKeepsTheDesignAndTheUsersTransaction)
{
    TWorkbench bench(Pairs);
    QStringList forwarded;
    bench.Connection().Execute("pragma legacy_alter_table = on; begin; insert into t values (1, 3)");
    bench.Databases.AfterExecute = [&](QObject*, const QString& sql) { forwarded.append(sql); };
    TSQLiteFieldInfo& column = Column(bench.Design("t"), "a");
    column.SetUnique(true);
    column.SetUniqueConflictClause("ROLLBACK");
    bench.ExpectRefusal("UNIQUE constraint failed");
    ProcessEvents();
    EXPECT_EQ(forwarded, QStringList());
    EXPECT_TRUE(bench.DesignTab.GetModified());

    bench.Connection().Execute("update t set a = b");
    bench.Apply();
    EXPECT_EQ(forwarded, QStringList{"update t set a = b"});
    EXPECT_EQ(bench.Rows("select * from t"), "2|2 3|3");
    bench.Connection().Rollback();
    EXPECT_FALSE(Column(bench.Stored("t"), "a").GetUnique());
}

TEST(TableDesign, AFullDiskUndoesEverything)
{
    TWorkbench bench("create table t(a); insert into t select randomblob(1000) from generate_series(1, 200)");
    bench.Rows("pragma max_page_count = " + QString::number(bench.Rows("pragma page_count").toInt() + 10));
    AddColumn(bench.Design("t"), "n");
    bench.ExpectRefusal("full");
}

TEST(TableDesign, ALockedFileChangesNothingAndTheNextAttemptWorks)
{
    TWorkbench bench(Pairs);
    bench.Connection().Execute("pragma busy_timeout = 10");
    AddColumn(bench.Design("t"), "n");
    {
        const TOtherProgram reader(bench.Path(), "begin; select count(*) from t;");
        bench.ExpectRefusal("locked");
    }
    bench.Apply();
    EXPECT_EQ(bench.Shell("select * from t;"), "1|2|");
}

TEST(TableDesign, InATransactionAParentIsNotRebuilt)
{
    // The child is empty, and has no keys in the model because its text does not parse.
    TWorkbench bench("create table t(a primary key); create table c(x references T, y as (x))");
    bench.Connection().BeginTransaction();
    TSQLiteTableInfo& design = bench.Design("t");
    design.SetTableName("u");
    AddColumn(design, "n");
    bench.ExpectRefusal(
        "The current table has foreign key references and cannot be restructured while a transaction is in progress.");

    DeleteColumn(design, "n");
    bench.Apply();
    EXPECT_EQ(bench.Rows("select \"table\" from pragma_foreign_key_list('c')"), "u");
}

TEST(TableDesign, InATransactionATableThatRefersToItselfKeepsItsRows)
{
    TWorkbench bench("create table t(id integer primary key, up references t on delete cascade);"
                     "insert into t values (1, 2), (2, null), (3, 1)");
    bench.Connection().BeginTransaction();
    AddColumn(bench.Design("t"), "n");
    bench.Apply();
    bench.Connection().Commit();
    EXPECT_EQ(bench.Shell("select * from t; select \"table\" from pragma_foreign_key_list('t');"), "1|2| 2|| 3|1| t");
}

TEST(TableDesign, ATableThatIsOnlyPartlyKnownCanOnlyBeRenamed)
{
    for (const char* script : {"create table t(a, b as (a + 1)); insert into t values (1)",
                               "create table t(a, b); insert into t values (1, 2);"
                               "create trigger g after insert on t begin update t set a = x from (select 1 x); end"}) {
        TWorkbench bench(script);
        TSQLiteTableInfo& design = bench.Design("t");
        AddColumn(design, "n");
        ProcessEvents();
        EXPECT_TRUE(design.GetChangeScript().startsWith("-- The definition of t could not be read completely"));
        bench.ExpectRefusal("could not be read completely");

        bench.Designer().Cancel();
        design.SetTableName("u");
        bench.Apply();
        EXPECT_EQ(bench.Shell("select * from u;"), "1|2");
    }
}

TEST(TableDesign, ADesignOfAnOutdatedTableIsRefusedAndLoadedAnew)
{
    for (const bool modelKnows : {false, true}) {
        for (const char* change : {"alter table t add c default 3;", "alter table t drop b;",
                                   "create trigger g after insert on t begin select 1; end;"}) {
            SCOPED_TRACE(change);
            TWorkbench bench(Pairs);
            AddColumn(bench.Design("t"), "n");
            bench.Shell(change);
            const QString rows = bench.Shell("select * from t;");
            if (modelKnows)
                bench.Connection().CheckChanges();
            bench.ExpectRefusal("has been changed in the database since this design was begun");

            ProcessEvents();
            AddColumn(bench.Design("t"), "n");
            bench.Apply();
            EXPECT_EQ(bench.Shell("select * from t;"), rows + '|');
        }
    }
}

TEST(TableDesign, TemporaryTablesAndTriggers)
{
    TWorkbench bench("create table t(id integer primary key autoincrement, a); create index i on t(a);"
                     "create trigger own after insert on t begin update t set a = 'own' where id = new.id; end;"
                     "insert into t(id) values (1), (4); delete from t where id = 4");
    const QString objects = "select 'main', name from sqlite_master where tbl_name = 't' union all "
                            "select 'temp', name from sqlite_temp_master where tbl_name = 't' order by 2";
    bench.Connection().Execute("create temp trigger mine after delete on t begin select 1; end");
    AddColumn(bench.Design("t"), "b");
    bench.Apply();
    EXPECT_EQ(bench.Rows(objects), "main|i temp|mine main|own main|t");

    bench.Design("t").SetIsTemporary(true);
    bench.Apply();
    EXPECT_EQ(bench.Rows(objects), "temp|i temp|mine temp|own temp|t");
    EXPECT_EQ(bench.Databases.GetCurrentObject(), &bench.Stored("temp.t"));

    bench.Design("temp.t").SetIsTemporary(false);
    bench.Apply();
    EXPECT_EQ(bench.Rows(objects), "main|i main|mine main|own main|t");
    EXPECT_EQ(bench.Shell("insert into t(a) values (0); select id, a from t;"), "1|own 5|own");
}

TEST(TableDesign, AnAttachedTableStaysInItsFileAndItsNamesakeIsUntouched)
{
    TWorkbench bench(Shop);
    bench.Attach(Shop + "; create trigger named after delete on main.customers begin select 1; end");
    const QString main = bench.Shell(".dump\n");
    TSQLiteTableInfo& design = bench.Design("aux.customers");
    design.SetTableName("Customers");
    AddColumn(design, "n");
    bench.Apply();
    EXPECT_EQ(bench.Shell(".dump\n"), main);
    EXPECT_EQ(RunShell(bench.Path("aux.db"), "select name from sqlite_master where name like 'customers';"
                                             "select * from customers; select count(*) from totals;")
                  .join(u' '),
              "Customers 1|Ann|a| 2|Bob|b| 2");
    EXPECT_EQ(bench.Databases.GetCurrentObject(), &bench.Stored("aux.customers"));
}

TEST(TableDesign, ANewTableIsCreatedInTheCurrentDatabase)
{
    TWorkbench bench(Pairs);
    RunShell(bench.Path("other.db"), "create table o(x);");
    bench.Databases.OpenDatabase(bench.Path("other.db"), "other");
    auto& design = bench.DesignNew<TSQLiteTableInfo>();
    design.SetTableName("new table");
    AddColumn(design, "id").SetSQLType("INTEGER");
    auto& key = AddItem<TSQLitePrimaryKeyFieldInfo>(design.GetPrimaryKeyColumns());
    key.SetFieldName("id");
    key.SetAutoincrement(true);
    bench.Apply();
    EXPECT_EQ(RunShell(bench.Path("other.db"), "select sql from sqlite_master where name like 'new%';"),
              QStringList{"CREATE TABLE [new table]([id] INTEGER PRIMARY KEY AUTOINCREMENT)"});
    EXPECT_EQ(bench.Databases.GetCurrentObject(), bench.Databases.FindAlias("other")->FindObject("[new table]"));
}

TEST(TableDesign, StoredValuesThatANewTypeWouldChangeAreFound)
{
    const std::tuple<const char*, const char*, const char*, QStringList> cases[] = {
        {"text", "'12', 'x', '0x1F', '1.5', '', x'3037', null", "integer", {}},
        {"text collate missing", "'x', '007'", "decimal(10,2)", {"b c: 007 → 7"}},
        {"", "7, '+36'", "date", {"b c: +36 → 36"}},
        {"text", "'12345678901234567890'", "numeric", {"b c: 12345678901234567890 → 1.23456789012346e+19"}},
        {"integer", "5, 9007199254740993", "double", {"b c: 9007199254740993 → 9.00719925474099e+15"}},
        {"text", "'5'", "real", {}},
        {"text", "'007'", "varchar(10)", {}},
        {"text", "'007'", "", {}},
        {"real", "0.5, 'x'", "int", {}},
    };
    for (const auto& [from, values, to, examples] : cases) {
        SCOPED_TRACE(std::string(from) + " to " + to);
        const QString rows = QString(values).replace(", ", "), (1, ");
        TWorkbench bench(
            Format("create table t(a, [b c] text); insert into t values (1, %s); pragma writable_schema = on;"
                   "update sqlite_master set sql = 'create table t(a, [b c] %s)'",
                   rows, from));
        TSQLiteTableInfo& design = bench.Design("t");
        Column(design, "b c").SetSQLType(to);
        Column(design, "b c").SetFieldName("renamed");
        EXPECT_EQ(FindConvertedValues(bench.Connection(), bench.Stored("t"), design), examples);

        DeleteColumn(design, "renamed");
        AddColumn(design, "b c").SetSQLType(to);
        EXPECT_EQ(FindConvertedValues(bench.Connection(), bench.Stored("t"), design), examples);
    }
}

TEST(TableDesign, TextsThatANewTypeCannotReadAreCounted)
{
    const std::tuple<const char*, const char*, QStringList> cases[] = {
        {"'12,5', '1 200,75', '0,5', 'none', '11', ' 1.5 ', '', ' ', null, x'3037', 7",
         "real",
         {"b c: 4, for example 0,5"}},
        {"'12,5', '2026-08-12'", "int", {"b c: 2, for example 12,5"}},
        {"'12.08.2026', '2026-08-12', '2026-08-12 10:15', '08:15', 2461265",
         "date",
         {"b c: 1, for example 12.08.2026"}},
        {"'12', '1e3'", "decimal(10,2)", {}},
        {"'12,5'", "varchar(10)", {}},
        {"'12,5'", "blob", {}},
        {"'6F9619FF-8B86-D011-B42D-00C04FC964FF'", "guid", {}},
    };
    for (const char* from : {"", "text"}) {
        for (const auto& [values, to, counts] : cases) {
            SCOPED_TRACE(testing::Message() << values << " to " << to);
            TWorkbench bench(Format("create table t(a, [b c] %s); insert into t values (1, %s)", from,
                                    QString(values).replace(", ", "), (1, ")));
            TSQLiteTableInfo& design = bench.Design("t");
            Column(design, "b c").SetSQLType(to);
            Column(design, "b c").SetFieldName("renamed");
            EXPECT_EQ(FindUnreadTexts(bench.Connection(), bench.Stored("t"), design), counts);
        }
    }
}

TEST(TableDesign, ValuesOfDeletedColumnsAreCounted)
{
    TWorkbench bench("create table t(a, [b c], d, e); insert into t values (1, 'x', null, 0), (2, '', null, null)");
    TSQLiteTableInfo& design = bench.Design("t");
    for (const char* name : {"b c", "d", "e"})
        DeleteColumn(design, name);
    AddColumn(design, "E");
    EXPECT_EQ(FindDeletedValues(bench.Connection(), bench.Stored("t"), design), QStringList{"b c: 2"});
}

TEST(TableDesign, TheScriptFollowsTheEdits)
{
    TWorkbench bench(Pairs);
    TSQLiteTableInfo& design = bench.Design("t");
    const auto script = [&] {
        ProcessEvents();
        EXPECT_EQ(bench.DesignTab.GetModified(), !design.GetChangeScript().isEmpty());
        return OneLine(design.GetChangeScript());
    };
    EXPECT_EQ(script(), "");
    design.SetTableName("[t]");
    EXPECT_EQ(script(), "");

    design.SetTableName("T");
    EXPECT_EQ(script(), "PRAGMA [main].legacy_alter_table = 'off'; SAVEPOINT [lumbra_apply_design_transaction]; "
                        "ALTER TABLE [main].[t] RENAME TO [_lumbra_temp_table_1]; "
                        "ALTER TABLE [main].[_lumbra_temp_table_1] RENAME TO [T]; "
                        "RELEASE [lumbra_apply_design_transaction];");
    bench.Designer().Cancel();
    EXPECT_EQ(script(), "");

    DeleteColumn(design, "b");
    EXPECT_EQ(script(), "PRAGMA [main].legacy_alter_table = 'on'; PRAGMA [main].foreign_keys = 'off'; "
                        "SAVEPOINT [lumbra_apply_design_transaction]; DROP INDEX [main].[i]; "
                        "ALTER TABLE [main].[t] RENAME TO [_lumbra_temp_table_1]; CREATE TABLE [main].[t]([a]); "
                        "INSERT INTO [main].[t]([rowid], [a]) SELECT [rowid], [a] FROM [main].[_lumbra_temp_table_1]; "
                        "DROP TABLE IF EXISTS [main].[_lumbra_temp_table_1]; CREATE INDEX [main].i on t(a); "
                        "RELEASE [lumbra_apply_design_transaction]; PRAGMA [main].foreign_keys = 'on'; "
                        "PRAGMA [main].legacy_alter_table = 'off';");
}

TEST(DesignTab, ShowsOneDesignerAndTheNewOneFirst)
{
    TWorkbench bench(Shop);
    AddColumn(bench.Design("orders"), "n");
    ProcessEvents();
    EXPECT_TRUE(bench.DesignTab.GetModified());

    TObjectDesignViewModel* table = bench.DesignTab.GetTableDesignViewModel();
    TObjectDesignViewModel* view = bench.DesignTab.GetViewDesignViewModel();
    table->AddObserver([&](QObject*, const QString& name) { EXPECT_TRUE(name != "Visible" || view->GetVisible()); });
    bench.Design<TSQLiteViewInfo>("totals");
    ProcessEvents();
    EXPECT_FALSE(table->GetVisible());
    EXPECT_FALSE(bench.DesignTab.GetModified());

    int resets = 0;
    view->OnResetTab = [&](QObject*) { ++resets; };
    bench.DesignTab.ResetTab();
    bench.Databases.CloseAllDatabases();
    bench.DesignTab.ResetTab();
    EXPECT_EQ(resets, 1);
    EXPECT_EQ(view->GetSource(), nullptr);
}

} // namespace
