#include "lumbra/ui/grid/clipboard/Clipboard.h"
#include "lumbra/core/dataset/MemDataSet.h"
#include "lumbra/ui/grid/clipboard/ClipObjects.h"
#include "lumbra/ui/grid/clipboard/RowClipboard.h"
#include "tests/lumbra/ui/grid/GridFixture.h"

#include <QClipboard>
#include <QMimeData>

namespace {

QString ClipboardText()
{
    return QGuiApplication::clipboard()->text();
}

QString ClipboardCSV(const QString& format)
{
    return TEncoding::UTF16LE().GetString(GetClipboardBytes(format).value_or(QByteArray()));
}

/// Its user stops whatever takes long.
struct TImpatientGrid : TZentDBGrid {
    void RunLongWork(const std::function<void()>& work) override
    {
        TDLSQLiteDatabase& database = *CheckedCast<TDLSQLDataSet>(GetDataSet())->GetDatabase();
        int ticks = 0;
        database.OnProgress = [&](QObject*, bool& goOn) { goOn = ++ticks < 20; };
        const auto detach = qScopeGuard([&] { database.OnProgress = nullptr; });
        work();
    }
};

const QStringList AwkwardValues = {"null",
                                   "''",
                                   "x''",
                                   "0",
                                   "1",
                                   "2",
                                   "-1",
                                   "12345678901234567",
                                   "-9223372036854775808",
                                   "1.5",
                                   "0.1",
                                   "1.23456",
                                   "1e300",
                                   "5e-324",
                                   "9e999",
                                   "-9e999",
                                   "1600000000",
                                   "2459000.5",
                                   "'007'",
                                   "'1.10'",
                                   "'1E5'",
                                   "' 12 '",
                                   "'abc'",
                                   "'x''41'''",
                                   "'a\"b,c;d'",
                                   "'tab' || char(9, 13, 10) || 'lines'",
                                   "'nul' || char(0) || 'inside'",
                                   "char(65279, 128512)",
                                   "cast(x'e9' as text)",
                                   "'true'",
                                   "'2024-02-29'",
                                   "'2024-02-29 10:30:00'",
                                   "'2024-02-29 10:30:00.123'",
                                   "'10:30:00.000'",
                                   "'2024-02-29T10:30:00+02:00'",
                                   "'{6B29FC40-CA47-1067-B31D-00DD010662DA}'",
                                   "randomblob(16)",
                                   "randomblob(3)",
                                   "randomblob(300)",
                                   "randomblob(150000)",
                                   "random()",
                                   "random() / 3.0"};

} // namespace

TEST(GridClipboard, EveryValueInEveryTypeOfColumnArrivesUnchanged)
{
    const QStringList types = {"int",  "bigint", "float",   "numeric(10,2)", "money", "text",     "varchar(3)", "",
                               "blob", "image",  "boolean", "date",          "time",  "datetime", "guid"};
    QStringList columns;
    QStringList quoted;
    for (const QString& type : types) {
        const QString name = Format("c%d", columns.size());
        columns << name + ' ' + type;
        quoted << Format("typeof(%0:s), hex(%0:s), hex(quote(%0:s))", name);
    }
    TTestDatabase db(Format("create table t(%0:s); create table copy(%0:s); begin", columns.join(", ")));
    for (qsizetype row = 0; row < AwkwardValues.size(); ++row) {
        QStringList values;
        for (qsizetype column = 0; column < types.size(); ++column)
            values << AwkwardValues[(row + 5 * column) % AwkwardValues.size()];
        db->Execute("insert into t values (" + values.join(", ") + ')');
    }
    db->Execute("commit");
    {
        TOpenTable table(db, "t");
        TShownGrid grid(table);
        grid.SelectAll();
        grid.CopySelection();
        EXPECT_EQ(table.GetRecNo(), 1);
        EXPECT_TRUE(grid.View.GetSelection().IsAll());
    }
    TOpenTable copy(db, "copy");
    TShownGrid(copy).PasteData();

    EXPECT_THAT(db.Shell("select count(*) from copy"), ElementsAre(QString::number(AwkwardValues.size())));
    for (const QString& column : quoted)
        EXPECT_THAT(db.Shell(Format("select rowid, %0:s from t except select rowid, %0:s from copy", column)),
                    IsEmpty())
            << column;
}

TEST(GridClipboard, OffersEachFormatForTheSelectedRowsAndColumns)
{
    TTestDatabase db("create table t(n int, s text, b blob);"
                     "insert into t values (null, '', x'0a'), (0, 'skipped', null), (2, 'a' || char(9) || 'b', x'')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    grid.SelectRows({0, 2});
    grid.CopySelection("ZENT_TObject_1_Name");
    EXPECT_EQ(ClipboardText(), "n\ts\tb\r\n\t\t[BLOB_DATA]\r\n2\t\"a\tb\"\t[BLOB_DATA]\r\n");
    EXPECT_EQ(ClipboardCSV("CSV"), "\uFEFFn,s,b\r\n,\"\",(BLOB)\r\n2,a\tb,(BLOB)\r\n");
    EXPECT_EQ(ClipboardCSV("CSV BINARY").mid(1), "n,s,b\r\n,\"\",x'0A'\r\n2,a\tb,''\r\n");
    EXPECT_EQ(ClipboardCSV("CSV BINARY QUOTED").mid(1), "\"n\",\"s\",\"b\"\r\n,\"\",x'0A'\r\n2,\"a\tb\",''\r\n");
    EXPECT_TRUE(GetClipboardBytes("JSON DATASET")
                    ->endsWith(R"("rows":[{"s":"","b":"Cg=="},{"n":2,"s":"a\tb","b":{"blob":""}}]})"));
    EXPECT_EQ(GetClipboardBytes("ZENT_TObject_1_Name"), QByteArray(1, 0));

    grid.Click(1, 1);
    grid.Press(Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(ClipboardText(), "n\ts\tb\r\n0\tskipped\t\r\n");
    grid.SetCellSelect(true);
    grid.CopySelection();
    EXPECT_EQ(ClipboardText(), "skipped");

    grid.PasteData("ZENT_TObject_1_Name");
    EXPECT_EQ(table.GetRecordCount(), 3);
}

TEST(GridClipboard, StoppingTheReadOfASelectionLeavesClipboardAndTableAsTheyWere)
{
    TTestDatabase db(NumberedTable(20'000));
    TOpenQuery query(db, "select * from t");
    TShown<TImpatientGrid> grid(query);
    QGuiApplication::clipboard()->setText("before");
    grid.SelectAll();
    EXPECT_THROW(grid.CopySelection(), EAbort);
    EXPECT_EQ(ClipboardText(), "before");
    EXPECT_THROW(grid.DeleteSelectedRows(), EAbort);
    EXPECT_THAT(db.Shell("select count(*) from t"), ElementsAre("20000"));
}

TEST(GridClipboard, ASheetsCellsKeepTheirLinesTabsAndQuotes)
{
    TTestDatabase db("create table t(id int, s text)");
    TOpenTable table(db, "t");
    auto* sheet = new QMimeData;
    sheet->setText("id\ts\n1\ttwo lines\n2\t\"open\n3\t5\"\n4\t\" \1a\"\n5\ta b\n");
    sheet->setData("application/x-libreoffice-tsvc",
                   TEncoding::UTF16LE().GetBytes(
                       u"id\ts\n1\t\"two\nlines\"\n2\t\"open\n3\t5\"\n4\t\"\"\"\n\1a\"\"\"\n5\t\"a\tb\"\n"));
    QGuiApplication::clipboard()->setMimeData(sheet);
    TShownGrid(table).PasteData();
    EXPECT_THAT(db.Shell("select id, replace(replace(s, char(10), '/'), char(9), '>') from t"),
                ElementsAre("1|two/lines", "2|\"open", "3|5\"", "4|\"/>a\"", "5|a>b"));

    const QString column = "s\n5\" pipe\n\"El Rey\" SA\nSmith, John\n";
    sheet = new QMimeData;
    sheet->setText(column);
    sheet->setData("application/x-libreoffice-tsvc", TEncoding::UTF16LE().GetBytes(column));
    QGuiApplication::clipboard()->setMimeData(sheet);
    TShownGrid(table).PasteData();
    EXPECT_THAT(db.Shell("select s from t where id is null"), ElementsAre("5\" pipe", "\"El Rey\" SA", "Smith, John"));
}

TEST(GridClipboard, PastedTextIsReadByTheTypeOfItsDestination)
{
    const std::pair<const char*, QStringList> cases[] = {
        {"S\tn\tother\r\n1.10\t1,234.5\tx\r\n1E5\t\tx\r\nx'41'\t1,234\tx\r\n",
         {"'1.10'|1234.5|NULL", "'1E5'|NULL|NULL", "'x''41'''|1234|NULL"}},
        {"s;n;b\n007;1,5;''\n\"\";;x'41'\n;1.234;\n", {"'007'|1.5|X''", "''|NULL|X'41'", "NULL|1234|NULL"}},
        {"s\nSmith, John\nDoe, Jane\n", {"'Smith, John'|7|NULL", "'Doe, Jane'|7|NULL"}},
        {"s\nScreen 24\"\n\"El Rey\" SA\n", {"'Screen 24\"'|7|NULL", "'\"El Rey\" SA'|7|NULL"}},
        {"s\n\"Smith, John\"\n\"5\"\" pipe\"\n", {"'Smith, John'|7|NULL", "'5\" pipe'|7|NULL"}},
        {"unknown\n1\n", {}}};
    for (const auto& [text, rows] : cases) {
        TTestDatabase db("create table t(s text, n numeric default 7, b blob)");
        TOpenTable table(db, "t");
        QGuiApplication::clipboard()->setText(text);
        TShownGrid(table).PasteData();
        EXPECT_EQ(db.Shell("select quote(s), quote(n), quote(b) from t"), rows) << text;
    }
}

TEST(GridClipboard, ALineThatIsPastedIntoAnOpenCellLosesItsEnd)
{
    TTestDatabase db("create table t(a text); insert into t values ('x')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    QGuiApplication::clipboard()->setText("902-555-7777\r\n");
    grid.Press(Qt::Key_F2);
    grid.Press(Qt::Key_A, Qt::ControlModifier);
    grid.Press(Qt::Key_V, Qt::ControlModifier);
    grid.Press(Qt::Key_Down);
    EXPECT_THAT(db.Shell("select hex(a) from t"), ElementsAre(QString(QByteArray("902-555-7777").toHex().toUpper())));
}

TEST(GridClipboard, ALinkThatIsPastedReplacesALongOne)
{
    const QString link = "https://shop.example/" + QString("part/").repeated(20);
    TTestDatabase db("create table t(a text); insert into t values ('" + link + "')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    QGuiApplication::clipboard()->setText(link + "new");
    grid.PasteData();
    table.CheckBrowseMode();
    EXPECT_THAT(db.Shell("select a from t"), ElementsAre(link + "new"));
}

TEST(GridClipboard, ASingleValueIsPastedIntoTheCellUnlessAGridHasCopiedIt)
{
    TTestDatabase db("create table t(a text, b text); insert into t values ('x', 'y')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    for (const char* text : {"33.333.333/0001-33", "5\" pipe\r\n"}) {
        QGuiApplication::clipboard()->setText(text);
        grid.PasteData({}, TFieldMapping::Ask);
        EXPECT_TRUE(grid.IsEditorFocused());
        grid.Press(Qt::Key_Tab);
    }
    grid.PasteData({}, TFieldMapping::Ask);
    grid.Press(Qt::Key_Escape);
    grid.Press(Qt::Key_Escape);
    EXPECT_THAT(db.Shell("select * from t"), ElementsAre("33.333.333/0001-33|5\" pipe"));

    grid.SetCellSelect(true);
    grid.Click(0, 0);
    grid.CopySelection();
    grid.PasteData();
    EXPECT_EQ(table.GetRecordCount(), 2);
}

TEST(GridClipboard, WhatTheFilterHidesOfAPastedListIsTold)
{
    TTestDatabase db(NumberedTable(3));
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    grid.Filter(1, "row 2");
    QGuiApplication::clipboard()->setText("name\tid\nnew\t9");
    const TDialogDriver user({Pressing("OK")});
    grid.PasteData();
    EXPECT_THAT(user.Texts(), ElementsAre(testing::Truly([](auto& text) { return text.contains("Rows added: 1."); })));
    EXPECT_EQ(grid.Cells(0), QStringList{"2"});
}

TEST(GridClipboard, TheFirstRowIsAHeadingOnlyIfItNamesAColumn)
{
    const std::pair<const char*, QStringList> cases[] = {
        {"27\tLock\t315,5\n27\t\t2\n", {"27|Lock|315.5", "27||2.0"}},
        {"27\tLock\t315,5\n", {"27|Lock|315.5"}},
        {"CODE\tx\ty\n27\tLock\t315,5\n", {"27|Lock|315.5"}},
        {"27, Lock, 7\n28, \"Bolt, big\", 8\n29, \" x\",9", {"27|Lock|7.0", "28|Bolt, big|8.0", "29| x|9.0"}},
    };
    for (const auto& [text, rows] : cases) {
        SCOPED_TRACE(text);
        TTestDatabase db("create table t(code text, name text, price real)");
        TOpenTable table(db, "t");
        TShownGrid grid(table);
        grid.OnMapFields = [](QObject*, TDataSet*, TDataSet*, QStringList&, QStringList& dest, const QString&) {
            dest = {"code", "name", "price"};
        };
        QGuiApplication::clipboard()->setText(text);
        grid.PasteData({}, TFieldMapping::Ask);
        EXPECT_EQ(db.Shell("select * from t"), rows);
    }
}

TEST(GridClipboard, AnEmptyCellOfASheetIsNullInAForeignKeyAndInAUniqueColumn)
{
    TTestDatabase db("create table p(code text primary key);"
                     "create table t(n int, p text references p, card text unique, note text)");
    db->Execute("pragma foreign_keys = on");
    TOpenTable table(db, "t");
    QGuiApplication::clipboard()->setText("n\tp\tcard\tnote\n1\t\t\t\n2\t\t\tx\n");
    TShownGrid(table).PasteData();
    EXPECT_THAT(db.Shell("select n, quote(p), quote(card), quote(note) from t"),
                ElementsAre("1|NULL|NULL|''", "2|NULL|NULL|'x'"));
}

TEST(GridClipboard, WhatIsTypedInsteadOfARefusedPasteReplacesNoRecord)
{
    TTestDatabase db("create table t(no text unique, title text); insert into t values ('1', 'a'), ('2', 'b')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    QGuiApplication::clipboard()->setText("no\ttitle\n1\tcopy\n3\td\n");
    table.Append();
    EXPECT_ANY_THROW(grid.PasteData());
    TypeKeys(grid, "3⇥c↓");
    EXPECT_THAT(db.Shell("select * from t"), ElementsAre("1|a", "2|b", "3|c"));
}

TEST(GridClipboard, OneQuestionTellsWhatThePointInAPastedListMeans)
{
    const auto restore = qScopeGuard([locale = QLocale()] { QLocale::setDefault(locale); });
    const std::tuple<const char*, const char*, const char*, QStringList> cases[] = {
        {"sq_AL", "A\t2.700\t12.500\nB\t950\t-1.250", "Yes", {"A|2700|12500", "B|950|-1250"}},
        {"pt_PT", "A\t2.700\t\nB\t1 250,50\t", nullptr, {"A|2700|", "B|1250.5|"}},
        {"pl_PL", "08.30\t2.700\t1\n1.25\t6.500\t2", "Yes", {"08.30|2700|1", "1.25|6500|2"}},
        {"pl_PL", "A\t48.857\t\nB\t2.352\t", "No", {"A|48.857|", "B|2.352|"}},
        {"pl_PL", "A\t2.700\t", "Cancel", {}},
        {"pl_PL", "A\t2.700\t\nB\t12.5\t", nullptr, {"A|2.7|", "B|12.5|"}},
        {"pl_PL", "A\t1.250\t\nB\t0.250\t", nullptr, {"A|1.25|", "B|0.25|"}},
        {"pl_PL", "1.250\t7\t", nullptr, {"1.250|7|"}},
        {"de_DE", "A\t2.700\t", nullptr, {"A|2700|"}},
        {"es_ES", "A\t2.700\t", nullptr, {"A|2700|"}},
        {"en_US", "A\t2.700\t", nullptr, {"A|2.7|"}},
    };
    for (const auto& [locale, text, answer, rows] : cases) {
        SCOPED_TRACE(QString(locale) + ": " + text);
        QLocale::setDefault(QLocale(locale));
        TTestDatabase db("create table t(code text, price decimal(10, 2), pieces integer)");
        TOpenTable table(db, "t");
        TShownGrid grid(table);
        QGuiApplication::clipboard()->setText(QString("code\tprice\tpieces\n") + text);
        const auto paste = [&](const TDialogDriver&) { Guard([&] { grid.PasteData(); }); };
        answer ? paste(TDialogDriver({Pressing(answer)})) : paste(TDialogDriver());
        EXPECT_EQ(db.Shell("select * from t"), rows);
    }
}

TEST(GridClipboard, AColumnOfDecimalCommasIsOneColumn)
{
    const auto restore = qScopeGuard([locale = QLocale()] { QLocale::setDefault(locale); });
    for (const auto& [locale, text, columns] : {std::tuple("es_EC", "0,31\n-1.250,50\r\n0,49\n", 1),
                                                {"it_IT", "1.516,56 €\n45.000 €\n0,99 €\n", 1},
                                                {"it_IT", "12,5\n8\n7,25", 1},
                                                {"es_EC", "0,31,5\n0,43,7", 3},
                                                {"es_EC", "Rosa,31\nLirio,43", 2},
                                                {"en_US", "1,31\n2,43", 2}}) {
        QLocale::setDefault(QLocale(locale));
        QGuiApplication::clipboard()->setText(text);
        EXPECT_EQ(ReadRowsFromClipboard(TDLMemDataSet())->GetDataSet().GetFieldCount(), columns) << text;
    }
}

TEST(GridClipboard, CopiedNumbersAreOfferedUnlessTheTableHasOneOfThem)
{
    const std::tuple<const char*, const char*, bool> cases[] = {{"(5), (7), (null), (9)", "(1), (6), (8)", true},
                                                                {"(9), (7), (2), (5)", "(1), (6), (20)", true},
                                                                {"(2), (9), (7), (6)", "(1), (6), (20)", false},
                                                                {"(-4), (3), (0)", "(0)", false},
                                                                {"(5), (6), (7), (8)", "(8)", false},
                                                                {"(5), (6)", "(1)", true}};
    for (const auto& [copied, present, isOffered] : cases) {
        TTestDatabase db(Format("create table s(id integer); insert into s values %s;"
                                "create table t(id integer primary key); insert into t values %s",
                                copied, present));
        TOpenTable source(db, "s");
        CopyDataSetToClipboard(source, {}, {});
        TOpenTable table(db, "t");
        const auto rows = ReadRowsFromClipboard(table);
        rows->HideTakenNumbers(table);
        EXPECT_EQ(rows->GetDataSet().FieldByName("id").GetVisible(), isOffered) << copied << " into " << present;
    }
}

TEST(GridClipboard, OneCellOfSeveralLinesGoesIntoTheCurrentCell)
{
    TTestDatabase db("create table t(a text, b text); insert into t values ('one', 'two')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    const auto paste = [&](const char* text) {
        QGuiApplication::clipboard()->setText(text);
        grid.Click(0, 1);
        grid.PasteData({}, TFieldMapping::Ask);
        table.CheckBrowseMode();
    };
    grid.OnMapFields = [](auto&&...) { ADD_FAILURE() << "asked for the columns"; };
    paste("\"old vineyard\nnot watered\"\n");
    EXPECT_THAT(db.Shell("select a, replace(b, char(10), '/') from t"), ElementsAre("one|old vineyard/not watered"));
    // Under a heading it is a row.
    grid.OnMapFields = {};
    paste("b\n\"a\nc\"\n");
    EXPECT_THAT(db.Shell("select replace(b, char(10), '/') from t"), ElementsAre("old vineyard/not watered", "a/c"));
}

TEST(GridClipboard, ACopiedCellGoesIntoTheCurrentOneAsItIsStored)
{
    TTestDatabase db("create table t(a text, b, c as (a)); insert into t(a, b) values ('two' || char(10) || 'lines', "
                     "x'00ff'), (null, 7), ('old', 'old')");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    grid.OnMapFields = [](auto&&...) { ADD_FAILURE() << "asked for the columns"; };
    grid.SetCellSelect(true);
    const auto copy = [&](int row, int column, int targetRow, int targetColumn) {
        grid.Click(row, column);
        grid.CopySelection();
        grid.Click(targetRow, targetColumn);
        grid.PasteData({}, TFieldMapping::Ask);
    };
    copy(0, 0, 2, 1);
    EXPECT_TRUE(table.IsEditing());
    {
        const TDialogDriver user({Pressing("Yes")});
        grid.Press(Qt::Key_Escape);
    }
    EXPECT_EQ(grid.Cell(2, 1), "old");
    copy(0, 0, 2, 1);
    copy(0, 1, 1, 1);
    copy(1, 0, 2, 0);
    copy(0, 0, 2, 2);
    table.CheckBrowseMode();
    EXPECT_THAT(db.Shell("select quote(a), replace(quote(b), char(10), ' ') from t where rowid > 1"),
                ElementsAre("NULL|X'00FF'", "NULL|'two lines'"));

    grid.Click(0, 1);
    grid.CopySelection();
    const QPoint below(grid.View.CellRect(0, 1).center().x(), grid.View.viewport()->height() - 5);
    QTest::mouseClick(grid.View.viewport(), Qt::LeftButton, {}, below);
    grid.PasteData({}, TFieldMapping::Ask);
    table.CheckBrowseMode();
    EXPECT_THAT(db.Shell("select quote(a), quote(b) from t where rowid > 3"), ElementsAre("NULL|X'00FF'"));
}

TEST(GridClipboard, MappedDatesAndGuidsAreConvertedForFieldsOfAnotherType)
{
    TTestDatabase db("create table t(d datetime, g guid); insert into t values (2460369.5, zeroblob(16));"
                     "create table u(a text, b text)");
    TOpenTable source(db, "t");
    CopyDataSetToClipboard(source, {}, {});
    TOpenTable table(db, "u");
    TShownGrid grid(table);
    grid.OnMapFields = [](QObject*, TDataSet*, TDataSet*, QStringList&, QStringList& dest, const QString&) {
        dest = {"a", "b"};
    };
    grid.PasteData({}, TFieldMapping::Ask);
    EXPECT_THAT(db.Shell("select * from u"), ElementsAre("2024-02-29|{00000000-0000-0000-0000-000000000000}"));
}

TEST(GridClipboard, NumbersStayNumbersInColumnsWithoutAType)
{
    TTestDatabase db("create table t(i int, f float, m money, b boolean, s text);"
                     "insert into t values (5, 0.1, 2.5, 1, '7'); create table u(i, f, m, b, s)");
    TOpenTable source(db, "t");
    CopyDataSetToClipboard(source, {}, {});
    TOpenTable table(db, "u");
    TShownGrid(table).PasteData();
    EXPECT_THAT(db.Shell("select * from t except select * from u"), IsEmpty());
}

TEST(GridClipboard, AValueMeansInAnotherColumnWhatItsTextDoes)
{
    const std::tuple<const char*, const char*, const char*, QString> cases[] = {
        {"integer", "20210315", "date", "'2021-03-15'"},
        {"integer", "1700000000", "datetime", "-"},
        {"real", "2459000.75", "datetime", "'2020-05-31 06:00:00.000'"},
        {"date", "'2021-03-15'", "integer", "-"},
        {"datetime", "'2021-03-15 10:30:00.000'", "date", "'2021-03-15 10:30:00'"},
        {"time", "'10:30:00.000'", "datetime", "-"},
        {"", "1700000000", "datetime", "-"},
        {"", "1.5", "integer", "1.5"},
        {"date", "1700000000", "integer", "1700000000"},
        {"boolean", "1", "integer", "1"},
        {"text", "'1,250.5'", "money", "1250.5"},
        {"text", "'1.10'", "real", "1.1"},
        {"blob", "x'01'", "text", "X'01'"},
        {"numeric", "6222021202011223344", "text", "'6222021202011223344'"},
    };
    for (const auto& [from, value, to, stored] : cases) {
        TTestDatabase db(
            Format("create table t(a %s); insert into t values (%s); create table u(a %s)", from, value, to));
        TOpenTable source(db, "t");
        CopyDataSetToClipboard(source, {}, {});
        TOpenTable table(db, "u");
        const bool refused = RaisedMessage([&] { TShownGrid(table).PasteData(); }) != "(no failure)";
        EXPECT_EQ(refused ? "-" : db.Rows("select quote(a) from u").value(0), stored)
            << from << ' ' << value << ' ' << to;
    }
}

TEST(GridClipboard, APasteThatEndsTheTransactionReportsItsOwnFailure)
{
    TTestDatabase db("create table t(id int unique on conflict rollback); insert into t values (1)");
    TOpenTable table(db, "t");
    TShownGrid grid(table);
    db->Execute("begin");
    QGuiApplication::clipboard()->setText("id\n2\n1");
    EXPECT_TRUE(RaisedMessage([&] { grid.PasteData(); }).contains("UNIQUE constraint failed"));
    EXPECT_FALSE(db->GetInTransaction());
    EXPECT_THAT(grid.Cells(0), ElementsAre("1"));
}

TEST(GridClipboard, AFailedPasteLeavesTableGridAndOuterTransactionAsTheyWere)
{
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"JSON DATASET", R"({"columns":[{"name":"id","type":"integer","size":0}],"rows":[{"id":5})",
         "not a valid JSON"},
        {"text/plain", "id,name\n5,a\n6,5\" pipe\n7,b", "Line 2: CSV parser error"},
        {"text/plain", "id,name\n5,a\nsix,b", "'six' is not a valid value"},
        {"text/plain", "id,name\n5,a\n6,b\n1,c", "Row 3 (1, c): UNIQUE constraint failed"},
        {"text/plain", "id,name\n5,a\n5,b\n6,c", "Row 2 (5, b): UNIQUE constraint failed"}};
    for (const bool inTransaction : {false, true}) {
        for (const auto& [format, data, message] : cases) {
            TTestDatabase db(
                "create table t(id integer primary key, name text default 'none'); insert into t values (1, 'old')");
            TOpenTable table(db, "t");
            TShownGrid grid(table);
            if (inTransaction)
                db->Execute("begin");
            table.Edit();
            table.FieldByName("name").SetAsString("pending");
            SetClipboardBytes(format, data);

            EXPECT_THAT(RaisedMessage([&] { grid.PasteData(); }).toStdString(), testing::HasSubstr(message));
            EXPECT_EQ(db->GetInTransaction(), inTransaction);
            EXPECT_THAT(grid.Cells(1), ElementsAre("pending"));
            AppendRow(table, {{"id", 2}});
            EXPECT_THAT(db.Rows("select * from t"), ElementsAre("1|pending", "2|none"));
        }
    }
}

TEST(GridClipboard, RowsInMemoryArePastedInOrderOrNotAtAll)
{
    TDLMemDataSet rows;
    rows.AddField("n", ftInteger);
    rows.Open();
    TShownGrid grid(rows);
    QGuiApplication::clipboard()->setText("n\n1\n2");
    grid.PasteData();
    grid.SelectAll();
    grid.CopySelection();
    rows.Last();
    grid.PasteData();
    QGuiApplication::clipboard()->setText("n\n7\n7.5");
    EXPECT_THROW(grid.PasteData(), EDatabaseError);
    EXPECT_THAT(grid.Cells(0), ElementsAre("1", "1", "2", "2"));
}

TEST(ObjectClipboard, CarriesNamesAndAcceptsNothingElse)
{
    TClipObjects objects;
    objects.DatabaseAlias = "Größe";
    objects.Items.SetLines({"a\"b", "line\nbreak"});
    CopyComponentToClipboard(ObjectClipboardFormat, objects);
    const std::unique_ptr<TClipObjects> pasted = PasteComponentFromClipboard(ObjectClipboardFormat);
    EXPECT_EQ(pasted->DatabaseAlias, objects.DatabaseAlias);
    EXPECT_EQ(pasted->Items.Lines(), objects.Items.Lines());
    EXPECT_EQ(PasteComponentFromClipboard("other"), nullptr);

    for (const char* text : {"junk", R"({"Class":"TDLQuery","Items":[],"DatabaseAlias":""})",
                             R"({"Class":"TClipObjects","Items":[1],"DatabaseAlias":""})"})
        EXPECT_THROW(TextToComponent(text), EConvertError) << text;
}
