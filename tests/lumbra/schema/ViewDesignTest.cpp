#include "tests/lumbra/schema/Workbench.h"

namespace {

const QString Views = R"(
    create table t(a); insert into t values (1);
    create view v as select a+1 from t -- why
    ;
    create trigger g instead of insert on v begin insert into t values (new."a+1" - 1); end)";

const QString Documents = R"(
    create virtual table docs using fts5(title, body unindexed, tokenize = 'porter');
    insert into docs(rowid, title, body) values (3, 'running', 'one'), (8, 'walks', 'two');
    create view titles as select title from docs;
    create table inbox(x); create table links(doc references docs);
    create trigger filed after insert on inbox begin insert into docs(title) values (new.x); end)";

TEST(ViewDesign, ARenameKeepsColumnNamesAndTriggers)
{
    TWorkbench bench(Views);
    bench.Connection().Execute("create temp trigger mine instead of delete on v begin select 1; end");
    bench.Design<TSQLiteViewInfo>("v").SetViewName("new view");
    bench.Apply();
    EXPECT_EQ(bench.Shell("insert into [new view] values (5); select [a+1] from [new view];"), "2 5");
    EXPECT_EQ(bench.Rows("select name, tbl_name from sqlite_temp_master"), "mine|new view");
}

TEST(ViewDesign, AnEditedTriggerKeepsTheCommentsOfItsBody)
{
    TWorkbench bench(R"(create table t(a); create view v as select a from t;
        create trigger g instead of insert on v -- one
        begin -- two
            /* three,
               four */
            insert into t
              values ('--'); -- five
        end)");
    for (const char* name : {"h", "i"}) {
        bench.Design<TSQLiteViewInfo>("v").GetTriggers()->GetItems(0)->SetTriggerName(name);
        bench.Apply();
        EXPECT_EQ(bench.Rows("select sql from sqlite_master where type = 'trigger'"),
                  QString("CREATE TRIGGER [%1] INSTEAD OF INSERT ON [v]\r\nBEGIN\r\n  -- one\r\n  -- two\r\n"
                          "  /* three,\n               four */\r\n  insert into t\r\n    values ('--'); -- five\r\nEND")
                      .arg(name));
    }
}

TEST(ViewDesign, ChangesAndCreatesViews)
{
    TWorkbench bench(Views);
    auto& design = bench.Design<TSQLiteViewInfo>("v");
    design.GetTriggers()->Clear();
    design.GetColumns()->Add("twice");
    design.SetAsClause("select a * 2 from t");
    bench.Apply();
    EXPECT_EQ(bench.Shell("select twice from v; select count(*) from sqlite_master;"), "2 2");

    auto& created = bench.DesignNew<TSQLiteViewInfo>();
    created.SetViewName("w");
    created.SetIsTemporary(true);
    created.SetAsClause("select twice ->> '$' as x from v -- beyond our grammar");
    bench.Apply();
    EXPECT_EQ(bench.Rows("select x from temp.w"), "2");
    EXPECT_EQ(bench.Databases.GetCurrentObject(), &bench.Stored<TSQLiteViewInfo>("temp.w"));

    bench.Design<TSQLiteViewInfo>("temp.w").SetViewName("x");
    bench.ExpectRefusal("could not be read completely");
}

TEST(ViewDesign, AFailureLeavesTheView)
{
    TWorkbench bench(Views + "; create view above as select * from v");
    auto& design = bench.Design<TSQLiteViewInfo>("v");
    design.SetViewName("w");
    bench.ExpectRefusal("because above or");
    bench.Designer().Cancel();
    design.SetAsClause("select from");
    bench.ExpectRefusal("syntax error");

    SetIdentifierQuoteChars("\"\"");
    design.SetAsClause("select typo, typo from t");
    bench.ExpectRefusal("no such column: typo");
    SetIdentifierQuoteChars("[]");
}

TEST(VirtualTableDesign, RowsKeepTheirIdsAndViewsAndTriggersTheirTable)
{
    TWorkbench bench(Documents);
    auto& design = bench.Design<TSQLiteVirtualTableInfo>("docs");
    EXPECT_EQ(design.GetModuleArguments(), "title\r\nbody unindexed\r\ntokenize = 'porter'");
    design.SetModuleArguments("tags\ntext\ntitle\ntokenize = 'porter'");
    ProcessEvents();
    EXPECT_EQ(design.GetOldTableName(), "[main].[_lumbra_temp_table_1]");
    EXPECT_TRUE(design.GetChangeScript1().contains("-- Prompt for column mapping"));
    EXPECT_EQ(design.GetChangeScript(), design.GetChangeScript1() + design.GetChangeScript2());
    design.SetTableName("papers");
    bench.Apply();
    EXPECT_EQ(bench.Shell("insert into inbox values ('new'); select rowid, * from papers('run OR two');"
                          "select * from titles; select count(*) from sqlite_master where sql like '%temp%';"),
              "3||one|running 8||two|walks running walks new 0");
}

TEST(VirtualTableDesign, AnArgumentOfSeveralLinesStaysOne)
{
    TWorkbench bench("create virtual table f using fts4(a -- first\n text, b)");
    auto& design = bench.Design<TSQLiteVirtualTableInfo>("f");
    design.SetModuleArguments(design.GetModuleArguments() + "\nc");
    bench.Apply();
    EXPECT_EQ(bench.Shell("select name from pragma_table_info('f');"), "a b c");
}

TEST(VirtualTableDesign, OtherModules)
{
    struct TCase {
        const char* Script;
        const char* Arguments;
        const char* Query;
        const char* Expected;
    };
    const TCase cases[] = {
        {"create virtual table f using rtree(id, x0, x1); insert into f values (7, 1, 2)", "no\nx0\nx1\n+label",
         "select * from f;", "7|1.0|2.0|"},
        {"create virtual table f using fts4(a, languageid=lang); insert into f(docid, a, lang) values (4, 'x', 2)",
         "a\nb\nlanguageid=lang", "select docid, a, lang from f where f match 'x' and lang = 2;", "4|x|2"},
        {"create table t(a, b); insert into t values ('x', 'y'); create virtual table f using fts5(a, content = t);"
         "insert into f(f) values ('rebuild')",
         "a\nb\ncontent = t", "select * from f('y');", "x|y"},
        {"create table t(a); insert into t values ('x'); create virtual table f using fts5(a); insert into f values "
         "('x')",
         "a\ncontent = t", "select * from f('x');", "x"},
        {"create virtual table f using fts5(a); create table f_log(x); create index [my i] on f_log(x);"
         "create trigger g after insert on f_log begin select 1; end",
         "a\nb", "select count(*) from sqlite_master where tbl_name = 'f_log';", "3"},
        {"create virtual table f using fts5(a, b, c); insert into f values (1, 2, 3)", "b\nrenamed", "select * from f;",
         "2|3"},
        {"create virtual table f using fts5(a); insert into f(f, rank) values ('rank', 'bm25(9.0)'), ('automerge', 8)",
         "a\nb", "select * from f_config where k <> 'version';", "automerge|8 rank|bm25(9.0)"},
        {"create virtual table f using fts5(a, content = '')", "a\nb", "select count(*) from f;", "0"},
        {"create virtual table d using fts5(a); insert into d values ('x');"
         "create virtual table f using fts5vocab(d, row)",
         "d\ncol", "select * from f;", "x|a|1|1"},
    };
    for (const TCase& test : cases) {
        SCOPED_TRACE(test.Script);
        TWorkbench bench(test.Script);
        bench.Design<TSQLiteVirtualTableInfo>("f").SetModuleArguments(test.Arguments);
        bench.Apply();
        EXPECT_EQ(bench.Shell(test.Query), test.Expected);
    }
}

TEST(VirtualTableDesign, ATableWithoutContentCanOnlyBeRenamed)
{
    for (const char* module :
         {"fts5(a, content='')", "fts5(a, Cont='')", "fts5(a, content='', columnsize=0)", "fts4(a, content=\"\")"}) {
        SCOPED_TRACE(module);
        TWorkbench bench(
            QString("create virtual table f using %1; insert into f(rowid, a) values (2, 'x')").arg(module));
        auto& design = bench.Design<TSQLiteVirtualTableInfo>("f");
        design.SetModuleArguments("a\nb");
        bench.ExpectRefusal("its text cannot be read back");
        bench.Designer().Cancel();
        design.SetTableName("g");
        bench.Apply();
        EXPECT_EQ(bench.Shell("select rowid from g where g match 'x';"), "2");
    }
}

TEST(VirtualTableDesign, AFailureLeavesTheTableAndANewOneCanBeMade)
{
    TWorkbench bench(Documents);
    bench.Design<TSQLiteVirtualTableInfo>("docs").SetModuleName("nothing");
    bench.ExpectRefusal("no such module");
    EXPECT_EQ(bench.Rows("select rowid from docs('walk')"), "8");

    auto& created = bench.DesignNew<TSQLiteVirtualTableInfo>();
    created.SetTableName("geo");
    created.SetModuleName("RTREE");
    created.SetModuleArguments("id\nx0\n\nx1\n");
    bench.Apply();
    EXPECT_EQ(bench.Stored<TSQLiteVirtualTableInfo>("geo").GetFields()->Count(), 3);
}

} // namespace
