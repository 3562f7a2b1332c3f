#include "platform/rtl/Streams.h"
#include "tests/lumbra/sqlite/Fixtures.h"

#include <QRandomGenerator>
#include <QThread>

namespace {

constexpr int LargeCount = 100'000;

QStringList Ids(int first, int last)
{
    QStringList ids;
    for (int id = first; id <= last; ++id)
        ids.append(QString::number(id));
    return ids;
}

/// The table t(id, name), of which one page in the middle holds nothing but rubbish.
struct TDamagedTable : TTestDatabase {
    TDamagedTable() : TTestDatabase("pragma page_size = 1024;" + NumberedTable(3000) + "create index i on t(name)")
    {
        const int page =
            Shell("select pageno from dbstat where name = 't' and pagetype = 'leaf' order by path limit 1 offset 30")
                .value(0)
                .toInt();
        Get()->Close();
        QByteArray bytes = ReadFileBytes(Path());
        WriteFileBytes(Path(), bytes.replace((page - 1) * 1024, 1024, QByteArray(1024, '\xEE')));
        Get()->Open();
        while (RaisedCode([this] { Get()->ReadValue("select name from t where id = ?", {LastReadable + 1}); }) < 0)
            ++LastReadable;
    }

    int LastReadable = 0;
};

} // namespace

TEST(Table, OrdersLimitsAndFilters)
{
    TTestDatabase db(
        "create table t(a int, b int); create index byB on t(b); insert into t values (2, 1), (1, 3), (1, 4), (3, 2)");
    TOpenTable table(db, "t");
    table.SetIndexFieldNames("a;b");
    table.SetDescFields("b");
    EXPECT_THAT(Column(table, "b"), ElementsAre("4", "3", "1", "2"));
    EXPECT_RAISES(table.GetIndexField(2), EDatabaseError, "Index field missing");
    table.SetIndexName("byB");
    table.SetOffset(1);
    EXPECT_THAT(Column(table, "b"), ElementsAre("2", "3", "4"));
    table.SetFilter("[a] = 1 or [a] = 2");
    table.SetFiltered(true);
    table.SetLimit(1);
    EXPECT_TRUE(table.GetServerFilter());
    EXPECT_THAT(Column(table, "b"), ElementsAre("3"));

    EXPECT_THROW(table.SetFilter("1; drop table t"), Exception);
    EXPECT_TRUE(db->TableExists("t"));
}

TEST(Table, ShowsItsRowIdOnRequest)
{
    TTestDatabase db("create table t(rowid text); insert into t values ('a column')");
    TOpenTable table(db, "t");
    EXPECT_FALSE(table.FieldByName("_rowid_").GetVisible());
    table.SetShowRowID(true);
    EXPECT_TRUE(table.FieldByName("_rowid_").GetVisible());
    EditRow(table, {{"rowid", "edited"}});
    EXPECT_THAT(db.Shell("select _rowid_, rowid from t"), ElementsAre("1|edited"));
}

TEST(Table, AFullTextTableWithoutContentStillOpens)
{
    TTestDatabase db("create virtual table f using fts4(body, content='')");
    db->Execute("insert into f(docid, body) values (1, 'x')");
    EXPECT_NO_THROW(TOpenTable(db, "f"));
}

TEST(Table, AsADetailShowsAndFillsInItsMastersRow)
{
    TTestDatabase db("create table m(k int); insert into m values (1), (null);"
                     "create table d(parent int, v int); insert into d values (1, 1), (1, 2), (null, 3), (2, 2)");
    TOpenTable master(db, "m");
    TDataSource source;
    source.SetDataSet(&master);
    TOpenTable detail(db, "d");
    detail.SetIndexFieldNames("parent");
    detail.SetMasterFields("k");
    detail.SetMasterSource(&source);
    detail.SetFilter("[v] = 2 or [v] > 2");
    detail.SetFiltered(true);
    AppendRow(detail, {{"v", 9}});
    EXPECT_THAT(Column(detail, "v"), ElementsAre("2", "9"));
    master.Next();
    EXPECT_THAT(Column(detail, "v"), ElementsAre("3"));
    EXPECT_THAT(db.Shell("select parent from d where v = 9"), ElementsAre("1"));

    TDataSource back;
    back.SetDataSet(&detail);
    EXPECT_RAISES(master.SetMasterSource(&back), Exception, "Circular reference");
}

TEST(Table, IsCreatedWholeOrNotAtAll)
{
    TTestDatabase db("create table taken(a)");
    TDLTable table;
    table.SetDatabase(db.Get());
    table.SetTableName("[new one]");
    table.AddField("code", ftWideString, 10).SetRequired(true);
    table.AddField("day", ftDate);
    table.SetIsWithoutRowID(true);
    const TIndexDef key{.Name = "pk", .Fields = "code", .Options = ixPrimary, .CaseInsFields = "code"};
    table.GetIndexDefs().Add(key);
    table.GetIndexDefs().Add({.Name = "taken", .Fields = "day"});
    EXPECT_THROW(table.CreateTable(), ESQLiteException);
    EXPECT_FALSE(table.GetExists() || db->GetInTransaction());

    table.GetIndexDefs().Clear();
    table.GetIndexDefs().Add(key);
    table.GetIndexDefs().Add({.Name = "i", .Fields = "day", .Options = ixUnique, .DescFields = "day"});
    table.CreateTable();
    EXPECT_THAT(db.Shell("select sql from sqlite_master where tbl_name = 'new one'"),
                ElementsAre("CREATE TABLE [new one] ([code] CHAR(10) NOT NULL, [day] DATE, CONSTRAINT [pk] "
                            "PRIMARY KEY ([code] COLLATE NOCASE)) WITHOUT ROWID",
                            "CREATE UNIQUE INDEX [i] ON [new one] ([day] DESC)"));
    table.DeleteTable();
    EXPECT_FALSE(table.GetExists());
}

TEST(Table, ADamagedPageLeavesTheRowsBeforeItReadable)
{
    for (const bool counts : {false, true}) {
        TDamagedTable db;
        ASSERT_GT(db.LastReadable, 600);
        const THandledFailures failures;
        TDLTable table;
        table.SetRecordCounting(counts);
        table.SetDatabase(db.Get());
        table.SetTableName("t");
        table.Open();
        EXPECT_EQ(Page(table, db.LastReadable - 2, 9, "id"), Ids(db.LastReadable - 1, db.LastReadable));
        table.Last();
        EXPECT_EQ(Text(table, "id"), QString::number(db.LastReadable));
        EXPECT_EQ(Column(table, "id"), Ids(1, db.LastReadable));
        EditRow(table, {{"name", "edited"}});
        table.Refresh();
        table.Last();
        EXPECT_EQ(Text(table, "name"), "edited");

        EXPECT_EQ(failures.Messages().size(), 1) << failures.Messages().join(u'\n');
        EXPECT_THROW(table.CheckReadable(), ESQLiteException) << "an export would be incomplete";
    }
}

TEST(Table, NothingAtTheEndOfALargeOneReadsItFromTheStart)
{
    const QString byKey = "create table t(id int, name text collate nocase, primary key(name, id)) without rowid;" +
                          Numbers(LargeCount) + "insert into t select i, 'same' from n;";
    for (const QString& script : {NumberedTable(LargeCount), byKey}) {
        TTestDatabase db(script);
        TOpenTable table(db, "t");
        const TBookmark first = table.GetBookmark();
        TWorkMeter work(db);
        const auto expectAt = [&](int id, const char* step) {
            EXPECT_EQ(Text(table, "id"), QString::number(id)) << step;
            // One pass over the keys alone would be 4000.
            EXPECT_LT(work.Take(), 600) << step;
        };
        table.Last();
        expectAt(LargeCount, "last");
        const TBookmark last = table.GetBookmark();
        table.MoveBy(-1000);
        expectAt(LargeCount - 1000, "back");
        table.Delete();
        table.MoveBy(-600);
        expectAt(LargeCount - 1600, "after a delete");
        AppendRow(table, {{"id", LargeCount + 1}, {"name", "same"}});
        expectAt(LargeCount + 1, "append");
        table.GotoBookmark(first);
        table.GotoBookmark(last);
        expectAt(LargeCount, "bookmark");

        db->Execute("delete from t where id = 5");
        work.Take();
        table.Refresh();
        expectAt(LargeCount, "refresh");
        db->Execute("delete from t where id = ?", {LargeCount});
        work.Take();
        table.Refresh();
        expectAt(LargeCount + 1, "refresh of a row that is gone");
    }
}

TEST(Table, DistantRowsAreComputedWithoutGapsAndOtherwiseReachedInSteps)
{
    TTestDatabase db(NumberedTable(300'000) + "create table gaps(id integer primary key);"
                                              "insert into gaps select id from t where id <> 1000");
    TOpenTable dense(db, "t");
    dense.Last();
    {
        TWorkMeter work(db);
        EXPECT_EQ(TRowsOnShow(dense).Cell(150'000, 0), "150001");
        EXPECT_LT(work.Take(), 100);
    }

    TOpenTable gaps(db, "gaps");
    gaps.Last();
    const TRowsOnShow rows(gaps);
    int ticks = 0;
    db->OnProgress = [&](QObject*, bool&) { QThread::msleep(++ticks == 10 ? 50 : 0); };
    EXPECT_EQ(rows.Model.GetRecord(150'000), nullptr);
    db->OnProgress = nullptr;
    EXPECT_TRUE(WaitUntil([&] { return rows.Cell(150'000, 0) == "150002"; }));
}

TEST(Table, ItsCountCanBeStoppedThoughSQLiteReportsNoProgressOfIt)
{
    TTestDatabase db(NumberedTable(2000) + "create view counted as select count(*) n from t");
    TOpenTable table(db, "t");
    db->OnProgress = [&](QObject*, bool& goOn) { goOn = false; };
    EXPECT_THROW(table.Last(), EAbort);
    EXPECT_FALSE(table.ValidRecordCount());
    for (const char* sql : {"select * from counted", "select 1 union all select count(*) from t"})
        EXPECT_EQ(RaisedCode([&] { db->GetValues(sql); }), SQLITE_INTERRUPT) << sql;

    db->OnProgress = [](QObject*, bool&) {};
    table.Last();
    EXPECT_EQ(table.GetRecNo(), 2000);
}

TEST(Table, AfterChangesByOthersTheWindowsNeighboursStillFitOn)
{
    TTestDatabase db(NumberedTable(LargeCount));
    TOpenTable table(db, "t");
    table.SetRecNo(90'000);
    db->ResetHandles();
    db.Shell("delete from t where id between 100 and 40000");
    table.Refresh();
    EXPECT_EQ(Text(table, "id"), "90000");
    EXPECT_EQ(Page(table, table.GetRecordIndex() - 1000, 2001, "id"), Ids(89'000, 91'000));

    // A count makes the numbers exact again.
    table.Last();
    EXPECT_EQ(Text(table, "id"), QString::number(LargeCount));
    EXPECT_EQ(table.GetRecNo(), db->GetRecordCount("select * from t"));
}

TEST(Table, AGuessedCountNeverCutsAWalkShort)
{
    TTestDatabase db("create table t(id integer primary key);" + Numbers(70'000) +
                     "insert into t select i + 3000 from n");
    TOpenTable table(db, "t");
    table.Last();
    db->Execute(Numbers(3000) + "insert into t(id) select i from n");
    table.Refresh();
    table.First();
    while (!table.Eof())
        table.MoveBy(2000);
    EXPECT_EQ(Text(table, "id"), "73000");
}

TEST(Table, RowsAreFoundByTheirBookmarksAlsoWhileTheirNumbersAreGuessed)
{
    TTestDatabase db("pragma journal_mode = wal");
    QRandomGenerator random(1);
    for (int round = 0; round < 40; ++round) {
        db->Execute("drop table if exists t;" + NumberedTable(3000));
        TOpenTable table(db, "t");
        table.Last();
        table.First();
        QStringList ids;
        QList<TBookmark> bookmarks;
        for (qint64 row = random.bounded(1500); row < 3000; row += 1 + random.bounded(1000)) {
            table.SetRecNo(row + 1);
            ids.append(Text(table, "id"));
            bookmarks.append(table.GetBookmark());
        }
        const int gone = 1 + random.bounded(3000);
        db.Shell(Format("delete from t where id = %d", gone));
        table.RunInSavepoint([&] {
            for (qsizetype row = 0; row < ids.size(); ++row) {
                ASSERT_EQ(table.TryGotoBookmark(bookmarks[row]), ids[row] != QString::number(gone))
                    << ids.join(u' ') << ": " << ids[row] << ", without " << gone;
                if (ids[row] != QString::number(gone))
                    table.Delete();
            }
        });
    }
}

TEST(Table, AWalkSeesEveryRowOnceWhileRowsBehindItGo)
{
    TTestDatabase db(NumberedTable(3000) + "begin");
    TOpenTable table(db, "t");
    QStringList seen;
    for (; !table.Eof(); table.Next()) {
        seen.append(Text(table, "id"));
        db->Execute("delete from t where id = ?", {seen.back()});
    }
    EXPECT_EQ(seen, Ids(1, 3000));
}

TEST(Table, IsScrolledAndEditedThroughAnItemModelWhileAnotherProgramWrites)
{
    TTestDatabase db("pragma journal_mode = wal;" + NumberedTable(LargeCount));
    TOpenTable table(db, "t");
    TRowsOnShow grid(table);
    table.SetRecNo(LargeCount - 1000);
    {
        TOtherProgram other(db.Path(), "pragma synchronous = off");
        other.Start(QString("delete from t where id = (select min(id) from t);\n").repeated(1000));
        for (int step = 0; step < 20; ++step) {
            table.Refresh();
            const int row = int(table.GetRecordIndex()) + 10;
            const QString id = grid.Cell(row, 0);
            ASSERT_EQ(id, QString::number(LargeCount - 990 + 10 * step));
            ASSERT_TRUE(grid.Type(row, 1, "edited " + id));
        }
    }
    EXPECT_THAT(db.Shell("select count(*), sum(name like 'edited%'), sum(name = 'edited ' || id) from t"),
                ElementsAre("99000|20|20"));
}

TEST(Table, AFilterThatWouldSelectOtherRowsThanItSaysIsRefused)
{
    TTestDatabase db("create table t(n int, day date); insert into t values (1, '2020-01-01'), (2, '2020-01-01')");
    TOpenTable table(db, "t");
    table.SetFilter("([day] = '2020-01-01') and ([n] = 2)");
    table.SetFiltered(true);
    // A date makes the dataset run the filter itself, from left to right. Nobody would bind a parameter.
    for (const char* filter : {"[day] = '2020-01-01' and [n] = 2", "[n] = ?"}) {
        EXPECT_THAT(RaisedMessage([&] { table.SetFilter(filter); }).toStdString(),
                    testing::StartsWith("Invalid filter"));
        EXPECT_THAT(Column(table, "n"), ElementsAre("2")) << filter;
    }
}

TEST(Table, AWalkAfterAnEditOfTheSortColumnSeesEveryRowOnce)
{
    TTestDatabase db(NumberedTable(1500));
    TOpenTable table(db, "t");
    table.SetIndexFieldNames("name");
    EditRow(table, {{"name", "the last"}});
    EXPECT_EQ(Text(table, "name"), "the last");
    EXPECT_EQ(Column(table, "id"), db.Rows("select id from t order by name"));
}

TEST(Table, TheBookmarkOfARowThatHasLeftTheFilterLeadsToNoOtherRow)
{
    TTestDatabase db(NumberedTable(1500));
    TOpenTable table(db, "t");
    table.SetFilterOptions(foCaseInsensitive);
    table.SetFilter("[name] <> 'HIDDEN'");
    table.SetFiltered(true);
    const TBookmark first = table.GetBookmark();
    table.Last();
    db->Execute("update t set name = 'hidden' where id = 1");
    EXPECT_FALSE(table.TryGotoBookmark(first));
    EXPECT_EQ(Text(table, "id"), "1500");
}

TEST(Table, AModelDeletesTheRowsOnShowOrNone)
{
    TTestDatabase db(NumberedTable(3000));
    TOpenTable table(db, "t");
    TRowsOnShow grid(table);
    ASSERT_EQ(grid.Cell(10, 0), "11");
    table.Last();
    db->ResetHandles();
    db.Shell("delete from t where id = 2");
    ASSERT_TRUE(grid.Model.removeRows(10, 2));

    ASSERT_EQ(grid.Cell(4, 0), "6");
    db->ResetHandles();
    db.Shell("delete from t where id = 7");
    const THandledFailures failures;
    EXPECT_FALSE(grid.Model.removeRows(4, 2));
    EXPECT_THAT(failures.Messages(), ElementsAre("Record not found"));
    EXPECT_THAT(db.Shell("select group_concat(id) from t where id < 14"), ElementsAre("1,3,4,5,6,8,9,10,13"));
}

TEST(Table, AWindowOfLargeRowsEndsAtItsBudgetAndLosesNone)
{
    constexpr int Rows = 40;
    TTestDatabase db("create table t(id integer primary key, body text);" + Numbers(Rows) +
                     "insert into t select i, hex(zeroblob(500000)) from n");
    TOpenTable table(db, "t");
    TOpenTable sorted(db, "t");
    sorted.SetOrderClause("order by id + 0");
    TOpenQuery query(db, "select * from t");
    for (TDLDataSet* rows : std::initializer_list<TDLDataSet*>{&table, &sorted, &query}) {
        EXPECT_LT(static_cast<TDLBufferedData*>(rows->GetDataSetData())->GetWindowCount(), 10);
        EXPECT_EQ(Page(*rows, 10, 25, "id"), Ids(11, 35));
        EXPECT_EQ(TRowsOnShow(*rows).Cell(12, 0), "13");
        EXPECT_EQ(Column(*rows, "id"), Ids(1, Rows));
        rows->MoveBy(-20);
        EXPECT_EQ(Text(*rows, "id"), "20");
    }
}

TEST(Table, NamesTheFieldsThatLinkItToItsMaster)
{
    TTestDatabase db("create table m(a); create table d(k int primary key, [the a]); create index i on d([the a], k)");
    TOpenTable master(db, "m");
    TDataSource source;
    source.SetDataSet(&master);
    TOpenTable detail(db, "d");
    detail.SetMasterFields("a");
    detail.SetMasterSource(&source);

    QList<TField*> masterFields;
    QList<TField*> detailFields;
    detail.GetDetailLinkFields(masterFields, detailFields);
    EXPECT_EQ(masterFields, master.GetFieldList("a"));
    EXPECT_EQ(detailFields, detail.GetFieldList("k"));
    detail.SetIndexName("i");
    detail.GetDetailLinkFields(masterFields, detailFields);
    EXPECT_EQ(detailFields, detail.GetFieldList("[the a];k"));
    EXPECT_EQ(db->FormatFieldsList(detail.GetIndexDefs().IndexByName("i").Fields), "[the a], [k]");
}
