#include "lumbra/shell/log/LogViewModel.h"

#include "tests/lumbra/shell/ShellFixture.h"

namespace {

class Log : public TShellFixture {
protected:
    QString Shown(const QString& field) { return Rows.FieldByName(field).GetDisplayText(); }

    TLumbraLogViewModel Model;
    TDataSet& Rows = *Model.GetDataSet();
};

TEST_F(Log, RecordsWhatRunsAndWhatIsRefusedInDatabasesThatOpenLater)
{
    Start();
    Model.SetMetadataList(&Databases());
    Open(MakeFile("shop.db"));
    Model.Clear(nullptr);

    const QString insert = "insert into t values ('" + QString(20'000, u'x') + "')";
    Database().Execute(insert);
    EXPECT_THROW(Database().Execute("select nonsense"), ESQLiteException);
    ASSERT_TRUE(WaitUntil([&] { return !Rows.ControlsDisabled(); }));

    EXPECT_EQ(QStringList({Shown("Alias"), Shown("SQL"), Shown("ErrorCode"), Shown("TotalTime")}),
              QStringList({"shop", "select nonsense", "1", ""}));
    Rows.First();
    EXPECT_EQ(QStringList({Shown("ID"), Shown("Delta"), Shown("SQL"), Shown("ErrorCode")}),
              QStringList({"1", "00:00:00.000", insert.left(300), ""}));
    EXPECT_TRUE(Rows.FieldByName("SQL").GetAsString() == insert.left(10'000) + "(...)");
    EXPECT_EQ(Shown("Stack").count(u'|'), 1);
}

TEST_F(Log, TheTimeForWhichAQueryIsLeftOpenDoesNotCount)
{
    Start();
    Open(MakeFile("shop.db"));
    Model.SetMetadataList(&Databases());
    const QString sql = "select 1 union all select 2";
    const std::unique_ptr<TSQLHandle> query = Database().PrepareSQL(sql);
    QElapsedTimer open;
    open.start();
    Database().ReadRows(*query, [] { return false; });

    ASSERT_TRUE(WaitUntil([&] { return !query->IsActive() && Rows.Locate("SQL", sql); }));
    // It is reset after a second at the earliest; both clocks count whole milliseconds.
    EXPECT_LE(Rows.FieldByName("TotalTime").GetAsLargeInt(), open.elapsed() - 1000 + 2);
}

TEST_F(Log, TheOlderHalfGoesWhenItIsFull)
{
    for (int row = 0; row < 20'000; ++row)
        Model.Add(nullptr, "select 1", 1, -1, 0);
    ASSERT_TRUE(WaitUntil([&] { return !Rows.ControlsDisabled(); }));

    EXPECT_EQ(Shown("ID"), "20000");
    EXPECT_EQ(Rows.GetRecordCount(), 10'000);
    Model.Clear(nullptr);
    EXPECT_TRUE(Rows.IsEmpty());
}

} // namespace
