#include "lumbra/schema/viewmodels/DataSetFields.h"
#include "lumbra/sqlite/dataset/UntouchedRow.h"
#include "lumbra/ui/grid/DBNavigator.h"
#include "lumbra/ui/grid/cells/Calculator.h"
#include "tests/lumbra/ui/grid/GridFixture.h"

#include <QCalendarWidget>
#include <QClipboard>
#include <QComboBox>
#include <QInputMethod>
#include <QScrollBar>
#include <QStyleHints>
#include <QToolButton>

namespace {

/// A fixed list in the first column, and a button on a second that cannot be typed into.
class TListGrid : public TZentDBGrid {
public:
    QStringList Clicked;

protected:
    void InitColumnProperties(const TGridColumn& column, TColumnProperties& properties) override
    {
        if (column.Index == 0) {
            properties.Kind = TEditorKind::FixedList;
            properties.Items = {"red", "green"};
        } else {
            properties.ReadOnly = true;
            properties.OnButtonClick = [this](QObject*) { Clicked << GetSelectedField()->GetAsString(); };
        }
    }
};

/// What an input method has made of the keys, and what it shows of the next word.
void Compose(const QString& text, const QString& unfinished = {})
{
    QInputMethodEvent event(unfinished, {});
    event.setCommitString(text);
    QCoreApplication::sendEvent(QGuiApplication::focusObject(), &event);
}

} // namespace

TEST(GridEditing, WritesCellsOfEveryType)
{
    TTestDatabase db(
        "create table t(i int, f float, m money, s text, d date, b boolean, g guid); insert into t(i) values (0)");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    for (const char* text : {"9007199254740993", "0.1", "12.5", "it's", "2024-02-29"}) {
        grid.Type(text);
        grid.Press(Qt::Key_Tab);
    }
    grid.Press(Qt::Key_Space);
    grid.Press(Qt::Key_Tab);
    grid.Type("{00000000-0000-0000-0000-0000000000AB}");
    grid.Press(Qt::Key_Return);
    EXPECT_THAT(db.Shell("select i, f, m, s, d, b, hex(g) from t"),
                ElementsAre("9007199254740993|0.1|12.5|it's|2024-02-29|1|000000000000000000000000000000AB"));
}

TEST(GridEditing, ACheckBoxOfANewRecordShowsItsDefaultAndGoesOnFromThere)
{
    TTestDatabase db("create table t(name, a boolean default 1, b boolean default '0', c boolean)");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    for (const QString name : {"untouched", "switched"}) {
        table.Append();
        grid.View.SetCurrentColumn(0);
        grid.Type(name);
        for (int column = 1; column <= 3; ++column) {
            grid.Press(Qt::Key_Tab);
            if (name == "switched")
                grid.Press(Qt::Key_Space);
        }
        table.CheckBrowseMode();
    }
    EXPECT_THAT(db.Shell("select * from t"), ElementsAre("untouched|1|0|", "switched|0|1|1"));
}

TEST(GridEditing, AValueThatSaysMoreThanItsColumnsTypeKeepsThatWhenItIsEdited)
{
    TTestDatabase db("create table t(d date, m money, s); insert into t values ('2020-01-02 10:30:00', 1.23456, 0)");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    for (const char* text : {"2020-01-03 10:30:00", "1.23457", "x"}) {
        grid.Type(text);
        grid.Press(Qt::Key_Tab);
    }
    EXPECT_THAT(db.Shell("select d, m from t"), ElementsAre("2020-01-03 10:30:00|1.23457"));
}

TEST(GridEditing, ANumberInAColumnOfDatesStaysOneOnlyWhereItIsShownAsOne)
{
    TTestDatabase db("create table t(day date, at datetime, clock time);"
                     "insert into t values (20210314, 1700000000, 1030), ('2020-01-02', '2020-01-02 10:00:00', null)");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    for (const char* text : {"20210315", "1700000001", "1031", "20261226", "20261226", "10:31"}) {
        grid.Type(text);
        grid.Press(Qt::Key_Tab);
    }
    table.CheckBrowseMode();
    EXPECT_THAT(db.Shell("select quote(day), quote(at), quote(clock) from t"),
                ElementsAre("20210315|1700000001|1031", "'2026-12-26'|'2026-12-26 00:00:00.000'|'10:31'"));

    grid.Filter(1, "9999");
    EXPECT_THAT(grid.Cells(1), IsEmpty());
    grid.Filter(1, "1700000001");
    EXPECT_THAT(grid.Cells(1), ElementsAre("1700000001"));
}

TEST(GridEditing, ANumberStaysOneInAColumnWithoutAType)
{
    TTestDatabase db("create table t as select 7 * 2 as score, 0.5 * 3 as part; insert into t values (9, '007')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    for (const char* text : {"8", "2.5", "010", "008"}) {
        grid.Type(text);
        grid.Press(Qt::Key_Tab);
    }
    table.CheckBrowseMode();
    EXPECT_THAT(db.Shell("select quote(score), quote(part) from t"), ElementsAre("8|2.5", "'010'|'008'"));
}

TEST(GridEditing, EditorsGetTheStoredValueAndWriteOnlyAChangedText)
{
    const QString longText = QString(40'000, u'x') + "\r\nend";
    TTestDatabase db("create table t(i int, d datetime, m money, n text, s text, b text)");
    db->Execute("insert into t values ('abc', 'soon', 1.23456, null, ?, x'00ff')", {longText});
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    for (const QString& stored : QStringList{"abc", "soon", "1.23456", "", longText}) {
        grid.Press(Qt::Key_F2);
        EXPECT_EQ(qobject_cast<QLineEdit*>(grid.focusWidget())->text(), stored);
        grid.Press(Qt::Key_Tab);
    }
    grid.Type("over a blob");
    EXPECT_FALSE(grid.IsEditorFocused());
    EXPECT_EQ(table.GetState(), dsBrowse);
}

TEST(GridEditing, WhatIsRefusedStaysUntilEscCancelsTheCellAndThenTheRow)
{
    TTestDatabase db("create table t(a int, b text unique); insert into t values (1, 'x'), (2, 'y')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    const THandledFailures failures;
    grid.Click(0, 1);
    grid.Type("y");
    grid.Press(Qt::Key_Down);
    EXPECT_THAT(failures.Messages(),
                ElementsAre(testing::Truly([](const QString& m) { return m.contains("UNIQUE"); })));
    EXPECT_EQ(grid.Cell(0, 1), "y");

    grid.Press(Qt::Key_Left);
    grid.Type("no number");
    grid.Click(1, 0);
    EXPECT_EQ(failures.Messages().size(), 2);
    EXPECT_EQ(table.GetRecordIndex(), 0);
    EXPECT_TRUE(grid.IsEditorFocused());

    grid.Press(Qt::Key_Escape);
    EXPECT_EQ(grid.Cell(0, 0) + grid.Cell(0, 1), "1y");
    const TDialogDriver user({Pressing("Yes")});
    grid.Press(Qt::Key_Escape);
    EXPECT_EQ(grid.Cell(0, 1), "x");
    EXPECT_EQ(table.GetState(), dsBrowse);
}

TEST(GridEditing, WhatIsTypedIsPostedHoweverTheRowIsLeft)
{
    TTestDatabase db(NumberedTable(100));
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    grid.Click(0, 1);
    const std::function<void()> ways[] = {[&] { grid.Press(Qt::Key_Down); }, [&] { grid.Click(2, 1); },
                                          [&] { table.Next(); }, [&] { grid.Press(Qt::Key_PageDown); }};
    for (const auto& leave : ways) {
        grid.Type("typed");
        leave();
    }
    EXPECT_THAT(db.Shell("select id from t where name = 'typed'"), ElementsAre("1", "2", "3", "4"));
    EXPECT_EQ(table.GetRecNo(), 4 + grid.VisibleRowCount());

    grid.Press(Qt::Key_End, Qt::ControlModifier);
    grid.Press(Qt::Key_Down);
    grid.Type("appended");
    grid.Press(Qt::Key_Up);
    EXPECT_THAT(db.Shell("select * from t where id > 100"), ElementsAre("101|appended"));
}

TEST(GridEditing, ANewRowThatWasTypedIntoIsFollowedByAnother)
{
    for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Return, Qt::Key_Tab}) {
        TTestDatabase db("pragma journal_mode = wal; create table t(name text); insert into t values ('Ann'), ('Ben')");
        TOpenTable table(db, "t");
        TShownGrid grid(table);
        grid.Click(1, 0);
        grid.Press(Qt::Key_Down);
        for (const char* name : {"Alice", "Bob", "Carol"}) {
            grid.Type(name);
            db.Shell("insert into t values ('theirs')");
            grid.grab();
            grid.Press(key);
        }
        EXPECT_EQ(table.GetState(), dsInsert);
        grid.Press(Qt::Key_Up);
        grid.Type("Caroline");
        grid.Press(Qt::Key_Down);
        EXPECT_EQ(table.GetState(), dsInsert);
        EXPECT_THAT(db.Shell("select name from t where name <> 'theirs'"),
                    ElementsAre("Ann", "Ben", "Alice", "Bob", "Caroline"))
            << key;
    }
}

TEST(GridEditing, ANewRowStaysBehindTheLastWhateverOthersDoToTheRows)
{
    enum TShownAs { Stored, Sorted, Filtered };
    const std::tuple<TShownAs, Qt::Key, const char*> cases[] = {
        {Stored, Qt::Key_Tab, "delete from t where id = 300"},
        {Stored, Qt::Key_Down, "delete from t where id = 600"},
        {Stored, Qt::Key_Return, "delete from t where id between 100 and 590"},
        {Stored, Qt::Key_Tab, "insert into t values (1000, 'theirs')"},
        {Sorted, Qt::Key_Tab, "delete from t where id = 300"},
        {Sorted, Qt::Key_Down, "delete from t where id between 100 and 590"},
        {Filtered, Qt::Key_Tab, "delete from t where id = 300"},
        {Filtered, Qt::Key_Down, "delete from t where id between 100 and 590"},
    };
    for (const auto& [shownAs, key, change] : cases) {
        SCOPED_TRACE(Format("%s, shown as %d", change, int(shownAs)));
        TTestDatabase db("pragma journal_mode = wal;" + NumberedTable(600));
        TOpenTable table(db, "t");
        TShownGrid grid(table);
        if (shownAs == Sorted)
            grid.ClickTitle(1);
        if (shownAs == Filtered)
            grid.Filter(0, "> 0");
        grid.setFocus();
        grid.Press(Qt::Key_End, Qt::ControlModifier);
        grid.Press(Qt::Key_Down);
        for (const QString name : {"Alice", "Bob", "Carol"}) {
            grid.View.SetCurrentColumn(1);
            grid.Type(name);
            if (name == "Alice")
                db.Shell(change);
            grid.Press(key);
            grid.grab();
            ProcessEvents();
            EXPECT_EQ(table.GetState(), dsInsert);
            EXPECT_EQ(grid.View.GetCurrentRow(), grid.View.RowCount() - 1);
            if (shownAs == Stored)
                EXPECT_EQ(grid.Cell(grid.View.RowCount() - 2, 1), name);
        }
        EXPECT_THAT(db.Shell("select name from t where name in ('Alice', 'Bob', 'Carol') order by name"),
                    ElementsAre("Alice", "Bob", "Carol"));
    }
}

TEST(GridEditing, AListThatIsBegunBetweenRowsReplacesNone)
{
    for (const char* end : {"↵", "⇥2⇥"}) {
        TTestDatabase db("create table t(name text, price int); insert into t values ('nail', 1), ('bolt', 1)");
        TOpenTable table(db, "t");
        TShownGrid grid(table);
        grid.Click(1, 0);
        grid.Press(Qt::Key_Insert);
        TypeKeys(grid, QString("nut") + end + "ring" + end);
        EXPECT_THAT(db.Shell("select name from t"), ElementsAre("nail", "bolt", "nut", "ring"));
    }
}

TEST(GridEditing, AValueThatWasRefusedIsTypedAgainInItsPlace)
{
    TTestDatabase db(
        "pragma foreign_keys = on; create table p(n integer primary key); insert into p values (1), (2);"
        "create table t([No.] text unique, p int references p, note text); insert into t values ('a', 1, '')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    const THandledFailures failures;
    TypeKeys(grid, "↓b⇥7⇥new↵2↵a⇥1⇥old↵c↵");
    EXPECT_EQ(failures.Messages().size(), 2);
    EXPECT_THAT(db.Shell("select * from t"), ElementsAre("a|1|", "b|2|new", "c|1|old"));
    // Also in a record that was there already.
    grid.Click(1, 0);
    TypeKeys(grid, "a⇥1⇥used↓d↓");
    EXPECT_THAT(db.Shell("select * from t"), ElementsAre("a|1|", "d|1|used", "c|1|old"));
}

TEST(GridEditing, AUniqueValueThatIsOptionalCanBeTakenFromEachRecord)
{
    TTestDatabase db("create table t(code text primary key, card text unique, note text);"
                     "insert into t values ('a', '1', 'x'), ('b', '2', 'y')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    for (int row = 0; row < 2; ++row) {
        grid.Click(row, 1);
        grid.Press(Qt::Key_Backspace);
        TypeKeys(grid, "⇥");
        grid.Press(Qt::Key_Backspace);
        TypeKeys(grid, "⇥");
        table.CheckBrowseMode();
    }
    EXPECT_THAT(db.Shell("select code, quote(card), quote(note) from t"), ElementsAre("a|NULL|''", "b|NULL|''"));
}

TEST(GridEditing, ANumberThatIsStoredAsATextIsTypedOnceMoreToBecomeOne)
{
    QLocale::setDefault(QLocale(QLocale::Indonesian));
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    TTestDatabase db("create table t(ice real); insert into t values ('2,5')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    TypeKeys(grid, "2,5↓");
    EXPECT_THAT(db.Shell("select quote(ice) from t where ice is not null"), ElementsAre("2.5"));
}

TEST(GridEditing, ANumberIsChangedWithTheZerosThatItsCellShows)
{
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    // In each locale: 12.50 becomes 12.75, and 45.000 becomes 46.000.
    for (const char* locale : {"en_US", "fr_FR"}) {
        QLocale::setDefault(QLocale(locale));
        TTestDatabase db("create table t(price decimal(9, 2), kg decimal(9, 3)); insert into t values (12.5, 45)");
        TOpenTable table(db, "t");
        RebuildDataSetFields(table, {}, TRecordNumbers::Hide);
        TShownGrid grid(table);
        grid.Click(0, 0);
        grid.Press(Qt::Key_F2);
        grid.Press(Qt::Key_Backspace);
        grid.Press(Qt::Key_Backspace);
        TypeKeys(grid, "75⇥");
        grid.Press(Qt::Key_F2);
        for (int digit = 0; digit < 5; ++digit)
            grid.Press(Qt::Key_Backspace);
        TypeKeys(grid, "6" + QLocale().decimalPoint() + "000↓");
        EXPECT_THAT(db.Shell("select price, kg from t where price is not null"), ElementsAre("12.75|46")) << locale;
    }
}

TEST(GridEditing, AWholeNumberReplacesTheFractionInAColumnForWholeOnes)
{
    TTestDatabase db("create table t(n int); insert into t values (2.5)");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    TypeKeys(grid, "2↓");
    EXPECT_THAT(db.Shell("select n from t where n is not null"), ElementsAre("2"));
}

TEST(GridEditing, CtrlSStoresTheRow)
{
    TTestDatabase db("create table t(a int); insert into t values (1)");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    TypeKeys(grid, "2");
    grid.Press(Qt::Key_S, Qt::ControlModifier);
    EXPECT_THAT(db.Shell("select a from t"), ElementsAre("2"));
}

TEST(GridEditing, AValueThatWasMissingIsTypedBesideTheOthers)
{
    TTestDatabase db("create table t(name text not null, note text, city text not null);"
                     "insert into t values ('Ann', '', 'Rome')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    const THandledFailures failures;
    grid.Click(0, 0);
    TypeKeys(grid, "↓Ben↵Oslo↵Cem↓Bonn↵");
    EXPECT_EQ(failures.Messages().size(), 2);
    EXPECT_THAT(db.Shell("select name, city from t"), ElementsAre("Ann|Rome", "Ben|Oslo", "Cem|Bonn"));
}

TEST(GridEditing, ARowThatIsStoredBehindTheOthersStaysAboveTheNextNewOne)
{
    for (const auto& [keys, row] : {std::pair("screw⇥3↵↑nut↵", "nut|3"), std::pair("screw⇥3↓↑4↵", "screw|4")}) {
        TTestDatabase db("create table t(name, price int); insert into t values ('nail', 1), ('bolt', 2)");
        TOpenTable table(db, "t");
        TShownGrid grid(table);
        grid.Click(1, 0);
        grid.Press(Qt::Key_Insert);
        TypeKeys(grid, keys);
        EXPECT_THAT(db.Shell("select * from t"), ElementsAre("nail|1", "bolt|2", row));
    }
}

TEST(GridEditing, WhatIsTypedAfterAClickBelowTheRowsBeginsANewOne)
{
    const std::tuple<int, const char*, const char*> cases[] = {{1, "3↓", "|3|"}, {2, " ↓", "||1"}};
    for (const char* rows : {"", "insert into t values ('nail', 1, 0), ('bolt', 2, 0)"}) {
        for (const auto& [column, keys, row] : cases) {
            TTestDatabase db(Format("create table t(name, price int, paid boolean); %s", rows));
            TOpenTable table(db, "t");
            TShownGrid grid(table);
            const QStringList stored = db.Shell("select * from t");
            const int left = grid.View.GetIndicatorWidth() + grid.View.GetHeader().sectionViewportPosition(column);
            const QPoint below(left + 5, grid.View.viewport()->height() - 5);
            QTest::mouseClick(grid.View.viewport(), Qt::LeftButton, {}, below);
            TypeKeys(grid, keys);
            EXPECT_EQ(db.Shell("select * from t"), stored + QStringList{row});
        }
    }
}

TEST(GridEditing, AClickOnTheLastRowIsNoneBelowItWhereTheRowWasCutOff)
{
    TTestDatabase db(
        "create table t as with n(i) as (select 1 union all select i + 1 from n where i < 50) select i from n");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    grid.View.SetRowHeight(grid.View.viewport()->height() * 2 / 7);
    grid.View.verticalScrollBar()->setValue(grid.View.verticalScrollBar()->maximum() - 1);
    const QPoint cutOff(grid.View.GetIndicatorWidth() + 5, grid.View.viewport()->height() - 2);
    ASSERT_EQ(grid.View.RowAt(cutOff.y()), 49);
    QTest::mouseClick(grid.View.viewport(), Qt::LeftButton, {}, cutOff);
    TypeKeys(grid, "0↓");
    EXPECT_THAT(db.Shell("select i from t where rowid >= 49"), ElementsAre("49", "0"));
}

TEST(GridEditing, TheKeypadWritesDecimalsAsTheUserDoes)
{
    QLocale::setDefault(QLocale(QLocale::German));
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    TTestDatabase db("create table t(reading real, address text); insert into t values (0, '')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    for (const char* text : {"112.345", "10.0.0.1"}) {
        for (const char key : QByteArrayView(text))
            QTest::keyClick(grid.focusWidget(), key, Qt::KeypadModifier);
        grid.Press(Qt::Key_Tab);
    }
    table.CheckBrowseMode();
    EXPECT_THAT(db.Shell("select * from t"), ElementsAre("112.345|10.0.0.1"));
}

TEST(GridEditing, ARefusedTextGoesIntoNoOtherColumn)
{
    TTestDatabase db("create table t(a int, name text); insert into t values (1, 'nail')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    const THandledFailures failures;
    TypeKeys(grid, "two");
    grid.FilterEdit(1).setFocus();
    TypeKeys(grid, "na↵");
    EXPECT_FALSE(failures.Messages().isEmpty());
    EXPECT_THAT(db.Shell("select * from t"), ElementsAre("1|nail"));
    EXPECT_EQ(grid.Cell(0, 1), "nail");
}

TEST(GridEditing, ARefusedRecordGetsTheFocusBackAndEscDropsItUnaskedWhereItIsGone)
{
    TTestDatabase db("create table t(name text check(name <> 'x'), price int); insert into t values ('nail', 1)");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    TypeKeys(grid, "x⇥");
    for (const char* change : {"select 1", "delete from t"}) {
        db.Shell(change);
        grid.FilterEdit(1).setFocus();
        EXPECT_THROW(table.CheckBrowseMode(), Exception);
        EXPECT_TRUE(grid.View.hasFocus()) << change;
    }
    const TDialogDriver nobody;
    grid.Press(Qt::Key_Escape);
    EXPECT_FALSE(table.IsEditing());
}

TEST(GridEditing, EscOnceTooOftenAsksBeforeItDropsTheRow)
{
    for (const auto& [answer, rows] :
         {std::pair("No", QStringList{"nail|1", "nug|3", "tack|5"}), {"Yes", {"nail|1", "tack|5"}}}) {
        TTestDatabase db("create table t(name text, price int); insert into t values ('nail', 1)");
        TOpenTable table(db, "t");
        TShownGrid grid(table);
        {
            const TDialogDriver user({Pressing(answer)});
            TypeKeys(grid, "↓nug⇥3⎋⎋");
        }
        TypeKeys(grid, answer == QByteArray("No") ? "3↵tack⇥5↵" : "tack⇥5↵");
        EXPECT_EQ(db.Shell("select * from t"), rows);
    }
}

TEST(GridEditing, CtrlZSaysThatWhatIsStoredCannotBeTakenBack)
{
    TTestDatabase db("create table t(phone text); insert into t values ('0508 41 30 05')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    TypeKeys(grid, "0508 41 30 19↓");
    grid.Press(Qt::Key_Up);
    const TDialogDriver user({Pressing("OK")});
    grid.Press(Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(user.Texts().last(), "What is stored can't be taken back.");
}

TEST(GridEditing, ARefusedNumberIsReplacedByTheNext)
{
    QLocale::setDefault(QLocale("nb_NO"));
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    TTestDatabase db("create table t(price real); insert into t values (3800)");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    const THandledFailures failures;
    TypeKeys(grid, "2.400↓");
    EXPECT_EQ(failures.Messages().size(), 1);
    TypeKeys(grid, "2400↓");
    EXPECT_THAT(db.Shell("select price from t where price > 0"), ElementsAre("2400.0"));
}

TEST(GridEditing, WhatIsTypedWithoutLookingNeverRenumbersARow)
{
    TTestDatabase db("create table t(phone text); insert into t values ('old')");
    TOpenTable table(db, "t");
    table.SetShowRowID(true);
    RebuildDataSetFields(table, {}, TRecordNumbers::Hide);
    TShownGrid grid(table);
    const THandledFailures failures;
    grid.Type("7");
    EXPECT_THAT(failures.Messages(),
                ElementsAre("This is the row's number. Type in another column, or press F2 to change it."));
    grid.Press(Qt::Key_F2);
    TypeKeys(grid, "5⇥702↵");
    table.CheckBrowseMode();
    EXPECT_THAT(db.Shell("select rowid, phone from t"), ElementsAre("15|702"));
}

TEST(GridEditing, TheWayUpWaitsForAnotherProgramsWrite)
{
    for (const Qt::Key key : {Qt::Key_Up, Qt::Key_PageUp}) {
        TTestDatabase db(NumberedTable(3000));
        TOpenTable table(db, "t");
        TShownGrid grid(table);
        grid.Press(Qt::Key_End, Qt::ControlModifier);
        grid.Press(Qt::Key_Right);
        for (int row = 0; row < 2; ++row) {
            const QString id = Text(table, "id");
            const int distance = key == Qt::Key_Up ? 1 : grid.VisibleRowCount();
            grid.Type("typed");
            db->ResetHandles();
            TOtherProgram other(db.Path(), "begin exclusive; insert into t(name) values ('theirs');");
            other.Start(".shell sleep 0.3\ncommit;");
            grid.Press(key);
            EXPECT_EQ(Text(table, "id").toInt(), id.toInt() - distance);
        }
        EXPECT_THAT(db.Shell("select count(*) from t where name = 'typed'"), ElementsAre("2"));
    }
}

TEST(GridEditing, WhatIsTypedNextGoesToTheRowBelowAlsoWhereSortedRowsHaveGone)
{
    TTestDatabase db("pragma journal_mode = wal;" + NumberedTable(12));
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    grid.ClickTitle(1);
    grid.Click(10, 1);
    const QString next = grid.Cell(11, 0);
    grid.Type("typed");
    db.Shell("delete from t where id = " + grid.Cell(2, 0));
    grid.Press(Qt::Key_Down);
    table.RefreshInPlace();
    grid.grab();
    ProcessEvents();
    ProcessEvents();
    grid.Type("hello");
    table.CheckBrowseMode();
    EXPECT_THAT(db.Shell("select id from t where name = 'hello'"), ElementsAre(next));
}

TEST(GridEditing, ATextFromAnInputMethodIsTypedToo)
{
    TTestDatabase db("create table t(a text, b boolean, c text); insert into t values ('old', 0, 'old')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    EXPECT_TRUE(QInputMethod::queryFocusObject(Qt::ImEnabled, {}).toBool());
    Compose("Á");
    grid.Type("gua");
    grid.Press(Qt::Key_Tab);
    Compose("\u3000");
    grid.Press(Qt::Key_Tab);
    Compose("😀 ok");
    table.CheckBrowseMode();
    EXPECT_THAT(db.Shell("select * from t"), ElementsAre("Água|1|😀 ok"));

    // A click elsewhere ends what is unfinished.
    QTest::mousePress(grid.windowHandle(), Qt::LeftButton);
    Compose("´");
    QTest::mouseRelease(grid.windowHandle(), Qt::LeftButton);
    EXPECT_FALSE(grid.IsEditorFocused());

    grid.SetReadOnly(true);
    Compose("é");
    EXPECT_FALSE(grid.IsEditorFocused());
}

TEST(GridEditing, AWordIsComposedInTheCellThatItIsMeantFor)
{
    TTestDatabase db("create table t(a text); insert into t values ('old'), ('old'), (null), ('old')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    const auto editor = [&] { return grid.View.viewport()->findChild<QLineEdit*>(); };
    Compose({}, "´");
    EXPECT_EQ(editor(), nullptr);

    Compose({}, "さ");
    ASSERT_NE(editor(), nullptr);
    EXPECT_TRUE(grid.View.hasFocus());
    const QRect cursor = QInputMethod::queryFocusObject(Qt::ImCursorRectangle, {}).toRect();
    EXPECT_TRUE(grid.View.CellRect(0, 0).translated(grid.View.viewport()->pos()).contains(cursor.center()));
    Compose("酒");
    Compose({}, "て");
    grid.Press(Qt::Key_Shift);
    Compose("店");
    grid.Press(Qt::Key_Home);
    grid.Type("!");
    grid.Press(Qt::Key_Down);

    // A syllable is cleared before it is committed.
    for (const char* syllable : {"서", "울"}) {
        Compose({}, syllable);
        Compose({});
        Compose(syllable);
    }
    grid.Click(2, 0);

    for (int row = 2; row <= 3; ++row) {
        Compose({}, "t");
        Compose({});
        grid.Press(Qt::Key_Down);
    }
    table.CheckBrowseMode();
    EXPECT_THAT(db.Shell("select quote(a) from t"), ElementsAre("'!酒店'", "'서울'", "NULL", "'old'"));
}

TEST(GridEditing, TheFirstValueOfANewRowGoesBesideItsRowId)
{
    const std::pair<const char*, QStringList> cases[] = {
        {"create table t(code text, name text)", {"1|777|Salt", "2|778|Rice"}},
        {"create table t(label as (code || '!'), code text, name text)", {"1|777!|777|Salt", "2|778!|778|Rice"}},
        {"create table t(id integer primary key, name text)", {"1|1|777", "2|2|Salt", "3|3|778", "4|4|Rice"}}};
    for (const auto& [script, rows] : cases) {
        TTestDatabase db(script);
        TOpenTable table(db, "t");
        table.SetShowRowID(true);
        RebuildDataSetFields(table, {}, TRecordNumbers::Show);
        TShownGrid grid(table);
        grid.Press(Qt::Key_Insert);
        for (const char* text : {"777", "Salt", "778", "Rice"}) {
            grid.Type(text);
            grid.Press(Qt::Key_Tab);
        }
        EXPECT_EQ(db.Shell("select rowid, * from t"), rows);
    }
}

TEST(GridEditing, AnEmptyNewRowKeepsItsCellOverAReload)
{
    TTestDatabase db("create table t(name text, phone text, town text); insert into t values ('Ann', '1', 'Ely')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    const QPoint below(grid.View.CellRect(0, 2).center().x(), grid.View.viewport()->height() - 1);
    QTest::mouseClick(grid.View.viewport(), Qt::LeftButton, {}, below);
    table.RefreshUnasked([&] {
        const TUntouchedRowPause newRow(table);
        table.Refresh();
    });
    TypeKeys(grid, "Bern↓");
    EXPECT_THAT(db.Shell("select * from t"), ElementsAre("Ann|1|Ely", "||Bern"));
}

TEST(GridEditing, WhatIsTypedFollowsItsColumnWhenAnotherProgramChangesTheTable)
{
    const struct {
        const char* Change;
        QString InStoredRow;
        QStringList InNewRow;
    } cases[] = {
        {"alter table t add mail", "Ann|1|Bern|", {"Ann|1|Ely|", "||Bern|"}},
        {"alter table t drop phone", "Ann|Bern", {"Ann|Ely", "|Bern"}},
        {"alter table t drop town", "Ann|1", {"Ann|1"}},
    };
    for (const auto& entry : cases) {
        for (const bool isNew : {false, true}) {
            SCOPED_TRACE(QString(entry.Change) + (isNew ? ", new row" : ", stored row"));
            TTestDatabase db("create table t(name, phone, town); insert into t values ('Ann', 1, 'Ely')");
            TOpenTable table(db, "t");
            TShownGrid grid(table);
            grid.Click(0, 2);
            if (isNew)
                grid.Press(Qt::Key_Down);
            db.Shell(entry.Change);
            table.RefreshUnasked([&] {
                const TUntouchedRowPause newRow(table);
                RebuildDataSetFields(table, {}, TRecordNumbers::Hide);
            });
            ProcessEvents();
            TypeKeys(grid, "Bern↵");
            EXPECT_EQ(db.Shell("select * from t"), isNew ? entry.InNewRow : QStringList(entry.InStoredRow));
        }
    }
}

TEST(GridEditing, ListsButtonsCalendarAndCalculatorWriteTheirCell)
{
    TTestDatabase db("create table t(a text, b text); insert into t values ('blue', 'x');"
                     "create table u(n float, d datetime); insert into u values (2, '2024-01-01 10:30:00')");
    TOpenTable table(db, "t");
    TShown<TListGrid> lists(table);
    lists.Press(Qt::Key_F2);
    EXPECT_EQ(Text(table, "a"), "blue");
    lists.Press(Qt::Key_Down, Qt::AltModifier);
    QAbstractItemView* list = lists.findChild<QComboBox*>()->view();
    QTest::keyClick(list, Qt::Key_End);
    QTest::keyClick(list, Qt::Key_Return);
    EXPECT_EQ(Text(table, "a"), "green");
    lists.Press(Qt::Key_Right);
    lists.Type("ignored");
    QTest::mouseClick(lists.View.viewport(), Qt::LeftButton, {}, lists.View.CellRect(0, 1).topRight() + QPoint(-4, 4));
    EXPECT_THAT(lists.Clicked, ElementsAre("x"));
    table.Cancel();

    TOpenTable other(db, "u");
    TShownGrid grid(other);
    grid.SetShowCalculator(true);
    ProcessEvents();
    grid.Press(Qt::Key_Down, Qt::AltModifier);
    QTest::keyClicks(grid.findChild<TCalculator*>(), "+1.5*2=");
    grid.Click(0, 1);
    grid.Press(Qt::Key_Down, Qt::AltModifier);
    Q_EMIT grid.findChild<QCalendarWidget*>()->clicked(QDate(2024, 2, 29));
    other.Post();
    EXPECT_THAT(db.Shell("select * from u"), ElementsAre("7.0|2024-02-29 10:30:00"));
}

TEST(GridEditing, AButtonIsPressedOnlyWhereItIsShown)
{
    TTestDatabase db("create table t(a text, b text); insert into t values ('red', 'x'), ('green', 'y')");
    TOpenTable table(db, "t");
    TShown<TListGrid> grid(table);
    for (const QStringList& clicked : {QStringList(), QStringList("y")}) {
        QTest::mouseClick(grid.View.viewport(), Qt::LeftButton, {},
                          grid.View.CellRect(1, 1).topRight() + QPoint(-4, 4));
        EXPECT_EQ(grid.Clicked, clicked);
    }
}

TEST(GridEditing, AClickTicksANullThatIsSelected)
{
    TTestDatabase db("create table t(a text, ok boolean); insert into t(a) values ('x'), ('y')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    for (const char* stored : {"", "1"}) {
        grid.Click(1, 1);
        QTest::qWait(QGuiApplication::styleHints()->mouseDoubleClickInterval());
        table.CheckBrowseMode();
        EXPECT_THAT(db.Shell("select ok from t where a = 'y'"), ElementsAre(stored));
    }
}

TEST(GridEditing, AClickThatScrollsItsCellHitsWhatItWasAimedAt)
{
    TTestDatabase db("create table t(a text, ok boolean); insert into t values ('x', 0)");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    const int width = grid.View.CellRect(0, 1).width();
    grid.resize(grid.width() - grid.View.viewport()->width() + grid.View.CellRect(0, 1).right() - width / 4, 400);
    ProcessEvents();
    // Beside the box, which then comes to lie under the mouse, and on it.
    for (const auto& [place, stored] : {std::pair(width / 4, "0"), std::pair(width / 2, "1")}) {
        grid.Press(Qt::Key_Home);
        const QRect cell = grid.View.CellRect(0, 1);
        ASSERT_GT(cell.right(), grid.View.viewport()->width());
        QTest::mouseClick(grid.View.viewport(), Qt::LeftButton, {}, {cell.left() + place, cell.center().y()});
        table.CheckBrowseMode();
        EXPECT_THAT(db.Shell("select ok from t"), ElementsAre(stored));
    }
}

TEST(GridEditing, ADoubleClickOpensTheCellThatItWasAimedAtHoweverTheRowsMove)
{
    const std::tuple<const char*, std::function<void(TShownGrid&)>, int> cases[] = {
        {"a row that is cut off", [](TShownGrid&) {}, 0},
        {"the row typed last",
         [](TShownGrid& grid) {
             grid.Press(Qt::Key_End, Qt::ControlModifier);
             TypeKeys(grid, "↓⇥new↓");
         },
         -1},
        {"a row below one that leaves the filter",
         [](TShownGrid& grid) {
             grid.Filter(1, "row");
             grid.Click(1, 1);
             grid.Type("gone away");
         },
         -3},
    };
    for (const bool immediately : {true, false}) {
        for (const auto& [what, prepare, distance] : cases) {
            SCOPED_TRACE(what);
            TTestDatabase db(NumberedTable(100));
            TOpenTable table(db, "t");
            TShownGrid grid(table);
            grid.SetImmediateEditor(immediately);
            grid.OnDblClick = [&](QObject*) { grid.EditCell(); };
            const int rowHeight = grid.View.GetRowHeight();
            grid.resize(700, 400 - grid.View.viewport()->height() % rowHeight + rowHeight / 2);
            ProcessEvents();
            prepare(grid);
            const int row = grid.View.GetRowsOnShow().Last + distance;
            const QString id = grid.Cell(row, 0);
            const QPoint place(grid.View.CellRect(row, 1).center().x(), grid.View.RowRect(row).top() + 3);
            QTest::mouseDClick(grid.windowHandle(), Qt::LeftButton, {}, grid.View.viewport()->mapTo(&grid, place));
            TypeKeys(grid, "aimed-at↵");
            table.CheckBrowseMode();
            EXPECT_THAT(db.Shell("select id from t where name like '%aimed-at%' and name <> 'aimed-at'"),
                        ElementsAre(id));
        }
    }
}

TEST(GridEditing, TypingIntoAJoinedResultSaysWhyNothingIsStored)
{
    TTestDatabase db(NumberedTable(1));
    TOpenQuery query(db, "select a.name from t a join t b on a.id = b.id");
    TShownGrid grid(query);
    const THandledFailures failures;
    grid.Press(Qt::Key_5);
    EXPECT_THAT(failures.Messages(),
                ElementsAre(testing::Truly([](const QString& m) { return m.contains("several"); })));
}

TEST(GridEditing, ReadOnlyForbidsEverythingAtOnce)
{
    TTestDatabase db(NumberedTable(1));
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    grid.CopySelection();
    grid.SetReadOnly(true);
    const TDialogDriver nobody;
    for (const Qt::Key key : {Qt::Key_Insert, Qt::Key_Down, Qt::Key_Delete, Qt::Key_F2, Qt::Key_5}) {
        grid.Press(key);
        EXPECT_EQ(table.GetState(), dsBrowse) << key;
        EXPECT_FALSE(grid.IsEditorFocused()) << key;
    }
    grid.PasteData();
    EXPECT_THAT(db.Shell("select * from t"), ElementsAre("1|row 1"));
}

TEST(GridDeleting, SelectAllReachesRowsThatWereNeverRead)
{
    TTestDatabase db(NumberedTable(5000));
    TOpenQuery query(db, "select * from t");
    TShownGrid grid(query);
    ASSERT_FALSE(query.ValidRecordCount());
    grid.Press(Qt::Key_A, Qt::ControlModifier);
    const TDialogDriver user({Pressing("Yes")});
    grid.Press(Qt::Key_Delete);
    EXPECT_THAT(user.Texts(), ElementsAre("Delete all selected records?"));
    EXPECT_THAT(db.Shell("select count(*) from t"), ElementsAre("0"));
    EXPECT_EQ(grid.View.RowCount(), 0);
}

TEST(GridDeleting, DeletesTheRowsThatWereOnShowWhenItAsked)
{
    TTestDatabase db(NumberedTable(6));
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    grid.SelectRows({2, 3});
    const TDialogDriver user({[&](QDialog& question) {
                                  db->Execute("delete from t where id = 1");
                                  table.Refresh();
                                  PressButton(question, "Yes");
                              },
                              Pressing("No")});
    grid.PromptDeleteSelectedRows();
    grid.PromptDeleteSelectedRows();
    EXPECT_TRUE(user.Texts().last().startsWith("Delete record?"));
    EXPECT_THAT(db.Shell("select id from t"), ElementsAre("2", "5", "6"));
}

TEST(GridDeleting, ALargeSelectionMustBeMadeAgainOnceOthersHaveWritten)
{
    TTestDatabase db("pragma journal_mode = wal;" + NumberedTable(3000));
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    QList<int> rows(1200);
    std::iota(rows.begin(), rows.end(), 10);
    grid.SelectRows(rows);
    db.Shell("delete from t where id = 5");
    EXPECT_RAISES(grid.DeleteSelectedRows(), EDatabaseError,
                  "Records have been changed meanwhile. Please select them again.");
    EXPECT_THAT(db.Shell("select count(*) from t"), ElementsAre("2999"));

    table.Refresh();
    grid.SelectRows(rows);
    grid.DeleteSelectedRows();
    EXPECT_THAT(db.Shell("select count(*), sum(id between 12 and 1211) from t"), ElementsAre("1799|0"));
}

TEST(GridDeleting, ARowThatHasChangedSinceItWasOnShowIsShownAndAskedAboutAgain)
{
    TTestDatabase db("pragma journal_mode = wal; create table t(a, b);"
                     "insert into t values ('old1', 1), ('old2', 2), ('old3', 3)");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    TZentDBNavigator navigator;
    navigator.SetDataSource(&grid.Source);
    const std::function<void()> ways[] = {[&] { grid.Press(Qt::Key_Delete); },
                                          [&] { navigator.GetButton(nbDelete).click(); }};
    for (const auto& remove : ways) {
        grid.Press(Qt::Key_End, Qt::ControlModifier);
        const TDialogDriver user({[&](QDialog& question) {
                                      db.Shell("delete from t where rowid = 3; insert into t values ('new', random())");
                                      PressButton(question, "Yes");
                                  },
                                  [&](QDialog& question) {
                                      EXPECT_EQ(grid.Cell(grid.View.GetCurrentRow(), 0), "new");
                                      PressButton(question, "No");
                                  }});
        remove();
        EXPECT_TRUE(user.Texts().last().startsWith("The record has been changed meanwhile"));
        EXPECT_THAT(db.Shell("select a from t"), ElementsAre("old1", "old2", "new"));
    }
    const TDialogDriver user({[&](QDialog& question) {
                                  db.Shell("update t set b = 0 where a = 'new'; delete from t where a = 'old1'");
                                  PressButton(question, "Yes");
                              },
                              Pressing("Yes")});
    grid.SelectRows({0, 1, 2});
    grid.Press(Qt::Key_Delete);
    EXPECT_THAT(db.Shell("select count(*) from t"), ElementsAre("0"));
}

TEST(GridDeleting, NobodyIsAskedAgainAboutARowThatHasLeftTheFilter)
{
    TTestDatabase db("pragma journal_mode = wal; create table t(a); insert into t values (1), (2), (3)");
    TOpenTable table(db, "t");
    table.SetFilter("a < 10");
    table.SetFiltered(true);
    TShownGrid grid(table);
    const THandledFailures failures;
    const TDialogDriver user({[&](QDialog& question) {
        db.Shell("update t set a = 20 where a = 1");
        PressButton(question, "Yes");
    }});
    grid.Press(Qt::Key_Delete);
    EXPECT_THAT(failures.Messages(), ElementsAre("The record has been changed meanwhile, and was not deleted."));
    // Nor has he chosen the next one to type into.
    grid.Type("5");
    grid.Press(Qt::Key_Down);
    EXPECT_THAT(db.Shell("select a from t"), ElementsAre("20", "2", "3"));
}

TEST(GridDeleting, ARowOutOfSightThatHasGotAnothersIdIsAskedAboutAgain)
{
    TTestDatabase db("pragma journal_mode = wal;" + NumberedTable(500));
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    grid.SelectRows({499, 2});
    db.Shell(
        "delete from t where id = 500; insert into t(name) values ('theirs'); update t set name = '' where id = 3");
    table.Refresh();
    ASSERT_EQ(grid.GetSelectedCount(), 2);
    const TDialogDriver user({Pressing("Yes"), Pressing("No")});
    grid.Press(Qt::Key_Delete);
    EXPECT_THAT(db.Shell("select count(*), max(name = 'theirs') from t"), ElementsAre("499|1"));
}

TEST(GridDeleting, NamesTheTablesThatLoseRecordsToo)
{
    TTestDatabase db("create table couple(id integer primary key);"
                     "create table quote(id integer primary key, couple references Couple on delete cascade);"
                     "create table payment(quote references quote on delete cascade);"
                     "create table other(couple references couple);"
                     "create table bill(quote references quote on delete set null);"
                     "insert into couple values (1); insert into other values (1)");
    const QString question = "Delete record?";
    for (const auto& [name, text] :
         {std::pair("couple", question + "\n\nWhat belongs to it in payment, quote will be deleted too."
                                         "\n\nWhat belongs to it in bill will lose the reference."),
          {"other", question}}) {
        TOpenTable table(db, name);
        TShownGrid grid(table);
        const TDialogDriver user({Pressing("No")});
        grid.Press(Qt::Key_Delete);
        EXPECT_THAT(user.Texts(), ElementsAre(text));
    }
}

TEST(GridDeleting, AFailureLeavesTableAndGridAlike)
{
    const std::tuple<const char*, QStringList, bool> cases[] = {
        {"create table c(p references t); insert into c values (3)", {"3", "4"}, true},
        {"create table c(p references t deferrable initially deferred); insert into c values (3)",
         {"1", "2", "3", "4"},
         true},
        {"create trigger cascade after delete on t begin delete from t where id = 3; end", {}, false}};
    for (const auto& [script, left, fails] : cases) {
        TTestDatabase db(NumberedTable(4) + script);
        db->Execute("pragma foreign_keys = on");
        TOpenTable table(db, "t");
        TShownGrid grid(table);
        grid.SelectAll();
        EXPECT_EQ(RaisedMessage([&] { grid.DeleteSelectedRows(); }).contains("FOREIGN KEY"), fails) << script;
        EXPECT_EQ(db.Shell("select id from t"), left) << script;
        EXPECT_EQ(grid.Cells(0), left) << script;
        EXPECT_FALSE(db->GetInTransaction());
    }
}
