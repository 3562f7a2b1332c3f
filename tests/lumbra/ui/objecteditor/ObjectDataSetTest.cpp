#include "tests/lumbra/ui/objecteditor/Samples.h"

#include "lumbra/schema/items/SQLiteParts.h"
#include "lumbra/ui/objecteditor/ObjectDataSet.h"

namespace {

class ObjectDataSet : public testing::Test {
protected:
    ObjectDataSet()
    {
        for (const char* name : {"a", "b", "c"})
            People->Add(std::make_unique<TPerson>(name));
        DataSet.SetItems(People.get());
        DataSet.Open();
    }

    /// "1a 2b 3c"
    QString Rows()
    {
        QStringList rows;
        for (const auto& record : DataSet.ReadPage(0, 100))
            rows.append(Text(*record, "RecNo") + Text(*record, "Name"));
        return rows.join(u' ');
    }

    QString Text(const TRecordBuffer& record, const QString& field) const
    {
        return DataSet.FieldByName(field).TextIn(record, TTextForm::Edit);
    }

    TField& Field(const QString& name) const { return DataSet.FieldByName(name); }

    std::unique_ptr<TZentObjectList<TPerson>> People = std::make_unique<TZentObjectList<TPerson>>();
    TDLObjectDataSet DataSet;
};

} // namespace

TEST_F(ObjectDataSet, PostsAndDeletesReachTheList)
{
    DataSet.Next();
    DataSet.Insert();
    EXPECT_EQ(Field("Age").GetAsInteger(), 18);
    Field("Name").SetAsString("new");
    Field("Age").SetAsInteger(500);
    Field("Pitch").SetAsString("fpFixed");
    DataSet.Post();
    EXPECT_EQ(DataSet.GetCurrent(), (*People)[1]);
    EXPECT_EQ((*People)[1]->GetPitch(), fpFixed);
    EXPECT_EQ(Field("Age").GetAsInteger(), 120);

    DataSet.Edit();
    Field("Pitch").SetAsString("");
    Field("Name").SetAsString("bad");
    EXPECT_RAISES(DataSet.Post(), Exception, "Bad name");
    Field("Name").SetAsString("good");
    DataSet.Post();
    EXPECT_EQ(Field("Pitch").GetAsString(), "fpFixed");

    DataSet.First();
    DataSet.Delete();
    EXPECT_EQ(Rows(), "1good 2b 3c");
    EXPECT_EQ(People->Count(), 3);
}

TEST_F(ObjectDataSet, RecordsFollowTheListWhileCursorAndBookmarksStayWithTheirObjects)
{
    TPerson* b = (*People)[1];
    const TBookmark first = DataSet.GetBookmark();
    DataSet.Next();
    const std::pair<std::function<void()>, const char*> Steps[] = {
        {[&] { b->SetName("B"); }, "1a 2B 3c"},
        {[&] { People->Add(std::make_unique<TPerson>("d")); }, "1a 2B 3c 4d"},
        {[&] { DataSet.Exchange(1, 3); }, "1c 2B 3a 4d"},
        {[&] { People->Remove((*People)[0]); }, "1B 2a 3d"},
        {[&] {
             People->Update([&] {
                 People->Delete(2);
                 People->Insert(0, new TPerson("e"));
             });
         },
         "1e 2B 3a"},
    };
    for (const auto& [change, rows] : Steps) {
        change();
        EXPECT_EQ(Rows(), rows);
        EXPECT_EQ(DataSet.GetCurrent(), b);
        EXPECT_EQ(Field("Name").GetAsString(), "B");
    }
    DataSet.GotoBookmark(first);
    EXPECT_EQ(Field("Name").GetAsString(), "a");
}

TEST_F(ObjectDataSet, ChangesDuringAnEditShowAtItsEnd)
{
    TPerson* c = (*People)[2];
    DataSet.Last();
    DataSet.Edit();
    Field("Name").SetAsString("edited");
    People->Remove((*People)[0]);
    c->SetAge(50);
    DataSet.Post();
    EXPECT_EQ(Rows(), "1b 2edited");
    EXPECT_EQ(c->GetAge(), 50);

    DataSet.Edit();
    People->Exchange(0, 1);
    DataSet.Cancel();
    EXPECT_EQ(Rows(), "1edited 2b");

    DataSet.Edit();
    People->Remove(c);
    EXPECT_FALSE(DataSet.IsEditing());
    EXPECT_EQ(Rows(), "1b");
}

TEST_F(ObjectDataSet, ItemsOfAListThatDoesNotOwnThemAreFollowedToo)
{
    TZentObjectList<TPerson> borrowed(TOwnership::RefersOnly);
    borrowed.Add((*People)[1]);
    EXPECT_RAISES(DataSet.SetItems(&borrowed), EDatabaseError, "Cannot perform this operation on an open dataset");
    DataSet.Close();
    DataSet.SetItems(&borrowed);
    DataSet.Open();
    (*People)[1]->SetName("x");
    EXPECT_EQ(Field("Name").GetAsString(), "x");
}

TEST_F(ObjectDataSet, UnderAFilterRecordsStillMeanTheirOwnObjects)
{
    DataSet.SetFilter("Name <> 'a'");
    DataSet.SetFiltered(true);
    DataSet.Delete();
    EXPECT_EQ(Rows(), "2c");
    (*People)[0]->SetName("x");
    EXPECT_EQ(Rows(), "1x 2c");
    EXPECT_EQ(DataSet.GetCurrent(), (*People)[1]);
}

TEST_F(ObjectDataSet, OnlyTheEditedCellIsWritten)
{
    TSQLiteIndexInfo index;
    auto* entry = index.GetIndexFields()->Add(std::make_unique<TSQLiteIndexFieldInfo>());
    entry->SetExpression("a + 1");
    TDLObjectDataSet entries;
    entries.SetItems(index.GetIndexFields());
    entries.Open();
    entries.Edit();
    entries.FieldByName("FieldName").SetAsString("b");
    EXPECT_EQ(static_cast<TCloneableItem&>(*entries.CloneEditedObject()).GetOwner(), &index);
    entries.Post();
    EXPECT_EQ(entry->GetFieldName(), "b");
    EXPECT_EQ(entries.FieldByName("Expression").GetAsString(), "");
}

TEST_F(ObjectDataSet, ColumnsTakeTheirTitlesFromTheViewModel)
{
    DataSet.ApplyColumnAttributes(std::make_shared<TTestContext>([](TObjectViewModel& model) {
        model.Add("name", "ColumnTitle=Person");
        model.Add("Age", "ColumnVisible=False");
    }));
    EXPECT_EQ(Field("Name").GetDisplayLabel(), "Person");
    for (const TField* field : DataSet.GetFields())
        EXPECT_EQ(field->GetVisible(), field == &Field("Name")) << field->GetFieldName();
    EXPECT_EQ(Rows(), "1a 2b 3c");
}

TEST_F(ObjectDataSet, ColumnsStandInTheOrderOfTheViewModel)
{
    DataSet.ApplyColumnAttributes(std::make_shared<TTestContext>([](TObjectViewModel& model) {
        for (const char* name : {"Age", "Unknown", "Name"})
            model.Add(name, "");
    }));
    EXPECT_EQ(Field("Age").GetIndex(), 0);
    EXPECT_EQ(Field("Name").GetIndex(), 1);
    EXPECT_EQ(Rows(), "1a 2b 3c");
}

TEST_F(ObjectDataSet, ClosesWhenItsListEnds)
{
    DataSet.Edit();
    People.reset();
    EXPECT_FALSE(DataSet.GetActive());
    EXPECT_RAISES(DataSet.Open(), Exception, "Unassigned Items property of TDLObjectDataSet");
}
