#include "tests/support/program/TestProgram.h"

#include "lumbra/core/files/FileTools.h"
#include "lumbra/shell/tabs/QueryBuilderViewModel.h"
#include "lumbra/views/builder/QueryBuilderView.h"

#include <QComboBox>
#include <QLineEdit>
#include <QRegularExpression>
#include <QTest>
#include <QTreeWidget>

using testing::ElementsAre;
using testing::SizeIs;
using Cell = TSelectListModel;

namespace {

const QString Shop = "create table customers(id integer primary key, name, city);"
                     "create table orders(id integer primary key, customer, paid);"
                     "create table items(order_id, part, amount); create table parts(id, price);"
                     "create index by_city on customers(city); create view big as select * from items;"
                     "insert into customers values (1,'Ann','Rio'), (2,'Bob','Rio'), (3,'Cy','Oslo'), (4,'Di','Rio');"
                     "insert into orders values (1,1,1), (2,2,1), (3,3,1), (4,4,1), (5,1,1);"
                     "insert into items values (1,1,2), (5,9,4), (2,9,3), (3,1,7), (4,1,1);"
                     "insert into parts values (1,10);";

class QueryBuilder : public testing::Test {
protected:
    QueryBuilder()
    {
        Program.Form().resize(1400, 800);
        Program.Trigger("acViewQueryBuilderTab");
    }

    TLumbraQueryBuilderViewModel& Tab() const { return *Program.Tabs<TLumbraQueryBuilderViewModel>().first(); }
    TLumbraQueryBuilderView& View() const { return Program.ViewOf<TLumbraQueryBuilderView>(Tab()); }
    TQueryDiagram& Diagram() const { return Builder().Diagram(); }

    TZentQueryBuilder& Builder() const
    {
        ProcessEvents();
        return *View().GetQueryBuilder();
    }

    /// On one line and without brackets.
    QString SQL() const { return Builder().GetSQL().simplified().remove(u'[').remove(u']'); }

    void AddTable(const QString& name) const
    {
        QTreeWidget& tree = Builder().Tree();
        const QPoint place = tree.visualItemRect(tree.findItems(name, Qt::MatchRecursive).at(0)).center();
        QTest::mouseClick(tree.viewport(), Qt::LeftButton, {}, place);
        QTest::mouseDClick(tree.viewport(), Qt::LeftButton, {}, place);
    }

    /// On the name; without a column, on the title.
    QPoint PlaceOf(int source, const QString& column = {}, int x = 40) const
    {
        // Asking for the diagram lets events in, which may make its boxes anew.
        const auto& diagram = Diagram();
        const TTableBox& box = *diagram.Boxes().at(source);
        return diagram.mapFromScene(box.mapToScene(x, box.LevelOf(column)));
    }

    void Click(QPoint place) const { QTest::mouseClick(Diagram().viewport(), Qt::LeftButton, {}, place); }
    void Tick(int source, const QString& column) const { Click(PlaceOf(source, column, 8)); }

    void Drag(QPoint from, QPoint to) const
    {
        QTest::mousePress(Diagram().viewport(), Qt::LeftButton, {}, from);
        QTest::mouseMove(Diagram().viewport(), to);
        QTest::mouseRelease(Diagram().viewport(), Qt::LeftButton, {}, to);
    }

    void Choose(const QString& caption, int join) const
    {
        Choose(caption, Diagram().mapFromScene(Diagram().LineOf(join).pointAtPercent(0.5)));
    }

    void Choose(const QString& caption, QPoint place) const
    {
        QTest::mouseClick(Diagram().viewport(), Qt::RightButton, {}, place);
        Q_EMIT Diagram().customContextMenuRequested(place);
        const QList<QAction*> items = Builder().PopupMenu().actions();
        const auto item = std::ranges::find(items, caption, &QAction::text);
        ASSERT_NE(item, items.end());
        Builder().PopupMenu().close();
        (*item)->trigger();
        ProcessEvents();
    }

    bool SetCell(int row, int column, const QVariant& value) const
    {
        TSelectListModel& model = Builder().SelectList().Model();
        return model.setData(model.index(row, column), value, Qt::EditRole);
    }

    /// Without the addresses of virtual tables.
    QString Explained(const QString& sql) const
    {
        const QStringList program = RunShell(File, ".explain off\nexplain " + sql + "\n;");
        return program.join(u'\n').remove(QRegularExpression("vtab:\\w+"));
    }

    TTestProgram Program;
    QString File = Program.OpenNew(Shop);
};

} // namespace

TEST_F(QueryBuilder, ABuiltQueryGivesTheRowsOfAWrittenOne)
{
    EXPECT_FALSE(Program.Action("acBuildSQL").isEnabled());
    for (const char* table : {"customers", "orders", "items", "parts"})
        AddTable(table);
    Drag(PlaceOf(1, "customer"), PlaceOf(0, "id"));
    Drag(PlaceOf(1, "id"), PlaceOf(2, "order_id"));
    Drag(PlaceOf(2, "part"), PlaceOf(3, "id"));
    Choose("Left join", 2);
    Tick(0, "name");
    Tick(2, "amount");
    Tick(3, "price");
    Tick(0, "city");
    SetCell(0, Cell::Grouping, Qt::Checked);
    SetCell(0, Cell::SortType, "Descending");
    SetCell(1, Cell::Aggregate, "SUM");
    SetCell(1, Cell::Criteria, "> 1");
    SetCell(2, Cell::Aggregate, "MAX");
    SetCell(3, Cell::Criteria, "'Rio'");
    SetCell(3, Cell::Output, Qt::Unchecked);
    Choose("Build and Execute SQL", 0);

    const QStringList written = RunShell(
        File, "select name, sum(amount), max(price) from customers c join orders o on o.customer = c.id join items on "
              "order_id = o.id left join parts p on p.id = part where city = 'Rio' group by name "
              "having sum(amount) > 1 order by name desc");
    ASSERT_THAT(written, ElementsAre("Bob|3|", "Ann|6|10"));
    EXPECT_EQ(Program.Result(), written);
}

TEST_F(QueryBuilder, QueriesKeepTheirMeaningThroughFilesMovesAndTheirRows)
{
    const char* const queries[] = {
        "select distinct `name`, x'0A', 'a`b`' from `customers` where id != 1 -- `why",
        "select * from customers c, orders o where c.id = o.customer and paid between 0 and 1 and not name like 'a%'",
        "select c.*, paid from customers c left join orders on customer = c.id and paid where 1 = id2 or paid and city"
        " like 'a' escape 'b' order by 2",
        "select city as c, count(*) n, sum(distinct id), 5 from customers group by 1, name having n > 1 and max(id) < 9"
        " order by 4, n desc nulls first, c collate nocase limit 1 offset 2",
        "with recursive n(i) as (values (1) union all select i + 1 from n where i < 3) select i from n",
        "select id from parts union select id from orders except select 3 order by 1 desc",
        "select * from parts natural join orders join customers using (id)",
        "select s.[id+1] from (select id+1 from parts) s, (items join orders on order_id = id), json_each('[1]')",
        "select rank() over w, sum(id) filter (where id > 1) over (order by id) from parts window w as (order by id)",
        "select case when id and price then 1 end, cast(id as text), - -1 from main.parts where id in (select part from"
        " items where part = parts.id) and (id = 1) = 1 and price is not null and id < 2 < 3",
        "select name from customers indexed by by_city where city = 'a\r\nb\x01<&' and 1 + not id",
        "values (1, 2), (3, 4)",
    };
    RunShell(File, "alter table orders add id2");
    const QString layoutFile = Program.Folder().Path("new/layout.xml");
    for (const char* query : queries) {
        SCOPED_TRACE(query);
        View().LoadIntoSQLBuilder(nullptr, query);
        const QString loaded = Tab().GetSQL();
        if (!Diagram().Boxes().isEmpty())
            Drag(PlaceOf(0), PlaceOf(0) + QPoint(7, 150));
        const QList<QPoint> positions = Diagram().Positions();
        EXPECT_TRUE(Tab().Save(layoutFile));
        View().LoadIntoSQLBuilder(nullptr, "");
        Tab().Load(layoutFile);

        EXPECT_EQ(Diagram().Positions(), positions);
        EXPECT_TRUE(Tab().GetSaved());
        EXPECT_EQ(Tab().GetSQL(), loaded);
        EXPECT_EQ(Explained(Tab().GetSQL()), Explained(query));

        TQueryDesign design(query, [](const TQualifiedName&) { return QStringList(); });
        if (!design.Rows().isEmpty())
            design.SetRows(design.Rows());
        EXPECT_EQ(Explained(design.GetSQL()), Explained(query));
    }
}

TEST_F(QueryBuilder, LinesAndBoxesTakeTheirConditionsAlong)
{
    View().LoadIntoSQLBuilder(nullptr, "select name, o.id, amount from customers, orders o, items where customers.id = "
                                       "customer and order_id = o.id and paid and city = 'o.id' order by o.id, 1");
    Choose("Left join", 0);
    EXPECT_EQ(SQL(), "SELECT name, o.id, amount FROM customers LEFT JOIN orders o ON customers.id = customer, items "
                     "WHERE order_id = o.id AND paid AND city = 'o.id' ORDER BY o.id, 1");
    Choose("Remove join", 0);
    Choose("Remove from query", PlaceOf(1));
    AddTable("items");
    EXPECT_EQ(SQL(), "SELECT name, amount FROM customers, items, items items1 WHERE city = 'o.id' ORDER BY 1");

    View().LoadIntoSQLBuilder(nullptr, "select id from parts where id = 1 and price or id = 3");
    SetCell(0, Cell::Criteria, "< 3");
    EXPECT_EQ(SQL(), "SELECT id FROM parts WHERE id < 3 AND (id = 1 AND price OR id = 3)");
    QTest::keyClick(&Diagram(), Qt::Key_Right);
    QTest::keyClick(&Diagram(), Qt::Key_Delete);
    EXPECT_EQ(Tab().GetSQL(), "");
}

TEST_F(QueryBuilder, WhatIsRefusedLeavesTheDiagramAsItWas)
{
    View().LoadIntoSQLBuilder(nullptr, "select id from parts");
    const QString layout = Tab().GetLayout();
    for (const char* text : {"delete from parts", "with a as (select 1) delete from parts", "select 1; select 2",
                             "select * from parts right join items"})
        EXPECT_THROW(View().LoadIntoSQLBuilder(nullptr, text), Exception) << text;

    const THandledFailures failures;
    for (const char* text : {"id -> 'a'", "id price", "id from items", "1) or (2"})
        EXPECT_FALSE(SetCell(0, Cell::Expression, text)) << text;
    EXPECT_FALSE(SetCell(0, Cell::Criteria, "= 1 limit 2"));
    SetCell(0, Cell::CriteriaFor, "For groups");
    EXPECT_FALSE(SetCell(0, Cell::Criteria, "> 1"));
    ProcessEvents();
    ASSERT_THAT(failures.Messages(), SizeIs(6));
    EXPECT_EQ(failures.Messages().first(), "The query builder cannot read this expression:\nid -> 'a'");
    EXPECT_EQ(Tab().GetLayout(), layout);
}

TEST_F(QueryBuilder, CellsAreTypedOrPickedFromTheirList)
{
    View().LoadIntoSQLBuilder(nullptr, "select id from parts");
    TSelectList& list = Builder().SelectList();
    const auto open = [&](int column) {
        list.setCurrentIndex(list.Model().index(0, column));
        QTest::keyClick(&list, Qt::Key_F2);
        return list.indexWidget(list.currentIndex());
    };
    QWidget* edit = open(Cell::Criteria);
    QTest::keyClicks(edit, "> 2");
    QTest::keyClick(edit, Qt::Key_Return);
    ProcessEvents();

    QAbstractItemView* choices = CheckedCast<QComboBox>(open(Cell::SortType))->view();
    EXPECT_TRUE(choices->isVisible());
    QTest::keyClick(choices, Qt::Key_End);
    QTest::keyClick(choices, Qt::Key_Return);
    EXPECT_EQ(SQL(), "SELECT id FROM parts WHERE id > 2 ORDER BY id DESC");
}

TEST_F(QueryBuilder, ScrollingAndRearrangingLeaveTheQueryAlone)
{
    Program.OpenNew("create table wide(a, b, c, d, e, f, g, h, i, j, k, l)", "wide.db");
    AddTable("wide");
    const QList<QPoint> positions = Diagram().Positions();
    Drag(PlaceOf(0), PlaceOf(0) + QPoint(90, 20));
    const QPoint firstRow = PlaceOf(0, "a", 8);
    // A touchpad scrolls in steps of less than a row.
    for (int step = 0; step < 5; ++step) {
        QWheelEvent wheel(firstRow, {}, {}, {0, -10}, Qt::NoButton, {}, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(Diagram().viewport(), &wheel);
    }
    Click(firstRow);
    Choose("Rearrange layout", QPoint(1, 1));
    EXPECT_EQ(Diagram().Positions(), positions);
    EXPECT_EQ(SQL(), "SELECT wide.b FROM wide");
}

TEST_F(QueryBuilder, WithoutANameALayoutFileIsAskedFor)
{
    const auto typing = [](const QString& name) -> TDialogDriver::TStep {
        return [name](QDialog& dialog) {
            dialog.findChild<QLineEdit*>("fileNameEdit")->setText(name);
            dialog.accept();
        };
    };
    const TDialogDriver user({Closing(), typing(Program.Folder().Path("mine")), typing("mine.xml")});
    AddTable("parts");
    EXPECT_FALSE(Tab().Save({}));
    EXPECT_TRUE(Tab().Save({}));
    AddTable("items");
    Tab().Load({});
    EXPECT_EQ(SQL(), "SELECT * FROM parts");
}

TEST_F(QueryBuilder, TheTabNamesTablesAndTheirColumns)
{
    TStringList names;
    Tab().QueryBuilderGetTables(nullptr, names);
    EXPECT_TRUE(names.Lines().contains("parts") && names.Lines().last() == "big");
    names.SetLines({"kept"});
    for (const char* table : {"parts", "missing", "big"})
        Tab().QueryBuilderGetTableFields(nullptr, table, names);
    EXPECT_THAT(names.Lines(), ElementsAre("kept", "id", "price", "order_id", "part", "amount"));
}

TEST_F(QueryBuilder, ADamagedLayoutIsReportedAndKeptUntilTheDiagramChanges)
{
    const QString file = Program.Folder().Path("damaged.xml");
    for (const char* text : {"<layout><sql>select 1", "<other/>", "<layout><sql>drop table parts</sql></layout>",
                             "<layout><sql>select 1</sql><box x='a' y='1'/></layout>"}) {
        const THandledFailures failures;
        SaveTextToFile(text, file);
        Tab().Load(file);
        EXPECT_EQ(SQL(), "");
        ProcessEvents();
        EXPECT_THAT(failures.Messages(), SizeIs(1)) << text;
        EXPECT_EQ(Tab().GetLayout(), text);
    }
    AddTable("parts");
    EXPECT_TRUE(Tab().GetLayout().contains("[parts]"));
}

TEST_F(QueryBuilder, EachDatabaseKeepsItsDiagramAndADroppedTableItsBox)
{
    TMetadataList& databases = *Program.Main().GetMetadataList();
    AddTable("parts");
    Program.OpenNew("create table other(a); create virtual table words using fts5(w);", "other.db");
    AddTable("words");
    Tick(0, "w");
    EXPECT_TRUE(Builder().Tree().findItems("sqlite_master", Qt::MatchRecursive).isEmpty());

    for (const int database : {0, 1, 0})
        databases.SetCurrentMetadata(databases.GetItems(database));
    EXPECT_EQ(SQL(), "SELECT * FROM parts");
    databases.SetCurrentMetadata(databases.GetItems(1));
    Program.RunSQL("drop table words");
    EXPECT_EQ(SQL(), "SELECT words.w FROM words");
    EXPECT_THAT(Diagram().Boxes(), SizeIs(1));

    databases.CloseAllDatabases();
    EXPECT_EQ(SQL(), "");
    EXPECT_EQ(Builder().Tree().topLevelItemCount(), 0);
}
