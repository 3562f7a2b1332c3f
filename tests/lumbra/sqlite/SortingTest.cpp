// Tables in another order than their own, and large ones behind a filter that the dataset runs itself.

#include "tests/lumbra/sqlite/Fixtures.h"

namespace {

constexpr int RowCount = 20'000;

QString ShuffledTable(const QString& key, const QString& options = {})
{
    return Format("create table t(id %s primary key, v int, day date) %s; %s insert into t "
                  "select i, i * 7919 %% %d, date('2020-01-01', (i %% 400) || ' days') from n;",
                  key, options, Numbers(RowCount), RowCount);
}

const QString TableScripts[] = {ShuffledTable("integer"), ShuffledTable("text", "without rowid")};

} // namespace

TEST(Sorting, HappensOnceHoweverTheRowsAreThenBrowsedAndEdited)
{
    for (const QString& script : TableScripts) {
        TTestDatabase db(script);
        TOpenTable table(db, "t");
        TWorkMeter work(db);
        table.SetOrderClause("order by v desc");
        const int oneSort = work.Take();

        table.Last();
        EXPECT_EQ(Text(table, "v"), "0");
        const TBookmark last = table.GetBookmark();
        table.MoveBy(-700);
        EditRow(table, {{"v", RowCount}});
        table.Next();
        table.Delete();
        table.Insert();
        Post(table, {{"id", 0}, {"v", -1}});
        table.First();
        EXPECT_EQ(Text(table, "v"), QString::number(RowCount));
        table.GotoBookmark(last);
        table.RefreshInPlace();
        EXPECT_EQ(Text(table, "v"), "0");
        EXPECT_LT(work.Take(), oneSort / 2) << script;

        EXPECT_EQ(Column(table, "id"), db.Shell("select id from t order by v desc")) << script;
    }
}

TEST(Sorting, ThatIsStoppedLeavesTheFormerOrder)
{
    TTestDatabase db(TableScripts[0]);
    TOpenTable table(db, "t");
    table.SetOrderClause("order by id desc");
    int calls = 0;
    db->OnProgress = [&](QObject*, bool& goOn) { goOn = ++calls != 100; };
    EXPECT_THROW(table.SetOrderClause("order by v"), EAbort);
    EXPECT_EQ(table.GetOrderClause(), "order by id desc");
    EXPECT_THAT(Page(table, 1000, 1, "id"), ElementsAre("19000"));

    table.SetOrderClause({});
    calls = 0;
    EXPECT_THROW(table.SetIndexFieldNames("v"), EAbort);
    EXPECT_EQ(table.GetIndexFieldNames(), "");
    EXPECT_EQ(Text(table, "id"), "1");
    db->OnProgress = nullptr;
}

TEST(Sorting, ByAnIndexReadsOnlyTheKeysThatAreNeeded)
{
    TTestDatabase db(NumberedTable(100'000));
    TOpenTable table(db, "t");
    table.SetOrderClause("order by id desc");
    EXPECT_FALSE(table.ValidRecordCount());
    table.SetRecNo(90'000);
    EXPECT_EQ(Text(table, "id"), "10001");
    table.Last();
    EXPECT_EQ(Text(table, "id"), "1");
}

TEST(Sorting, RowsThatOthersHaveDeletedDropOutAndTheCursorKeepsItsRow)
{
    TTestDatabase db(TableScripts[0]);
    TOpenTable table(db, "t");
    table.SetOrderClause("order by v");
    table.SetRecNo(5001);
    db.Shell("delete from t where v in (1, 2)");

    EXPECT_THAT(Page(table, 0, 3, "v"), ElementsAre("0", "3", "4"));
    ASSERT_TRUE(WaitUntil([&] { return table.GetRecNo() == 4999; }));
    EXPECT_EQ(Text(table, "v"), "5000");
    EXPECT_EQ(table.GetRecordCount(), RowCount - 2);
}

TEST(Sorting, AKeyThatComesBackShowsOnce)
{
    TTestDatabase db(TableScripts[0]);
    TOpenTable table(db, "t");
    table.SetOrderClause("order by v");
    db.Shell("delete from t where id = 7");
    table.Insert();
    Post(table, {{"id", 7}, {"v", -1}});
    EXPECT_EQ(Column(table, "id"), db.Shell("select id from t order by v"));
}

TEST(Sorting, TheModelWritesToTheRowOnShowThoughRowsHaveMoved)
{
    TTestDatabase db("create table t(id integer primary key, v int, note text);" + Numbers(3000) +
                     "insert into t select i, i, null from n");
    TOpenTable table(db, "t");
    table.SetOrderClause("order by v");
    TRowsOnShow grid(table);
    ASSERT_TRUE(grid.Type(3, 1, "9999"));
    ASSERT_EQ(grid.Cell(10, 0), "11");
    table.First();
    table.Last();
    ASSERT_TRUE(grid.Type(10, 2, "edited " + grid.Cell(10, 0)));
    EXPECT_THAT(db.Shell("select note = 'edited ' || id from t where note notnull"), ElementsAre("1"));
}

TEST(Filtering, OnADateFindsItsRowsInAnyOrderAndSource)
{
    const QString expected = "select id from t where day = '2020-03-01' order by ";
    for (const QString& script : TableScripts) {
        TTestDatabase db(script);
        TOpenTable table(db, "t");
        TOpenQuery query(db, "select * from t order by v desc");
        for (TDLDataSet* rows : std::initializer_list<TDLDataSet*>{&table, &query}) {
            rows->SetFilter("[day] = '2020-03-01'");
            rows->SetFiltered(true);
        }
        EXPECT_EQ(Column(table, "id"), db.Shell(expected + "id"));
        table.SetOrderClause("order by v");
        EXPECT_EQ(Page(table, 0, 128, "id"), db.Shell(expected + "v"));
        EXPECT_EQ(Column(query, "id"), db.Shell(expected + "v desc"));
    }
}

TEST(Filtering, MovingOnFindsTheRowThatWasOnShowThoughTheEditedOneStandsElsewhereByNow)
{
    TTestDatabase db("create table t(k int, day date, s int, primary key(s, k desc)) without rowid;" + Numbers(5000) +
                     "insert into t select i, date('2020-01-01', (i % 2) || ' days'), 1 from n");
    TOpenTable table(db, "t");
    TOpenQuery query(db, "select * from t order by k desc");
    int key = 5000;
    for (TDLDataSet* rows : std::initializer_list<TDLDataSet*>{&table, &query}) {
        rows->SetFilter("[day] = '2020-01-01'");
        rows->SetFiltered(true);
        EXPECT_EQ(Text(*rows, "k"), QString::number(key));
        rows->Edit();
        rows->FieldByName("k").SetAsInteger(-key);
        rows->MoveBy(700);
        EXPECT_EQ(Text(*rows, "k"), QString::number(key - 1400));
        key -= 2;
    }
}

TEST(Filtering, TheRowOnShowIsWrittenThoughASearchHasMetTheDeletionsOfOthers)
{
    for (const bool deletes : {true, false}) {
        TTestDatabase db(TableScripts[0]);
        TOpenTable table(db, "t");
        table.SetOrderClause("order by v");
        table.SetFilter("[day] = '2020-03-01'");
        table.SetFiltered(true);
        table.Last();
        const QString last = Text(table, "id");
        db.Shell("delete from t where v < 1000");
        EXPECT_FALSE(table.Locate("id", -1));
        EXPECT_EQ(Text(table, "id"), last);

        deletes ? table.Delete() : EditRow(table, {{"day", "2021-01-01"}});
        const QStringList left = db.Shell("select id from t where day = '2020-03-01' order by v");
        EXPECT_FALSE(left.contains(last));
        // An edited row stays on show until then.
        table.First();
        EXPECT_EQ(Page(table, 0, RowCount, "id"), left);
    }
}
