#include "tests/lumbra/schema/Workbench.h"

#include <QVersionNumber>

// A design changes what was designed, and nothing else.

namespace {

using TEdit = std::function<void(TSQLiteTableInfo&)>;

const TEdit DeleteId = [](auto& design) { DeleteColumn(design, "id"); };
const TEdit MoveFirst = [](auto& design) { design.GetFields()->Move(0, 1); };
const TEdit AddN = [](auto& design) { AddColumn(design, "n"); };

TEdit Rename(const QString& from, const QString& to)
{
    return [=](auto& design) { Column(design, from).SetFieldName(to); };
}

const QString Tables = "create table t(id, k unique, z); create table a(id, n); create table o(x);"
                       "insert into t values (1, 2, 3); insert into a values (1, 1), (5, 5);";

QString OnInsert(const QString& body)
{
    return "create trigger g after insert on o begin " + body + "; end;";
}

class OldLibrary : public testing::Test {
protected:
    void SetUp() override
    {
        if (!IsCipherDriverOld())
            GTEST_SKIP() << "This system has no SQLCipher with the old ALTER TABLE";
    }

    static void Use(TWorkbench& bench)
    {
        bench.Connection().SetConnected(false);
        bench.Connection().SetSQLite3Driver(CipherDriver());
        bench.Connection().SetConnected(true);
    }
};

TEST(DesignMeaning, WhatWouldMakeAViewOrTriggerDoSomethingElseIsRefused)
{
    struct TCase {
        QString Script;
        TEdit Edit;
        const char* Reason;
    };
    const QString deletes = OnInsert("delete from a where id in (select id from t)");
    const QString updatable = "create view v as select k, z from t; create trigger u instead of update of ";
    const TCase cases[] = {
        {deletes, DeleteId, "because o or"},
        {deletes + "create view broken as select gone from t", DeleteId, "because o or"},
        {deletes, [](auto& design) { DeleteId(design), Rename("k", "id")(design); }, "because o or"},
        {"create view v as select * from t;" + OnInsert("delete from a where id in (select id from v)"), DeleteId,
         "because o or"},
        {"create view v as select k as id from t where id > 1", DeleteId, "because v or"},
        {"create view v as select n from a natural join t", DeleteId, "because v or"},
        {"create view v as select n from a natural join t", Rename("id", "no"), "because v or"},
        {OnInsert(
             "insert into t(k) values (1) on conflict (k) do update set z = (select max((select id from t)) from a)"),
         DeleteId, "because o or"},
        {"create trigger g after insert on t begin delete from a where id in (select id from t); end",
         [](TSQLiteTableInfo& design) {
             DeleteId(design);
             design.SQLiteTriggers().front()->SetWhenExpression("new.k > 0");
         },
         "because t or"},
        {OnInsert("delete from a where n in (select n from t)"), AddN, "would take a new column"},
        {OnInsert("delete from a where n in (select n from t)"), Rename("k", "n"), "because o or"},
        {"create view v as select (select 1 from a where k = 2) from t", Rename("k", "n"), "because v or"},
        {OnInsert("insert into t values (1, 2, new.x)"), MoveFirst, "order of the columns"},
        {OnInsert("insert into t values (1, 2, new.x)"), [](auto& design) { DeleteId(design), AddN(design); },
         "order of the columns"},
        {"create table copy(a, b, c);" + OnInsert("insert into copy select * from t"), MoveFirst,
         "order of the columns"},
        {"create view v(a, b, c) as select * from t", MoveFirst, "because v or"},
        {"create view v as select * from t union select 1, 2, 3", MoveFirst, "because v or"},
        {"create view v as select * from t order by z, 1", MoveFirst, "because v or"},
        {"create view v as select * from t order by (1)", MoveFirst, "because v or"},
        {OnInsert("insert into t values (1, 2, new.x)"), [](auto& design) { DeleteColumn(design, "z"), AddN(design); },
         "order of the columns"},
        {"create view v as with u as (select 9 as id) select id from t", [](auto& design) { design.SetTableName("u"); },
         "because v or"},
        {updatable + "k on v begin select 1; end", Rename("k", "j"), "because v or"},
        {updatable + "k, z on v begin select 1; end", Rename("k", "j"), "because v or"},
    };
    for (const TCase& test : cases) {
        SCOPED_TRACE(test.Script);
        TWorkbench bench(Tables + test.Script);
        test.Edit(bench.Design("t"));
        bench.ExpectRefusal(test.Reason);
    }
}

TEST(DesignMeaning, WhatDoesNotCompileHereIsJudgedByItsWords)
{
    const auto calling = [](const QString& body) { return OnInsert("select its_own_function(); " + body); };
    const QString deletes = "delete from a where id in (select id from t)";
    const std::tuple<QString, TEdit, const char*> cases[] = {
        {calling(deletes), DeleteId, "g names id"},
        {OnInsert(deletes) + "create trigger h after insert on o begin select its_own_function(); end", DeleteId,
         "g names id"},
        {"create index i on t(z);" + OnInsert("delete from a where id in (select id from t indexed by i)"), DeleteId,
         "g names id"},
        {"create view v as select * from t;" + calling("delete from a where id in (select [ID] from v)"), DeleteId,
         "g names id"},
        {"create trigger g after delete on t when its_own_function(old.id) begin select 1; end", DeleteId,
         "g names id"},
        {calling("delete from a where n in (select n from t)"), AddN, "g names n"},
        {calling("delete from a where n in (select n from t)"), Rename("k", "n"), "g names n"},
        {calling("insert into t values (1, 2, new.x)"), MoveFirst, "g goes by the columns of t"},
        {calling("insert into t values (1, 2, new.x)"), AddN, "g goes by the columns of t"},
        {"create view v(a, b, c) as select * from t where its_own_function()", MoveFirst, "v goes by"},
        {"create view v as select its_own_function() from a natural join t", DeleteId, "v goes by"},
    };
    for (const auto& [script, edit, reason] : cases) {
        SCOPED_TRACE(script);
        TWorkbench bench(Tables + script);
        edit(bench.Design("t"));
        bench.ExpectRefusal(reason);
    }

    TWorkbench bench(Tables + "create view v as select 1; create view w as select its_own_function() from v");
    bench.Design<TSQLiteViewInfo>("v").SetViewName("u");
    bench.ExpectRefusal("w names v");
}

TEST(DesignMeaning, WhatNothingStandsAgainstIsApplied)
{
    const std::pair<QString, TEdit> cases[] = {
        {"create view v as select * from t; create view w as select k from v order by 1", DeleteId},
        {"create view v as select * from t; create view w as select k from v order by 1", MoveFirst},
        {"create view broken as select gone from t", DeleteId},
        {"create view broken as select n from t", AddN},
        {"create view v as select *, 'id' from t where its_own_function(k)", DeleteId},
        {"create trigger g after update of id, k on t begin select its_own_function(id) from a; end", DeleteId},
        {"create trigger g after delete on a begin insert into t(k) values (its_own_function(old.id)); end", DeleteId},
        {"create trigger g after update of id, k on t begin insert into o values (new.k); end", DeleteId},
        {"create view v as select * from t; create trigger u instead of update of id, k on v begin select 1; end",
         DeleteId},
        {OnInsert("delete from a where id in (select k from t) and exists (select * from t)"), DeleteId},
        {OnInsert("insert into t(id, k) values (1, 7) on conflict (k) do nothing"), MoveFirst},
        {OnInsert("insert into t values (1, 7, 8)"), Rename("k", "j")},
        {"create view v as select k + 1, \"a text\" from t", Rename("k", "j")},
        {"create view v as select id from t", [](auto& design) { DeleteId(design), AddColumn(design, "id"); }},
    };
    for (const auto& [script, edit] : cases) {
        SCOPED_TRACE(script);
        TWorkbench bench(Tables + script);
        edit(bench.Design("t"));
        bench.Apply();
        EXPECT_EQ(bench.Shell("insert into o values (1); select count(*) from a; select min(z) from t;"), "2 3");
    }
}

TEST(DesignMeaning, AViewMayNotLoseAColumnThatATriggerNames)
{
    TWorkbench bench(Tables + "create view v as select id, k from t;" +
                     OnInsert("delete from a where id in (select id from v)"));
    bench.Design<TSQLiteViewInfo>("v").SetAsClause("select k from t");
    bench.ExpectRefusal("because o or");
}

TEST(DesignMeaning, ANewColumnDoesNotTakeThePlaceOfAText)
{
    for (const char* script : {"create table t(a check (a in (\"y\", \"n\")))",
                               "create table t(a, b); create unique index i on t(a) where b = \"n\""}) {
        TWorkbench bench(script);
        AddN(bench.Design("t"));
        bench.ExpectRefusal("The new column n would change the meaning");
    }
}

TEST(DesignMeaning, AFullTextIndexGoesOnFittingItsContent)
{
    const TEdit cases[] = {
        [](auto& design) { AddItem<TSQLitePrimaryKeyFieldInfo>(design.GetPrimaryKeyColumns()).SetFieldName("k"); },
        [](auto& design) { SwapNames(design, "a", "b"); },
        [](auto& design) { Column(design, "a").SetSQLType("INTEGER"); },
    };
    for (const TEdit& edit : cases) {
        TWorkbench bench("create table t(k integer, a, b); insert into t values (2, '007', 'x'), (1, 'y', 'z');"
                         "create virtual table f using fts5(a, b, content = t); insert into f(f) values ('rebuild')");
        edit(bench.Design("t"));
        bench.ExpectRefusal("the full-text index f would no longer fit");
    }
}

TEST_F(OldLibrary, DesignsSafelyEvenWithoutAJournal)
{
    TWorkbench bench(Tables + "create view v as select k from t; create view w as select * from t");
    Use(bench);
    bench.Connection().Execute("pragma journal_mode = off");
    AddN(bench.Design("t"));
    bench.Apply();
    EXPECT_EQ(bench.Shell("select * from t;"), "1|2|3|");

    Rename("z", "y")(bench.Design("t"));
    bench.ExpectRefusal("needs SQLite 3.25");
    bench.Designer().Cancel();
    DeleteColumn(bench.Design("t"), "k");
    bench.ExpectRefusal("because v or");
    EXPECT_EQ(bench.Rows("pragma journal_mode"), "off");
    bench.Connection().Execute("begin");
    bench.ExpectRefusal("While journal_mode is OFF");
}

TEST_F(OldLibrary, LeavesNoForeignKeyWithTheFormerName)
{
    const QString family = "create table def(d primary key, e); create table kid(f references DEF);"
                           "create table own(d primary key, up references own)";
    const TEdit plain = [](auto&) {};
    struct TCase {
        const char* Table;
        TEdit Edit;
        bool ForeignKeys;
        bool IsRefused;
    };
    const TCase cases[] = {{"def", AddN, true, true},   {"def", plain, false, true}, {"def", plain, true, false},
                           {"own", plain, false, true}, {"own", plain, true, false}, {"own", AddN, true, true},
                           {"kid", AddN, false, false}};
    for (const auto& [table, edit, foreignKeys, isRefused] : cases) {
        SCOPED_TRACE(testing::Message() << table << foreignKeys << isRefused);
        TWorkbench bench(family);
        Use(bench);
        bench.Connection().Execute(QString("pragma foreign_keys = %1").arg(foreignKeys));
        TSQLiteTableInfo& design = bench.Design(table);
        edit(design);
        design.SetTableName("neu");
        if (isRefused) {
            bench.ExpectRefusal("Change the name first, by itself, while foreign_keys is on.");
            design.SetTableName(QString(table).toUpper());
        }
        bench.Apply();
        EXPECT_EQ(bench.Shell("select count(*) from sqlite_master m, pragma_foreign_key_list(m.name) k"
                              " where lower(k.[table]) not in (select lower(name) from sqlite_master);"),
                  "0");
    }
}

TEST_F(OldLibrary, ForgetsNoTriggerOfAChildWhileItRenamesTheParent)
{
    const QString family = "create table def(d integer primary key, n); create table Kid(f references def);"
                           "create table log(f); create trigger g after insert on kid begin ";
    for (const bool usesParent : {false, true}) {
        TWorkbench bench(family + (usesParent ? "update def set n = 1; end" : "insert into log values (new.f); end"));
        Use(bench);
        bench.Connection().Execute("pragma foreign_keys = on");
        bench.Design("def").SetTableName("neu");
        if (usesParent) {
            bench.ExpectRefusal("because Kid or one of its triggers would no longer work");
            bench.Designer().Cancel();
        } else {
            bench.Apply();
        }
        bench.Connection().Execute("insert into Kid values (null)");
        EXPECT_EQ(bench.Rows("select count(*) from log"), usesParent ? "0" : "1");
    }
}

TEST(DesignMeaning, WhatStandsBehindAStoredTriggerNeverRuns)
{
    TWorkbench bench("create table t(a); create trigger g after insert on t begin select 1; end;"
                     "pragma writable_schema = on; update sqlite_master set sql = sql || '; commit' where name = 'g'");
    bench.Design("t").SetTableName("u");
    bench.ExpectRefusal("more than one statement");
}

TEST(DesignMeaning, ATrialThatCannotBeTakenBackEndsTheDesign)
{
    TWorkbench bench(Tables + "create view v as select k from t");
    AddN(bench.Design("t"));
    bench.Connection().BeforeExecute = [](QObject*, const QString& sql) {
        if (sql.startsWith(u"ROLLBACK TO"))
            throw Exception("disk I/O error");
    };
    const THandledFailures secondAttempt;
    bench.ExpectRefusal("disk I/O error");
}

TEST(DesignMeaning, DefinitionsThatAreNoUtf8AreNotWrittenAnew)
{
    // The shell is given UTF-8, so Latin-1 is put in afterwards.
    const QString toLatin1 = "; pragma writable_schema = on; update sqlite_master set sql = replace(sql, 'ä', x'e4')";
    SetIdentifierQuoteChars("\"\"");
    for (const char* script :
         {"create table t(id, länge); insert into t values (1, 2)", "create table t(id check (id <> 'März'))",
          "create table t(id); create index i on t(id) where id <> 'März'",
          "create table t(id); create trigger g after insert on t begin select 'März'; end"}) {
        SCOPED_TRACE(script);
        TWorkbench bench(script + toLatin1);
        AddN(bench.Design("t"));
        bench.ExpectRefusal("could not be read completely");
    }
    SetIdentifierQuoteChars("[]");

    TWorkbench bench("create view v as select 'März' as m" + toLatin1);
    bench.Design<TSQLiteViewInfo>("v").SetViewName("w");
    bench.ExpectRefusal("could not be read completely");
}

TEST(DesignMeaning, KeysWithOtherConflictClausesKeepTheirOrder)
{
    for (const char* columns :
         {"a, b, unique (b) on conflict ignore, primary key (a)",
          "a, b, primary key (a), unique (b) on conflict ignore", "a, b unique on conflict ignore, primary key (a)"}) {
        SCOPED_TRACE(columns);
        TWorkbench bench(QString("create table t(%1); insert into t values (1, 2)").arg(columns));
        const auto insertFails = [&] {
            return RaisedMessage([&] { bench.Connection().Execute("insert into t(a, b) values (1, 2)"); })
                .contains("UNIQUE");
        };
        const bool before = insertFails();
        AddN(bench.Design("t"));
        bench.Apply();
        EXPECT_EQ(insertFails(), before);
    }
    for (const char* columns :
         {"a primary key, b unique on conflict ignore", "a not null on conflict ignore, b not null"}) {
        TWorkbench bench(QString("create table t(%1)").arg(columns));
        MoveFirst(bench.Design("t"));
        bench.ExpectRefusal("The columns a and b must keep their order");
    }
}

TEST(DesignMeaning, OfTwoNotNullsTheLastKeepsCounting)
{
    TWorkbench bench("create table t(a not null on conflict ignore not null)");
    AddN(bench.Design("t"));
    bench.Apply();
    EXPECT_THROW(bench.Connection().Execute("insert into t(n) values (1)"), ESQLiteException);
}

TEST(DesignMeaning, AnotherPrimaryKeyGivesNoChildAnotherParent)
{
    TWorkbench bench("create table t(a primary key, b); insert into t values (1, 2), (2, 1);"
                     "create table c(x references t); insert into c values (2)");
    bench.Design("t").GetPrimaryKeyColumns()->GetItems(0)->SetFieldName("b");
    bench.ExpectRefusal("rows of c refer to whatever is the primary key of t");
    bench.Connection().Execute("update c set x = null");
    bench.Apply();
}

TEST(DesignMeaning, AFullTextTableKeepsWhatIsReadFromIt)
{
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"create table t(a, b)", "a\nb\ncontent = t", "f would lose its texts"},
        {"create view v as select highlight(f, 0, '<', '>') from f where f match 'x'", "b\na", "v goes by"},
    };
    for (const auto& [script, arguments, reason] : cases) {
        TWorkbench bench(QString("create virtual table f using fts5(a, b); insert into f values ('x', 'y');") + script);
        bench.Design<TSQLiteVirtualTableInfo>("f").SetModuleArguments(arguments);
        bench.ExpectRefusal(reason);
    }
}

TEST(DesignMeaning, TriggersKeepTheirOrderBesideARename)
{
    TWorkbench bench("create table t(a); create table log(x);"
                     "create trigger first after insert on t begin insert into log values ('first'); end;"
                     "create trigger second after insert on t begin insert into log values (new.a); end");
    const QString fire = "delete from log; insert into t values ('second'); select * from log;";
    const QString before = bench.Shell(fire);
    TSQLiteTableInfo& design = bench.Design("t");
    Rename("a", "b")(design);
    design.SQLiteTriggers().front()->SetTriggerBody("insert into log select 'first' where new.b notnull");
    bench.Apply();
    EXPECT_EQ(bench.Shell(fire), before);
}

TEST(DesignMeaning, AnEditedQueryKeepsTheNamesOfItsColumns)
{
    TWorkbench bench("create table t(x); insert into t values (4); create view v as SELECT count(*), max(x) FROM t");
    auto& design = bench.Design<TSQLiteViewInfo>("v");
    design.SetAsClause(design.GetAsClause() + " WHERE x>0;");
    bench.Apply();
    EXPECT_EQ(bench.Shell("select [count(*)], [max(x)] from v;"), "1|4");
}

TEST(DesignMeaning, WhatStandsOnAShadowTableIsNotDropped)
{
    const QString trigger = "create trigger g after insert on f_content begin select 1; end;";
    const QVersionNumber version = QVersionNumber::fromString(SystemDriver()->sqlite3drv_libversion());
    for (const QString& attachment :
         QStringList{"create index g on f_content(c0)", trigger, trigger + "create table g(x)"}) {
        if (attachment.startsWith(trigger) && version >= QVersionNumber(3, 46))
            GTEST_SKIP() << "This system's SQLite opens no file with a trigger on a shadow table";
        TWorkbench bench("create virtual table f using fts5(a);" + attachment);
        bench.Design<TSQLiteVirtualTableInfo>("f").SetModuleArguments("a\nb");
        bench.ExpectRefusal("g would be dropped together with f_content");
    }
}

TEST(DesignMeaning, TheLastForeignKeyCanBeDeleted)
{
    TWorkbench bench("create table p(x primary key); create table t(a references p)");
    bench.Design("t").GetForeignKeys()->Clear();
    bench.Apply();
    EXPECT_EQ(bench.Stored("t").GetReferences()->Count(), 0);
}

} // namespace
