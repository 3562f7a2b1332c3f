#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/grid/DBNavigator.h"
#include "lumbra/views/data/DataTools.h"
#include "tests/lumbra/views/DataTabFixture.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QTimer>
#include <QToolButton>

using testing::ElementsAre;

namespace {

struct DataTab : TDataTabFixture {
    QString Text() const
    {
        ProcessEvents();
        return View().Results().TextResults().GetText();
    }
};

/// Moves that many rows in the foreign-key selector and confirms.
TDialogDriver::TStep Picking(int distance)
{
    return [distance](QDialog& dialog) {
        dialog.findChild<TZentDBGrid*>()->GetDataSet()->MoveBy(distance);
        PressButton(dialog, "OK");
    };
}

} // namespace

TEST_F(DataTab, FollowsTheSelectedObjectAndRefreshesWhenAsked)
{
    Open("create table t(a); insert into t values (1), (2); create view v as select a * 10 b from t");
    EXPECT_EQ(Grid().GetView().RowCount(), 2);
    EXPECT_TRUE(Column("a").Properties.OnButtonClick);
    Program.Settings().SetShowEditButtons(false);
    EXPECT_FALSE(Column("a").Properties.OnButtonClick);

    Browse("v");
    EXPECT_EQ(Field("b").GetDisplayText(), "10");
    Program.Settings().SetAutoRefreshData(false);
    RunShell(File, "insert into t values (3);");
    View().RefreshButton().click();
    EXPECT_EQ(Rows().GetRecordCount(), 3);
}

TEST_F(DataTab, TheStatusBarCountsTheRowsOnShowWhereverTheFocusIs)
{
    const auto expectStatus = [this](const QString& text) {
        EXPECT_TRUE(WaitUntil([&] { return Program.Main().GetRecordNumberStatus() == text; })) << text;
    };
    Open("create table t(a); insert into t values (1), (2); create table u as select 1");
    Rows().Append();
    expectStatus("Record 3 of 3");
    Rows().Cancel();
    Program.Trigger("acViewTreePanel");
    Program.Select("u");
    expectStatus("Record 1 of 1");
    Program.Trigger("acViewDDLTab");
    expectStatus({});
}

TEST_F(DataTab, ARowThatTheNavigatorAppendsGetsTheKeys)
{
    Open("create table t(a); insert into t values (1)");
    Program.Trigger("acViewTreePanel");
    View().findChild<TZentDBNavigator*>()->GetButton(nbAppend).click();
    EXPECT_EQ(Program.Form().focusWidget(), &Grid().GetView());
    EXPECT_EQ(Rows().GetState(), dsInsert);
    Rows().Cancel();

    Grid().SetShowFilter(true);
    ProcessEvents();
    const std::pair<TNavigatorButton, bool> buttons[] = {
        {nbRefresh, true}, {nbAppend, false}, {nbInsert, false}, {nbEdit, false}};
    for (const auto& [button, filters] : buttons) {
        QTest::keyClick(&Grid().GetView(), Qt::Key_Up);
        ASSERT_TRUE(Grid().IsFilterRowFocused());
        View().findChild<TZentDBNavigator*>()->GetButton(button).click();
        EXPECT_EQ(Grid().IsFilterRowFocused(), filters) << button;
        Rows().Cancel();
    }
}

TEST_F(DataTab, TheNavigatorsButtonsKeepRecordsApart)
{
    const std::pair<TNavigatorButton, QStringList> buttons[] = {
        {nbAppend, {"1|820|5", "2|821|6", "3|822|7"}},
        {nbPost, {"1|820|5", "2|821|6", "3|822|7"}},
        {nbRefresh, {"1|820|5", "2|821|6", "3|822|7"}},
    };
    for (const auto& [button, rows] : buttons) {
        SCOPED_TRACE(button);
        Open("create table t(id integer primary key autoincrement, member int, amount int);"
             "insert into t values (1, 820, 5)");
        TZentDBNavigator& navigator = *View().findChild<TZentDBNavigator*>();
        const auto click = [&](TNavigatorButton which) {
            navigator.GetButton(which).click();
            ProcessEvents();
        };
        click(nbAppend);
        TypeKeys(Program.Form(), "821⇥6⇥");
        click(button);
        TypeKeys(Program.Form(), "822⇥7⇥");
        EXPECT_EQ(Stored("select * from t"), rows);
    }
}

TEST_F(DataTab, CtrlFSearchesTheRowsBesideTheTreeAndGoesThere)
{
    Open("create table t(a text, b text); insert into t values ('Ann', 'x'), ('Ben', 'y')");
    Program.Trigger("acViewTreePanel");
    const TDialogDriver user({[](QDialog& search) {
        QTest::keyClicks(search.focusWidget(), "Ben");
        PressButton(search, "OK");
    }});
    PressKey(Program.Form(), Qt::Key_F, Qt::ControlModifier);
    TypeKeys(Program.Form(), "Bea⇥z↓");
    EXPECT_THAT(Stored("select * from t"), ElementsAre("Ann|x", "Bea|z"));
}

TEST_F(DataTab, CtrlFStaysOutOfAnEmptyTable)
{
    Open("create table t(a text)");
    Program.Trigger("acViewTreePanel");
    PressKey(Program.Form(), Qt::Key_F, Qt::ControlModifier);
    TypeKeys(Program.Form(), "Ben↵");
    EXPECT_FALSE(Rows().IsEditing());
}

TEST_F(DataTab, CtrlEnterGoesOnInAnotherLineOfTheCell)
{
    Open("create table t(a text); insert into t values ('old')");
    Grid().GetView().SetCurrentColumn(Column("a").Index);
    TypeKeys(Program.Form(), "one");
    const TDialogDriver user({[](QDialog& editor) {
        QTest::keyClicks(editor.focusWidget(), "two");
        PressKey(editor, Qt::Key_Return, Qt::ControlModifier);
        QTest::keyClicks(editor.focusWidget(), "three");
        PressButton(editor, "OK");
    }});
    PressKey(Program.Form(), Qt::Key_Return, Qt::ControlModifier);
    Rows().CheckBrowseMode();
    EXPECT_THAT(Stored("select replace(a, char(10), '/') from t"), ElementsAre("one/two/three"));
}

TEST_F(DataTab, TheEmptyRowBehindATypedOneHoldsBackNoReload)
{
    Open("create table t(name text, price int); insert into t values ('nail', 1)");
    TypeKeys(Program.Form(), "↓");
    Grid().GetView().SetCurrentColumn(Column("name").Index);
    TypeKeys(Program.Form(), "nut⇥2⇥");
    ASSERT_EQ(Rows().GetState(), dsInsert);
    Program.Main().CurrentDatabase()->Execute("update t set price = price * 2");
    EXPECT_TRUE(WaitUntil([this] { return Grid().GetView().model()->index(0, Column("price").Index).data() == "2"; }));
    EXPECT_EQ(Rows().GetState(), dsInsert);

    Program.Main().CurrentDatabase()->Execute("alter table t rename price to cost");
    ASSERT_TRUE(WaitUntil([this] { return Rows().FindField("cost"); }));
    ProcessEvents();
    TypeKeys(Program.Form(), "tack⇥3⇥");
    View().RefreshButton().click();
    ProcessEvents();
    TypeKeys(Program.Form(), "ring⇥4⇥");
    EXPECT_THAT(Stored("select * from t"), ElementsAre("nail|2", "nut|4", "tack|3", "ring|4"));
}

TEST_F(DataTab, ACopyBeginsInItsFirstColumnAsAnyNewRecord)
{
    for (const char* key : {"", "id integer primary key, "}) {
        Open(Format("create table t(%ssurname text, name text, room text);"
                    "insert into t(surname, name, room) values ('Gumbo', 'Anesu', 'R6')",
                    key));
        Grid().GetView().SetCurrentColumn(Column("name").Index);
        Program.Action("acCloneRecord").trigger();
        TypeKeys(Program.Form(), "⇥Tariro↵Sibanda⇥Rudo⇥R7↵");
        Rows().CheckBrowseMode();
        EXPECT_THAT(Stored("select surname, name, room from t"),
                    ElementsAre("Gumbo|Anesu|R6", "Gumbo|Tariro|R6", "Sibanda|Rudo|R7"));
    }
}

TEST_F(DataTab, ARefusedRowStaysWhenAnotherTableIsClicked)
{
    Open("create table t(name text, place text not null); create table other(a)");
    const auto click = [this](const char* table) {
        TObjectTree& tree = Program.Tree();
        tree.setFocus();
        tree.setCurrentItem(tree.findItems(table, Qt::MatchExactly | Qt::MatchRecursive).at(0));
        ProcessEvents();
    };
    const auto current = [this] { return CheckedCast<TMetadataBaseItem>(Tab().GetCurrentObject())->GetName(); };
    TypeKeys(Program.Form(), "↓");
    Grid().GetView().SetCurrentColumn(Column("name").Index);
    TypeKeys(Program.Form(), "Ann⇥");

    const THandledFailures failures;
    const TDialogDriver user({Pressing(Qt::Key_Return), Pressing("Drop the record")});
    click("other");
    EXPECT_EQ(current(), "t");
    EXPECT_EQ(Program.Tree().currentItem()->text(0), "t");
    EXPECT_EQ(Field("name").GetAsString(), "Ann");
    EXPECT_EQ(Rows().GetState(), dsInsert);
    EXPECT_EQ(Program.Form().focusWidget(), &Grid().GetView());
    click("other");
    EXPECT_EQ(current(), "other");
    EXPECT_TRUE(failures.Messages().isEmpty());
    EXPECT_EQ(user.Texts().first(), "The record that was typed into t can't be stored:\n"
                                    "NOT NULL constraint failed: t.place\n\nDrop it?");
}

TEST_F(DataTab, ARefusedRowTakesNoKeysFromTheSQLThatItsUserTypesMeanwhile)
{
    Open("create table t(name text unique); insert into t values ('Ann'), ('Ben')");
    Grid().GetView().SetCurrentColumn(Column("name").Index);
    TypeKeys(Program.Form(), "Ben");
    Program.Trigger("acNewSQLTab");
    const THandledFailures failures;
    Program.RunSQL("select * from t");
    ASSERT_TRUE(Rows().IsEditing());
    EXPECT_NE(Program.Form().focusWidget(), &Grid().GetView());
    Rows().Cancel();
}

TEST_F(DataTab, WhatIsRefusedAfterApplyIsDroppedOnlyByItsUser)
{
    for (const auto& [keys, drop] : {std::pair("↓", "Drop the record"), std::pair("", "Drop the changes")}) {
        Open("create table t(at time); insert into t values ('08:00')");
        Grid().GetView().SetCurrentColumn(Column("at").Index);
        TypeKeys(Program.Form(), keys + QString("9u30"));
        // The cell says what it refuses when it loses the focus.
        const THandledFailures failures;
        const TDialogDriver user({Pressing("Apply"), Pressing("Keep editing"), Pressing("Apply"), Pressing(drop)});
        Program.RunSQL("alter table t add b");
        EXPECT_TRUE(Rows().IsEditing());
        Program.RunSQL("alter table t add b");
        EXPECT_THAT(RunShell(File, "select at, b is null from t;"), ElementsAre("08:00|1"));
    }
}

TEST_F(DataTab, KeysThatWereWaitingBehindARefusedRowReplaceNothing)
{
    Open("create table t(name text unique); insert into t values ('Ann'), ('Bob'), ('Cid')");
    TypeKeys(Program.Form(), "↓");
    Grid().GetView().SetCurrentColumn(Column("name").Index);
    TypeKeys(Program.Form(), "Ann");
    const THandledFailures failures;
    for (const char* name : {"Dan", "Eve"}) {
        PressKey(Program.Form(), Qt::Key_Down);
        QTest::keyClicks(Program.Form().focusWidget(), name);
    }
    EXPECT_EQ(failures.Messages().size(), 1);
    EXPECT_EQ(Field("name").GetAsString(), "Ann");
    EXPECT_EQ(Rows().GetState(), dsEdit);
    Rows().Cancel();
    EXPECT_THAT(Stored("select name from t"), ElementsAre("Ann", "Bob", "Cid"));
}

TEST_F(DataTab, ADoubleClickOpensTheCellsEditorButSwitchesACheckBoxOnce)
{
    Open("create table t(a text, b boolean); insert into t values ('x', 0)");
    for (const bool immediately : {true, false}) {
        Program.Settings().SetImmediateEditor(immediately);
        for (const char* name : {"a", "b"}) {
            const TGridView& view = Grid().GetView();
            const QRect cell = view.CellRect(0, Column(name).Index);
            // Through the window, as the editor that the first click opens gets the second one.
            QTest::mouseDClick(Program.Form().windowHandle(), Qt::LeftButton, {},
                               view.viewport()->mapTo(&Program.Form(), cell.center()));
            ProcessEvents();
            EXPECT_EQ(Grid().IsEditorFocused(), name == QByteArray("a"));
        }
    }
    EXPECT_THAT(Stored("select a, b from t"), ElementsAre("x|0"));
}

TEST_F(DataTab, AnEditedRowIsAskedAboutBeforeAScriptAltersATable)
{
    Open("create table t(a); insert into t values (1)");
    Program.RunSQL("select 'alter'");
    Rows().Edit();
    Field("a").SetAsString("typed");
    const TDialogDriver user({Pressing("Cancel"), Pressing("Apply")});
    Program.RunSQL("select 1; drop table t");
    EXPECT_TRUE(Rows().IsEditing());
    Program.RunSQL("/* renaming */ ALTER table t rename a to b");
    EXPECT_THAT(RunShell(File, "select b from t;"), ElementsAre("typed"));
}

TEST_F(DataTab, ATypedRowIsSettledBeforeItsTableIsEmptiedOrDeleted)
{
    Open("create table t(a); insert into t values (1)");
    for (const char* action : {"acEmptyTable", "acDeleteItem_Menu"}) {
        Rows().Append();
        Field("a").SetAsString("typed");
        const TDialogDriver user({Pressing("Yes"), Pressing("Cancel"), Pressing("Yes"), Pressing("Do not apply")});
        Program.Trigger(action);
        EXPECT_TRUE(Rows().IsEditing());
        Program.Trigger(action);
        ProcessEvents();
        EXPECT_FALSE(Rows().IsEditing());
        EXPECT_THAT(RunShell(File, "select count(*) from sqlite_master where name = 't'"),
                    ElementsAre(action == QByteArray("acEmptyTable") ? "1" : "0"));
    }
}

TEST_F(DataTab, TextShowsValuesAsStoredAndFollowsTheRowsWithoutMovingTheCursor)
{
    Program.Settings().SetShowRowid(false);
    Open("create table t(number integer, d date, x);"
         "insert into t values (1.5, 'soon', 'one' || char(13, 10) || 'two'), ('n/a', null, x'ff')");
    Rows().Next();
    Program.Settings().SetShowResults(srText);
    EXPECT_EQ(Text(), "number d      x             \n"
                      "------ ------ ------------- \n"
                      "   1.5 soon   one (more...) \n"
                      "   n/a (null) (blob)        ");

    Rows().Edit();
    Field("number").SetAsInteger(77);
    EXPECT_FALSE(Text().contains("77"));
    EXPECT_EQ(Rows().GetState(), dsEdit);
    Rows().Post();
    EXPECT_TRUE(Text().contains("77"));
    EXPECT_EQ(Rows().GetRecNo(), 2);

    RunShell(File, "insert into t values (88, null, null);");
    EXPECT_TRUE(WaitUntil([this] { return Text().contains("88"); }));

    Program.RunSQL("select 'a' as b");
    ProcessEvents();
    EXPECT_EQ(Program.ScriptView().Results().TextResults().GetText(), "b \n- \na ");
}

TEST_F(DataTab, TextStopsAtItsLimitAndBeforeOneLongValuePadsAllLines)
{
    Program.Settings().SetShowRowid(false);
    Open("create table t(a text); insert into t select 'x' from generate_series(1, 100);"
         "insert into t values (hex(zeroblob(200)))");
    EXPECT_THAT(DataSetToText(&Rows(), 0),
                ElementsAre("a ", "- ", "x ", "", "", "Could not load all records: memory limit of 0 bytes reached."));
    const QStringList lines = DataSetToText(&Rows(), 1000);
    EXPECT_EQ(lines.size(), 2 + 100 + 3);
    EXPECT_EQ(lines[2], "x ");
    EXPECT_EQ(DataSetToText(&Rows(), 5000).size(), 2 + 101);
}

TEST_F(DataTab, AForeignKeyIsPickedAsStoredFromTheParentInTheChildsOwnFile)
{
    const QString other = Program.Folder().Path("other.db");
    RunShell(other,
             "create table [order](id integer primary key); insert into [order] values (5), (7);"
             "create table empty(id primary key); create table c(k references [order], e references empty,"
             "x int, y int, foreign key (x, y) references [order](id, id)); insert into c values (5, null, 1, 1);");
    Open("create table t(a); create table [order](id integer primary key); insert into [order] values (5), (666)");
    BrowseAttached(other, "c");
    EXPECT_FALSE(Column("x").Properties.OnButtonClick);

    const TDialogDriver user({Picking(0), Picking(0), Picking(1), [](QDialog& dialog) {
                                  TZentDBGrid& grid = *dialog.findChild<TZentDBGrid*>();
                                  EXPECT_EQ(grid.GetDataSet()->GetRecNo(), 2);
                                  grid.ProcessMessageLoop();
                                  Q_EMIT grid.GetView().GetHeader().sectionClicked(0);
                                  Q_EMIT grid.GetView().GetHeader().sectionClicked(0);
                                  EXPECT_EQ(grid.GetDataSet()->FieldByName("id").GetAsInteger(), 7);
                                  PressKey(dialog, Qt::Key_Escape);
                              }});
    PressEditButton("k");
    PressEditButton("e");
    EXPECT_FALSE(Rows().IsEditing());
    PressEditButton("k");
    PressEditButton("k");
    Rows().Post();
    EXPECT_THAT(RunShell(other, "select quote(k), quote(e) from c;"), ElementsAre("7|NULL"));
}

TEST_F(DataTab, AnEmptiedForeignKeyRefersToNothing)
{
    Open("create table p(code text primary key); insert into p values ('a');"
         "create table t(p text references p, note text); insert into t values ('a', 'b')");
    Grid().GetView().SetCurrentColumn(Column("p").Index);
    for (const Qt::Key key : {Qt::Key_Backspace, Qt::Key_Tab, Qt::Key_Backspace})
        PressKey(Program.Form(), key);
    Rows().CheckBrowseMode();
    EXPECT_THAT(Stored("select quote(p), quote(note) from t"), ElementsAre("NULL|''"));
}

TEST_F(DataTab, TheRecordOfAForeignKeyIsFoundByTypingItsName)
{
    const auto typeKeys = [](QDialog& dialog) { TypeKeys(dialog, "Hulda"); };
    const auto compose = [](QDialog& dialog) {
        QInputMethodEvent word;
        word.setCommitString("Hulda");
        QCoreApplication::sendEvent(dialog.focusWidget(), &word);
    };
    for (const TDialogDriver::TStep& type : {TDialogDriver::TStep(typeKeys), TDialogDriver::TStep(compose)}) {
        Open("create table boat(id integer primary key, name text); insert into boat(name) values ('Karfi'), ('Hulda');"
             "create table t(boat references boat); insert into t values (null)");
        const TDialogDriver user({[&](QDialog& dialog) {
            // The grid has its columns by then.
            ProcessEvents();
            type(dialog);
            TypeKeys(dialog, "↵");
            PressButton(dialog, "OK");
        }});
        PressEditButton("boat");
        Rows().Post();
        EXPECT_THAT(Stored("select boat from t"), ElementsAre("2"));
    }
}

TEST_F(DataTab, EscStopsAnEndlessSortFilterOrOpening)
{
    Open("create view t as with recursive c(n) as (select 1 union all select n + 1 from c) select n from c;"
         "create view never as select n from t where n < 0");
    const THandledFailures failures;
    QTimer user;
    user.callOnTimeout([this] { QTest::keyClick(&Grid().GetView(), Qt::Key_Escape); });
    user.start(10);
    Q_EMIT Grid().GetView().GetHeader().sectionClicked(Column("n").Index);
    EXPECT_EQ(Rows().GetOrderClause(), "");
    EXPECT_EQ(Field("n").GetDisplayText(), "1");

    EXPECT_THROW(Grid().LoadFilter({{{"n", "absent"}}}), EAbort);
    EXPECT_FALSE(Rows().GetFiltered());
    EXPECT_EQ(Field("n").GetDisplayText(), "1");

    Program.Select("never");
    ProcessEvents();
    EXPECT_FALSE(Rows().GetActive());
}

TEST_F(DataTab, OneEscIsEnoughForAFilterThatFindsNothing)
{
    Open("create view t as with recursive c(n) as (select 1 union all select n + 1 from c) select n from c");
    QTimer::singleShot(100, [this] { QTest::keyClick(&Grid().GetView(), Qt::Key_Escape); });
    EXPECT_THROW(Grid().LoadFilter({{{"n", "absent"}}}), EAbort);
    EXPECT_EQ(Field("n").GetDisplayText(), "1");
}

TEST_F(DataTab, EscStopsAMoveAndTheCursorStays)
{
    Open("create view t as with recursive c(n) as (select 1 union all select n + 1 from c) "
         "select n from c where n <= 600");
    const THandledFailures failures;
    Rows().SetRecNo(510);
    QTimer user;
    user.callOnTimeout([this] { QTest::keyClick(&Grid().GetView(), Qt::Key_Escape); });
    user.start(10);
    QTest::keyClick(&Grid().GetView(), Qt::Key_PageDown);
    EXPECT_EQ(Field("n").GetDisplayText(), "510");
    EXPECT_FALSE(Rows().Eof());
    EXPECT_THAT(failures.Messages(), ElementsAre());
}

TEST_F(DataTab, EscTakesBackALongPasteOrDeletionButNotTheTransaction)
{
    Open(
        "create view c as with recursive c(n) as (select 1 union all select n + 1 from c limit 200000) select n from c;"
        "create table t as select n from c limit 400;"
        "create trigger slow_insert after insert on t begin select max(n) from c; end;"
        "create trigger slow_delete after delete on t begin select max(n) from c; end");
    TDLSQLiteDatabase& database = *Program.Main().CurrentDatabase();
    database.Execute("begin; update t set n = 0 where n = 1");
    QTimer user;
    user.callOnTimeout([this] { QTest::keyClick(&Grid().GetView(), Qt::Key_Escape); });
    user.start(10);

    Grid().GetView().selectAll();
    QGuiApplication::clipboard()->setText("n\n" + QString("7\n").repeated(400));
    EXPECT_THROW(Grid().DeleteSelected(TConfirm::No), EAbort);
    EXPECT_THROW(Grid().PasteData({}, TFieldMapping::ByName), EAbort);
    EXPECT_EQ(database.GetStringValue("select count(*) || ' from ' || min(n) from t"), "400 from 0");
    EXPECT_EQ(Rows().GetRecordCount(), 400);
    database.Rollback();
}
