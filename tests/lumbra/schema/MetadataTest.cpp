#include "lumbra/schema/WaitCursor.h"
#include "lumbra/schema/model/DependencyOrder.h"
#include "tests/lumbra/schema/Workbench.h"

namespace {

TEST(Metadata, ReadsATableWithAllThatBelongsToIt)
{
    TWorkbench bench(R"(
        create table p(x, y, primary key (y, x));
        create table "[t]"(id integer constraint pk primary key on conflict fail autoincrement,
            "first name" varchar(20, 2) not null default 'x' collate nocase references p(x) on delete cascade,
            b check (b > 0), c, unique (b, c desc), foreign key (b, c) references p);
        create unique index "by name" on "[t]"("first name", b + 1 desc) where b is not null;
        create trigger g before update of "first name" on "[t]" for each row when new.b > 1 begin select 1; end)");
    const TSQLiteTableInfo& table = bench.Stored("\"[t]\"");
    EXPECT_EQ(table.GetTableName(), "\"[t]\"");
    EXPECT_EQ(table.GetFieldNames(), (QStringList{"id", "first name", "b", "c"}));
    EXPECT_TRUE(Column(table, "id").GetPKDisplay());
    EXPECT_EQ(Column(table, "[first name]").GetFullSQLType(), "varchar(20, 2)");
    EXPECT_EQ(Column(table, "first name").GetFKDisplay(), "p.x");
    EXPECT_EQ(table.GetForeignKeys()->GetItems(1)->GetParentKeyDisplay(), "y, x");
    EXPECT_EQ(table.SQLiteIndexes().front()->GetIndexFieldsDisplay(), "[first name], [b] + 1");
    EXPECT_EQ(table.SQLiteTriggers().front()->GetColumnsDisplay(), "[first name]");
    EXPECT_EQ(table.GetGeneratedSQL().simplified(),
              "CREATE TABLE [main].\"[t]\"( [id] integer CONSTRAINT [pk] PRIMARY KEY ON CONFLICT FAIL AUTOINCREMENT, "
              "[first name] varchar(20, 2) NOT NULL DEFAULT 'x' COLLATE nocase REFERENCES [p]([x]) ON DELETE CASCADE, "
              "[b], [c], FOREIGN KEY([b], [c]) REFERENCES [p], CHECK([b] > 0), UNIQUE([b], [c] DESC)); "
              "CREATE UNIQUE INDEX [main].[by name] ON \"[t]\"( [first name], [b] + 1 DESC) WHERE [b] IS NOT NULL; "
              "CREATE TRIGGER [main].[g] BEFORE UPDATE OF [first name] ON \"[t]\" FOR EACH ROW WHEN [new].[b] > 1 "
              "BEGIN SELECT 1; END;");
    EXPECT_EQ(table.GetDDL().count(";\r\n\r\nCREATE"), 2);
    EXPECT_EQ(bench.Model().FindTable("t"), nullptr);
}

TEST(Metadata, SortsTablesIntoTheirLists)
{
    TWorkbench bench("create virtual table \"my docs\" using FTS5(a); create table \"my docs_stat\"(a);"
                     "create virtual table geo using rtree(id, a, b); create table z_node(a); analyze");
    bench.Connection().Execute("create temp table t(a); create temp view v as select 1");
    const TDLSQLiteMetadata& model = bench.Model();
    EXPECT_EQ(NamesOf(model.GetUserTables()), "[my docs_stat] temp.t z_node");
    EXPECT_EQ(NamesOf(model.GetSystemTables()), "sqlite_master sqlite_stat1 temp.sqlite_temp_master");
    EXPECT_EQ(NamesOf(model.GetShadowTables()), "geo_node geo_parent geo_rowid [my docs_config] [my docs_content] "
                                                "[my docs_data] [my docs_docsize] [my docs_idx]");
    EXPECT_EQ(NamesOf(model.GetVirtualTables()), "geo [my docs]");
    EXPECT_EQ(model.GetVirtualTableNames("[main]"), (QStringList{"[my docs]", "geo"}));
    EXPECT_EQ(model.GetTableNames("TEMP", TDDLCache::TSystemTables::Skip), QStringList{"t"});
    EXPECT_EQ(model.GetViewDDL("temp.V"), "CREATE VIEW v as select 1");
    EXPECT_EQ(model.FindObject("[main].\"Z_NODE\""), model.GetUserTables()->GetItems(2));
    EXPECT_EQ(model.FindObject("t"), nullptr);
}

TEST(Metadata, ARefreshReadsOnlyWhatHasChangedAndKeepsTheObjects)
{
    TWorkbench bench("create table a(x); create table b(x); create table c(x);"
                     "create view v as select * from w; create view w as select * from a");
    const TSQLiteTableInfo* a = &bench.Stored("a");
    const QPointer untouched = &Column(bench.Stored("b"), "x");
    int refreshes = 0;
    int changes = 0;
    bench.Databases.AfterRefresh = [&](QObject*) { ++refreshes; };
    bench.Databases.OnChange = [&](QObject*) { ++changes; };

    bench.Connection().Execute("insert into a values (1)");
    EXPECT_EQ(std::pair(refreshes, changes), std::pair(0, 1));

    bench.Model().BeginUpdate();
    bench.Connection().Execute("alter table a add y; create index i on a(y); drop table c; create view c as select 1");
    bench.Model().EndUpdate();
    EXPECT_EQ(std::pair(refreshes, changes), std::pair(1, 2));
    EXPECT_EQ(&bench.Stored("a"), a);
    EXPECT_EQ(NamesOf(a->GetIndexes()), "i");
    EXPECT_FALSE(untouched.isNull());
    EXPECT_EQ(NamesOf(bench.Model().GetViews()), "c v w");
    EXPECT_EQ(bench.Stored<TSQLiteViewInfo>("v").GetFieldNames(), (QStringList{"x", "y"}));

    bench.Model().Refresh();
    EXPECT_FALSE(bench.Model().GetModified());
    bench.Connection().Close();
    EXPECT_EQ(bench.Model().GetTables()->Count(), 0);
    bench.Connection().Open();
    EXPECT_EQ(NamesOf(bench.Model().GetUserTables()), "a b");
}

TEST(Metadata, ReferencesStayInTheirSchema)
{
    TWorkbench bench("create table p(wrong primary key); create table t(a)");
    bench.Attach("create table p(id primary key); create table t(a references p); create view v as select * from t");
    bench.Connection().Execute("create temp trigger g after insert on aux.t begin select 1; end");
    const TSQLiteTableInfo& child = bench.Stored("aux.t");
    EXPECT_EQ(NamesOf(child.GetReferences()), "aux.p");
    EXPECT_EQ(NamesOf(bench.Stored<TSQLiteViewInfo>("aux.v").GetReferences()), "aux.t");
    EXPECT_EQ(NamesOf(child.GetTriggers()), "g");
    EXPECT_EQ(bench.Model().GetReferenceCount("p"), 0);
    EXPECT_EQ(bench.Model().GetReferenceCount("aux.p", "ID"), 1);

    bench.Connection().Execute("alter table aux.p rename id to no");
    EXPECT_EQ(child.GetForeignKeys()->GetItems(0)->GetParentKeyDisplay(), "no");
    bench.Connection().Execute("drop table aux.p");
    EXPECT_EQ(NamesOf(child.GetReferences()), "");
}

TEST(Metadata, OnlyWhatSQLiteRefusesIsReportedOnceAndStopsNothing)
{
    THandledFailures reports;
    TWorkbench bench("create table p(a primary key); create table c(a references p); create table g(a, b as (a));"
                     "create view v as select a -> 1 from p; pragma writable_schema = on;"
                     "insert into sqlite_master values ('table', 'm', 'm', 0, 'CREATE VIRTUAL TABLE m USING gone(a)')");
    EXPECT_EQ(bench.Databases.GetCurrentMetadata(), &bench.Model());
    ASSERT_EQ(reports.Messages().size(), 1);
    EXPECT_TRUE(
        reports.Messages().front().startsWith("The following errors were encountered while refreshing schema: \r\n\r\n"
                                              "Error refreshing schema for table \"m\": no such module: gone"));
    EXPECT_EQ(reports.Messages().front().count("Error refreshing"), 1);
    EXPECT_TRUE(bench.Stored("g").IsIncomplete && bench.Stored<TSQLiteViewInfo>("v").IsIncomplete);
    EXPECT_EQ(bench.Stored("g").GetFieldNames(), (QStringList{"a", "b"}));
    EXPECT_EQ(bench.Stored<TSQLiteViewInfo>("v").GetFields()->Count(), 1);
    EXPECT_EQ(NamesOf(bench.Stored("c").GetReferences()), "p");
    EXPECT_EQ(bench.Model().GetDDL().count("CREATE"), 5);

    bench.Connection().Execute("create table odd(a int) strict; create trigger x after insert on p begin"
                               " update p set a = n from (select 1 n); end");
    EXPECT_EQ(reports.Messages().size(), 1);
}

TEST(Metadata, ATriggerWhoseTableHasLeftIsReported)
{
    THandledFailures reports;
    TWorkbench bench("create table t(a)");
    bench.Attach("create table x(a)");
    bench.Connection().Execute("create temp trigger g after insert on aux.x begin select 1; end; detach aux");
    bench.Connection().Execute("create table u(a)");
    EXPECT_EQ(NamesOf(bench.Model().GetUserTables()), "t u");
    ASSERT_EQ(reports.Messages().size(), 1);
    EXPECT_TRUE(reports.Messages().front().contains("Error parsing schema for x"));
}

TEST(Metadata, ALockedFileDoesNotPassForAnEmptyOne)
{
    TWorkbench bench("create table t(a)");
    bench.Connection().Execute("pragma busy_timeout = 1");
    bench.Model().BeginUpdate();
    bench.Connection().Execute("create table u(a)");
    {
        const TOtherProgram writer(bench.Path(), "begin exclusive;");
        bench.Model().EndUpdate();
        EXPECT_EQ(NamesOf(bench.Model().GetUserTables()), "t");
    }
    EXPECT_TRUE(WaitUntil([&] { return bench.Model().FindTable("u") != nullptr; }));
}

TEST(Metadata, TheScriptOfTheSchemaMakesItAgain)
{
    TWorkbench bench("create view a as select * from b -- last\n; create view b as select * from z;"
                     "create table x(a references z); create table z(a references x); create index i on z(a);"
                     "create trigger g instead of insert on a begin select 1; end");
    const QString script = bench.Model().GetDDL();
    EXPECT_LT(script.indexOf("VIEW b"), script.indexOf("VIEW a"));
    const QString objects = "select type, name from sqlite_master order by 2;";
    EXPECT_EQ(RunShell(bench.Path("copy.db"), script + objects).join(u' '), bench.Shell(objects));
    EXPECT_TRUE(bench.Stored<TSQLiteViewInfo>("a").GetDDL().contains("CREATE TRIGGER g"));
}

TEST(Metadata, TheWaitCursorEndsAlsoAfterAFailure)
{
    TWorkbench bench("create table t(a)");
    QList<bool> states;
    WaitCursorHook().Redirect([&](bool waiting) { states.append(waiting); });
    bench.Shell("pragma writable_schema = on; create table u(a);"
                "insert into sqlite_master values ('table', 'm', 'm', 0, 'CREATE VIRTUAL TABLE m USING gone(a)');");
    EXPECT_THROW(bench.Model().Refresh(), ESchemaReport);
    EndWaitCursor();
    WaitCursorHook().Restore();
    EXPECT_EQ(states, (QList{true, false}));
}

TEST(DependencyOrder, ALongChainAndACircle)
{
    constexpr int Length = 3000;
    TZentObjectList<TBaseViewInfo> views;
    for (int number = 0; number < Length; ++number)
        views.Add(std::make_unique<TBaseViewInfo>())->SetViewName(QString::number(Length + number));
    for (int number = 1; number < Length; ++number)
        views[number - 1]->SetReferences({views[number]});
    QList<TMetadataBaseItem*> items = ItemsAs<TMetadataBaseItem>(&views);
    const QList<TMetadataBaseItem*> backwards(items.rbegin(), items.rend());
    EXPECT_TRUE(SortMetadataByDependencies(items));
    EXPECT_EQ(items, backwards);

    views[Length - 1]->SetReferences({views[Length - 2]});
    EXPECT_FALSE(SortMetadataByDependencies(items));
    EXPECT_EQ(items, backwards);
}

TEST(DependencyOrder, TheGeneralSortStopsWhenAnOrderRepeats)
{
    QList<int> numbers(100);
    std::iota(numbers.rbegin(), numbers.rend(), 0);
    EXPECT_TRUE(SortByDependencies(numbers, std::minus(), [](int a, int b) { return a < 2 && b == a + 1; }));
    EXPECT_EQ(numbers.first(4), (QList{2, 1, 0, 3}));

    int questions = 0;
    EXPECT_FALSE(SortByDependencies(numbers, std::minus(), [&](int a, int b) { return ++questions && a + b == 1; }));
    EXPECT_LT(questions, 3 * 100 * 100);
}

} // namespace
