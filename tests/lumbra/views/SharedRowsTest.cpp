// Work in the Data tab while another program writes to the same table.

#include "lumbra/ui/controls/Buttons.h"
#include "tests/lumbra/views/DataTabFixture.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QScrollBar>

namespace {

struct SharedRows : TDataTabFixture {
    void Open(const QString& script)
    {
        TDataTabFixture::Open(script);
        // What was typed into the former table would hold back the refreshes of this one.
        QShowEvent intoView;
        QCoreApplication::sendEvent(&Grid(), &intoView);
    }

    QString Cell(int row, const QString& column) const
    {
        return Grid().GetView().model()->index(row, Column(column).Index).data().toString();
    }

    void GoTo(const QString& name, const QString& column) const
    {
        Rows().Locate("name", name);
        Grid().GetView().SetCurrentColumn(Column(column).Index);
        ProcessEvents();
    }

    static QString RefusalOf(const std::function<void()>& keys)
    {
        const THandledFailures failures;
        keys();
        ProcessEvents();
        return failures.Messages().value(0);
    }
};

constexpr auto People = "insert into t(name, note, done) values "
                        "('Ann', 'a', 0), ('Bob', 'b', 0), ('Cem', 'c', 0), ('Dan', 'd', 0)";

} // namespace

TEST_F(SharedRows, NothingIsTypedIntoTheRowThatTookThePlaceOfTheSelectedOne)
{
    const char* tables[] = {
        "create table t(id integer primary key, name text, note text, done boolean);",
        "create table t(name text primary key, note text, done boolean);",
        "create table t(name text primary key, note text, done boolean) without rowid;",
    };
    const std::pair<const char*, const char*> orders[] = {{"", ""}, {"order by note desc", ""}, {"", "[done] = 0"}};
    for (const QString table : tables) {
        for (const auto& [order, filter] : orders) {
            SCOPED_TRACE(table + order + filter);
            Open(table + People);
            Rows().SetOrderClause(order);
            Rows().SetFilter(filter);
            Rows().SetFiltered(*filter != 0);
            GoTo("Bob", "note");
            RunShell(File, *filter ? "update t set done = 1 where name = 'Bob';" : "delete from t where name = 'Bob';");
            ASSERT_TRUE(WaitUntil([this] { return Field("name").GetAsString() != "Bob"; }));
            const QStringList stored = RunShell(File, "select * from t;");
            TypeKeys(Program.Form(), "x⇥x↵x");
            EXPECT_EQ(Stored("select * from t"), stored);

            // A click right behind the reload may have been aimed at another row, and does nothing.
            QTest::qWait(400);
            const TGridView& view = Grid().GetView();
            const QRect cell = view.CellRect(int(Rows().GetRecordIndex()), Column("note").Index);
            QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, cell.center());
            TypeKeys(Program.Form(), "new");
            EXPECT_EQ(Stored("select count(*) from t where note = 'new'"), QStringList("1"));
        }
    }
}

TEST_F(SharedRows, NoKeyChangesTheRowThatTookThePlaceOfTheSelectedOne)
{
    TGridView* view = nullptr;
    const std::tuple<const char*, const char*, std::function<void()>> cases[] = {
        {"Backspace", "note", [&] { QTest::keyClick(view, Qt::Key_Backspace); }},
        {"a digit on its number", "id", [&] { TypeKeys(Program.Form(), "7"); }},
        {"Delete", "note", [&] { QTest::keyClick(view, Qt::Key_Delete); }},
        {"blank on a check box", "done", [&] { QTest::keyClick(view, Qt::Key_Space); }},
        {"F2", "note",
         [&] {
             QTest::keyClick(view, Qt::Key_F2);
             TypeKeys(Program.Form(), "x");
         }},
        {"paste", "note", [&] { Program.Trigger("acPasteRecords"); }},
        {"composed word", "note",
         [&] {
             QInputMethodEvent unfinished("x", {});
             QCoreApplication::sendEvent(view, &unfinished);
             QInputMethodEvent word;
             word.setCommitString("xy");
             QCoreApplication::sendEvent(view, &word);
         }},
    };
    QGuiApplication::clipboard()->setText("pasted");
    for (const auto& [name, column, press] : cases) {
        SCOPED_TRACE(name);
        Open(QString("create table t(id integer primary key, name text, note text, done boolean);") + People);
        GoTo("Bob", column);
        view = &Grid().GetView();
        RunShell(File, "update t set id = 20 where name = 'Bob';");
        ASSERT_TRUE(WaitUntil([this] { return Field("name").GetAsString() == "Cem"; }));
        const QStringList stored = RunShell(File, "select * from t;");
        // Only commands say why.
        EXPECT_EQ(RefusalOf(press).contains("is gone"), name == QByteArray("Delete"));
        EXPECT_EQ(Stored("select * from t"), stored);
    }
}

TEST_F(SharedRows, AnInputMethodHoldsBackAReloadOnlyWithAText)
{
    Open(QString("create table t(id integer primary key, name text, note text, done boolean);") + People);
    GoTo("Bob", "note");
    for (const QString text : {"", "ㅎ"}) {
        QInputMethodEvent event(text, {});
        QCoreApplication::sendEvent(&Grid().GetView(), &event);
        EXPECT_EQ(Program.Panel().Focus().HasRecentInput(), !text.isEmpty());
    }
}

TEST_F(SharedRows, TheRecordEditorChangesTheRecordThatItShows)
{
    Open(QString("create table t(id integer primary key, name text, note text, done boolean);") + People);
    GoTo("Bob", "note");
    RunShell(File, "delete from t where name = 'Bob';");
    ASSERT_TRUE(WaitUntil([this] { return Field("name").GetAsString() == "Cem"; }));
    const TDialogDriver user({[](QDialog& form) {
        QTest::keyClicks(form.focusWidget(), "new");
        PressButton(form, "OK");
    }});
    Program.Trigger("acRecordEditor");
    EXPECT_EQ(Stored("select name from t"), QStringList({"Ann", "new", "Dan"}));
}

TEST_F(SharedRows, WhatIsTypedDownAColumnGoesIntoTheRowsAsTheyWereOnShow)
{
    for (const QString order : {"", "order by note"}) {
        SCOPED_TRACE(order);
        Open(QString("create table t(id integer primary key, name text, note text, done boolean);") + People);
        Rows().SetOrderClause(order);
        GoTo("Ann", "note");
        TypeKeys(Program.Form(), "x1↓");
        RunShell(File, "delete from t where name = 'Cem'; insert into t values (-1, 'Zoe', '0', 0);");
        QTest::qWait(300);
        TypeKeys(Program.Form(), "x2↓↓x4");
        EXPECT_EQ(Stored("select name || note from t order by id"), QStringList({"Zoe0", "Annx1", "Bobx2", "Danx4"}));
    }
}

TEST_F(SharedRows, ARefreshPutsNoOtherRecordUnderTheKeysOfTheOneThatHasLeftTheFilter)
{
    Open(QString("create table t(id integer primary key, name text, note text, done boolean);") + People);
    Rows().SetFilter("done = 0");
    Rows().SetFiltered(true);
    GoTo("Bob", "done");
    TypeKeys(Program.Form(), "1⇥");
    GoTo("Bob", "note");
    View().RefreshButton().click();
    TypeKeys(Program.Form(), "x");
    EXPECT_EQ(Stored("select note from t"), QStringList({"a", "b", "c", "d"}));
}

TEST_F(SharedRows, TheListStaysWhileTheMouseIsOnItsWay)
{
    Open(QString("create table t(id integer primary key, name text, note text, done boolean);") + People);
    const TGridView& view = Grid().GetView();
    QTest::mouseMove(view.viewport(), view.CellRect(1, Column("done").Index).center());
    RunShell(File, "delete from t where name = 'Ann';");
    QTest::qWait(300);
    EXPECT_EQ(view.RowCount(), 4);
    EXPECT_TRUE(WaitUntil([&] { return view.RowCount() == 3; }));
}

TEST_F(SharedRows, TheRowUnderTheMouseStaysThere)
{
    Open("create table t(id integer primary key, name text);"
         "with recursive n(i) as (select 1001 union all select i + 1 from n where i < 1300) "
         "insert into t select i, 'n' || i from n");
    const TGridView& view = Grid().GetView();
    const QPoint aim = view.CellRect(5, Column("name").Index).center();
    QTest::mouseMove(view.viewport(), aim);
    RunShell(File, "insert into t values (10, 'first');");
    ASSERT_TRUE(WaitUntil([&] { return view.RowCount() == 301; }));
    EXPECT_EQ(Cell(view.RowAt(aim.y()), "id"), "1006");
}

TEST_F(SharedRows, ClicksUpASortedListHitTheRowsOnShowWhereOneAboveThemIsGone)
{
    Open("create table t(id integer primary key, name text, note text);"
         "insert into t select value, 1000 - value, null from generate_series(1, 400)");
    Rows().SetOrderClause("order by name");
    ProcessEvents();
    TGridView& view = Grid().GetView();
    view.verticalScrollBar()->setValue(300);
    view.grab();
    const auto idAt = [&](int place) { return Cell(view.GetTopRow() + place, "id"); };
    const QStringList meant{idAt(5), idAt(4), idAt(3)};
    RunShell(File, "delete from t where id = " + idAt(-1) + ';');

    const QPoint cell = view.CellRect(view.GetTopRow() + 5, Column("note").Index).center();
    for (int row = 0; row < 3; ++row) {
        QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, cell - QPoint(0, row * view.GetRowHeight()));
        TypeKeys(Program.Form(), QString::number(row));
        view.grab();
    }
    EXPECT_EQ(Stored("select id from t where note is not null order by note"), meant);
}

TEST_F(SharedRows, NoColumnGrowsBecauseOthersHaveWritten)
{
    Open(QString("create table t(id integer primary key, name text, note text, done boolean);") + People);
    const TGridView& view = Grid().GetView();
    const int done = Column("done").Index;
    const QRect former = view.CellRect(1, done);
    RunShell(File, "update t set name = 'Anna Maria Katharina of the long names' where name = 'Ann';");
    ASSERT_TRUE(WaitUntil([&] { return Cell(0, "name").size() > 3; }));
    ProcessEvents();
    EXPECT_EQ(view.CellRect(1, done), former);
}

TEST_F(SharedRows, TheRowsOnShowStayWhereTheyAreWhileOthersComeAndGo)
{
    for (const QString order : {"", "order by id desc"}) {
        SCOPED_TRACE(order);
        Open("create table t(id integer primary key, name text);"
             "with recursive n(i) as (select 1001 union all select i + 1 from n where i < 1300) "
             "insert into t select i, 'n' || i from n");
        Rows().SetOrderClause(order);
        // Otherwise the row under it stays where it is.
        QTest::mouseMove(&Program.Form(), QPoint(1, 1));
        ProcessEvents();
        const TGridView& view = Grid().GetView();
        const auto top = [&] { return Cell(view.GetTopRow(), "id"); };

        // The newest ones go on being shown.
        RunShell(File, "insert into t values (10, 'first'), (8000, 'last');");
        ASSERT_TRUE(WaitUntil([&] { return view.RowCount() == 302; }));
        EXPECT_EQ(view.GetTopRow(), 0);

        view.verticalScrollBar()->setValue(150);
        ProcessEvents();
        const QString former = top();

        // Two more before them, one of them at the top of the list, and the first one on show goes.
        RunShell(File, "insert into t values (1, 'first'), (9000, 'last');");
        ASSERT_TRUE(WaitUntil([&] { return view.RowCount() == 304; }));
        EXPECT_EQ(top(), former);
        const QString next = Cell(view.GetTopRow() + 1, "id");
        RunShell(File, "delete from t where id = " + former + ';');
        ASSERT_TRUE(WaitUntil([&] { return view.RowCount() == 303; }));
        EXPECT_EQ(Cell(view.GetTopRow() + 1, "id"), next);
    }
}
