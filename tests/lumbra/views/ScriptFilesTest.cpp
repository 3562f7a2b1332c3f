#include "platform/rtl/Streams.h"
#include "tests/support/program/TestProgram.h"

#include <QApplication>
#include <QFileInfo>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

QStringList Texts(const TTestProgram& program)
{
    QStringList texts;
    for (const TLumbraSQLViewModel* tab : program.Tabs<TLumbraSQLViewModel>())
        texts.append(tab->GetSQL());
    return texts;
}

void Drop(const TTestProgram& program, const QString& file)
{
    program.ScriptView().OnDropFile(nullptr, file);
    ProcessEvents();
}

} // namespace

TEST(ScriptFiles, AnOpenedScriptComesToTheFrontAndIsSavedInItsEncoding)
{
    TTestProgram program;
    program.Script().SetSQL("select 1");
    const TEncoding encoding = TEncoding::UTF16LE();
    const QString file = program.Folder().Write("a&b.sql", encoding.GetPreamble() + encoding.GetBytes(u"-- ä\r\n"));
    program.Main().OpenRecentSQLScript(nullptr, file);
    EXPECT_EQ(program.Script().GetTitle(), "a&b.sql");
    EXPECT_EQ(QApplication::focusWidget(), &program.ScriptView().SynMemo());

    program.ScriptView().SynMemo().SetSelText("1");
    EXPECT_EQ(program.Script().GetTitle(), "*a&b.sql");
    PressKey(program.Form(), Qt::Key_S, Qt::ControlModifier);
    EXPECT_EQ(program.Script().GetTitle(), "a&b.sql");
    EXPECT_EQ(program.Folder().Read("a&b.sql"), encoding.GetPreamble() + encoding.GetBytes(u"1-- ä\r\n"));
}

TEST(ScriptFiles, AFileThatWouldNotComeBackIsOverwrittenOnlyAfterAQuestion)
{
    TTestProgram program;
    const QByteArray bytes = "\xEF\xBB\xBF'caf\xE9'";
    program.Main().OpenRecentSQLScript(nullptr, program.Folder().Write("old.sql", bytes));
    program.ScriptView().SynMemo().SetSelText(" ");
    const TDialogDriver user({Pressing("No"), Pressing("Yes")});
    EXPECT_FALSE(program.Script().Save());
    EXPECT_EQ(program.Folder().Read("old.sql"), bytes);
    EXPECT_TRUE(program.Script().Save());
    EXPECT_TRUE(program.Script().Save());
}

TEST(ScriptFiles, WhatAnotherProgramHasWrittenIsReplacedOnlyAfterAQuestion)
{
    TTestProgram program;
    program.Main().OpenRecentSQLScript(nullptr, program.Folder().Write("a.sql", "from file"));
    program.ScriptView().SynMemo().SetSelText("ours ");
    EXPECT_TRUE(program.Script().Save());
    program.Folder().Write("a.sql", "theirs");
    program.ScriptView().SynMemo().SetSelText("and ");
    const TDialogDriver user({Pressing("No"), Pressing("Yes")});
    EXPECT_FALSE(program.Script().Save());
    EXPECT_EQ(program.Folder().Read("a.sql"), "theirs");
    EXPECT_TRUE(program.Script().Save());
    EXPECT_EQ(program.Folder().Read("a.sql"), "ours and from file");

    // Nobody is asked at the end, and both texts are there.
    program.ScriptView().SynMemo().SetSelText("more ");
    program.Folder().Write("a.sql", "theirs");
    program.Restart();
    EXPECT_EQ(program.Folder().Read("a.sql"), "theirs");
    EXPECT_THAT(Texts(program), testing::UnorderedElementsAre("theirs", "ours and more from file"));
}

TEST(ScriptFiles, ADatabaseThatWasOpenedAsAScriptIsNotReplacedWhileItIsOpen)
{
    TTestProgram program;
    const QString file = program.OpenNew("create table t(a)");
    program.Main().OpenRecentSQLScript(nullptr, file);
    program.Script().SetSQL("typed");
    EXPECT_EQ(RaisedMessage([&] { program.Script().Save(); }), "File " + file + " belongs to an open database.");
    program.Restart();
    EXPECT_EQ(RunShell(file, ".tables"), QStringList{"t"});
    EXPECT_THAT(Texts(program), testing::Contains("typed"));
}

TEST(ScriptFiles, ADropOnTheEditorLosesNoText)
{
    TTestProgram program;
    const QString file = program.Folder().Write("a.sql", "from file");
    program.Script().SetSQL("typed");
    const TDialogDriver user({Pressing("Cancel"), Pressing("No")});
    Drop(program, file);
    EXPECT_THAT(Texts(program), ElementsAre("typed"));
    Drop(program, file);
    EXPECT_THAT(Texts(program), ElementsAre("from file"));

    program.Script().SetSQL("changed");
    Drop(program, file);
    RunShell(program.Folder().Path("data"), "create table t(a);");
    Drop(program, program.Folder().Path("data"));
    EXPECT_THAT(Texts(program), ElementsAre("changed"));
    EXPECT_EQ(program.Main().GetMetadataList()->Count(), 1);
}

TEST(ScriptFiles, UntitledTextsComeBackAndNeverOverwriteThoseOfAnotherProgram)
{
    TTestProgram program;
    program.Script().SetSQL("one");
    program.Trigger("acNewSQLTab");
    program.Script().SetSQL("two");
    program.Trigger("acNewSQLTab");
    program.Restart();
    ASSERT_THAT(Texts(program), ElementsAre("one", "two"));
    EXPECT_EQ(program.Script().GetTitle(), "<Untitled>");
    EXPECT_THAT(program.Settings().GetRecentSQLScripts()->Lines(), IsEmpty());

    const QList<TLumbraSQLViewModel*> tabs = program.Tabs<TLumbraSQLViewModel>();
    WriteFileBytes(tabs[0]->GetStoredFileName(), "theirs");
    tabs[0]->SetSQL("ours");
    tabs[1]->SetSQL(" ");
    program.Restart();
    EXPECT_THAT(Texts(program), ElementsAre("ours", "theirs"));
}

TEST(ScriptFiles, TheFileOfAnUntitledTextGoesWithItsTabOrWhenItGetsAName)
{
    TTestProgram program;
    program.Script().SetSQL("one");
    program.Trigger("acNewSQLTab");
    program.Script().SetSQL("two");
    program.Restart();

    EXPECT_TRUE(program.Tabs<TLumbraSQLViewModel>().first()->SaveAs(program.Folder().Path("new/one.sql")));
    EXPECT_EQ(ListUntitledScripts().size(), 1);
    program.Panel().Pages().ShowTab(program.Tabs<TLumbraSQLViewModel>().last());
    const TDialogDriver user({Pressing("No")});
    program.Trigger("acCloseSQLTab");
    EXPECT_TRUE(WaitUntil([&] { return Texts(program) == QStringList{"one"}; }));
    EXPECT_THAT(ListUntitledScripts(), IsEmpty());
}
