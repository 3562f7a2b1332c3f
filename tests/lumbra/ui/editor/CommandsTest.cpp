#include "tests/lumbra/ui/editor/EditorFixture.h"

#include "lumbra/ui/editor/commands/Clipboard.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>

namespace {

struct TCase {
    const char* Before;
    std::vector<TCommandCall> Commands;
    const char* After;
    /// Those that differ from the options of an SQL editor.
    TSynEditorOptions Toggled = {};
    TSynSelectionMode Mode = smNormal;
};

const TCommandCall TypeX{ecChar, u'x'};

class Commands : public TEditorTest {
protected:
    /// Also checks that Undo and Redo lead to the same texts again.
    void Check(std::initializer_list<TCase> cases)
    {
        for (const TCase& row : cases) {
            SCOPED_TRACE(row.Before);
            Editor.SetOptions(SqlOptions ^ row.Toggled);
            Editor.SetInsertMode(true);
            Load(row.Before, row.Mode);
            const QString original = Editor.GetText();
            for (const TCommandCall& call : row.Commands)
                Editor.CommandProcessor(call);
            EXPECT_EQ(State(), row.After);

            const QString result = Editor.GetText();
            EXPECT_EQ(Editor.GetModified(), result != original);
            while (Editor.CanUndo())
                Editor.Undo();
            EXPECT_EQ(Editor.GetText(), original);
            while (Editor.CanRedo())
                Editor.Redo();
            EXPECT_EQ(Editor.GetText(), result);
        }
    }
};

TEST_F(Commands, MoveTheCaret)
{
    Check({
        {"ab\n¦c", {{ecLeft}}, "ab¦\nc"},
        {"ab\n¦c", {{ecLeft}}, "ab\n¦c", eoScrollPastEol},
        {"ab¦\nc", {{ecRight}}, "ab\n¦c"},
        {"ab¦\nc", {{ecRight}}, "ab·¦\nc", eoScrollPastEol},
        {"a😀¦b", {{ecLeft}}, "a¦😀b"},
        {"a¦😀b", {{ecSelRight}}, "a^😀¦b"},
        {"abc¦d\na\nabcd", {{ecDown}, {ecDown}}, "abcd\na\nabc¦d"},
        {"abc¦d\na\nabcd", {{ecDown}, {ecDown}}, "abcd\na\na¦bcd", eoKeepCaretX},
        {"\ta\nab¦cde", {{ecUp}}, "¦\ta\nabcde"},
        {"  a¦b", {{ecLineStart}}, "  ¦ab"},
        {"  ¦ab", {{ecLineStart}}, "¦  ab"},
        {"¦  ab", {{ecLineStart}}, "  ¦ab"},
        {"¦ab  ", {{ecLineEnd}}, "ab¦  "},
        {"ab¦  ", {{ecLineEnd}}, "ab  ¦"},
        {"¦größe, b", {{ecWordRight}}, "größe, ¦b"},
        {"a¦\n  b", {{ecWordRight}}, "a\n  ¦b"},
        {"a_b, ¦c", {{ecWordLeft}}, "¦a_b, c"},
        {"a\n  ¦b", {{ecWordLeft}}, "a¦\n  b"},
        {"a^b¦c\nd", {{ecSelEditorBottom}}, "a^bc\nd¦"},
        {"a^b¦c", {{ecSelLeft}, {ecSelLeft}}, "¦a^bc"},
        {"x grö¦ße y", {{ecSelWord}}, "x ^größe¦ y"},
        {"¦(a ')' /* ) */\n(b)) c)", {{ecMatchBracket}}, "(a ')' /* ) */\n(b)¦) c)"},
        {"[a\n<b¦>", {{ecMatchBracket}}, "[a\n¦<b>"},
        {"a¦b", {{ecSelRight}}, "ab¦", eoNoSelection},
    });
}

TEST_F(Commands, Type)
{
    Check({
        {"a^b¦c", {TypeX}, "ax¦c"},
        {"a¦😀c", {{ecOverwriteMode}, TypeX}, "ax¦c"},
        {"a¦bcd", {{ecToggleMode}, {ecImeStr, {}, "😀y"}}, "a😀y¦d"},
        {"a¦\nb", {{ecOverwriteMode}, TypeX}, "ax¦\nb"},
        {"a··¦", {TypeX}, "a  x¦", eoScrollPastEol},
        {"·········¦", {TypeX}, "\t\t x¦", eoScrollPastEol | eoTabsToSpaces},
        {"a¦", {{ecChar, u' '}}, "a·¦", eoTrimTrailingSpaces},
        {"a¦", {{ecChar, u' '}, TypeX}, "a x¦", eoTrimTrailingSpaces},
        {"a¦", {{ecChar, QChar(7)}, {ecChar, QChar(127)}, {ecChar, QChar(0xD83D)}}, "a¦"},
    });
}

TEST_F(Commands, BreakLines)
{
    Check({
        {"a¦", {{ecLineBreak}}, "a\n¦"},
        {"a\r\nb¦", {{ecLineBreak}}, "a\r\nb\r\n¦"},
        {"^a\r\nb¦", {{ecLineBreak}}, "\r\n¦"},
        {"  a¦b", {{ecLineBreak}}, "  a\n  ¦b"},
        {"  a¦b", {{ecLineBreak}}, "  a\n¦b", eoAutoIndent},
        {"  a¦b", {{ecInsertLine}}, "  a¦\n  b"},
        {"¦  a", {{ecLineBreak}}, "\n¦  a"},
        {"\t\tselect a¦", {{ecLineBreak}}, "\t\tselect a\n        ¦"},
        {"\t\tselect a¦", {{ecLineBreak}}, "\t\tselect a\n\t\t¦", eoTabsToSpaces},
        {"  a\n¦", {{ecLineBreak}}, "  a\n\n··¦", eoScrollPastEol},
        {"a  ¦b", {{ecLineBreak}}, "a\n¦b", eoTrimTrailingSpaces},
    });
}

TEST_F(Commands, Delete)
{
    Check({
        {"a😀¦", {{ecDeleteLastChar}}, "a¦"},
        {"a\r\n¦b", {{ecDeleteLastChar}}, "a¦b"},
        {"¦a", {{ecDeleteLastChar}}, "¦a"},
        {"  a\n    ¦b", {{ecDeleteLastChar}}, "  a\n  ¦b"},
        {"  a\n      ¦b", {{ecDeleteLastChar}}, "  a\n    ¦b", eoSmartTabDelete},
        {"ab···¦", {{ecDeleteLastChar}}, "ab¦", eoScrollPastEol},
        {"  a\n·····¦", {{ecDeleteLastChar}}, "  a\n··¦", eoScrollPastEol},
        {"¦😀a", {{ecDeleteChar}}, "¦a"},
        {"a¦", {{ecDeleteChar}}, "a¦"},
        {"a··¦\nb", {{ecDeleteChar}}, "a  ¦b", eoScrollPastEol},
        {"a¦bc  d", {{ecDeleteWord}}, "a¦d"},
        {"a¦, d", {{ecDeleteWord}}, "a¦d"},
        {"a¦\n  d", {{ecDeleteWord}}, "a¦d"},
        {"a bc ¦d", {{ecDeleteLastWord}}, "a ¦d"},
        {"ab¦cd\ne", {{ecDeleteBOL}, {ecDeleteEOL}}, "¦\ne"},
        {"a\nb¦b\nc", {{ecDeleteLine}}, "a\n¦c"},
        {"a\nb¦b", {{ecDeleteLine}, {ecDeleteLine}}, "a\n¦"},
        {"a\nb¦", {{ecClearAll}}, "¦"},
    });
}

TEST_F(Commands, IndentWithTabAndShiftTab)
{
    Check({
        {"a¦", {{ecTab}}, "a   ¦"},
        {"a¦", {{ecTab}}, "a\t¦", eoTabsToSpaces},
        {"select a\nb¦", {{ecTab}}, "select a\nb      ¦"},
        {"select a\n¦", {{ecTab}}, "select a\n\t   ¦", eoTabsToSpaces},
        {"a^b¦c", {{ecTab}}, "a   ¦c"},
        {"select a\nfrom t ¦b", {{ecShiftTab}}, "select a\nfrom t¦b"},
        {"select a\nfrom t¦", {{ecShiftTab}}, "select a\nfrom t¦"},
        {"a bcde f\n       ¦x", {{ecShiftTab}}, "a bcde f\n  ¦x"},
        {"      ¦x", {{ecShiftTab}}, "    ¦x"},
        {"a^a\nb\n¦c", {{ecTab}}, "    a^a\n    b\n¦c"},
        {"^ab¦", {{ecTab}, {ecTab}}, "^        ab¦"},
        {"a¦a\nb^b", {{ecBlockIndent}}, "\ta¦a\n\tb^b", eoTabsToSpaces},
        {" ^     a\n \t b\nc\n  d¦", {{ecShiftTab}}, "^  a\n b\nc\nd¦"},
        {"a^bc\nde¦f", {{ecBlockIndent}}, "a    ^bc\nd    e¦f", {}, smColumn},
    });
}

TEST_F(Commands, ChangeCaseLetterByLetter)
{
    Check({
        {"a grö¦ße b", {{ecUpperCase}}, "a GRÖ¦ßE b"},
        {"ABC ¦", {{ecTitleCase}}, "Abc ¦"},
        {"a^ß𐐨\r\nb¦c", {{ecUpperCaseBlock}}, "a^ß𐐀\r\nB¦c"},
        {"¦aB", {{ecToggleCaseBlock}, {ecToggleCaseBlock}}, "Ab¦"},
        {"A^BC\nD\nEF¦G", {{ecLowerCaseBlock}}, "A^bC\nD\nEf¦G", {}, smColumn},
    });
}

TEST_F(Commands, CutAndPasteBlocks)
{
    Check({
        {"\t^ab\n1234a¦b", {{ecCut}}, "\t¦b\n1234b", {}, smColumn},
        {"a^bc\n\nde¦f", {{ecCut}}, "a¦c\n\ndf", {}, smColumn},
        {"^1\n2¦\n\tb\nabcde",
         {{ecCopy}, {ecGotoXY, {}, TBufferCoord{2, 3}}, {ecPaste}},
         "1\n2\n\t1b\nabcd2¦e",
         {},
         smColumn},
        {"^a\r\nb¦c", {{ecCopy}, {ecNormalSelect}, {ecEditorBottom}, {ecPaste}}, "a\r\nbca\r\n  b¦", {}, smColumn},
        {"¦ab\ncd\nef", {{ecSelDown}, {ecSelDown}, {ecSelRight}, {ecCut}}, "¦b\nd\nf", {}, smColumn},
        {"a\nb^b\nc¦c\nd", {{ecCut}}, "a\n¦d", {}, smLine},
        {"a\nb^b\nc¦c", {{ecCut}}, "a\n¦", {}, smLine},
        {"^a¦\nbb", {{ecCopy}, {ecNormalSelect}, {ecEditorBottom}, {ecPaste}}, "a\na\n¦bb", {}, smLine},
        {"long line\nb¦", {{ecSelectAll}, {ecCut}}, "¦", {}, smColumn},
    });
}

TEST_F(Commands, TheClipboardGetsLfTextAndTheBlockWithItsMode)
{
    Editor.SetOption(eoTrimTrailingSpaces, true);
    Load("a^ü\r\n\r\nabc¦", smColumn);
    EXPECT_EQ(Editor.GetSelText(), "ü\r\n\r\nbc");
    Do({ecCopy});
    const QMimeData* data = QGuiApplication::clipboard()->mimeData();
    EXPECT_EQ(data->text(), "ü \n  \nbc");
    EXPECT_EQ(data->data("SynEdit Control Block Type"), QByteArray("\2ü \r\n  \r\nbc") + '\0');
}

TEST_F(Commands, PastedTextTakesTheBreaksOfItsPlaceAndIgnoresAnUnknownMode)
{
    auto* data = new QMimeData;
    data->setText("1\n2\r3");
    data->setData(BlockClipboardFormat, "\7");
    QGuiApplication::clipboard()->setMimeData(data);
    Check({{"a¦b\r\nc", {{ecPaste}}, "a1\r\n2\r\n3¦b\r\nc"}, {"^a\r\nb¦", {{ecPaste}}, "1\r\n2\r\n3¦"}});
}

TEST_F(Commands, NoneChangesAReadOnlyText)
{
    Load("  ^a b\n  c¦ d");
    Do({ecCopy, ecBlockIndent});
    const QString before = State();
    Editor.SetReadOnly(true);
    for (int command = ecDeleteLastChar; command < ecUserFirst; ++command)
        Editor.CommandProcessor({TSynEditorCommand(command), u'x', "x"});
    Editor.ClearSelection();
    Editor.ClearAll();
    Editor.CutToClipboard();
    Editor.PasteFromClipboard();
    EXPECT_EQ(State(), before);
    EXPECT_FALSE(Editor.CanUndo() || Editor.CanPaste());
}

TEST_F(Commands, HandlersSeeChangeAndCancelThem)
{
    QStringList log;
    Editor.OnProcessCommand = [](QObject*, TCommandCall& call) { call.Char = call.Char.toUpper(); };
    Editor.RegisterCommandHandler([&](QObject*, TCommandPhase phase, TCommandCall& call, bool& handled) {
        if (call.Command == ecChar)
            log << (phase == TCommandPhase::Before ? "before " : "after ") + QString(call.Char);
        handled = call.Char == u'B';
    });
    Load(" ¦");
    Type("ab");
    Do({ecLineBreak});
    EXPECT_EQ(State(), " A\n ¦");
    EXPECT_EQ(log.join(','), "before A,after A,before B,before  ,after  ");
}

TEST_F(Commands, AWrappedColumnBlockIsCutRowByRow)
{
    Editor.SetWordWrap(true);
    Load("a^bcde fghij\nk\nlmn¦o", smColumn);
    FitTo(Editor, 8, 10);
    Do({ecCut});
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "bc\ngh\n  \nmn");
    EXPECT_EQ(State(), "a¦de fij\nk\nlo");
}

TEST_F(Commands, TheCaretWalksThroughWrappedRows)
{
    Editor.SetWordWrap(true);
    Load("¦aaa bbbbb ccc\nd");
    FitTo(Editor, 8, 10);
    ASSERT_EQ(Editor.GetDisplayLineCount(), 4);
    const std::tuple<TSynEditorCommand, int, TDisplayCoord> steps[] = {
        {ecLineEnd, 5, {5, 1}}, {ecRight, 5, {1, 2}},      {ecLeft, 5, {5, 1}},       {ecDown, 9, {5, 2}},
        {ecDown, 14, {4, 3}},   {ecLineStart, 11, {1, 3}}, {ecPageBottom, 1, {1, 4}},
    };
    for (const auto& [command, character, cell] : steps) {
        Do({command});
        EXPECT_EQ(Editor.GetCaretX(), character) << command;
        EXPECT_EQ(Editor.GetDisplayXY(), cell) << command;
    }
}

} // namespace
