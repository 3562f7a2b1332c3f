#include "platform/rtl/StringList.h"
#include "tests/support/Testing.h"

using testing::ElementsAre;

TEST(StringList, TextTakesAnyLineBreakAndGivesCrLf)
{
    TStringList list;
    list.SetText("a\nb\r\n\rc\n");
    EXPECT_EQ(list.GetText(), "a\r\nb\r\n\r\nc\r\n");
}

TEST(StringList, CommaTextSplitsAtCommasOnlyAndReadsBack)
{
    TStringList list;
    list.SetCommaText("unit price, b");
    EXPECT_THAT(list.Lines(), ElementsAre("unit price", " b"));
    for (const QStringList& lines : {QStringList{}, {""}, {"", ""}, {"a,b", "\"", "say \"x\"", ""}}) {
        list.SetCommaText(TStringList(lines).GetCommaText());
        EXPECT_EQ(list.Lines(), lines);
    }
}

TEST(StringList, ValuesAreFoundWithoutCaseAndRemovedWhenEmpty)
{
    TStringList list({"Widths=1", "Width=a=b", "plain"});
    EXPECT_EQ(list.GetValue("WIDTH"), "a=b");
    EXPECT_EQ(list.GetName(2), "");
    list.SetValue("width", "");
    list.SetValue("Height", "3");
    EXPECT_THAT(list.Lines(), ElementsAre("Widths=1", "plain", "Height=3"));
}

TEST(StringList, SortingKeepsWhatStandsBesideALineAndDropsDuplicates)
{
    TStringList list({"b", "C"});
    list.SetOwnsObjects(true);
    list.SetNumber(list.AddObject("a", new QObject), 7);
    const QPointer<QObject> owned = list.GetObject(2);
    list.SetSorted(true);
    EXPECT_EQ(list.AddObject("c", new QObject), 2);
    EXPECT_THAT(list.Lines(), ElementsAre("a", "b", "C"));
    EXPECT_EQ(list.GetNumber(list.IndexOf("A")), 7);
    EXPECT_THROW(list.Insert(0, "z"), EListError);
    list.Delete(0);
    EXPECT_TRUE(owned.isNull());
}

TEST(StringList, AnnouncesAGroupOfChangesOnce)
{
    TStringList list({"a"});
    int changes = 0;
    list.OnChange = [&](QObject*) { ++changes; };
    list.SetLines(list.Lines());
    EXPECT_EQ(changes, 1);
    list.BeginUpdate();
    list.Add("b");
    list.Assign(TStringList({"x", "y"}));
    EXPECT_EQ(changes, 1);
    list.EndUpdate();
    EXPECT_EQ(changes, 2);
    EXPECT_THAT(list.Lines(), ElementsAre("x", "y"));
}
