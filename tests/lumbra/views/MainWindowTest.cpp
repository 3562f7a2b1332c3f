#include "lumbra/shell/dialogs/AliasDialogs.h"
#include "lumbra/shell/dialogs/PasswordInput.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/Lists.h"
#include "lumbra/ui/grid/DBGrid.h"
#include "lumbra/views/common/MenuBuilder.h"
#include "tests/support/program/TestProgram.h"

#include <QApplication>
#include <QClipboard>
#include <QTabBar>
#include <QTest>

using testing::ElementsAre;

namespace {

bool CanPressOK(const QDialog& dialog)
{
    const auto isUsableOK = [](const QPushButton* button) { return button->text() == "OK" && button->isEnabled(); };
    return std::ranges::any_of(dialog.findChildren<QPushButton*>(), isUsableOK);
}

} // namespace

TEST(MainWindow, TheFocusDecidesWhatSharedKeysDo)
{
    TTestProgram program;
    const QString file = program.OpenNew("create table t(a); insert into t values ('in a row')");
    program.Select("t");
    program.RunSQL("select a from t");
    program.ScriptView().Grid().GetView().setFocus();
    ASSERT_TRUE(program.Action("acCopyRecords").isEnabled());
    PressKey(program.Form(), Qt::Key_C, Qt::ControlModifier);
    EXPECT_TRUE(QApplication::clipboard()->text().contains("in a row"));

    program.ScriptView().SynMemo().setFocus();
    ASSERT_TRUE(program.Action("acCopyText").isEnabled());
    PressKey(program.Form(), Qt::Key_A, Qt::ControlModifier);
    PressKey(program.Form(), Qt::Key_C, Qt::ControlModifier);
    PressKey(program.Form(), Qt::Key_Delete);
    EXPECT_EQ(QApplication::clipboard()->text(), "select a from t");
    EXPECT_EQ(program.Script().GetSQL(), "");

    program.ScriptView().Grid().GetView().setFocus();
    ASSERT_TRUE(program.Action("acDeleteSelectedRows").isEnabled());
    const TDialogDriver user({Pressing("Yes")});
    PressKey(program.Form(), Qt::Key_Delete);
    EXPECT_THAT(RunShell(file, "select count(*) from t;"), ElementsAre("0"));
}

TEST(MainWindow, AMenuThatTakesTheFocusKeepsItsCommands)
{
    TTestProgram program;
    program.OpenNew("create table t(a); insert into t values (1)");
    program.RunSQL("select a from t");
    program.ScriptView().Grid().GetView().setFocus();
    GetBarManager(program.Form()).menuBar()->setFocus(Qt::MenuBarFocusReason);
    EXPECT_TRUE(program.Script().GetSelected());
    EXPECT_TRUE(program.Action("acCopyRecords").isEnabled());
    program.Tree().setFocus();
    EXPECT_FALSE(program.Action("acCopyRecords").isEnabled());
}

TEST(MainWindow, AnUnappliedDesignLocksTreeAndTabs)
{
    TTestProgram program;
    program.Trigger("acNewSQLTab");
    TTabPages& pages = program.Panel().Pages();
    const QWidget* locked = pages.currentWidget();
    TZentTabSheet* other = pages.AddTab("Other");
    TZentTabSheet* allowed = pages.AddTab("Allowed");
    allowed->SetTag(TTabPages::AlwaysAllowedTag);
    program.Main().SetDesignModified(true);
    EXPECT_FALSE(program.Tree().isEnabled());

    pages.setCurrentWidget(other);
    QTest::mouseClick(pages.tabBar(), Qt::LeftButton, {}, pages.tabBar()->tabRect(pages.indexOf(other)).center());
    QTest::keyClick(&pages, Qt::Key_Tab, Qt::ControlModifier);
    EXPECT_EQ(pages.currentWidget(), locked);
    EXPECT_EQ(pages.currentIndex(), pages.indexOf(locked));
    pages.setCurrentWidget(allowed);
    EXPECT_EQ(pages.currentWidget(), allowed);

    program.Main().SetDesignModified(false);
    pages.setCurrentWidget(other);
    EXPECT_EQ(pages.currentWidget(), other);
}

TEST(MainWindow, DeferredCallsGoOnAfterAnExitThatWasCancelled)
{
    TTestProgram program;
    program.OpenNew("create table t(a)");
    program.RunSQL("begin");
    const TDialogDriver user({Pressing("Cancel")});
    program.Trigger("acFileExit");
    EXPECT_TRUE(program.Form().isVisible());
    program.Select("t");
    EXPECT_TRUE(WaitUntil([&] { return program.Panel().Header().GetItemLabelCaption() == "Table: t"; }));
}

TEST(MainWindow, ExitAsksBeforeItDropsAnUnappliedDesign)
{
    TTestProgram program;
    program.Main().SetDesignModified(true);
    const TDialogDriver user({Pressing("No"), Pressing("Yes")});
    EXPECT_FALSE(program.Form().close());
    EXPECT_TRUE(program.Form().close());
}

TEST(MainWindow, BarsLookAndRecentFilesComeBack)
{
    TTestProgram program;
    const QString file = program.OpenNew("create table t(a)", "a&b.db");
    program.Trigger("acFileClose");
    GetBarManager(program.Form()).FindToolBar("bar_miSQL")->toggleViewAction()->trigger();
    program.Settings().GetHiddenToolbars()->Add("HeaderPanel");
    program.Settings().SetLookAndFeel("Dark");

    program.Restart();
    const TBarManager& bars = GetBarManager(program.Form());
    EXPECT_FALSE(bars.FindToolBar("bar_miSQL")->isVisible());
    EXPECT_TRUE(bars.FindToolBar("bar_miFile")->isVisible());
    EXPECT_TRUE(program.Panel().Header().isVisible());
    EXPECT_TRUE(IsDarkColor(clWindow));

    QMenu& recent = *FindMenuItems(*bars.menuBar(), "miFileReopen").at(0);
    recent.popup({});
    ASSERT_EQ(recent.actions().size(), 1);
    EXPECT_TRUE(recent.actions()[0]->text().endsWith("a&&b.db"));
    recent.actions()[0]->trigger();
    EXPECT_NE(program.Main().GetMetadataList()->GetMetadata(file), nullptr);
    program.Settings().SetLookAndFeel("Native");
    EXPECT_TRUE(WaitUntil([] { return !IsDarkColor(clWindow); }));
}

TEST(MainWindow, ProgressHasAPanelOfItsOwnAndEndsWithReady)
{
    TStatusPanels status(nullptr);
    GetProgress().DoProgress("Copying", 1, 4);
    EXPECT_EQ(status.GetProgressText(), "Copying 1 of 4, 25.00%");
    GetProgress().DoProgress("Done.", 0, 0);
    EXPECT_EQ(status.GetProgressText(), "Done.");
    EXPECT_TRUE(WaitUntil([&] { return status.GetProgressText() == "Ready!"; }));
    status.SetQueryStatus("Executing query...");
    EXPECT_EQ(status.GetProgressText(), "");
    GetProgress().DoProgress("Reading", 5, 0);
    EXPECT_EQ(status.GetProgressText(), "Reading 5");
}

TEST(MainWindow, ALongPathLosesItsFirstFolders)
{
    const QFontMetrics metrics(QApplication::font());
    const QString path = "File: /home/somebody/work/shop.db";
    for (const QString expected : {"File: /home/somebody/work/shop.db", "File: .../work/shop.db", "File: .../shop.db"})
        EXPECT_EQ(ShortenPath(path, metrics, metrics.horizontalAdvance(expected)), expected);
    EXPECT_EQ(ShortenPath(path, metrics, 1), "File: .../shop.db");
}

TEST(ShellDialogs, TheAboutBoxNamesTheVersionAndClosesAtEscOrAClick)
{
    TTestProgram program;
    const auto clicking = [](QDialog& box) { QTest::mouseClick(box.findChild<QLabel*>(), Qt::LeftButton); };
    const TDialogDriver user({Pressing(Qt::Key_Escape), clicking});
    program.Trigger("acHelpAbout");
    program.Trigger("acHelpAbout");
    EXPECT_TRUE(user.Texts().last().contains("Version: 5.3.0.0"));
}

TEST(ShellDialogs, AnAliasMustBeFreeAndNotBlank)
{
    TTestProgram program;
    const TDialogDriver user({[](QDialog& dialog) {
                                  auto* alias = dialog.findChild<QComboBox*>();
                                  for (const auto& [text, isValid] :
                                       {std::pair{"OTHER", false}, {"  ", false}, {"OWN", true}, {"new", true}}) {
                                      alias->setEditText(text);
                                      ProcessEvents();
                                      EXPECT_EQ(CanPressOK(dialog), isValid) << text;
                                  }
                                  PressButton(dialog, "OK");
                              },
                              Pressing("OK")});
    EXPECT_EQ(PickAlias("own", {"own", "other"}), "new");
    EXPECT_EQ(SelectAttachedDatabase({"first", "second"}), "first");
}

TEST(ShellDialogs, APasswordThatIsTypedTwiceMustAgree)
{
    const TDialogDriver user({[](QDialog& dialog) {
        const QList<TZentEdit*> edits = dialog.findChildren<TZentEdit*>();
        edits.at(0)->setText("key");
        edits.at(1)->setText("KEY");
        EXPECT_FALSE(CanPressOK(dialog));
        EXPECT_NE(edits[0]->displayText(), "key");
        dialog.findChild<TZentCheckBox*>()->click();
        EXPECT_EQ(edits[1]->displayText(), "KEY");
        edits[1]->setText("key");
        PressButton(dialog, "OK");
    }});
    EXPECT_EQ(InputPassword("Key", "Key:", "Again:", TPasswordConfirmation::TypeTwice), "key");
}
