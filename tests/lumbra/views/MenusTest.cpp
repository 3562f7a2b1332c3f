#include "lumbra/views/common/MenuBuilder.h"
#include "lumbra/views/data/SQLiteDBGrid.h"
#include "platform/ui/Bars.h"
#include "tests/lumbra/views/OpenedUrls.h"
#include "tests/support/program/TestProgram.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QMenuBar>
#include <QTest>

using testing::ElementsAre;
using testing::IsSupersetOf;

namespace {

enum class TOpenedBy { Mouse, Key };

/// A table is selected, and the SQL tab shows its rows.
struct Menus : testing::Test {
    Menus()
    {
        Program.Select("t");
        Program.RunSQL("select * from t");
    }

    QWidget& Tree() const { return Program.Tree(); }
    QWidget& Editor() const { return Program.ScriptView().SynMemo(); }
    TGridView& Grid() const { return Program.ScriptView().Grid().GetView(); }

    QMenu& OpenMenu() const
    {
        ProcessEvents();
        auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        Assert(menu != nullptr, "No menu has opened");
        return *menu;
    }

    /// The captions of the open menu, with "-" before those that are greyed out. Esc closes it.
    QStringList ReadAndLeave() const
    {
        QMenu& menu = OpenMenu();
        Program.Main().EnableActions();
        QStringList captions;
        for (const QAction* entry : menu.actions()) {
            if (entry->isVisible() && !entry->isSeparator())
                captions.append((entry->isEnabled() ? "" : "-") + entry->text());
        }
        QTest::keyClick(&menu, Qt::Key_Escape);
        if (Bar().hasFocus())
            QTest::keyClick(&Bar(), Qt::Key_Escape);
        return captions;
    }

    QStringList ReadMenuBar(TOpenedBy way) const
    {
        QStringList captions;
        for (QAction* title : Bar().actions()) {
            if (!title->isVisible())
                continue;
            if (way == TOpenedBy::Mouse)
                QTest::mouseClick(&Bar(), Qt::LeftButton, {}, Bar().actionGeometry(title).center());
            else
                QTest::keySequence(&Program.Form(), QKeySequence::mnemonic(title->text()));
            EXPECT_EQ(&OpenMenu(), title->menu()) << title->text();
            captions += ReadAndLeave();
        }
        return captions;
    }

    /// Without a desktop, nobody turns the right button or the menu key into this event.
    static void AskForPopup(QWidget& control, TOpenedBy way)
    {
        const auto* area = qobject_cast<QAbstractScrollArea*>(&control);
        QWidget* receiver = area && way == TOpenedBy::Mouse ? area->viewport() : &control;
        const QPoint place(60, 10);
        QContextMenuEvent event(way == TOpenedBy::Mouse ? QContextMenuEvent::Mouse : QContextMenuEvent::Keyboard, place,
                                receiver->mapToGlobal(place));
        QApplication::sendEvent(receiver, &event);
    }

    void ChooseInGrid(const QString& caption) const
    {
        ShowActive(Program.Form());
        Grid().setFocus();
        // A menu takes no click before the mouse has moved, and measures that from where it was.
        QTest::mouseMove(&Grid(), QPoint(1, 1));
        AskForPopup(Grid(), TOpenedBy::Key);
        QMenu& menu = OpenMenu();
        Program.Main().EnableActions();
        const QList<QAction*> entries = menu.actions();
        const auto entry = std::ranges::find(entries, caption, &QAction::text);
        ASSERT_TRUE(entry != entries.end() && (*entry)->isEnabled()) << caption;
        QTest::mouseClick(&menu, Qt::LeftButton, {}, menu.actionGeometry(*entry).center());
    }

    QMenuBar& Bar() const { return *GetBarManager(Program.Form()).menuBar(); }

    TTestProgram Program;
    const QString File =
        Program.OpenNew("create table t(a text, b blob); insert into t values ('x', null), ('y', null)");
};

TDialogDriver::TStep Titled(const QString& title)
{
    return [title](QDialog& dialog) {
        EXPECT_TRUE(dialog.windowTitle().startsWith(title)) << dialog.windowTitle();
        dialog.close();
    };
}

} // namespace

TEST_F(Menus, TheBarOffersTheSameWhereverTheFocusIsAndGivesItBack)
{
    const QStringList expected{"Close Database",
                               "-Detach Database",
                               "SQL tab results",
                               "Rename Table t",
                               "Empty Table t",
                               "Delete Table t",
                               "Execute SQL",
                               "Execute SQL (current line)",
                               "Close SQL Tab",
                               "Begin Transaction",
                               "-Commit",
                               "-Release Savepoint",
                               "Options",
                               "About Lumbra",
                               "-Open Recent SQL Script"};
    const QStringList first = ReadMenuBar(TOpenedBy::Mouse);
    EXPECT_THAT(first, IsSupersetOf(expected));
    for (QWidget* control : {&Tree(), static_cast<QWidget*>(&Grid()), &Editor()}) {
        for (const TOpenedBy way : {TOpenedBy::Mouse, TOpenedBy::Key}) {
            SCOPED_TRACE(control->metaObject()->className());
            control->setFocus();
            EXPECT_EQ(ReadMenuBar(way), first) << int(way);
            EXPECT_EQ(Program.Form().focusWidget(), control) << int(way);
        }
    }
}

TEST_F(Menus, EachPopupOffersWhatFitsItsControl)
{
    const std::pair<QWidget*, QStringList> cases[] = {
        {&Tree(), {"Close Database", "-Detach Database", "Rename Table t", "Delete Table t", "Copy", "-Paste"}},
        {&Grid(),
         {"Record Editor", "Text Editor", "-Image Editor", "Hex Editor", "Delete Selected Rows", "Select Columns",
          "Copy Records", "Paste Records", "Clone Record", "Find...", "-Find next..."}},
        {&Editor(), {"Execute SQL", "Format SQL", "Comment/Uncomment Text", "Find...", "-Find next...", "Replace..."}}};
    for (const auto& [control, expected] : cases) {
        for (const TOpenedBy way : {TOpenedBy::Mouse, TOpenedBy::Key}) {
            SCOPED_TRACE(control->metaObject()->className());
            control->setFocus();
            AskForPopup(*control, way);
            EXPECT_THAT(ReadAndLeave(), IsSupersetOf(expected)) << int(way);
        }
    }
}

TEST_F(Menus, ALetterChoosesItsOnlyEntryAndWalksThroughSeveral)
{
    const auto type = [this](Qt::Key title, const QString& letters) {
        QTest::keySequence(&Program.Form(), Qt::ALT | title);
        for (const QChar letter : letters)
            QTest::keyClicks(&OpenMenu(), letter);
        Program.Main().EnableActions();
    };
    ShowActive(Program.Form());
    // A sub-menu on the way stays closed.
    type(Qt::Key_F, "oo");
    EXPECT_EQ(OpenMenu().activeAction(), FindMenuItems(Bar(), "miFileReopen").first()->menuAction());
    ReadAndLeave();
    type(Qt::Key_T, "b");
    ASSERT_TRUE(Program.Action("acCommit").isEnabled());
    // The other two with this letter are greyed out.
    type(Qt::Key_T, "r");
    EXPECT_EQ(OpenMenu().activeAction(), &Program.Action("acRollback"));
    EXPECT_THAT(ReadAndLeave(), testing::Contains("Commit"));
}

TEST_F(Menus, F6LeadsOutOfTheEditorAndTheGrid)
{
    ShowActive(Program.Form());
    Editor().setFocus();
    for (const auto& [modifiers, goal] :
         {std::pair<Qt::KeyboardModifier, QWidget*>(Qt::NoModifier, &Grid()), {Qt::ShiftModifier, &Editor()}}) {
        PressKey(Program.Form(), Qt::Key_F6, modifiers);
        EXPECT_EQ(Program.Form().focusWidget(), goal);
    }
}

TEST_F(Menus, RecordCommandsReachTheCurrentCellAlsoOfANewResult)
{
    // The grid keeps the focus while its fields are replaced.
    Program.RunSQL("select b, a from t");
    const TDialogDriver user(
        {Titled("b"), Titled("Hex Editor: b"), Titled("Text Editor: a"), Titled("Record Editor"), Pressing("Yes")});
    ChooseInGrid("Image Editor");
    ChooseInGrid("Hex Editor");
    QTest::keyClick(&Grid(), Qt::Key_Right);
    ChooseInGrid("Text Editor");
    ChooseInGrid("Record Editor");
    QTest::keyClick(&Grid(), Qt::Key_Down);
    ChooseInGrid("Delete Selected Rows");
    EXPECT_THAT(RunShell(File, "select a from t;"), ElementsAre("x"));
}

TEST_F(Menus, ADoubleClickOpensTheRecordEditorOnlyOnRequest)
{
    for (const bool wanted : {false, true}) {
        Program.Settings().SetDblClickOpensRecordEditor(wanted);
        const auto user = wanted ? TDialogDriver({Titled("Record Editor")}) : TDialogDriver();
        Program.ScriptView().Grid().OnDblClick(&Program.ScriptView().Grid());
    }
}

TEST_F(Menus, WebCommandsGoToTheDesktopAndThoseWithoutAddressAreHidden)
{
    TOpenedUrls desktop("https");
    Program.Trigger("acSQLiteOnlineHelp");
    EXPECT_THAT(desktop.Urls, ElementsAre(QUrl("https://www.sqlite.org/docs.html")));
    EXPECT_FALSE(Program.Action("acSendFeedback").isVisible());
}
