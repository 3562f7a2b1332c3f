#include "lumbra/formats/ExportToJSON.h"
#include "lumbra/formats/ExportToText.h"
#include "lumbra/formats/TextParser.h"
#include "tests/lumbra/sqlite/Fixtures.h"

#include <QBuffer>

namespace {

QByteArray Exported(TDataSetExporter& exporter, TDataSet& dataSet)
{
    exporter.DataSet = &dataSet;
    QByteArray bytes;
    exporter.Export(bytes);
    return bytes;
}

} // namespace

TEST(Export, TheShellImportsOurCSV)
{
    TTestDatabase db(R"(
        create table t("say ""a""" text, n int, f float, d date);
        insert into t values ('a,b', 1.5, 0.1, '2024-02-29 10:30'), ('"q"' || char(10) || 'é', 'abc', 1e300, 'soon'),
                             (' 007', -9223372036854775808, 123456789.125, ''))");
    TOpenTable table(db, "t");
    TCSVExporter exporter;
    exporter.DataSet = &table;
    exporter.Export(db.Path("t.csv"));
    EXPECT_THAT(db.Shell(Format("create table c(s text, n int, f float, d date);\n.import --csv --skip 1 %s c\n"
                                "select count(*) from (select * from t intersect select * from c);",
                                db.Path("t.csv"))),
                ElementsAre("3"));
    EXPECT_TRUE(Exported(exporter, table).startsWith("\"say \"\"a\"\"\",n,f,d\r\n"));
}

TEST(Export, OnlyTSVFollowsTheUsersDecimalSeparator)
{
    QLocale::setDefault(QLocale::German);
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    TTestDatabase db(
        "create table t(f float, s text); insert into t values (1.5, 'a;b'), (null, 'a,b'), (1, x'00'), (2, char(9))");
    TOpenTable table(db, "t");
    TCSVExporter csv;
    csv.Delimiter = u';';
    EXPECT_EQ(Exported(csv, table), "f;s\r\n1.5;\"a;b\"\r\n;a,b\r\n1;x'00'\r\n2;\t\r\n");

    QStringList warnings;
    TTSVExporter tsv;
    tsv.ErrorLog = &warnings;
    EXPECT_EQ(Exported(tsv, table), "f\ts\r\n1,5\ta;b\r\n\ta,b\r\n1\t[BLOB_DATA]\r\n2\t\"\t\"\r\n");
    EXPECT_THAT(warnings, ElementsAre("Columns containing BLOB data have been saved as [BLOB_DATA]"));
}

TEST(Export, TSVQuotesOnlyWhatASpreadsheetWouldTakeApart)
{
    const std::pair<QString, QString> cases[] = {{"\"El Rey\" SA", "\"\"\"El Rey\"\" SA\""},
                                                 {"\"open", "\"\"\"open\""},
                                                 {"\"", "\"\"\"\""},
                                                 {"\"\"", "\"\"\"\"\"\""},
                                                 {"5\" pipe", "5\" pipe"},
                                                 {"5\"", "5\""},
                                                 {"", ""},
                                                 {"a\tb", "\"a\tb\""},
                                                 {"\tindented", "\"\tindented\""},
                                                 {"of 5\"\n\tand 6\"", "\"of 5\"\"\n\tand 6\"\"\""},
                                                 {"a\r", "\"a\r\""}};
    TTestDatabase db("create table t(s text, n int)");
    for (const auto& [text, written] : cases)
        db->Execute("insert into t values (?, 7)", {text});
    TOpenTable table(db, "t");
    TTSVExporter exporter;
    QBuffer stream;
    stream.setData(Exported(exporter, table));
    stream.open(QIODevice::ReadOnly);
    QString expected = "s\tn\r\n";
    TTSVParser parser(TBuffer(stream, TEncoding::UTF8()));
    parser.ReadValues();
    for (const auto& [text, written] : cases) {
        expected += written + "\t7\r\n";
        EXPECT_EQ(parser.ReadValues(), (QVariantList{QString(text).replace('\r', '\n'), "7"})) << text;
    }
    EXPECT_EQ(stream.data(), expected.toUtf8());
}

TEST(Export, JSONNamesTheStorageClassOnlyWhereTheTypeWouldChangeTheValue)
{
    const std::tuple<const char*, const char*, QByteArray> cases[] = {
        {"bigint", "5000000000", "5000000000"},
        {"int", "1.5", R"({"real":"1.5"})"},
        {"numeric", "12345678901234567", R"({"integer":"12345678901234567"})"},
        {"float", "9e999", R"({"real":"inf"})"},
        {"money", "1.2345", "1.2345"},
        {"money", "1.23456", R"({"real":"1.23456"})"},
        {"boolean", "1", "true"},
        {"text", "'é/'", R"("\u00E9\/")"},
        {"text", "cast(x'e9' as text)", R"({"rawtext":"E9"})"},
        {"date", "'2024-02-29'", R"("2024-02-29")"},
        {"date", "'2024-02-29 10:30'", R"({"text":"2024-02-29 10:30"})"},
        {"time", "'10:30:00.000'", R"("10:30:00.000")"},
        {"blob", "zeroblob(60)", '"' + QByteArray(76, 'A') + R"(\r\nAAAA")"}};
    TTestDatabase db;
    for (const auto& [type, value, json] : cases) {
        db->Execute(Format("drop table if exists t; create table t(v %s); insert into t values (%s)", type, value));
        TOpenTable table(db, "t");
        TJSONExporter exporter;
        const QByteArray text = Exported(exporter, table);
        EXPECT_EQ(text.sliced(text.indexOf("\"rows\"")), R"("rows":[{"v":)" + json + "}]}");
    }
}

TEST(Export, WritesTheChosenRowsAndFieldsAndTellsItsProgress)
{
    TTestDatabase db(NumberedTable(134));
    TOpenTable table(db, "t");
    TCSVExporter exporter;
    QList<qint64> progress;
    exporter.OnProgress = [&](QObject*, qint64 count) { progress << count; };
    Exported(exporter, table);
    EXPECT_THAT(progress, ElementsAre(67, 134, 134));

    exporter.FieldNames = {"id"};
    exporter.Bookmarks = {table.GetBookmarkForRecNo(8), table.GetBookmarkForRecNo(2)};
    EXPECT_EQ(Exported(exporter, table), "id\r\n8\r\n2\r\n");
    exporter.RecordNumbers = {5, 6, 9};
    EXPECT_EQ(Exported(exporter, table), "id\r\n5\r\n6\r\n9\r\n");
    exporter.RecordNumbers = {135};
    EXPECT_THROW(Exported(exporter, table), EDatabaseError);
    EXPECT_FALSE(table.ControlsDisabled());
}
