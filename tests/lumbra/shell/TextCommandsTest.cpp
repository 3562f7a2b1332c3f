#include "lumbra/shell/commands/FindDialog.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/editor/SynMemo.h"
#include "tests/lumbra/shell/ShellFixture.h"

#include <QApplication>

using TextCommands = TShellFixture;

TEST_F(TextCommands, CommentingWalksDownAndIsUndoneInOneStep)
{
    Start();
    TZentSynMemo editor;
    editor.SetText("select 1\n-- two\nthree");
    Main->SetActiveControl(&editor);
    Execute("acCommentText");
    Execute("acCommentText");
    EXPECT_EQ(editor.GetText(), "--select 1\n two\nthree");
    EXPECT_EQ(editor.GetCaretXY(), (TBufferCoord{1, 3}));

    editor.SetCaretAndSelection({2, 3}, {2, 2}, {2, 3});
    Execute("acCommentText");
    EXPECT_EQ(editor.GetSelText(), "-- two\n--three");
    editor.Undo();
    EXPECT_EQ(editor.GetText(), "--select 1\n two\nthree");
    EXPECT_EQ(editor.GetSelText(), "two\nt");

    editor.SelectAll();
    Execute("acCommentText");
    EXPECT_EQ(editor.GetText(), "select 1\n two\nthree");
}

TEST_F(TextCommands, CommentingWholeLinesLeavesTheNextOneAlone)
{
    Start();
    TZentSynMemo editor;
    editor.SetText("--select 1;\n--delete from t;");
    editor.SetCaretAndSelection({1, 2}, {1, 1}, {1, 2});
    Main->SetActiveControl(&editor);
    for (const char* firstLine : {"select 1;", "--select 1;"}) {
        Execute("acCommentText");
        EXPECT_EQ(editor.GetText(), firstLine + QString("\n--delete from t;"));
    }
}

TEST_F(TextCommands, AReadOnlyTextIsCopiedButNeverChanged)
{
    Start();
    TZentSynMemo editor;
    TZentRichEdit memo;
    editor.SetText("stored");
    editor.SetReadOnly(true);
    memo.SetText("shown");
    memo.setReadOnly(true);
    for (QWidget* control : std::initializer_list<QWidget*>{&memo, &editor}) {
        Main->SetActiveControl(control);
        for (const char* action : {"acSelectAllText", "acCopyText", "acDeleteText", "acCommentText", "acClearText"})
            Execute(action);
    }
    EXPECT_EQ(editor.GetText() + memo.GetText(), "storedshown");

    memo.setReadOnly(false);
    Main->SetActiveControl(&memo);
    Execute("acPasteText");
    EXPECT_EQ(memo.GetText(), "stored");
}

TEST_F(TextCommands, FontsStayBetweenFourAndThirtyPoints)
{
    Start();
    Settings.GetEditorFont()->SetSize(29);
    Settings.GetMenuFont()->SetSize(4);
    Execute("acDecreaseFontSize");
    EXPECT_EQ(Settings.GetMenuFont()->GetSize(), 4);
    for (int step = 0; step < 3; ++step)
        Execute("acIncreaseFontSize");
    EXPECT_EQ(Settings.GetEditorFont()->GetSize(), 30);
    EXPECT_EQ(Settings.GetMenuFont()->GetSize(), 7);
}

TEST_F(TextCommands, FindGoesToTheControlThatHasTheFocus)
{
    Start();
    TZentSynMemo editor;
    editor.SetText("a cat, a cat");
    Main->SetActiveControl(&editor);
    TDialogDriver user({Typing("cat"), Pressing("OK")});
    Execute("acFind");
    Execute("acFindNext");
    EXPECT_EQ(editor.GetSelStart(), 9);
    Execute("acFindPrev");
    EXPECT_EQ(editor.GetSelStart(), 2);

    TZentRichEdit memo;
    memo.SetText("a dog, a Dog");
    Main->SetActiveControl(&memo);
    EXPECT_FALSE(Action("acFindNext").GetEnabled());
    Execute("acFind");
    TFindDialog* dialog = nullptr;
    ASSERT_TRUE(WaitUntil([&] { return (dialog = qobject_cast<TFindDialog*>(QApplication::activeWindow())); }));
    dialog->findChild<QLineEdit*>()->setText("dog");
    PressKey(*dialog, Qt::Key_Return);
    Execute("acFindNext");
    EXPECT_EQ(memo.textCursor().selectedText(), "Dog");
    Execute("acFindNext");
    EXPECT_EQ(user.Texts().last(), "Text not found");
}
