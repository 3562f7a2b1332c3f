#include "tests/lumbra/ui/editor/EditorFixture.h"

#include <QTest>

namespace {

using History = TEditorTest;

TEST_F(History, LikeChangesAreUndoneTogetherUntilTheCaretIsMoved)
{
    Load("¦");
    Type("ab");
    Do({ecLeft, ecRight});
    Type("cd");
    QTest::mouseClick(Editor.viewport(), Qt::LeftButton, {}, PointOf(Editor, {5, 1}));
    Type("ef");
    Do({ecDeleteLastChar, ecDeleteLastChar, ecDeleteLastChar});
    for (const char* expected : {"abcdef¦", "abcd¦", "ab¦", "¦"}) {
        Editor.Undo();
        EXPECT_EQ(State(), expected);
    }
    Do({ecRedo, ecRedo});
    EXPECT_EQ(State(), "abcd¦");
    Editor.SetOption(eoGroupUndo, false);
    Do({ecUndo});
    EXPECT_EQ(State(), "abc¦");
    Type("x");
    EXPECT_FALSE(Editor.CanRedo());
}

TEST_F(History, UndoBringsTheReplacedSelectionBack)
{
    Load("a¦b\nc^d");
    Editor.SetSelText("1\r\n2");
    Type("x");
    Do({ecUndo});
    EXPECT_EQ(State(), "a1\r\n2¦d");
    Do({ecUndo});
    EXPECT_EQ(State(), "a¦b\nc^d");
}

TEST_F(History, TheLimitCountsWhatOneUndoTakesBack)
{
    const QString text = QString("x\n").repeated(1100);
    Editor.SetText(text);
    Do({ecSelectAll, ecBlockIndent, ecUndo});
    EXPECT_EQ(Editor.GetText(), text);
    EXPECT_FALSE(Editor.GetModified());

    Load("^keep me¦");
    Type(QString(1100, u'x'));
    while (Editor.CanUndo())
        Do({ecUndo});
    EXPECT_EQ(Editor.GetText(), "keep me");

    Editor.SetMaxUndo(2);
    Load("¦");
    for (const QString run : {"ab", "cd", "ef"}) {
        Type(run);
        Editor.GetDocument().GetUndoList().AddGroupBreak();
    }
    Do({ecUndo, ecRedo, ecUndo, ecUndo, ecUndo});
    EXPECT_EQ(State(), "ab¦");
    EXPECT_TRUE(Editor.GetModified());
}

TEST_F(History, ModifiedFollowsTheSavedState)
{
    Load("¦");
    Type("a");
    Editor.SetModified(false);
    Type("b");
    Do({ecUndo});
    EXPECT_EQ(State(), "a¦");
    EXPECT_FALSE(Editor.GetModified());
    Do({ecUndo});
    Type("c");
    EXPECT_TRUE(Editor.GetModified());
}

TEST_F(History, AChangeThatIsNotRecordedEndsIt)
{
    Load("¦");
    Type("abc");
    Editor.LockUndo();
    Editor.ReplaceText({1, 1}, {3, 1}, "");
    Editor.UnlockUndo();
    EXPECT_FALSE(Editor.CanUndo());
    EXPECT_TRUE(Editor.GetModified());
}

TEST_F(History, BreaksThatMeetByAnEditStayTwo)
{
    Load("a\r^b¦\nc");
    Do({ecDeleteChar, ecSelectAll, ecDeleteChar, ecUndo, ecUndo});
    EXPECT_EQ(State(), "a\r^b¦\nc");
}

TEST_F(History, OnChangeFiresOnceForEachCommandThatChangedTheText)
{
    QStringList seen;
    Editor.OnChange = [&](QObject*) { seen << State(); };
    Load("  a¦");
    Do({ecDeleteChar, ecLineBreak, ecUndo, ecRedo, ecLeft, ecClearAll});
    EXPECT_EQ(seen, QStringList({"  a\n  ¦", "  a¦", "  a\n  ¦", "¦"}));
}

TEST_F(History, StatusChangesAreCollectedUntilTheUpdateEnds)
{
    Load("a¦\nb");
    Editor.OnStatusChange = [](QObject*, TSynStatusChanges) {};
    Editor.Update([] {});
    std::vector<int> reports;
    Editor.OnStatusChange = [&](QObject*, TSynStatusChanges changes) { reports.push_back(changes); };
    Editor.Update([&] { Do({ecDown, ecDeleteLastChar, ecToggleMode}); });
    EXPECT_THAT(reports, testing::ElementsAre(int(scCaretX | scCaretY | scSelection | scModified | scInsertMode)));
}

TEST_F(History, IndexesArePositionsInTheText)
{
    Load("a\r\nb\nc\rd");
    Editor.SetSelStart(3);
    Editor.SetSelLength(4);
    EXPECT_EQ(State(), "a\r\n¦b\nc\r^d");
    EXPECT_EQ(Editor.GetText().mid(Editor.GetSelStart(), Editor.GetSelLength()), Editor.GetSelText());
    Editor.SetSelLength(-3);
    EXPECT_EQ(State(), "¦a\r\n^b\nc\rd");
    EXPECT_EQ(Editor.CharIndexToRowCol(2), (TBufferCoord{2, 1}));
    EXPECT_EQ(Editor.CharIndexToRowCol(9), (TBufferCoord{1, 5}));
}

TEST_F(History, SelectAllReachesBeyondTheScrollWidth)
{
    Editor.SetOptions(DefaultEditorOptions);
    Editor.SetText(QString(5000, u'x'));
    Editor.SelectAll();
    EXPECT_EQ(Editor.GetSelLength(), 5000);
}

TEST_F(History, BookmarksStayWithTheirLinesAlsoAtUndo)
{
    Load("1\n2\n^3\n4\n5\n¦6\n7");
    Editor.SetBookMark(0, {1, 2});
    Editor.SetBookMark(1, {1, 4});
    Editor.SetBookMark(2, {1, 7});
    const auto lineOf = [&](int number) { return Editor.GetBookMark(number)->Line; };
    Do({ecCut});
    EXPECT_EQ(std::tuple(lineOf(0), lineOf(1), lineOf(2)), std::tuple(2, 3, 4));
    Do({ecUndo, ecGotoMarker2});
    EXPECT_EQ(Editor.GetCaretY(), 7);
    Do({ecSetMarker0, ecSetMarker2});
    EXPECT_EQ(lineOf(0), 7);
    EXPECT_FALSE(Editor.IsBookmark(2));
}

TEST_F(History, EditorsOfOneDocumentFollowEachOther)
{
    Load("own");
    auto first = std::make_unique<TSynEdit>();
    first->SetText("a\nb");
    Editor.SetLinesPointer(*first);
    Editor.SetBookMark(1, {1, 2});
    Editor.SetCaretXY({2, 2});
    int changes = 0;
    Editor.OnChange = [&](QObject*) { ++changes; };

    first->CommandProcessor({ecLineBreak});
    EXPECT_EQ(Editor.GetBookMark(1)->Line, 3);
    first->ClearAll();
    EXPECT_EQ(State(), "¦");
    Editor.Undo();
    EXPECT_EQ(first->GetText(), "\na\nb");
    EXPECT_EQ(changes, 3);
    first.reset();
    EXPECT_EQ(State(), "¦own");
}

TEST_F(History, AFailingHandlerLeavesTheEditorUsable)
{
    Load("¦");
    Editor.OnChange = [](QObject*) { throw Exception("No"); };
    const THandledFailures failures;
    QTest::keyClicks(&Editor, "ab");
    EXPECT_EQ(failures.Messages(), QStringList({"No", "No"}));
    EXPECT_EQ(State(), "ab¦");
    EXPECT_EQ(Editor.GetPaintLock(), 0);
}

} // namespace
