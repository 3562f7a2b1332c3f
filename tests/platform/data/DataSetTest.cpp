#include "tests/support/Testing.h"
#include "tests/support/data/PeopleDataSet.h"

namespace {

class DataSet : public testing::Test {
protected:
    DataSet() { People.Open(); }

    TPeopleDataSet People{5};
};

TEST_F(DataSet, StopsAtBothEndsAndSaysHowFarItWent)
{
    const struct {
        qint64 Distance, Gone, Id;
        bool Bof, Eof;
    } steps[] = {
        {-1, 0, 1, true, false},  {2, 2, 3, false, false},   {2, 2, 5, false, false},
        {1, 0, 5, false, true},   {-4, -4, 1, false, false}, {std::numeric_limits<qint64>::max(), 4, 5, false, true},
        {-9, -4, 1, true, false},
    };
    for (const auto& step : steps) {
        SCOPED_TRACE(step.Distance);
        EXPECT_EQ(People.MoveBy(step.Distance), step.Gone);
        EXPECT_EQ(People.Id().GetAsLargeInt(), step.Id);
        EXPECT_EQ(People.Bof(), step.Bof);
        EXPECT_EQ(People.Eof(), step.Eof);
    }
    People.SetRecNo(6);
    EXPECT_EQ(People.GetRecNo(), 1);
}

TEST_F(DataSet, InsertsBeforeTheCurrentRecordAndAppendsAfterTheLast)
{
    People.SetRecNo(2);
    People.Insert();
    People.Id().SetAsInteger(20);
    People.Post();
    EXPECT_EQ(People.GetRecNo(), 2);
    People.AppendRecord({60, "last"});
    EXPECT_EQ(People.GetRecNo(), 7);
    EXPECT_EQ(ColumnOf(People, "Id"), QStringList({"1", "20", "2", "3", "4", "5", "60"}));
}

TEST_F(DataSet, MovingPostsAChangedRecordAndDropsAnUntouchedNewOne)
{
    People.OnNewRecord = [this](TDataSet*) { People.Name().SetAsString("default"); };
    People.Insert();
    People.Next();
    People.Edit();
    People.Name().SetAsString("changed");
    EXPECT_EQ(People.Name().GetOldValue(), "P2");
    EXPECT_EQ(ColumnOf(People, "Name"), QStringList({"P1", "changed", "P3", "P4", "P5"}));

    People.Append();
    EXPECT_EQ(People.MoveBy(-2), -2);
    EXPECT_EQ(People.Id().GetAsInteger(), 4);
}

TEST_F(DataSet, ARefusedPostKeepsWhatWasEnteredUntilItIsCancelled)
{
    People.Refusal = "no";
    People.Edit();
    People.Name().SetAsString("new");
    EXPECT_RAISES(People.Next(), EDatabaseError, "no");
    EXPECT_EQ(People.GetState(), dsEdit);
    EXPECT_EQ(People.Name().GetAsString(), "new");

    People.Cancel();
    EXPECT_EQ(People.Name().GetAsString(), "P1");
    EXPECT_RAISES(People.AppendRecord({6}), EDatabaseError, "no");
    EXPECT_EQ(People.GetState(), dsBrowse);
    EXPECT_EQ(People.People, MakePeople(5));
}

TEST_F(DataSet, AnErrorHandlerCanRetryOrAbort)
{
    People.Refusal = "locked";
    People.OnDeleteError = [](TDataSet*, const Exception&, TDataAction& action) { action = daAbort; };
    EXPECT_THROW(People.Delete(), EAbort);
    People.OnDeleteError = [this](TDataSet*, const Exception&, TDataAction& action) {
        People.Refusal.clear();
        action = daRetry;
    };
    People.Delete();
    EXPECT_EQ(People.GetRecordCount(), 4);
}

TEST_F(DataSet, DeletingGoesToTheNextRecordOrTheLastUntilNoneIsLeft)
{
    People.SetRecNo(4);
    for (const int id : {5, 3, 2, 1}) {
        People.Delete();
        EXPECT_EQ(People.Id().GetAsInteger(), id);
    }
    People.Delete();
    EXPECT_TRUE(People.IsEmpty() && People.Bof() && People.Eof() && People.Id().IsNull());
    EXPECT_RAISES(People.Delete(), EDatabaseError, "Cannot perform this operation on an empty dataset");
    People.Edit();
    EXPECT_EQ(People.GetState(), dsInsert);
}

TEST_F(DataSet, RefusesWhatItsStateDoesNotAllow)
{
    EXPECT_RAISES(People.Name().SetAsString("x"), EDatabaseError, "Dataset not in edit or insert mode");
    EXPECT_RAISES(People.Post(), EDatabaseError, "Dataset not in edit or insert mode");
    EXPECT_RAISES(People.AddField("x", ftFloat), EDatabaseError, "Cannot perform this operation on an open dataset");
    People.Close();
    EXPECT_RAISES(People.First(), EDatabaseError, "Cannot perform this operation on a closed dataset");
    EXPECT_RAISES(People.Name(), EDatabaseError, "Field 'Name' not found");
}

TEST_F(DataSet, FiresEventsAroundEachStep)
{
    QStringList heard;
    const std::pair<TDataSetNotifyEvent&, const char*> events[] = {
        {People.BeforeInsert, "<insert"}, {People.AfterInsert, "insert>"},  {People.OnNewRecord, "new"},
        {People.BeforePost, "<post"},     {People.AfterPost, "post>"},      {People.BeforeScroll, "<scroll"},
        {People.AfterScroll, "scroll>"},  {People.BeforeDelete, "<delete"}, {People.AfterDelete, "delete>"},
    };
    for (const auto& event : events)
        event.first = [&heard, name = event.second](TDataSet*) { heard.append(name); };

    People.AppendRecord({6});
    People.Delete();
    EXPECT_EQ(heard.join(' '), "<insert <scroll new insert> scroll> <post post> <delete <scroll delete> scroll>");
}

TEST_F(DataSet, LocatesByTheTypeOfTheKey)
{
    People.People[3].Name = std::nullopt;
    const struct {
        const char* Fields;
        QVariant Key;
        TLocateOptions Options;
        int Id; // 1, where the cursor starts, when nothing is found
    } cases[] = {
        {"Id", 3, {}, 3},
        {"Id", 3.0F, {}, 3},
        {"Id", "3", {}, 3},
        {"Name", 3, {}, 1},
        {"Name", "p3", {}, 1},
        {"Name", "p3", loCaseInsensitive, 3},
        {"Id;Name", QVariantList{2, "P"}, loPartialKey, 2},
        {"Id;Name", QVariantList{4, QVariant()}, {}, 4},
        {"Id;Name", QVariantList{3, QVariant()}, {}, 1},
        {"Id;Name", 3, {}, 1},
    };
    for (const auto& search : cases) {
        SCOPED_TRACE(testing::PrintToString(search.Key));
        People.First();
        EXPECT_EQ(People.Locate(search.Fields, search.Key, search.Options), search.Id != 1);
        EXPECT_EQ(People.Id().GetAsInteger(), search.Id);
    }
    EXPECT_EQ(People.Lookup("Id", 5, "Name;Id"), QVariant(QVariantList{"P5", 5}));
    EXPECT_EQ(People.Lookup("Id", 6, "Name"), QVariant());
}

TEST_F(DataSet, ABookmarkFollowsItsRecordUntilThatIsDeleted)
{
    People.SetRecNo(3);
    const TBookmark third = People.GetBookmark();
    People.First();
    People.Delete();
    People.GotoBookmark(third);
    EXPECT_EQ(People.Name().GetAsString(), "P3");
    People.Delete();
    EXPECT_FALSE(People.BookmarkValid(third));
    EXPECT_RAISES(People.GotoBookmark(third), EBookmarkError, "Bookmark not found");
}

TEST_F(DataSet, CalculatesFieldsForTheCursorForPagesAndWhileEditing)
{
    People.Close();
    People.AddField("Id", ftLargeint);
    People.AddField("Name", ftWideString);
    TField& twice = People.AddField("Twice", ftLargeint);
    twice.SetFieldKind(fkCalculated);
    People.OnCalcFields = [&](TDataSet*) {
        if (People.Id().GetAsInteger() != 2)
            twice.SetAsInteger(2 * People.Id().GetAsInteger());
    };
    People.Open();
    EXPECT_EQ(ColumnOf(People, "Twice"), QStringList({"2", "", "6", "8", "10"}));

    People.Edit();
    People.Id().SetAsInteger(21);
    const TRecordPage page = People.ReadPage(3, 10);
    ASSERT_EQ(page.size(), 2U);
    EXPECT_EQ(twice.ValueIn(*page[1]), 10);
    EXPECT_EQ(twice.GetAsInteger(), 42);
}

} // namespace
