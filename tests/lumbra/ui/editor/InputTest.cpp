#include "lumbra/ui/editor/input/Keyboard.h"
#include "tests/lumbra/ui/editor/EditorFixture.h"

#include <QAction>
#include <QApplication>
#include <QMimeData>
#include <QScrollBar>
#include <QTest>

namespace {

class Input : public TEditorTest {
protected:
    void MoveWithButton(QPoint point)
    {
        QMouseEvent move(QEvent::MouseMove, point, Editor.viewport()->mapToGlobal(point), Qt::NoButton, Qt::LeftButton,
                         {});
        QApplication::sendEvent(Editor.viewport(), &move);
    }

    void Select(TDisplayCoord from, TDisplayCoord to, Qt::KeyboardModifiers modifiers = {})
    {
        QTest::mousePress(Editor.viewport(), Qt::LeftButton, modifiers, PointOf(Editor, from));
        MoveWithButton(PointOf(Editor, to));
        QTest::mouseRelease(Editor.viewport(), Qt::LeftButton, modifiers, PointOf(Editor, to));
    }

    void TurnWheel(int delta, Qt::KeyboardModifiers modifiers = {})
    {
        QWheelEvent wheel({}, {}, {}, {0, delta}, Qt::NoButton, modifiers, Qt::NoScrollPhase, false);
        QApplication::sendEvent(Editor.viewport(), &wheel);
    }
};

TEST_F(Input, KeysAreUnderstoodAsQtReportsThem)
{
    Load("¦");
    QTest::keyClick(&Editor, Qt::Key_Tab);
    QTest::keyClick(&Editor, Qt::Key_Tab);
    QTest::keyClick(&Editor, Qt::Key_Backtab, Qt::ShiftModifier);
    QTest::keyClicks(&Editor, "A");
    QTest::keyClick(&Editor, Qt::Key_Enter, Qt::KeypadModifier);
    QTest::keyClick(&Editor, Qt::Key_Q, Qt::AltModifier);
    EXPECT_EQ(State(), "    A\n    ¦");

    QKeyEvent shiftedOne(QEvent::KeyPress, Qt::Key_Exclam, Qt::ControlModifier | Qt::ShiftModifier, 10, 0, 0, "!");
    QApplication::sendEvent(&Editor, &shiftedOne);
    EXPECT_EQ(Editor.GetBookMark(1), (TBufferCoord{5, 2}));
}

TEST_F(Input, BoundKeysAreKeptFromTheMenu)
{
    QStringList triggered;
    for (const char* shortcut : {"Del", "F5", "F1"}) {
        auto* action = new QAction(&Editor);
        action->setShortcut(QKeySequence(shortcut));
        QObject::connect(action, &QAction::triggered, [&, shortcut] { triggered << shortcut; });
        Editor.addAction(action);
    }
    Load("¦ab");
    for (const Qt::Key key : {Qt::Key_Delete, Qt::Key_F5, Qt::Key_F1})
        QTest::keyClick(&Editor, key);
    EXPECT_EQ(State(), "¦b");
    EXPECT_EQ(triggered, QStringList({"F5", "F1"}));
}

TEST_F(Input, SlashOnADigitKeyIsLeftToTheMenu)
{
    constexpr quint32 scanCodeOf7 = 16;
    for (const Qt::Key typed : {Qt::Key_Slash, Qt::Key_7}) {
        QKeyEvent offer(QEvent::ShortcutOverride, typed, Qt::ControlModifier | Qt::ShiftModifier, scanCodeOf7, 0, 0);
        offer.ignore();
        EXPECT_EQ(TKeyboardInput(Editor).ClaimShortcut(offer), typed == Qt::Key_7);
    }
}

TEST_F(Input, ChordsAltCodesAndInputMethodsType)
{
    Load("a¦");
    Editor.AddKey(ecUpperCase, Qt::ControlModifier | Qt::Key_K, Qt::ControlModifier | Qt::Key_U);
    QTest::keyClick(&Editor, Qt::Key_K, Qt::ControlModifier);
    QTest::keyClick(&Editor, Qt::Key_U, Qt::ControlModifier);

    for (const QString code : {"8364", "65", "55357"}) {
        for (const QChar digit : code) {
            QKeyEvent press(QEvent::KeyPress, digit.unicode(), Qt::AltModifier | Qt::KeypadModifier, digit);
            QApplication::sendEvent(&Editor, &press);
        }
        QTest::keyRelease(&Editor, Qt::Key_Alt);
    }
    QInputMethodEvent commit;
    commit.setCommitString("é");
    QApplication::sendEvent(&Editor, &commit);
    EXPECT_EQ(State(), "A€é¦");
}

TEST_F(Input, KeyHandlersCanTakeKeysAndCharactersAway)
{
    Load("¦");
    Editor.GetKbdHandler().KeyDown.Add([](QObject*, QKeyCombination& key) {
        if (key.key() == Qt::Key_A)
            key = Qt::Key_unknown;
    });
    Editor.OnKeyPress = [](QObject*, QChar& typed) { typed = typed == u'b' ? QChar() : typed.toUpper(); };
    Editor.SetWantReturns(false);
    QTest::keyClicks(&Editor, "abc\r");
    EXPECT_EQ(State(), "C¦");
}

TEST_F(Input, TheMouseSelects)
{
    Load("one two\nthree four");
    Select({2, 1}, {4, 2});
    EXPECT_EQ(State(), "o^ne two\nthr¦ee four");
    QTest::mouseClick(Editor.viewport(), Qt::LeftButton, Qt::ShiftModifier, PointOf(Editor, {30, 9}));
    EXPECT_EQ(State(), "o^ne two\nthree four¦");
    QTest::mouseClick(Editor.viewport(), Qt::RightButton, {}, PointOf(Editor, {1, 1}));
    EXPECT_TRUE(Editor.GetSelAvail());
    QTest::mouseClick(Editor.viewport(), Qt::LeftButton, {}, PointOf(Editor, {6, 1}));
    EXPECT_EQ(State(), "one t¦wo\nthree four");
    QTest::mouseDClick(Editor.viewport(), Qt::LeftButton, {}, PointOf(Editor, {6, 1}));
    EXPECT_EQ(State(), "one ^two¦\nthree four");
    Select({2, 1}, {4, 2}, Qt::AltModifier);
    EXPECT_EQ(Editor.GetSelText(), "ne\nhr");
}

TEST_F(Input, SelectingBelowTheWindowScrolls)
{
    Editor.SetText(QString("x\n").repeated(100));
    QTest::mousePress(Editor.windowHandle(), Qt::LeftButton, {}, Editor.viewport()->pos() + PointOf(Editor, {1, 1}));
    MoveWithButton({100, Editor.height() + 500});
    EXPECT_TRUE(WaitUntil([&] { return Editor.GetBlockEnd().Line == 101; }));
    EXPECT_EQ(Editor.GetBlockBegin(), (TBufferCoord{1, 1}));
    QTest::mouseRelease(Editor.windowHandle(), Qt::LeftButton);
}

TEST_F(Input, AGutterClickNamesLineAndMark)
{
    Load("a\nb");
    Editor.SetBookMark(3, {1, 2});
    std::vector<std::pair<int, int>> clicks;
    Editor.OnGutterClick = [&](QObject*, Qt::MouseButton, QPoint, int line, TSynEditMark* mark) {
        clicks.emplace_back(line, mark ? mark->GetBookmarkNumber() : -1);
    };
    for (int row = 1; row <= 3; ++row)
        QTest::mouseClick(Editor.viewport(), Qt::LeftButton, {}, {4, PointOf(Editor, {1, row}).y()});
    EXPECT_THAT(clicks, testing::ElementsAre(std::pair(1, -1), std::pair(2, 3)));
}

TEST_F(Input, WheelAndScrollBarsScroll)
{
    Editor.SetText(QString("x\n").repeated(99));
    FitTo(Editor, 20, 10);
    TurnWheel(-60);
    EXPECT_EQ(Editor.GetTopLine(), 1);
    TurnWheel(-60);
    TurnWheel(-120, Qt::ControlModifier);
    EXPECT_EQ(Editor.verticalScrollBar()->value(), 14);
    Editor.verticalScrollBar()->triggerAction(QScrollBar::SliderToMaximum);
    EXPECT_EQ(Editor.GetTopLine(), 91);
}

TEST_F(Input, DroppedTextIsMovedOrCopied)
{
    const std::tuple<const char*, TDisplayCoord, Qt::KeyboardModifiers, const char*> cases[] = {
        {"^ab¦cde", {5, 1}, {}, "cd¦ab^e"},       {"^ab¦cde", {5, 1}, Qt::ControlModifier, "abcd¦ab^e"},
        {"^ab¦cde", {3, 1}, {}, "^ab¦cde"},       {"^ab¦cde", {3, 1}, Qt::ControlModifier, "ab¦ab^cde"},
        {"a^b\r\nc¦de", {3, 2}, {}, "ad¦b\nc^e"}, {"a\nb^c¦", {1, 1}, {}, "¦c^a\nb"},
    };
    for (const auto& [before, target, modifiers, after] : cases) {
        Load(before);
        Editor.DragDrop(Editor, PointOf(Editor, target), modifiers);
        EXPECT_EQ(State(), after) << before;
        Editor.Undo();
        EXPECT_EQ(State(), before);
    }
}

TEST_F(Input, TextIsNeverMovedOutOfAReadOnlyEditor)
{
    TSynEdit source;
    ::Load(source, "^a¦b");
    Load("¦");
    source.SetReadOnly(true);
    Editor.DragDrop(source, {}, Qt::ShiftModifier);
    EXPECT_EQ(source.GetText(), "ab");
    source.SetReadOnly(false);
    Editor.DragDrop(source, {}, Qt::ShiftModifier);
    EXPECT_EQ(source.GetText(), "b");
    EXPECT_EQ(Editor.GetText(), "aa");
}

TEST_F(Input, DroppedFilesAreReportedWithTheirWholeNames)
{
    const QString name = "/" + QString("folder/").repeated(60) + "ä.sql";
    QStringList dropped;
    Editor.OnDropFiles = [&](QObject*, QPoint, const QStringList& files) { dropped = files; };
    QMimeData data;
    data.setUrls({QUrl::fromLocalFile(name), QUrl("http://localhost/x")});
    QDragEnterEvent enter({50, 5}, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, Qt::ShiftModifier);
    QDropEvent drop({50, 5}, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, Qt::ShiftModifier);
    QApplication::sendEvent(Editor.viewport(), &enter);
    QApplication::sendEvent(Editor.viewport(), &drop);
    EXPECT_EQ(dropped, QStringList{name});
    EXPECT_EQ(drop.dropAction(), Qt::CopyAction);
}

} // namespace
