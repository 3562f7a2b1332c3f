#include "lumbra/core/dataset/BufferedEditableData.h"
#include "tests/support/Testing.h"
#include "tests/support/dataset/WindowedDataSet.h"

namespace {

constexpr qint64 RowCount = 1000;
constexpr qint64 Limit = 10;

class BufferedData : public testing::Test {
protected:
    BufferedData()
    {
        Data.Open();
        Data.Loads.clear();
    }

    qint64 Id() const { return Data.Id().GetAsLargeInt(); }

    void Rename(const QString& name)
    {
        Data.Edit();
        Data.Name().SetAsString(name);
    }

    TWindowedDataSet Data{RowCount, Limit};
};

TEST_F(BufferedData, PlacesWindowsAheadOfTheReader)
{
    for (const auto& [position, offset] : {std::pair{100, 100}, {200, 200}, {150, 145}, {100, 91}, {3, 0}, {50, 45}}) {
        ASSERT_NE(Data.Store().GetItems(position), nullptr);
        EXPECT_EQ(Data.Store().GetOffset(), offset) << position;
    }
    Data.Store().SetSmartBuffering(false);
    Data.Store().GetItems(500);
    EXPECT_EQ(Data.Store().GetOffset(), 495);
    EXPECT_RAISES(Data.Store().SetOffset(-1), Exception, "Invalid offset");
}

TEST_F(BufferedData, AWalkLoadsEachRowOnceAndLearnsTheCount)
{
    EXPECT_FALSE(Data.ValidRecordCount());
    EXPECT_EQ(ColumnOf(Data, "Id").size(), RowCount);
    EXPECT_EQ(std::ssize(Data.Loads), RowCount / Limit);
    EXPECT_EQ(Data.GetRecordCount(), RowCount);
    EXPECT_EQ(Id(), RowCount);
}

TEST_F(BufferedData, ReadingAPageMovesNeitherCursorNorWindow)
{
    const TRecordPage page = Data.ReadPage(5, 20);
    ASSERT_EQ(page.size(), 20U);
    EXPECT_EQ(Data.Id().ValueIn(*page.back()), 25);
    EXPECT_EQ(Data.ReadPage(RowCount - 3, 50).size(), 3U);

    using TLoads = std::vector<TWindowedDataSet::TLoad>;
    EXPECT_EQ(Data.Loads, (TLoads{{10, 10}, {20, 5}, {RowCount - 3, 10}}));
    EXPECT_EQ(Data.Store().GetOffset(), 0);
    EXPECT_EQ(Id(), 1);
    Data.GotoBookmark(page.back()->GetBookmark());
    EXPECT_EQ(Id(), 25);
}

TEST_F(BufferedData, ARefusedLoadKeepsWindowAndCursor)
{
    Data.BeforeLoad = [this] { Data.ReadPage(500, 1); }; // as a grid does that paints during a load
    EXPECT_THROW(Data.SetRecNo(100), ELoadRefused);
    Data.Next();
    EXPECT_EQ(Id(), 2);
    Data.BeforeLoad = nullptr;
    Data.SetRecNo(100);
    EXPECT_EQ(Id(), 100);
}

TEST_F(BufferedData, ALoadMayCloseTheDataSet)
{
    Data.BeforeLoad = [this] {
        Data.Close();
        throw EDatabaseError("malformed");
    };
    EXPECT_RAISES(Data.Last(), EDatabaseError, "malformed");
    EXPECT_RAISES(Data.Open(), EDatabaseError, "malformed");
    EXPECT_FALSE(Data.GetActive());
    Data.BeforeLoad = nullptr;
    Data.Open();
    EXPECT_EQ(Id(), 1);
}

TEST_F(BufferedData, ARefusedWriteLeavesNoTraceInTheStore)
{
    Data.Last();
    Data.Refusal = "constraint failed";
    Rename("changed");
    EXPECT_RAISES(Data.Post(), EDatabaseError, "constraint failed");
    Data.Cancel();
    EXPECT_RAISES(Data.AppendRecord({5000}), EDatabaseError, "constraint failed");
    EXPECT_RAISES(Data.Delete(), EDatabaseError, "constraint failed");

    EXPECT_EQ(Data.GetRecordCount(), RowCount);
    Data.Last();
    EXPECT_EQ(Data.Name().GetAsString(), "P1000");
}

TEST_F(BufferedData, AWriteThatWasStoredDoesNotFailBecauseRowsCannotBeReadAfterIt)
{
    const THandledFailures failures;
    int changes = 0;
    Data.AfterPost = Data.AfterDelete = [&](TDataSet*) { ++changes; };
    const std::function<void()> writes[] = {[&] { Data.Post(); }, [&] { Data.Delete(); }};
    for (const auto& write : writes) {
        Data.SetRecNo(100);
        Rename("stored");
        Data.BeforePost = Data.BeforeDelete = [&](TDataSet*) {
            Data.Store().Clear();
            Data.BeforeLoad = [] { throw ELoadRefused("locked"); };
        };
        EXPECT_NO_THROW(write());
        Data.BeforeLoad = nullptr;
        Data.Resync();
        EXPECT_EQ(Data.GetRecNo(), 100);
    }
    EXPECT_EQ(changes, 2);
    EXPECT_EQ(Id(), 101);
    EXPECT_EQ(failures.Messages(), QStringList(2, "locked"));
}

TEST_F(BufferedData, AChangedKeyIsWrittenByItsOldValue)
{
    Data.Next();
    Data.Edit();
    Data.Id().SetAsInteger(7777);
    Data.Post();
    EXPECT_EQ(Data.Table[1].Id, 7777);
    EXPECT_EQ(Id(), 7777);
}

TEST_F(BufferedData, AppendingManyRowsReadsNothingAndHoldsLittle)
{
    Data.AppendRecord({QVariant(), "first"});
    Data.Loads.clear();
    for (qint64 id = RowCount + 2; id < RowCount + 100; ++id) {
        Data.AppendRecord({QVariant(), "new"});
        ASSERT_EQ(Id(), id);
        ASSERT_EQ(Data.GetRecNo(), id);
        ASSERT_LE(Data.Store().GetWindowCount(), 2 * Limit);
    }
    EXPECT_TRUE(Data.Loads.empty());
    Data.MoveBy(-50);
    EXPECT_EQ(Id(), Data.GetRecNo());
}

TEST_F(BufferedData, TheCursorFindsANewRowWhereTheDatabasePutIt)
{
    Data.StoresAtEnd = true;
    for (const bool bulk : {false, true}) {
        Data.BulkInserts = bulk;
        Data.Last();
        Data.SetRecNo(5);
        Data.Insert();
        Data.Name().SetAsString("new");
        Data.Store().GetItems(500);
        Data.Loads.clear();
        Data.Post();
        EXPECT_EQ(Data.Name().GetAsString(), bulk ? "P5" : "new");
        EXPECT_EQ(Data.Loads.size() == 1, bulk);
    }
}

TEST_F(BufferedData, ABookmarkNeverLeadsToTheRowThatTookItsPlace)
{
    Data.StoresAtEnd = true;
    Data.Insert();
    Data.Name().SetAsString("new");
    Data.Post();
    Data.SetRecNo(3);
    const TBookmark second = Data.GetBookmark();
    Data.SetRecNo(500);
    Data.GotoBookmark(second);
    EXPECT_EQ(Id(), 2);
}

TEST_F(BufferedData, KeysThatWouldRunTogetherStayApart)
{
    Data.Close();
    Data.Table = {{1, "a戁"}, {2, "a"}};
    Data.Photos[2] = QByteArray("b\0", 2);
    Data.SetKeyFieldNames("Name;Photo");
    Data.Open();
    const TBookmark second = Data.GetBookmarkForRecNo(2);
    std::swap(Data.Table[0], Data.Table[1]);
    Data.Refresh();
    Data.GotoBookmark(second);
    EXPECT_EQ(Id(), 2);
}

TEST_F(BufferedData, RefreshLooksAtTheFormerPositionFirst)
{
    Data.SetRecNo(900);
    Data.Loads.clear();
    Data.Refresh();
    EXPECT_EQ(Id(), 900);
    EXPECT_EQ(Data.Loads.size(), 2U);

    Data.Table.erase(Data.Table.begin(), Data.Table.begin() + 500);
    Data.Refresh();
    EXPECT_EQ(Id(), 900);
}

TEST_F(BufferedData, AFilterThatTheSQLCarriesIsNeitherParsedNorCounted)
{
    Data.FiltersOnServer = true;
    Data.SetFilter("anything || SQLite understands");
    Data.SetFiltered(true);
    EXPECT_EQ(Data.Loads.size(), 1U);
    EXPECT_EQ(Id(), 1);
}

TEST_F(BufferedData, AFilterShowsNoOtherRowsAfterTheyShiftedInTheDatabase)
{
    Data.SetFilter("(Id = 1) OR (Id = 500)");
    Data.SetFiltered(true);
    Data.Table.erase(Data.Table.begin() + 20);
    EXPECT_EQ(ColumnOf(Data, "Id"), QStringList({"1", "500"}));
}

TEST_F(BufferedData, TheRowIndexFieldNumbersTheRowsThatPassAndTakesNoValue)
{
    Data.Close();
    TField& number = Data.AddField(RowIndexFieldName, ftLargeint);
    number.SetFieldKind(fkCalculated);
    Data.SetFilter("(Id = 30) OR (Id = 500) OR (Id = 999)");
    Data.SetFiltered(true);
    Data.Open();
    EXPECT_EQ(ColumnOf(Data, RowIndexFieldName), QStringList({"1", "2", "3"}));
    Data.Edit();
    number.Clear();
    EXPECT_EQ(number.GetAsVariant(), 3);
}

TEST_F(BufferedData, ClosingPostsAndReportsAPostThatFails)
{
    Rename("kept");
    Data.Close();
    Data.Open();

    const THandledFailures failures;
    Data.Refusal = "constraint failed";
    Rename("lost");
    Data.Close();
    EXPECT_EQ(failures.Messages(), QStringList{"constraint failed"});
    EXPECT_FALSE(Data.GetActive());
    EXPECT_EQ(Data.Table[0].Name, "kept");
}

TEST_F(BufferedData, AReadOnlyDataSetRefusesChanges)
{
    Rename("too late");
    Data.SetReadOnly(true);
    EXPECT_RAISES(Data.Post(), Exception, "Can not edit");
    Data.Cancel();
    Data.Refresh();
    EXPECT_RAISES(Data.Append(), EDatabaseError, "Cannot modify a read-only dataset");
    EXPECT_RAISES(Data.Store().Delete(0), EDatabaseError, "Dataset is read-only");
}

} // namespace
