#include "lumbra/binding/ActionBinding.h"
#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/schema/viewmodels/DataViewModel.h"
#include "lumbra/sqlite/dataset/Query.h"
#include "platform/rtl/Format.h"
#include "tests/lumbra/schema/Workbench.h"

#include <QElapsedTimer>
#include <QScopeGuard>
#include <QThread>

using namespace std::chrono_literals;

namespace {

const QString People = "create table t(name text, age integer); insert into t values ('Ann', 30), ('Bob', 20)";

/// The data tab, bound to the list of open databases.
struct TDataTab : TWorkbench {
    explicit TDataTab(const QString& script) : TWorkbench(script)
    {
        PropertyBinding().Add(&Databases, "CurrentObject", &Tab, "CurrentObject");
        ActionBinding().Add(&Databases, "OnChange", &Tab, "MetadataChange");
        Data.AfterOpen = [this](TDataSet*) { ++Loads; };
    }

    void Show(const QString& table)
    {
        Databases.SelectItem("test", table);
        EXPECT_TRUE(WaitUntil([this] { return Data.GetActive(); }));
    }

    QString VisibleFields() const
    {
        QStringList labels;
        for (const TField* field : Data.GetFields()) {
            if (field->GetVisible())
                labels.append(field->GetDisplayLabel());
        }
        return labels.join(u' ');
    }

    QString Value(const QString& field) const { return Data.FieldByName(field).GetAsString(); }

    void Post(const QString& field, const QString& value) const
    {
        Data.Edit();
        Data.FieldByName(field).SetAsString(value);
        Data.Post();
    }

    /// Long enough for several of the tab's checks.
    bool StaysAsItIs()
    {
        return !WaitUntil([this, before = Loads] { return Loads != before; }, 400ms);
    }

    TLumbraDataViewModel Tab{Environment, Environment, Environment};
    TDLTable& Data = *Tab.GetDataSet();
    int Loads = 0;
};

TEST(DataTab, FollowsOtherProgramsAndKeepsItsRowAndOrder)
{
    TDataTab tab(People);
    tab.Show("t");
    tab.Data.SetOrderClause("order by age");
    tab.Data.Last();

    tab.Shell("insert into t values ('Cy', 10); update t set age = 31 where name = 'Ann';");
    EXPECT_TRUE(WaitUntil([&] { return tab.Value("age") == "31"; }));
    tab.Shell("alter table t add city default 'Rome';");
    ASSERT_TRUE(WaitUntil([&] { return tab.VisibleFields() == "name age city"; }));
    EXPECT_EQ(tab.Value("name"), "Ann");
    EXPECT_EQ(tab.Data.GetRecNo(), 3);

    tab.Shell("drop table t;");
    EXPECT_TRUE(WaitUntil([&] { return !tab.Data.GetActive(); }));
}

TEST(DataTab, RowsThatMeetAnotherSchemaBeforeTheTabDoesComeBack)
{
    TDataTab tab("create table t(a, b); with recursive n(i) as (select 1 union all select i + 1 from n where i < 9000) "
                 "insert into t select i, i from n");
    tab.Show("t");
    const THandledFailures failures;
    tab.Connection().ResetHandles();
    tab.Shell("alter table t rename a to c;");
    Guard([&] { tab.Data.Last(); });
    EXPECT_TRUE(WaitUntil([&] { return tab.VisibleFields() == "c b"; }));
}

TEST(DataTab, ARefreshThatHasToWaitStaysDue)
{
    TDataTab tab(People);
    tab.Environment.Active = false;
    tab.Databases.SelectItem("test", "t");
    EXPECT_TRUE(tab.StaysAsItIs());
    tab.Environment.Active = true;
    ASSERT_TRUE(WaitUntil([&] { return tab.Data.GetActive(); }));

    tab.Environment.EditingInGrid = true;
    tab.Connection().Execute("update t set age = 1");
    EXPECT_TRUE(tab.StaysAsItIs());
    tab.Environment.EditingInGrid = false;
    EXPECT_TRUE(WaitUntil([&] { return tab.Value("age") == "1"; }));
}

TEST(DataTab, OnlyRowsOnShowStayForTheNextKeyOrClick)
{
    TDataTab tab(People + "; create table u(a)");
    tab.Environment.RecentInput = tab.Environment.EditingInGrid = true;
    tab.Show("t");
    tab.Environment.EditingInGrid = false;
    tab.Shell("update t set age = 31 where name = 'Ann';");
    EXPECT_FALSE(WaitUntil([&] { return tab.Value("age") != "30"; }, 400ms));

    // What a rollback has taken back was never stored.
    tab.Connection().Execute("begin");
    tab.Post("name", "Eve");
    tab.Connection().Execute("rollback");
    EXPECT_TRUE(WaitUntil([&] { return tab.Value("name") == "Ann"; }));
    tab.Show("u");
}

TEST(DataTab, AnEmptyNewRowHoldsBackNoRefresh)
{
    TDataTab tab(People);
    tab.Show("t");
    tab.Data.Append();
    const auto readAge = [&] { return tab.Data.ReadPage(0, 2).at(1)->GetField(tab.Data.FieldByName("age")); };
    tab.Shell("update t set age = 31 where name = 'Bob';");
    EXPECT_TRUE(WaitUntil([&] { return readAge() == 31; }));
    tab.Connection().Execute("update t set age = 21 where name = 'Bob'");
    EXPECT_TRUE(WaitUntil([&] { return readAge() == 21; }));
    EXPECT_EQ(tab.Data.GetState(), dsInsert);
    EXPECT_EQ(tab.Data.GetRecordIndex(), 2);

    tab.Data.FieldByName("name").SetAsString("Cy");
    tab.Connection().Execute("update t set age = 0");
    EXPECT_TRUE(tab.StaysAsItIs());
    tab.Data.Post();
    EXPECT_TRUE(WaitUntil([&] { return tab.Value("age") == "" && tab.Data.Lookup("name", "Bob", "age") == 0; }));
}

TEST(DataTab, ALockLeavesTheEmptyNewRowOpen)
{
    TDataTab tab("create table t(a integer); insert into t select value from generate_series(1, 9000)");
    tab.Show("t");
    tab.Data.Append();
    tab.Connection().Execute("update t set a = -a");
    {
        const TOtherProgram writer(tab.Path(), "begin exclusive;");
        EXPECT_TRUE(tab.StaysAsItIs());
        EXPECT_EQ(tab.Data.GetState(), dsInsert);
    }
    EXPECT_TRUE(
        WaitUntil([&] { return tab.Data.ReadPage(8999, 1).at(0)->GetField(tab.Data.FieldByName("a")) == -9000; }));
    EXPECT_EQ(tab.Data.GetState(), dsInsert);
}

TEST(DataTab, BehindAnotherTabItReadsNothing)
{
    TDataTab tab(People);
    tab.Tab.SetShown(false);
    tab.Databases.SelectItem("test", "t");
    EXPECT_TRUE(tab.StaysAsItIs());
    tab.Tab.SetShown(true);
    EXPECT_TRUE(WaitUntil([&] { return tab.Value("age") == "30"; }));

    tab.Tab.SetShown(false);
    tab.Shell("update t set age = 31 where name = 'Ann';");
    EXPECT_TRUE(tab.StaysAsItIs());
    tab.Tab.SetShown(true);
    EXPECT_TRUE(WaitUntil([&] { return tab.Value("age") == "31"; }));
}

TEST(DataTab, ALockedFileLeavesTheRowsOnShow)
{
    for (const char* change : {"update t set age = 1", "alter table t add x; update t set age = 1"}) {
        TDataTab tab(People);
        tab.Show("t");
        tab.Connection().Execute(change);
        {
            const TOtherProgram writer(tab.Path(), "begin exclusive;");
            QElapsedTimer clock;
            clock.start();
            EXPECT_TRUE(tab.StaysAsItIs());
            EXPECT_LT(clock.elapsed(), tab.Rows("pragma busy_timeout").toInt());
            EXPECT_EQ(tab.Value("age"), "30");
        }
        EXPECT_TRUE(WaitUntil([&] { return tab.Value("age") == "1"; }));
    }
}

TEST(DataTab, ItsOwnPostsNeedNoRefreshButWhatTheyTriggerDoes)
{
    TDataTab tab(People + "; create trigger g after update of name on t begin update t set age = 0; end");
    tab.Show("t");
    tab.Post("age", "40");
    tab.Data.Last();
    tab.Data.Delete();
    tab.Data.AppendRecord({QVariant(), "Cy", 5});
    EXPECT_TRUE(tab.StaysAsItIs());

    tab.Post("name", "Di");
    tab.Data.First();
    EXPECT_TRUE(WaitUntil([&] { return tab.Value("age") == "0"; }));
}

TEST(DataTab, AfterASlowRefreshTheNextOneWaits)
{
    TDataTab tab(People);
    tab.Show("t");
    tab.Data.BeforeOpen = [](TDataSet*) { QThread::msleep(150); };
    tab.Tab.Refresh(nullptr);
    tab.Data.BeforeOpen = nullptr;
    tab.Connection().Execute("update t set age = 1");
    EXPECT_TRUE(tab.StaysAsItIs());
    EXPECT_TRUE(WaitUntil([&] { return tab.Value("age") == "1"; }));
}

TEST(DataTab, SortedRowsGetTheirNewValuesWhileTheNextSortWaits)
{
    TDataTab tab(People);
    tab.Show("t");
    tab.Data.SetOrderClause("order by age");
    tab.Data.BeforeOpen = [](TDataSet*) { QThread::sleep(1); };
    tab.Tab.Refresh(nullptr);
    tab.Data.BeforeOpen = nullptr;

    tab.Connection().Execute("update t set age = 40 where name = 'Bob'");
    ASSERT_TRUE(WaitUntil([&] { return tab.Data.Lookup("name", "Bob", "age") == 40; }));
    EXPECT_EQ(tab.Data.GetRecNo(), 1);
    tab.Tab.Refresh(nullptr);
    EXPECT_EQ(tab.Data.GetRecNo(), 2);
}

TEST(DataTab, ADueRefreshWaitsForATransactionThatHasOnlyBegun)
{
    TDataTab tab(People);
    tab.Show("t");
    tab.Connection().Execute("update t set age = 1; begin");
    EXPECT_TRUE(tab.StaysAsItIs());
    tab.Connection().Commit();
    EXPECT_TRUE(WaitUntil([&] { return tab.Value("age") == "1"; }));
}

TEST(DataTab, AFilterByAColumnThatIsGoneGoesToo)
{
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"age = 20", "alter table t rename age to years;", "name years c[1] d"},
        {"(age = 20) and (name like '%o%')", "alter table t drop age;", "name c[1] d"},
        {R"("c[1]" = 2)", R"(alter table t rename "c[1]" to x;)", "name age x d"},
        {"d = '2020-01-01'", "alter table t rename d to e;", "name age c[1] e"}};
    for (const auto& [filter, change, fields] : cases) {
        SCOPED_TRACE(filter);
        TDataTab tab(People + R"(; alter table t add "c[1]" default 2; alter table t add d date default '2020-01-01')");
        tab.Show("t");
        tab.Data.SetFilter(filter);
        tab.Data.SetFiltered(true);
        ASSERT_GT(tab.Data.GetRecordCount(), 0);
        tab.Shell(change);
        EXPECT_TRUE(WaitUntil([&, expected = QString(fields)] { return tab.VisibleFields() == expected; }))
            << tab.VisibleFields();
        EXPECT_EQ(tab.Data.GetRecordCount(), 2);
        EXPECT_EQ(tab.Data.GetFilter(), "");
    }
}

TEST(DataTab, AFilterStaysOverAChangeOfOtherColumns)
{
    TDataTab tab(People);
    tab.Show("t");
    tab.Data.SetFilter("age = 20");
    tab.Data.SetFiltered(true);
    tab.Shell("alter table t rename name to who;");
    EXPECT_TRUE(WaitUntil([&] { return tab.VisibleFields() == "who age"; }));
    EXPECT_EQ(tab.Data.GetRecordCount(), 1);
}

TEST(DataTab, AnotherTableStartsWithoutTheFilter)
{
    TDataTab tab(People + "; create table u as select * from t");
    tab.Show("t");
    tab.Data.SetFilter("age = 20");
    tab.Data.SetFiltered(true);
    tab.Show("u");
    EXPECT_EQ(tab.Data.GetRecordCount(), 2);
}

TEST(DataSetFields, OfAQueryAreRebuiltWithoutRepeatingAWrite)
{
    TDataTab tab(People);
    for (const char* sql : {"select * from t", "update t set age = age + 1 returning *"}) {
        TDLQuery query;
        query.SetDatabase(&tab.Connection());
        query.SetSQLText(sql);
        query.Open();
        RebuildDataSetFields(query, {"age"}, TRecordNumbers::Hide);
        EXPECT_EQ(query.GetFields()[0].GetFieldName(), "age");
        EXPECT_FALSE(query.FieldByName("name").GetVisible());
    }
    EXPECT_EQ(tab.Rows("select max(age) from t"), "31");
}

TEST(DataSetFields, OfAFormerQueryHideNothingOfAPragmaOrAWrite)
{
    TDataTab tab(People);
    const std::pair<const char*, const char*> cases[] = {
        {"pragma table_info(t)", "cid|name|type|notnull|dflt_value|pk"},
        {"insert into t values ('Cy', 5) returning age as a, name", "a|name"},
        {"select 1 as one; pragma user_version", "user_version"}};
    for (const auto& [sql, fields] : cases) {
        TDLQuery query;
        query.SetDatabase(&tab.Connection());
        for (const char* text : {"select name from t", sql}) {
            query.SetSQLText(text);
            RebuildDataSetFields(query, {}, TRecordNumbers::Hide);
        }
        QStringList names;
        for (const TField* field : query.GetFields()) {
            if (field->GetVisible())
                names.append(field->GetFieldName());
        }
        EXPECT_EQ(names.join(u'|'), fields);
        EXPECT_FALSE(query.IsEmpty());
    }
    EXPECT_EQ(tab.Rows("select count(*) from t"), "3");
}

TEST(DataTab, ARollbackShowsAtOnceEvenAfterASlowRefresh)
{
    TDataTab tab(People);
    tab.Data.BeforeOpen = [](TDataSet*) { QThread::msleep(150); };
    tab.Show("t");
    tab.Connection().BeginTransaction();
    tab.Post("age", "1");
    tab.Connection().Rollback();
    ProcessEvents();
    EXPECT_EQ(tab.Value("age"), "30");
}

TEST(DataTab, WithoutAutomaticRefreshOnlyTheButtonLoads)
{
    TDataTab tab(People);
    tab.Environment.AutoRefreshData = false;
    tab.Databases.SelectItem("test", "t");
    EXPECT_TRUE(tab.StaysAsItIs());
    tab.Tab.Refresh(nullptr);
    tab.Connection().Execute("update t set age = 1");
    EXPECT_TRUE(tab.StaysAsItIs());
    EXPECT_EQ(tab.Value("age"), "30");
}

TEST(DataTab, AFailedLoadIsReportedOnce)
{
    THandledFailures failures;
    TDataTab tab("create view v as select * from gone");
    tab.Databases.SelectItem("test", "v");
    EXPECT_TRUE(tab.StaysAsItIs());
    ASSERT_EQ(failures.Messages().size(), 1);
    EXPECT_TRUE(failures.Messages().front().contains("no such table: main.gone"));
}

TEST(DataTab, ShowsTheSavedColumns)
{
    TDataTab tab(People + "; create table k(id text primary key, v text) without rowid; insert into k values (1, 2)");
    tab.Environment.Layouts = {{"[t]", {"age", "dropped"}}, {"[k]", {"v", "{57B7525E-9944-428E-A7B5-2C932F2035E7}"}}};
    tab.Show("k");
    EXPECT_EQ(tab.VisibleFields(), "v RecNo");
    tab.Post("v", "3");
    EXPECT_EQ(tab.Shell("select * from k;"), "1|3");

    tab.Show("t");
    EXPECT_EQ(tab.VisibleFields(), "name age");
    tab.Tab.SetShowRecordNumbers(true);
    ASSERT_TRUE(WaitUntil([&] { return tab.VisibleFields() == "RecNo name age"; }));
    tab.Data.Last();
    EXPECT_EQ(tab.Value(RowIndexFieldName), "2");
}

TEST(DataTab, FollowsADesignAndSurvivesTheClosingOfItsDatabase)
{
    TDataTab tab(People);
    tab.Show("t");
    DeleteColumn(tab.Design("t"), "age");
    tab.Apply();
    EXPECT_TRUE(WaitUntil([&] { return tab.VisibleFields() == "name"; }));
    tab.Databases.CloseCurrentDatabase();
    EXPECT_TRUE(tab.StaysAsItIs());
    EXPECT_FALSE(tab.Data.GetActive());
}

// BUSY_FILE_ROWS=10000000 makes a file of 4 GB of it, and prints how long each step takes.
TEST(DataTab, BrowsesAndEditsAFileThatAnotherProgramWritesToAllTheTime)
{
    const int rows = std::max(qEnvironmentVariableIntValue("BUSY_FILE_ROWS"), 3'000);
    TDataTab tab(Format("pragma journal_mode = off; create table t(id integer primary key, k integer, v text);"
                        "insert into t select value, value * 7919 %% %d, printf('%%0400d', value) "
                        "from generate_series(1, %d); pragma journal_mode = wal",
                        rows, rows));
    QProcess writer;
    writer.start("sqlite3", {tab.Path(), ".timeout 60000", "pragma synchronous = off",
                             ".read \"|while echo 'update t set v = v + 1 where id = 1;'; do sleep 0.01; done\""});
    const auto stopWriter = qScopeGuard([&] {
        writer.kill();
        writer.waitForFinished();
    });
    const auto step = [&](const char* name, const std::function<void()>& work) {
        SCOPED_TRACE(name);
        QElapsedTimer clock;
        clock.start();
        work();
        const qint64 worked = clock.restart();
        const QString id = tab.Value("id");
        EXPECT_TRUE(WaitUntil([&, before = tab.Loads] { return tab.Loads > before; }, 10min));
        if (qEnvironmentVariableIsSet("BUSY_FILE_ROWS"))
            std::cout << name << ": " << worked << " ms, refreshed after " << clock.elapsed() << " ms" << std::endl;
        EXPECT_EQ(tab.Value("id"), id);
        EXPECT_EQ(tab.Value("k"), tab.Shell("select k from t where id = " + id));
    };

    step("open", [&] { tab.Show("t"); });
    step("scroll to the end", [&] { tab.Data.Last(); });
    EXPECT_EQ(tab.Value("id").toInt(), rows);
    step("sort", [&] { tab.Data.SetOrderClause("order by k desc"); });
    EXPECT_EQ(tab.Value("k").toInt(), rows - 1);
    step("filter", [&] {
        tab.Data.SetFilter(Format("id > %d", rows - 100));
        tab.Data.SetFiltered(true);
        tab.Data.Last();
    });
    EXPECT_EQ(tab.Data.GetRecordCount(), 100);

    const QString stored = tab.Value("v");
    step("edit and roll back", [&] {
        tab.Connection().BeginTransaction();
        tab.Post("v", "edited");
        EXPECT_EQ(tab.Rows("select v from t where id = " + tab.Value("id")), "edited");
        tab.Connection().Rollback();
    });
    EXPECT_EQ(tab.Value("v"), stored);
    EXPECT_EQ(writer.state(), QProcess::Running);
}

} // namespace
