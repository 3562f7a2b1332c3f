#include "lumbra/core/dataset/MemDataSet.h"
#include "lumbra/schema/viewmodels/DataSetFields.h"
#include "lumbra/ui/forms/DataSearch.h"
#include "lumbra/ui/grid/DBNavigator.h"
#include "lumbra/ui/grid/cells/CellText.h"
#include "tests/lumbra/ui/grid/GridFixture.h"

#include <QBuffer>
#include <QCheckBox>
#include <QClipboard>
#include <QScrollBar>
#include <QToolButton>

namespace {

QList<int> SortedColumns(const TShownGrid& grid)
{
    QList<int> columns;
    for (const TSortMark& mark : grid.View.GetHeader().GetSortMarks())
        columns.append(mark.Column);
    return columns;
}

int CountPixels(const QImage& image, QRgb color)
{
    int count = 0;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            count += image.pixel(x, y) == color ? 1 : 0;
    return count;
}

} // namespace

TEST(GridBrowsing, ScrollingAndPaintingLeaveTheDataSetWhereItIs)
{
    TTestDatabase db(NumberedTable(5000));
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    grid.Click(3, 1);
    EXPECT_EQ(grid.GetSelectedField()->GetFieldName(), "name");

    grid.View.verticalScrollBar()->setValue(700);
    grid.grab();
    EXPECT_EQ(Text(table, "id"), "4");
    EXPECT_EQ(grid.Cell(grid.View.GetTopRow(), 0), "701");

    grid.Press(Qt::Key_End, Qt::ControlModifier);
    EXPECT_EQ(Text(table, "id"), "5000");
    EXPECT_TRUE(grid.View.GetRowsOnShow().Contains(4999));
    grid.Press(Qt::Key_PageUp);
    EXPECT_EQ(table.GetRecNo(), 5000 - grid.VisibleRowCount());
}

TEST(GridBrowsing, PaintingDoesNotWaitForAnotherProgramsLock)
{
    TTestDatabase db(NumberedTable(5000));
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    table.Last();
    db->ResetHandles();
    TOtherProgram other(db.Path(), "begin exclusive;");
    db->Execute("pragma busy_timeout = 600000");

    grid.View.verticalScrollBar()->setValue(2500);
    grid.grab();
    EXPECT_EQ(grid.Cell(2500, 0), "");

    other.Run("rollback;");
    EXPECT_TRUE(WaitUntil([&] { return grid.Cell(2500, 0) == "2501"; }));
}

TEST(GridBrowsing, ShowsPicturesUpToTheLargestBlobSize)
{
    QImage red(16, 16, QImage::Format_RGB32);
    red.fill(Qt::red);
    QBuffer png;
    red.save(&png, "PNG");
    TTestDatabase db("create table t(id integer primary key, data blob); insert into t values (0, null)");
    db->Execute("insert into t values (1, ?), (2, ?)", {png.data(), png.data() + QByteArray(100'000, 0)});
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    const auto redPixels = [&](int row) {
        return CountPixels(grid.View.viewport()->grab(grid.View.CellRect(row, 1)).toImage(), qRgb(255, 0, 0));
    };
    EXPECT_GT(redPixels(1), 100);
    EXPECT_EQ(redPixels(2), 0);
    grid.SetShowImages(false);
    EXPECT_EQ(redPixels(1), 0);
}

TEST(GridBrowsing, RowsGrowWithTheirTextOnlyWhenAsked)
{
    TTestDatabase db(
        "create table t(a text); insert into t values ('one'), ('1' || char(10) || '2' || char(10) || '3')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    EXPECT_EQ(grid.View.RowRect(1).height(), grid.View.RowRect(0).height());
    grid.SetCellAutoHeight(true);
    EXPECT_GT(grid.View.RowRect(1).height(), 2 * grid.View.RowRect(0).height());
}

TEST(GridTexts, LongWordsAreCutHintsAreWrappedAndOnlyWebAddressesAreLinks)
{
    const QString word(2000, u'x');
    EXPECT_EQ(ShortenUnbrokenText(word), word.left(1024) + "(...)");
    EXPECT_EQ(ShortenUnbrokenText("with space " + word), "with space " + word);
    EXPECT_EQ(WrapHintText(word.left(70) + ' ' + word.left(20) + " end"),
              word.left(70) + "\r\n" + word.left(20) + " end");

    const std::pair<const char*, const char*> links[] = {{"https://example.org/a?b=1.", "https://example.org/a?b=1"},
                                                         {"mailto:me@example.org", "mailto:me@example.org"},
                                                         {"file:///bin/sh", ""},
                                                         {"smb://host/share", ""}};
    for (const auto& [text, link] : links)
        EXPECT_EQ(TLinkedText(text, QFont(), {0, 0, 400, 20}, QTextOption::NoWrap).LinkAt({5, 10}).toString(), link);
}

TEST(GridColumns, WidthsSurviveASecondRunButNotOtherFields)
{
    TTestDatabase db("create table t(a, b); insert into t values ('a text that is long enough', 'another long text')");
    TOpenQuery query(db, "select a, b from t");
    TShownGrid grid(query);
    QHeaderView& header = grid.View.GetHeader();
    const int measured = header.sectionSize(0);
    EXPECT_GT(measured, grid.fontMetrics().horizontalAdvance("a text that is long enough"));
    header.resizeSection(0, 30);

    query.Close();
    ProcessEvents();
    query.Open();
    ProcessEvents();
    EXPECT_EQ(header.sectionSize(0), 30);

    query.SetSQLText("select a, b, 1 from t");
    query.Open();
    ProcessEvents();
    EXPECT_EQ(header.sectionSize(0), measured);

    grid.SetStretchColumn(1);
    grid.resize(900, 400);
    ProcessEvents();
    EXPECT_EQ(header.length(), header.width());
}

TEST(GridColumns, GrowWithTheirNumbersAndTheFontUnlessTheUserHasSizedThem)
{
    TTestDatabase db("create table t(a int, b int);" + Numbers(300) +
                     "insert into t select i, i from n; insert into t values (1e15, 1e15)");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    QHeaderView& header = grid.View.GetHeader();
    const int measured = header.sectionSize(0);
    header.resizeSection(1, 40);
    table.Last();
    grid.grab();
    ProcessEvents();
    const int grown = header.sectionSize(0);
    EXPECT_GT(grown, measured);
    grid.setFont(QFont(grid.font().family(), 2 * grid.font().pointSize()));
    EXPECT_GT(header.sectionSize(0), grown);
    EXPECT_EQ(header.sectionSize(1), 40);
}

TEST(GridColumns, ARebuildNeitherMovesNorPosts)
{
    TTestDatabase db(NumberedTable(5000));
    TOpenQuery query(db, "select * from t");
    TShownGrid grid(query);
    query.SetRecNo(4000);
    grid.grab();
    grid.Press(Qt::Key_Right);
    grid.Type("half");

    TWorkMeter work(db);
    grid.SetShowHyperlinks(true);
    ProcessEvents();
    EXPECT_EQ(work.Take(), 0);
    EXPECT_EQ(query.GetState(), dsEdit);
    EXPECT_TRUE(grid.IsEditorFocused());
}

TEST(GridSorting, ClicksBuildTheOrderAndArrowsShowWhatIsInForce)
{
    TTestDatabase db("create table t(a, b); insert into t values (2, 1), (1, 1), (1, 2)");
    TOpenTable table(db, "t");
    RebuildDataSetFields(table, {}, TRecordNumbers::Show);
    TShownGrid grid(table);
    grid.ClickTitle(0);
    EXPECT_THAT(SortedColumns(grid), IsEmpty());

    grid.ClickTitle(1);
    grid.ClickTitle(2, Qt::ShiftModifier);
    grid.ClickTitle(2, Qt::ShiftModifier);
    EXPECT_EQ(grid.GetOrderClause(), "order by [a], [b] DESC");
    EXPECT_THAT(grid.Cells(2), ElementsAre("2", "1", "1"));
    table.Refresh();
    ProcessEvents();
    EXPECT_THAT(SortedColumns(grid), ElementsAre(1, 2));

    table.SetOrderClause({});
    ProcessEvents();
    EXPECT_THAT(SortedColumns(grid), IsEmpty());
}

TEST(GridSorting, SortsByColumnsThatHaveNoNameInSQL)
{
    TTestDatabase db("create table t(a, b); insert into t values (1, 9), (3, 7), (2, 8)");
    const std::pair<const char*, QStringList> cases[] = {{"select b, a+1 from t", {"2", "3", "4"}},
                                                         {"select b, [a]+1 from t", {"2", "3", "4"}},
                                                         {"select a, b as a from t", {"7", "8", "9"}},
                                                         {"select a, b from t order by a", {"9", "8", "7"}}};
    for (const auto& [sql, expected] : cases) {
        TOpenQuery query(db, sql);
        TShownGrid grid(query);
        grid.ClickTitle(1);
        EXPECT_EQ(grid.Cells(1), expected) << sql;
        EXPECT_EQ(SortedColumns(grid).isEmpty(), QString(sql).contains("order by")) << sql;
    }
}

TEST(GridSorting, SortsRowsInMemoryBySeveralColumns)
{
    TDLMemDataSet rows;
    rows.AddField("a", ftInteger);
    rows.AddField("b", ftInteger);
    rows.Open();
    for (const QVariantList& row : {QVariantList{2, 0}, {1, 2}, {1, 1}})
        rows.AppendRecord(row);
    TShownGrid grid(rows);
    grid.ClickTitle(0);
    grid.ClickTitle(1, Qt::ShiftModifier);
    EXPECT_THAT(grid.Cells(1), ElementsAre("1", "2", "0"));
    EXPECT_THAT(SortedColumns(grid), ElementsAre(0, 1));
}

TEST(GridSearch, GoesToTheValueThatWasFound)
{
    TTestDatabase db("create table t(name text, parent text); insert into t values ('Ann', 'Bob'), ('Cid', 'Dee')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    TDataSearch search;
    search.SearchOptions.gsSearchText = "dee";
    EXPECT_EQ(RunDataSearch(search, &TDataSearch::Search, table), TSearchResult::Found);
    TypeKeys(grid, "Eve↵");
    EXPECT_THAT(db.Shell("select * from t"), ElementsAre("Ann|Bob", "Cid|Eve"));
}

TEST(GridFilter, EachTypeHasItsCondition)
{
    TTestDatabase db(R"(
        create table t(id integer primary key, [order] text, [unit price] float, ok boolean, at datetime, clock time);
        insert into t values (1, 'O''Neil', 1.5, 1, '2024-02-29 23:59:59', '10:30:00'),
                             (2, 'neil', -15, 0, '2024-03-01 00:00:00', '10:31:00'),
                             (12, null, null, null, null, null), (13, null, null, 'no', null, null))");
    TOpenTable table(db, "t");
    TOpenQuery joined(db, "select t.* from t join t other using (id)");
    const std::tuple<int, const char*, QStringList> cases[] = {
        {0, "2", {"2"}},          {0, "%2", {"2", "12"}}, {1, "'N", {"1"}},
        {1, "ne%", {"2"}},        {1, "') OR (1=1", {}},  {2, "1.5", {"1"}},
        {2, "-15", {"2"}},        {3, "1", {"1"}},        {3, "yes", {"1"}},
        {3, "0", {"2"}},          {3, "No", {"2", "13"}}, {3, "false", {"2"}},
        {4, "2024-02-29", {"1"}}, {4, "-03-", {"2"}},     {4, "2024-03-01 00:00", {"2"}},
        {5, "10:31", {"2"}}};
    for (TDLSQLDataSet* rows : std::initializer_list<TDLSQLDataSet*>{&table, &joined}) {
        TShownGrid grid(*rows);
        for (const auto& [column, text, ids] : cases) {
            grid.Filter(column, text);
            EXPECT_EQ(grid.Cells(0), ids) << rows->GetFilter();
            grid.ClearFilter();
        }
        grid.Filter(1, "neil");
        grid.Filter(0, "1");
        EXPECT_EQ(rows->GetFilter(), "(id = 1) AND ([order] LIKE '%neil%')");
    }
}

TEST(GridFilter, FindsACopiedCellThatBringsALineBreakAlong)
{
    TTestDatabase db("create table t(name); insert into t values ('Neil'), ('Ann')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    QGuiApplication::clipboard()->setText("Ann\r\n");
    grid.FilterEdit(0).setFocus();
    grid.FilterEdit(0).paste();
    grid.Press(Qt::Key_Return);
    EXPECT_THAT(grid.Cells(0), ElementsAre("Ann"));
}

TEST(GridFilter, AnAmountIsFoundAsTheUserWritesItAndAsSQLDoes)
{
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    TTestDatabase db("create table t(id integer, amount real); insert into t values (1, 1234.56), (2, 1500), (3, 89.9),"
                     "(4, 1.5), (1500, -1234.56), (6, '9.876,50'), (7.5, 0)");
    TOpenTable table(db, "t");
    TOpenQuery joined(db, "select t.* from t join t other using (id)");
    const struct {
        const char* Locale;
        int Column;
        const char* Text;
        QStringList Ids;
    } cases[] = {
        {"pt_BR", 1, "1.234,56", {"1"}}, {"pt_BR", 1, "1234,56", {"1"}},  {"pt_BR", 1, "1.500", {"2"}},
        {"pt_BR", 1, "89.9", {"3"}},     {"pt_BR", 1, "89,9", {"3"}},     {"pt_BR", 1, "1.5", {"4"}},
        {"pt_BR", 0, "1.500", {"1500"}}, {"en_US", 1, "1,500", {"2"}},    {"en_US", 1, "-1,234.56", {"1500"}},
        {"en_US", 1, "1.500", {"4"}},    {"pt_BR", 1, "9.876,50", {"6"}}, {"pt_BR", 0, "7,5", {"7.5"}},
        {"en_US", 1, "0", {"7.5"}},
    };
    for (TDLSQLDataSet* rows : std::initializer_list<TDLSQLDataSet*>{&table, &joined}) {
        TShownGrid grid(*rows);
        for (const auto& entry : cases) {
            QLocale::setDefault(QLocale(entry.Locale));
            grid.Filter(entry.Column, entry.Text);
            EXPECT_EQ(grid.Cells(0), entry.Ids) << entry.Locale << rows->GetFilter();
            grid.ClearFilter();
        }
    }
}

TEST(GridFilter, NumbersAndMomentsAreFoundInArabicDigits)
{
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    QLocale::setDefault(QLocale("ar_EG"));
    TTestDatabase db("create table t(id text, price real, at datetime, clock time); insert into t values"
                     "('a', 45.5, '2024-02-29 10:00:00', '10:30:00'), ('b', 1500, '2024-03-01', '10:31:00')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"price", "٤٥٫٥٠", "a"}, {"price", "١٬٥٠٠", "b"}, {"at", "٢٠٢٤-٠٢-٢٩", "a"}, {"clock", "١٠:٣١", "b"}};
    for (const auto& [column, text, id] : cases) {
        grid.LoadFilter({{{column, text}}});
        EXPECT_EQ(Column(table, "id"), QStringList{id}) << table.GetFilter();
    }
}

TEST(GridFilter, ANameIsFoundInAnyLettersOfTheUsersLanguage)
{
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    TTestDatabase db("create table t(name text); insert into t values ('Jan Żak'), ('jan żak'), ('ŻAK'), ('d''Étang'),"
                     "('Groß'), ('Gross'), ('İrem'), ('Irmak'), ('Çiğdem'), ('ΙΩΑΝΝΟΥ'), ('Ιωάννου')");
    TOpenTable table(db, "t");
    TOpenQuery joined(db, "select t.* from t join t other using (name)");
    const struct {
        const char* Locale;
        const char* Text;
        QStringList Names;
    } cases[] = {
        {"pl_PL", "żak", {"Jan Żak", "jan żak", "ŻAK"}},
        {"pl_PL", "JAN ŻAK", {"Jan Żak", "jan żak"}},
        {"pl_PL", "_ak%", {"ŻAK"}},
        {"fr_FR", "D'ÉTANG", {"d'Étang"}},
        {"de_DE", "groß", {"Groß"}},
        {"el_GR", "groß", {"Groß"}},
        {"el_GR", "ιωάννου", {"ΙΩΑΝΝΟΥ", "Ιωάννου"}},
        {"tr_TR", "irem", {"İrem"}},
        {"tr_TR", "ırmak", {"Irmak"}},
        {"tr_TR", "ÇİĞDEM", {"Çiğdem"}},
    };
    for (TDLSQLDataSet* rows : std::initializer_list<TDLSQLDataSet*>{&table, &joined}) {
        TShownGrid grid(*rows);
        for (const auto& entry : cases) {
            QLocale::setDefault(QLocale(entry.Locale));
            grid.LoadFilter({{{"name", entry.Text}}});
            EXPECT_EQ(Column(*rows, "name"), entry.Names) << entry.Locale << rows->GetFilter();
        }
    }
}

TEST(GridFilter, UpLeadsFromTheFirstRowIntoItAlsoWhenNoRowIsLeft)
{
    TTestDatabase db(NumberedTable(30));
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    grid.Click(1, 1);
    grid.Press(Qt::Key_Up);
    EXPECT_TRUE(grid.View.hasFocus());
    const std::pair<const char*, QStringList> cases[] = {{"nothing", {}}, {"w 3", {"3", "30"}}};
    for (const auto& [text, ids] : cases) {
        grid.Press(Qt::Key_Up);
        ASSERT_TRUE(grid.FilterEdit(1).hasFocus()) << text;
        grid.Type(text);
        grid.Press(Qt::Key_Down);
        EXPECT_EQ(grid.Cells(0), ids);
    }
}

TEST(GridFilter, AMonthIsInForceBeforeTheClickIntoTheRows)
{
    TTestDatabase db("create table t(d date); insert into t values ('2026-12-01'), ('2026-11-03')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    grid.FilterEdit(0).setFocus();
    grid.Type("2026-11");
    EXPECT_TRUE(QTest::qWaitFor([&] { return grid.Cells(0) == QStringList{"2026-11-03"}; }));
}

TEST(GridFilter, AWordThatIsStillBeingComposedIsInForceBeforeTheClickToo)
{
    TTestDatabase db(NumberedTable(30));
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    grid.FilterEdit(1).setFocus();
    grid.Type("row ");
    QInputMethodEvent composing("12", {});
    QCoreApplication::sendEvent(&grid.FilterEdit(1), &composing);
    EXPECT_TRUE(QTest::qWaitFor([&] { return grid.Cells(0) == QStringList{"12"}; }));
    QInputMethodEvent sent;
    sent.setCommitString("12");
    QCoreApplication::sendEvent(&grid.FilterEdit(1), &sent);
    grid.setFocus();
    EXPECT_EQ(grid.FilterEdit(1).text(), "row 12");
    EXPECT_EQ(grid.Cells(0), QStringList{"12"});
}

TEST(GridFilter, AClickAtRowsThatHaveMovedUnaskedLeavesNoneCurrent)
{
    const auto type = [](TShownGrid& grid, TTestDatabase&) {
        grid.FilterEdit(1).setFocus();
        grid.Type("row 2");
    };
    const std::pair<const char*, std::function<void(TShownGrid&, TTestDatabase&)>> moves[] = {
        {"a filter that ends with the click", type},
        {"a filter that ends with a pause",
         [&](TShownGrid& grid, TTestDatabase& db) {
             type(grid, db);
             EXPECT_TRUE(QTest::qWaitFor([&] { return grid.View.RowCount() == 11; }));
         }},
        {"a reload",
         [](TShownGrid& grid, TTestDatabase& db) {
             db.Shell("delete from t where id = 1");
             TDataSet& table = *grid.GetDataSet();
             table.RefreshUnasked([&] { table.Refresh(); });
         }},
    };
    for (const auto& [what, move] : moves) {
        SCOPED_TRACE(what);
        TTestDatabase db(NumberedTable(30));
        TOpenTable table(db, "t");
        TShownGrid grid(table);
        grid.Click(7, 1);
        move(grid, db);
        grid.Click(4, 1);
        TypeKeys(grid, "x⇥x↵");
        EXPECT_THAT(db.Shell("select * from t where name like '%x%'"), IsEmpty());
        // One that is ignored doesn't prolong the wait for the next.
        QTest::qWait(200);
        grid.Click(5, 1);
        QTest::qWait(200);
        grid.Click(4, 1);
        TypeKeys(grid, "x↑");
        EXPECT_THAT(db.Shell("select count(*) from t where name = 'x'"), ElementsAre("1"));
    }
}

TEST(GridFilter, TheRowShowsWhatIsInForce)
{
    TTestDatabase db(NumberedTable(30));
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    int keys = 0;
    grid.OnKeyDown = [&](QObject*, QKeyCombination&) { ++keys; };
    grid.Filter(1, "w 3");
    grid.Press(Qt::Key_F7);
    EXPECT_EQ(keys, 0);
    EXPECT_THAT(grid.Cells(0), ElementsAre("3", "30"));

    grid.findChild<QCheckBox*>()->click();
    EXPECT_EQ(grid.View.RowCount(), 30);
    grid.findChild<QCheckBox*>()->click();
    const TZentFilterCriteria saved = grid.SaveFilter();

    db->ResetHandles();
    db->Execute("pragma busy_timeout = 0");
    {
        const TOtherProgram other(db.Path(), "begin exclusive;");
        const THandledFailures failures;
        grid.Filter(1, "w 4");
        EXPECT_THAT(failures.Messages(), testing::Not(IsEmpty()));
        EXPECT_EQ(grid.FilterEdit(1).text(), "w 3");
    }

    table.SetFiltered(false);
    table.SetFilter({});
    ProcessEvents();
    EXPECT_EQ(grid.FilterEdit(1).text(), "");
    grid.LoadFilter(saved);
    EXPECT_THAT(grid.Cells(0), ElementsAre("3", "30"));
}

TEST(GridSelection, FollowsClicksAndKeysAndEndsWhenRowsMayHaveMoved)
{
    TTestDatabase db(NumberedTable(30));
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    const auto select = [&] {
        grid.Click(1, 0);
        grid.Click(4, 0, Qt::ShiftModifier);
        grid.Click(2, 0, Qt::ControlModifier);
        grid.Click(7, 0, Qt::ControlModifier);
        EXPECT_THAT(grid.GetSelectedRows(), ElementsAre(1, 3, 4, 7));
    };
    const std::function<void()> changes[] = {[&] { grid.ClickTitle(1); }, [&] { grid.Filter(1, "row"); },
                                             [&] { table.Delete(); },
                                             [&] {
                                                 EditRow(table, {{"id", 99}});
                                             }};
    for (const auto& change : changes) {
        select();
        change();
        EXPECT_EQ(grid.GetSelectedCount(), 1);
    }

    grid.SetCellSelect(true);
    grid.Click(2, 1);
    grid.Press(Qt::Key_Down, Qt::ShiftModifier);
    EXPECT_THAT(grid.GetSelectedRows(), ElementsAre(2, 3));
    EXPECT_THAT(grid.GetSelectedFields(), ElementsAre(&table.FieldByName("name")));
}

TEST(GridSelection, StaysOnItsRowsOverARefresh)
{
    TTestDatabase db("pragma journal_mode = wal;" + NumberedTable(3000));
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    const auto selectedIds = [&] {
        QStringList ids;
        for (const int row : grid.GetSelectedRows())
            ids.append(grid.Cell(row, 0));
        return ids;
    };
    grid.Click(1, 0);
    grid.Click(4, 0, Qt::ShiftModifier);
    grid.Click(6, 0, Qt::ControlModifier);
    db.Shell("delete from t where id in (1, 4); update t set name = 'theirs' where id = 5");
    table.Refresh();
    EXPECT_THAT(selectedIds(), ElementsAre("2", "3", "5", "7"));
    grid.Press(Qt::Key_Down, Qt::ShiftModifier);
    EXPECT_THAT(selectedIds(), ElementsAre("7", "8"));

    grid.SelectAll();
    table.Refresh();
    EXPECT_TRUE(grid.View.GetSelection().IsAll());

    grid.Press(Qt::Key_Home, Qt::ControlModifier);
    grid.Press(Qt::Key_End, Qt::ControlModifier | Qt::ShiftModifier);
    EXPECT_EQ(grid.GetSelectedCount(), 2998);
    table.Refresh();
    EXPECT_EQ(grid.GetSelectedCount(), 1);
}

TEST(GridSelection, MeansTheSameRowsBeforeARefreshToo)
{
    TTestDatabase db("pragma journal_mode = wal;" + NumberedTable(3000));
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    const auto copiedIds = [&] {
        grid.CopySelection();
        QStringList ids;
        for (const QString& line : QGuiApplication::clipboard()->text().split("\r\n", Qt::SkipEmptyParts).sliced(1))
            ids.append(line.section(u'\t', 0, 0));
        return ids;
    };
    grid.SelectRows({3, 4, 1300, 1301, 2000});
    db.Shell("delete from t where id = 1302; insert into t values (0, 'theirs')");
    EXPECT_THAT(copiedIds(), ElementsAre("4", "5", "1301", "2001"));
    const int rowOnShow = grid.View.GetRowsOnShow().First;
    grid.Click(rowOnShow, 0, Qt::ControlModifier);
    EXPECT_THAT(copiedIds(), ElementsAre(grid.Cell(rowOnShow, 0), "4", "5", "1301", "2001"));

    grid.SelectRows({3, 4});
    db.Shell("delete from t where id in (" + copiedIds().join(", ") + ')');
    table.Refresh();
    const QString current = table.FieldByName("id").GetAsString();
    EXPECT_THAT(copiedIds(), ElementsAre(current));
    grid.DeleteSelectedRows();
    EXPECT_THAT(db.Shell("select count(*) from t where id = " + current), ElementsAre("0"));
}

TEST(Navigator, ActsUnlessItsEventTakesOver)
{
    TTestDatabase db(NumberedTable(5000));
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    TZentDBNavigator navigator;
    navigator.SetDataSource(&grid.Source);
    navigator.OnButtonClick = [](QObject*, int index, bool& goOn) { goOn = index != 8; };
    EXPECT_FALSE(navigator.GetButton(nbPrior).isEnabled());

    for (const TNavigatorButton button : {nbNext, nbSaveBookmark, nbLast, nbDelete})
        navigator.GetButton(button).click();
    EXPECT_EQ(Text(table, "id"), "5000");

    navigator.GetButton(nbGotoBookmark).click();
    grid.Press(Qt::Key_Right);
    grid.Type("posted");
    navigator.GetButton(nbPost).click();
    grid.Type("cancelled");
    navigator.GetButton(nbCancel).click();
    EXPECT_FALSE(grid.IsEditorFocused());
    EXPECT_THAT(db.Shell("select name from t where id = 2"), ElementsAre("posted"));
    // What is typed behind a new record that was cancelled replaces no other.
    for (const TNavigatorButton button : {nbAppend, nbCancel})
        navigator.GetButton(button).click();
    EXPECT_FALSE(table.IsRowChosen());
}
