#include "tests/lumbra/sqlite/Fixtures.h"

#include <QThread>

TEST(Query, WindowsContinueOneStatement)
{
    TTestDatabase db(NumberedTable(5000));
    for (const char* sql : {"select id from t", "select id from t where 1 is not distinct from 1"}) {
        TWorkMeter work(db);
        TOpenQuery query(db, sql);
        EXPECT_FALSE(query.ValidRecordCount());
        EXPECT_EQ(query.GetRecordCount(), 1024);
        EXPECT_EQ(Column(query, "id").size(), 5000);
        EXPECT_LT(work.Take(), 400) << sql;
        EXPECT_TRUE(query.ValidRecordCount());
        query.SetRecNo(777);
        EXPECT_EQ(Text(query, "id"), "777");
    }
}

TEST(Query, AStatementThatWritesRunsOnceHoweverItIsBrowsed)
{
    TTestDatabase db("create table t(a)");
    TTestQuery query(db, "insert into t values (0);" + Numbers(2000) + "insert into t select i from n returning a");
    query.SetRecordCounting(true);
    query.Open();
    query.Last();
    query.SetOrderClause("order by 1");
    EXPECT_EQ(Column(query, "a").size(), 2000);
    EXPECT_THAT(db.Shell("select count(*) from t"), ElementsAre("2001"));

    TOpenQuery savepoint(db, "savepoint s");
    EXPECT_EQ(db->GetSavepointCount(), 1);
}

TEST(Query, AFilterFetchesTheLargeValuesThatItCompares)
{
    TTestDatabase db("create table t(id integer primary key, b blob);" + Numbers(3) +
                     "insert into t select i, cast(printf('%.200000c', 'x') || i as blob) from n");
    for (const char* sql : {"select id, b from t where id > 0", "select id + 0 as id, b from t where id > 0"}) {
        TOpenQuery query(db, sql);
        query.SetFilter("[b] like '%2'");
        query.SetFiltered(true);
        EXPECT_THAT(Column(query, "id"), ElementsAre("2")) << sql;
    }
}

TEST(Query, TheFilterGoesIntoTheTextOnlyWhereItMeansTheSame)
{
    TTestDatabase db(
        "create table t(a int, b int, d date); insert into t values (1, 2, 2459000.5), (2, 1, null), (2, 3, null)");
    const std::tuple<const char*, const char*, QStringList, bool> cases[] = {
        {"select a from t; -- all", "[a] = 2", {"2", "2"}, true},
        {"select a, d from t -- all", "[a] <> NULL", {"1", "2", "2"}, true},
        {"select a from t where b > 1", "[a] = 2", {"2"}, false},
        {"select a from t union all select b from t", "[a] = 1", {"1", "1"}, false},
        {"select max(a) as a from t", "[a] = 1", {}, false},
        {"select b as a, a as b from t", "[a] = 3", {"3"}, false},
        {"select a, d from t", "[d] = '2020-05-31'", {"1"}, false},
        {"select a, 'Ä' || b as s from t", "[s] like 'Ä_'", {"1", "2", "2"}, false},
        {"select a, 'Ä' || b as s from t", "[s] like 'ä_'", {}, false},
    };
    for (const auto& [sql, filter, rows, onServer] : cases) {
        TOpenQuery query(db, sql);
        query.SetFilter(filter);
        query.SetFiltered(true);
        EXPECT_EQ(Column(query, "a"), rows) << sql;
        EXPECT_EQ(query.GetServerFilter(), onServer) << sql;
    }
}

TEST(Query, ParametersServeRowsAndCountAsTheyWereAtOpening)
{
    TTestDatabase db(NumberedTable(2000));
    TTestQuery query(db, "select id from t where id <= :last");
    EXPECT_RAISES(query.Open(), Exception, "Required param not set: :last");
    query.ParamByName(":last").SetValue(1500);
    query.Open();
    query.ParamByName(":last").SetValue(3);
    query.Last();
    EXPECT_EQ(query.GetRecordCount(), 1500);
    EXPECT_EQ(Text(query, "id"), "1500");
}

TEST(Query, FindsItsParametersWhateverParamCheckSays)
{
    TTestDatabase db(NumberedTable(3));
    TTestQuery query(db, "");
    query.SetParamCheck(false);
    query.SetSQLText("select id from t where id > :first");
    query.ParamByName(":first").SetValue(2);
    query.Open();
    EXPECT_THAT(Column(query, "id"), ElementsAre("3"));
}

TEST(Query, AWrittenLastRecNoChangesTheGuessButNotTheRows)
{
    TTestDatabase db(NumberedTable(2000));
    TTestQuery query(db, "select id from t");
    query.SetLastRecNo(7);
    EXPECT_EQ(query.GetLastRecNo(), 0);
    query.Open();
    query.SetLastRecNo(5000);
    EXPECT_EQ(query.GetUnfilteredCount(), 10'000);
    query.Last();
    EXPECT_EQ(Text(query, "id"), "2000");
    EXPECT_EQ(query.GetLastRecNo(), 2000);
}

TEST(Query, FollowsItsMaster)
{
    TTestDatabase db(NumberedTable(3) + "create table d(parent, v); insert into d values (1, 'a'), (2, 'b'), (2, 'c')");
    TOpenTable master(db, "t");
    TDataSource source;
    source.SetDataSet(&master);
    TTestQuery detail(db, "select v from d where parent = :id");
    detail.SetDataSource(&source);
    detail.Open();
    EXPECT_THAT(Column(detail, "v"), ElementsAre("a"));
    master.Next();
    EXPECT_THAT(Column(detail, "v"), ElementsAre("b", "c"));
}

TEST(Query, IsSortedBySQLiteAndKeepsOrderAndRowOverARefresh)
{
    TTestDatabase db(NumberedTable(2000));
    TOpenQuery query(db, "select * from t -- all");
    ASSERT_TRUE(query.Sortable());
    query.SetRecNo(3);
    const TBookmark third = query.GetBookmark();
    query.SetOrderClause("order by id desc");
    query.SetOrderClause("order by no_such_column");
    EXPECT_EQ(Text(query, "id"), "2000");

    query.GotoBookmark(third);
    EXPECT_EQ(query.GetRecNo(), 1998);
    db->Execute("delete from t where id > 1000");
    query.Refresh();
    EXPECT_EQ(Text(query, "id"), "3");
    EXPECT_EQ(query.GetRecNo(), 998);
    EXPECT_FALSE(TOpenQuery(db, "select * from t order by name").Sortable());
}

TEST(Query, AnInterruptedReadIsMarkedAndCanBeTakenUpAgain)
{
    TTestDatabase db(NumberedTable(3000));
    TOpenQuery query(db, "select * from t");
    db->OnProgress = [&](QObject*, bool&) { db->Interrupt(); };
    query.SetRecNo(2500);
    EXPECT_TRUE(query.GetAborted());
    EXPECT_FALSE(query.ValidRecordCount());

    db->OnProgress = nullptr;
    query.SetRecNo(2500);
    EXPECT_EQ(Text(query, "id"), "2500");
    EXPECT_FALSE(query.GetAborted());
}

TEST(Query, PaintingDoesNotWaitForDistantRows)
{
    TTestDatabase db(NumberedTable(50'000));
    TOpenQuery query(db, "select * from t");
    query.Last();
    const TRowsOnShow rows(query);
    int ticks = 0;
    db->OnProgress = [&](QObject*, bool&) { QThread::msleep(++ticks == 10 ? 50 : 0); };
    EXPECT_EQ(rows.Model.GetRecord(40'000), nullptr);
    db->OnProgress = nullptr;
    EXPECT_TRUE(WaitUntil([&] { return rows.Cell(40'000, 0) == "40001"; }));
}

TEST(Query, RowsThatTakeLongToFindAreReadOutsidePainting)
{
    TTestDatabase db("");
    TOpenQuery query(db, Numbers(1'500'000) + "select i from n where i <= 600 or i = 1500000");
    TRowsOnShow rows(query);
    int longReads = 0;
    rows.Model.OnLongRead = [&](const std::function<void()>& read) { ++longReads, read(); };
    EXPECT_EQ(rows.Model.GetRecord(600), nullptr);
    EXPECT_TRUE(WaitUntil([&] { return rows.Cell(600, 0) == "1500000"; }));
    EXPECT_EQ(longReads, 1);
}

TEST(Query, PaintingDoesNotTakeUpASearchThatWasStopped)
{
    TTestDatabase db("");
    int ticks = 0;
    db->OnProgress = [&](QObject*, bool& goOn) { goOn = ++ticks < 100; };
    TOpenQuery query(db, Numbers(1'000'000) + "select i from n where i <= 3");
    const TRowsOnShow rows(query);
    ticks = 0;
    EXPECT_EQ(rows.Cell(2, 0), "3");
    EXPECT_EQ(ticks, 0);
}

TEST(Query, AnInterruptionHitsOnlyTheStatementThatIsRunning)
{
    TTestDatabase db(NumberedTable(3000));
    TOpenQuery idle(db, "select * from t");
    db->Interrupt();
    EXPECT_EQ(db->GetRecordCount("select * from t"), 3000);

    db->OnProgress = [&](QObject*, bool&) { db->Interrupt(); };
    EXPECT_TRUE(TOpenQuery(db, EndlessQuery).GetAborted());
    db->OnProgress = nullptr;
    EXPECT_EQ(Column(idle, "id").size(), 3000);
}

TEST(Query, WhileAnotherStatementRunsItKeepsItsRowsAndLoadsAfterwards)
{
    TTestDatabase db(NumberedTable(3000));
    TOpenQuery shown(db, "select * from t");
    TTestQuery running(db, EndlessQuery);
    db->OnProgress = [&](QObject*, bool& goOn) {
        EXPECT_THROW(shown.SetRecNo(2000), ELoadRefused);
        EXPECT_EQ(shown.ReadPage(0, 5).size(), 5U);
        goOn = false;
    };
    running.Open();
    db->OnProgress = [&](QObject*, bool& goOn) {
        EXPECT_THROW(shown.Close(), ELoadRefused);
        goOn = true;
    };
    shown.SetRecNo(2000);
    db->OnProgress = nullptr;
    EXPECT_EQ(Text(shown, "id"), "2000");
}

TEST(Query, AFailureAmongTheRowsClosesIt)
{
    TTestDatabase db(NumberedTable(1000));
    TOpenQuery overflowing(db, "select abs(-9223372036854775807 - (id = 900)) from t");
    EXPECT_THROW(overflowing.SetRecNo(950), ESQLiteException);
    EXPECT_FALSE(overflowing.GetActive());

    TOpenTable table(db, "t");
    TOpenQuery query(db, "select distinct * from t");
    db->Execute("drop table t; create table t(name, id);" + Numbers(1000) + "insert into t select i, i from n");
    for (TDataSet* shifted : std::initializer_list<TDataSet*>{&table, &query})
        EXPECT_RAISES(shifted->SetRecNo(950), EDatabaseError, "The columns have changed since the dataset was opened.");
}

TEST(Query, NeitherAFilterNorARefreshRepeatsItsWrites)
{
    for (const char* sql :
         {"insert into t values (1), (2) returning a", "insert into t values (1), (2); select a from t"}) {
        TTestDatabase db("create table t(a int)");
        TOpenQuery query(db, sql);
        query.SetFilter("[a] = 2");
        query.SetFiltered(true);
        query.Refresh();
        EXPECT_THAT(Column(query, "a"), ElementsAre("2")) << sql;
        query.SetFiltered(false);
        EXPECT_THAT(Column(query, "a"), ElementsAre("1", "2")) << sql;
        EXPECT_THAT(db.Rows("select a from t"), ElementsAre("1", "2")) << sql;
    }
}

TEST(Query, ARefreshDoesNotRunAPragmaAgain)
{
    TTestDatabase db("create table t(a)");
    TOpenQuery query(db, "pragma user_version = 5");
    db.Shell("pragma user_version = 6");
    query.Refresh();
    EXPECT_TRUE(query.GetRunsOnce());
    EXPECT_THAT(db.Shell("pragma user_version"), ElementsAre("6"));
}
