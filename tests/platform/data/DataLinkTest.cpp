#include "tests/support/Testing.h"
#include "tests/support/data/PeopleDataSet.h"

#include <random>

namespace {

class TRecordingLink : public TDataLink {
public:
    explicit TRecordingLink(TDataSource& source) { SetDataSource(&source); }

    /// The ids of the rows that the link holds.
    QList<qint64> Window()
    {
        QList<qint64> ids;
        const int active = GetActiveRecord();
        for (int i = 0; i < GetRecordCount(); ++i) {
            SetActiveRecord(i);
            ids.append(GetDataSet()->FieldByName("Id").GetAsLargeInt());
        }
        SetActiveRecord(active);
        return ids;
    }

    QList<TDataEvent> Events;
    std::function<void()> OnEvent;

protected:
    void DataEvent(TDataEvent event, TField*) override
    {
        Events.append(event);
        if (const auto handler = OnEvent)
            handler();
    }
};

class DataLink : public testing::Test {
protected:
    DataLink()
    {
        People.Open();
        Source.SetDataSet(&People);
    }

    TPeopleDataSet People{20};
    TDataSource Source;
    TRecordingLink Link{Source};
};

TEST_F(DataLink, HearsOneChangeWhenTheOutermostDisablingEnds)
{
    People.DisableControls();
    People.DisableControls();
    People.Delete();
    People.EnableControls();
    People.Last();
    EXPECT_EQ(Link.Events, QList<TDataEvent>({deDisabledStateChange}));
    People.EnableControls();
    EXPECT_EQ(Link.Events, QList<TDataEvent>({deDisabledStateChange, deDisabledStateChange, deDataSetChange}));
}

TEST_F(DataLink, LetsGoOfRecordsAndFieldsWhenTheDataSetReopensBehindItsBack)
{
    {
        const TControlsDisabled disabled(People);
        People.Close();
        People.Open();
    }
    EXPECT_EQ(Link.Events,
              QList<TDataEvent>({deDisabledStateChange, deReleaseRecords, deDisabledStateChange, deLayoutChange}));
}

TEST_F(DataLink, ASourceAttachedWhileControlsAreDisabledLearnsTheStateAfterwards)
{
    TDataSource late;
    {
        const TControlsDisabled disabled(People);
        People.Edit();
        late.SetDataSet(&People);
        People.Post();
    }
    EXPECT_EQ(late.GetState(), dsBrowse);
}

TEST_F(DataLink, WindowsOfAnySizeHoldNeighboursOfTheCurrentRow)
{
    TRecordingLink wide(Source);
    wide.SetBufferCount(6);
    Link.SetBufferCount(3);
    std::mt19937 random(1);
    for (int step = 0; step < 300; ++step) {
        const auto choice = random() % 10;
        if (choice == 0)
            People.Insert();
        else if (choice == 1)
            People.Append();
        else if (choice == 2)
            People.SetRecNo(1 + random() % 20);
        else
            People.MoveBy(choice < 8 ? qint64(random() % 3) - 1 : qint64(random() % 17) - 8);

        for (TRecordingLink* link : {&Link, &wide}) {
            QList<qint64> ids = link->Window();
            ASSERT_EQ(ids.size(), link->GetBufferCount());
            ASSERT_EQ(ids[link->GetActiveRecord()], People.Id().GetAsLargeInt());
            ids.removeOne(0); // a row being inserted
            ASSERT_TRUE(std::ranges::is_sorted(ids));
            ASSERT_EQ(ids.last() - ids.first() + 1, ids.size());
        }
    }
}

TEST_F(DataLink, ScrollsItsWindowOnlyWhenTheCursorLeavesIt)
{
    Link.SetBufferCount(3);
    People.MoveBy(2);
    EXPECT_EQ(Link.Window(), QList<qint64>({1, 2, 3}));
    People.Next();
    People.MoveBy(-2);
    EXPECT_EQ(Link.Window(), QList<qint64>({2, 3, 4}));
}

TEST_F(DataLink, SurvivesTheEndOfLinksSourcesAndDataSets)
{
    auto people = std::make_unique<TPeopleDataSet>(3);
    auto source = std::make_unique<TDataSource>();
    people->Open();
    source->SetDataSet(people.get());
    auto first = std::make_unique<TRecordingLink>(*source);
    auto second = std::make_unique<TRecordingLink>(*source);
    TRecordingLink third(*source);
    first->OnEvent = [&] {
        second.reset();
        first.reset();
    };
    people->Next();
    EXPECT_TRUE(third.Events.contains(deDataSetScroll));

    people.reset();
    EXPECT_FALSE(third.GetActive());
    EXPECT_EQ(source->GetDataSet(), nullptr);
    source.reset();
    EXPECT_EQ(third.GetDataSource(), nullptr);
}

TEST_F(DataLink, ADetailFollowsItsMasterAndPostsBeforeThatMoves)
{
    TPeopleDataSet detail(1);
    detail.MasterLink.SetDataSource(&Source);
    detail.MasterLink.SetFieldNames("Id");
    detail.Open();
    QStringList heard;
    detail.MasterLink.OnMasterChange = [&](QObject*) { heard.append(detail.MasterLink.GetFields()[0]->GetAsString()); };
    detail.MasterLink.OnMasterDisable = [&](QObject*) { heard.append("gone"); };

    detail.Edit();
    detail.Name().SetAsString("typed");
    People.Next();
    EXPECT_EQ(detail.People[0].Name, "typed");
    People.Close();
    EXPECT_EQ(heard, QStringList({"2", "gone"}));
}

TEST_F(DataLink, MasterLinksRefuseCircles)
{
    TPeopleDataSet detail;
    TDataSource detailSource;
    detail.MasterLink.SetDataSource(&Source);
    detailSource.SetDataSet(&detail);

    EXPECT_RAISES(People.MasterLink.SetDataSource(&Source), EDatabaseError, "Circular reference");
    EXPECT_RAISES(People.MasterLink.SetDataSource(&detailSource), EDatabaseError, "Circular reference");
    EXPECT_RAISES(Source.SetDataSet(&detail), EDatabaseError, "Circular reference");
}

} // namespace
