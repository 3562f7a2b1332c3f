#include "lumbra/views/tree/MetadataAdapter.h"
#include "tests/support/program/TestProgram.h"

#include <QTest>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// "a(b c)" for an expanded node a with the children b and c.
QString Outline(const QTreeWidgetItem& parent)
{
    QStringList texts;
    for (int index = 0; index < parent.childCount(); ++index) {
        const QTreeWidgetItem& node = *parent.child(index);
        texts.append(node.text(0) + (node.isExpanded() ? '(' + Outline(node) + ')' : QString()));
    }
    return texts.join(u' ');
}

struct ObjectTree : testing::Test {
    QString Shown() const { return Outline(*Program.Tree().invisibleRootItem()); }

    QTreeWidgetItem& Node(const QString& text) const
    {
        return *Program.Tree().findItems(text, Qt::MatchRecursive).at(0);
    }

    void Click(const QString& text, Qt::KeyboardModifiers modifiers = {}) const
    {
        const TObjectTree& tree = Program.Tree();
        QTest::mouseClick(tree.viewport(), Qt::LeftButton, modifiers, tree.visualItemRect(&Node(text)).center());
        ProcessEvents();
    }

    QStringList Selected() const
    {
        QStringList names;
        for (QObject* item : Program.Main().GetSelection()->Objects())
            names.append(Adapter().GetText(item));
        return names;
    }

    TTreeViewAdapterSQLiteMetadata& Adapter() const
    {
        return *CheckedCast<TTreeViewAdapterSQLiteMetadata>(Program.Main().GetTreeViewAdapter());
    }

    TTestProgram Program;
    const QString File = Program.OpenNew("create table b(x int); create index i on b(x); create table [c,d](y);"
                                         "create view a as select 1; create virtual table r using rtree(id, p, q)");
};

} // namespace

TEST_F(ObjectTree, GroupsAndDetailsFollowTheOptions)
{
    EXPECT_EQ(Shown(), "test(b c,d r a)");
    Program.Select("b");
    Program.Settings().SetShowShadowTables(true);
    EXPECT_EQ(Shown(), "test(b c,d r a r_node r_parent r_rowid)");

    Program.Settings().SetGroupObjectsByType(true);
    Program.Settings().SetShowObjectDetails(true);
    EXPECT_THAT(Selected(), ElementsAre("b"));
    for (const char* text : {"b", "Columns", "Indexes"})
        Node(text).setExpanded(true);
    EXPECT_EQ(Shown(), "test(Tables(b(Columns([x]: int) Indexes(i) Triggers) c,d) Virtual Tables Views Shadow Tables)");
}

TEST_F(ObjectTree, NodesStayWithTheirObjectsWhenAnotherProgramChangesTheSchema)
{
    Program.Settings().SetShowObjectDetails(true);
    Click("b");
    Click("c,d", Qt::ControlModifier);
    Node("c,d").setExpanded(true);
    RunShell(File, "drop table b; create table aa(z); create table ab(z); create table z(z);");
    EXPECT_TRUE(WaitUntil([&] { return Shown() == "test(aa ab c,d(Columns Indexes Triggers) z r a)"; })) << Shown();
    EXPECT_THAT(Selected(), ElementsAre("c,d"));
    EXPECT_EQ(Adapter().GetText(Program.Main().GetCurrentObject()), "c,d");
}

TEST_F(ObjectTree, ANodeThatIsNoLongerHighlightedIsNotSelected)
{
    Click("b");
    EXPECT_THAT(Selected(), ElementsAre("b"));
    Click("b", Qt::ControlModifier);
    EXPECT_THAT(Selected(), IsEmpty());
}

TEST_F(ObjectTree, TheTableOnShowIsHighlightedAfterAMoveWithCtrlToo)
{
    Click("b");
    PressKey(Program.Form(), Qt::Key_End, Qt::ControlModifier);
    ProcessEvents();
    EXPECT_EQ(Selected(), QStringList{Program.Tree().currentItem()->text(0)});
    EXPECT_NE(Selected(), QStringList{"b"});
}

TEST_F(ObjectTree, ClosingADatabaseMovesToItsNeighbour)
{
    Program.OpenNew("create table e(x)", "second.db");
    Click("e");
    Program.Trigger("acFileClose");
    EXPECT_EQ(Shown(), "test(b c,d r a)");
    EXPECT_THAT(Selected(), ElementsAre("test"));
    Program.Trigger("acFileCloseAll");
    EXPECT_EQ(Shown(), "");
    EXPECT_THAT(Selected(), IsEmpty());
}

TEST_F(ObjectTree, ShowsCountsUntilTheirObjectGoesOrTheyAreSwitchedOff)
{
    Program.Settings().SetShowRecordCounts(true);
    Adapter().RecordCount(nullptr, "test", "b", 5'000'000'000);
    EXPECT_EQ(Program.Tree().topLevelItem(0)->child(0)->text(0), "b (5000000000)");
    Program.RunSQL("drop table b");
    ASSERT_TRUE(WaitUntil([&] { return !Shown().contains(u'b'); }));
    ProcessEvents();
    Program.RunSQL("create table b(x)");
    ASSERT_TRUE(WaitUntil([&] { return Shown().contains(u'b'); }));
    EXPECT_FALSE(Shown().contains("5000000000"));

    Adapter().RecordCount(nullptr, "test", "a", 1);
    Program.Settings().SetShowRecordCounts(false);
    EXPECT_EQ(Shown(), "test(b c,d r a)");
}

TEST_F(ObjectTree, ComesBackAsItWasLeft)
{
    Program.Settings().SetGroupObjectsByType(true);
    Program.Settings().SetShowObjectDetails(true);
    for (const char* text : {"Tables", "c,d", "Views"})
        Node(text).setExpanded(true);
    Click("a");
    Program.Tree().SetWidth(150);
    const QString before = Shown();

    Program.Restart();
    EXPECT_EQ(Shown(), before);
    EXPECT_EQ(Adapter().GetText(Program.Main().GetCurrentObject()), "a");
    EXPECT_EQ(Program.Tree().width(), 150);
}
