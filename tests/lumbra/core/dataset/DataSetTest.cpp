// What must hold over every kind of store.

#include "lumbra/core/dataset/MemDataSet.h"
#include "tests/support/Testing.h"
#include "tests/support/dataset/WindowedDataSet.h"

#include <random>

namespace {

enum class TStore { List, WholeWindow, SmallWindow, ReadOnly };

constexpr int RowCount = 12;

class EveryStore : public testing::TestWithParam<TStore> {
protected:
    void SetUp() override
    {
        auto windowed = std::make_unique<TWindowedDataSet>(RowCount, GetParam() == TStore::SmallWindow ? 3 : 100);
        windowed->SetCanModify(GetParam() != TStore::ReadOnly);
        windowed->Open();
        if (GetParam() != TStore::List) {
            Data = std::move(windowed);
            return;
        }
        Data = std::make_unique<TDLMemDataSet>();
        Data->AssignFields(windowed->GetFields());
        Data->CopyRecs(*windowed);
        Data->First();
    }

    void Filter(const QString& text)
    {
        Data->SetFilter(text);
        Data->SetFiltered(true);
    }

    int Id() const { return Data->FieldByName("Id").GetAsInteger(); }
    QString Ids() const { return ColumnOf(*Data, "Id").join(' '); }

    std::unique_ptr<TDLDataSet> Data;
};

class EditableStore : public EveryStore {};
class SortableStore : public EveryStore {};

TEST_P(EveryStore, AFilterCountsAndNumbersOnlyTheRowsThatPass)
{
    Filter(R"(([Name] LIKE 'p1_') OR ("id" = 3) OR (`Id` = 7))");
    EXPECT_EQ(Data->GetRecordCount(), 5);
    Data->Last();
    EXPECT_EQ(Id(), 12);
    Data->SetRecNo(2);
    EXPECT_EQ(Id(), 7);
    EXPECT_EQ(Data->GetRecNo(), 2);
    EXPECT_EQ(Data->GetUnfilteredRecNo(), 7);

    const TRecordPage page = Data->ReadPage(1, 10);
    ASSERT_EQ(page.size(), 4U);
    EXPECT_EQ(page[3]->GetField(Data->FieldByName("Id")), 12);
    EXPECT_EQ(Ids(), "3 7 10 11 12");

    Data->SetFiltered(false);
    EXPECT_EQ(ColumnOf(*Data, "Id").size(), RowCount);
}

TEST_P(EveryStore, AFilterIgnoresCaseOnRequest)
{
    Filter("(Name = 'p3') OR (Name IN 'p5') OR (Name BETWEEN 'p8' AND 'p9')");
    EXPECT_EQ(Ids(), "");
    Data->SetFilterOptions(foCaseInsensitive);
    EXPECT_EQ(Ids(), "3 5 8 9");
}

TEST_P(EveryStore, AHandlerSeesTheRecordUnderTestAndHasTheLastWord)
{
    Data->OnFilterRecord = [this](TDataSet*, bool& accept) { accept = accept != (Id() % 5 == 0); };
    Filter("Id > 8");
    EXPECT_EQ(Ids(), "5 9 11 12");
}

TEST_P(EveryStore, ABadFilterIsReportedOnceAndTheFormerOneStays)
{
    Filter("Id > 10");
    EXPECT_THROW(Data->SetFilter("Id > > 1"), EDatabaseError);
    EXPECT_RAISES(Data->SetFilter("Nobody = 1"), EDatabaseError, "Field 'Nobody' not found");
    EXPECT_EQ(Data->GetFilter(), "Id > 10");
    EXPECT_EQ(Ids(), "11 12");
}

TEST_P(EveryStore, SearchesAndBookmarksReachOnlyRowsThatPassTheFilter)
{
    ASSERT_TRUE(Data->Locate("Name", "P9"));
    const TBookmark ninth = Data->GetBookmark();
    const TBookmark second = Data->GetBookmarkForRecNo(2);
    EXPECT_LT(Data->CompareBookmarks(second, ninth), 0);
    EXPECT_LT(Data->CompareBookmarks({}, second), 0);

    Filter("Id > 5");
    EXPECT_FALSE(Data->Locate("Id", 2));
    EXPECT_FALSE(Data->TryGotoBookmark(second));
    EXPECT_EQ(Id(), 6);
    Data->GotoBookmark(ninth);
    EXPECT_EQ(Data->GetRecNo(), 4);
    EXPECT_EQ(Data->Lookup("[Id]", 11, "Name"), "P11");
}

TEST_P(EveryStore, DamagedBookmarksNameNoRecord)
{
    const TBookmark good = Data->GetBookmark();
    for (qsizetype size = 1; size < good.size(); ++size)
        EXPECT_FALSE(Data->BookmarkValid(good.first(size))) << size;
    for (qsizetype at = 0; at < good.size(); ++at) {
        Data->TryGotoBookmark(TBookmark(good).replace(at, 1, "\x7F"));
        EXPECT_EQ(Id(), 1) << at;
    }
}

TEST_P(EditableStore, RandomEditsUnderAFilterAgreeWithAPlainList)
{
    Filter("Name <> 'hidden'");
    QList<int> shown(RowCount);
    std::iota(shown.begin(), shown.end(), 1);
    std::mt19937 random(7);
    for (int id = 100; id < 300; ++id) {
        const qsizetype row = shown.isEmpty() ? 0 : qsizetype(random() % shown.size());
        const auto action = shown.isEmpty() ? 0 : random() % 5;
        const bool hidden = random() % 4 == 0;
        Data->SetRecNo(row + 1);
        if (action == 4) {
            Data->Delete();
            shown.removeAt(row);
            continue;
        }
        const qsizetype place = action == 0 ? shown.size() : row;
        (Data.get()->*(action == 0 ? &TDataSet::Append : action == 3 ? &TDataSet::Edit : &TDataSet::Insert))();
        Data->FieldByName("Id").SetAsInteger(id);
        Data->FieldByName("Name").SetAsString(hidden ? "hidden" : "shown");
        Data->Post();
        if (action == 3)
            shown.removeAt(row);
        if (!hidden) {
            shown.insert(place, id);
            ASSERT_EQ(Id(), id);
        }
        ASSERT_EQ(Data->GetRecordCount(), shown.size());
    }
    QStringList expected;
    for (const int id : shown)
        expected.append(QString::number(id));
    EXPECT_EQ(ColumnOf(*Data, "Id"), expected);
}

TEST_P(EditableStore, BookmarksOfASelectionOutliveDeletesAndRefreshes)
{
    QList<TBookmark> selection;
    for (const int recNo : {2, 3, 11, 7})
        selection.append(Data->GetBookmarkForRecNo(recNo));
    for (const TBookmark& bookmark : selection) {
        Data->GotoBookmark(bookmark);
        Data->Delete();
        Data->Refresh();
        EXPECT_FALSE(Data->BookmarkValid(bookmark));
    }
    EXPECT_EQ(Ids(), "1 4 5 6 8 9 10 12");
}

TEST_P(EditableStore, ACopyThatFailsHalfWayLeavesNothing)
{
    TDLMemDataSet source;
    source.AddField("Name", ftWideString);
    source.AddField("Id", ftWideString);
    EXPECT_RAISES(Data->CopyRecord(source), Exception, "Source dataset closed");
    source.Open();
    source.AppendRecord({"half", "no number"});

    EXPECT_THROW(Data->CopyRecord(source), EDatabaseError);
    EXPECT_EQ(Data->GetState(), dsBrowse);
    EXPECT_EQ(Data->GetRecordCount(), RowCount);
}

TEST_P(EditableStore, AHandlerThatClosesTheDataSetEndsTheOperation)
{
    const TBookmark first = Data->GetBookmark();
    const std::pair<TDataSetNotifyEvent*, std::function<void()>> cases[] = {
        {&Data->BeforeEdit, [&] { Data->Edit(); }},
        {&Data->BeforeInsert, [&] { Data->Append(); }},
        {&Data->BeforeDelete, [&] { Data->Delete(); }},
        {&Data->BeforeScroll, [&] { Data->GotoBookmark(first); }},
    };
    for (const auto& entry : cases) {
        Data->Open();
        Data->AppendRecord({100});
        *entry.first = [](TDataSet* dataSet) { dataSet->Close(); };
        EXPECT_RAISES(entry.second(), EDatabaseError, "Cannot perform this operation on a closed dataset");
        *entry.first = nullptr;
    }
}

TEST_P(SortableStore, SortingKeepsTheFilterAndTheBookmarks)
{
    Filter("Id > 8");
    const TBookmark ninth = Data->GetBookmark();
    Data->Sort(Data->FieldByName("Id"), Qt::DescendingOrder);
    EXPECT_EQ(Ids(), "12 11 10 9");
    if (GetParam() == TStore::ReadOnly)
        return; // its bookmarks are positions
    Data->GotoBookmark(ninth);
    Data->Delete();
    EXPECT_EQ(Ids(), "12 11 10");
}

std::string StoreName(const testing::TestParamInfo<TStore>& info)
{
    return std::array{"List", "WholeWindow", "SmallWindow", "ReadOnly"}[int(info.param)];
}

using enum TStore;
INSTANTIATE_TEST_SUITE_P(DataSet, EveryStore, testing::Values(List, WholeWindow, SmallWindow, ReadOnly), StoreName);
INSTANTIATE_TEST_SUITE_P(DataSet, EditableStore, testing::Values(List, WholeWindow, SmallWindow), StoreName);
INSTANTIATE_TEST_SUITE_P(DataSet, SortableStore, testing::Values(List, WholeWindow, ReadOnly), StoreName);

} // namespace
