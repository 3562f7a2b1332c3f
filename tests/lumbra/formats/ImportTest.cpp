#include "lumbra/core/dataset/MemDataSet.h"
#include "lumbra/formats/ImportJSON.h"
#include "lumbra/formats/TextImport.h"
#include "lumbra/formats/TextParser.h"
#include "tests/lumbra/sqlite/Fixtures.h"

#include <QBuffer>
#include <QLocale>

namespace {

struct TStream : QBuffer {
    explicit TStream(const QByteArray& bytes)
    {
        setData(bytes);
        open(ReadOnly);
    }
};

void LoadText(TDLMemDataSet& rows, const QByteArray& text)
{
    TStream stream(text);
    LoadTextIntoMemDataSet(rows, stream, TTextFormat::Detect(stream, TEncoding::UTF8()));
}

QStringList Described(const TDataSet& rows)
{
    QStringList fields;
    for (const TField* field : rows.GetFields())
        fields << field->GetFieldName() + ' ' + FieldTypeName(field->GetDataType());
    return fields;
}

} // namespace

TEST(TextParser, ReadsRecords)
{
    using namespace Qt::StringLiterals;
    const std::tuple<char16_t, QByteArray, QList<QVariantList>> cases[] = {
        {u',', "a,\"b\"\"c\",d\r\na,\"\",,\n", {{"a", "b\"c", "d"}, {"a", "", {}, {}}}},
        {u',', "\"two\r\nlines\" ,x\r\r1", {{"two\nlines", "x"}, {QVariant()}, {"1"}}},
        {u'\t', "\"a\t\n\n\tb", {{"\"a", ""}, {"", "b"}}},
        {u'\t', "\"5\"\" x\r\ny\"\t\"b\"\n\"\t\"\n\"c", {{"5\" x\ny", "\"b\""}, {"\"", "\""}, {"\"c"}}},
        {u'\t',
         "a\tb\n\"\t5\n\"\t6\n7\t\"\n\"El Rey\" SA\t\"\"\n\"open\t5",
         {{"a", "b"}, {"\"", "5"}, {"\"", "6"}, {"7", "\""}, {"\"El Rey\" SA", "\"\""}, {"\"open", "5"}}},
        {u'\t', "1\t\"of 5\"\"\n\tand 6\"\"\"\t7", {{"1", "of 5\"\n\tand 6\"", "7"}}},
        {u'\t', "a\tb\n1\t\"two\nlines,\ta tab\"", {{"a", "b"}, {"1", "two\nlines,\ta tab"}}},
        {0, "a\0b,c\nd\0\0"_ba, {{u"a\0b,c"_s}, {"d"}}},
        {u',', "\xFF\xFE\xE9\0,\0b\0"_ba, {{"é", "b"}}}};
    for (const auto& [delimiter, text, expected] : cases) {
        TStream stream(text);
        const auto parser = TTextParser::Create(TBuffer(stream, TEncoding::UTF8()), delimiter);
        QList<QVariantList> records;
        while (!parser->Eof())
            records.append(parser->ReadValues());
        EXPECT_EQ(records, expected) << text.toStdString();
    }
}

TEST(TextDetection, FindsDelimiterAndDecimalSeparator)
{
    const auto restore = qScopeGuard([locale = QLocale()] { QLocale::setDefault(locale); });
    QLocale::setDefault(QLocale::German);
    const std::tuple<QByteArray, char16_t, char16_t> cases[] = {
        {"a;b\n1,5;2\n2,25;4", u';', u','},
        {"a,b\n1,2", u',', u'.'},
        {"a\tb\n1,234.5\tx,y\n1\t2", u'\t', u'.'},
        {"a|b|c\n1|2|3\n4|5|6", u'|', u','},
        {"x\ty", u'\t', u','},
        {"name\nSmith, John\nDoe, Jane", 0, u','},
        {"e-mail\na@b\nc@d", 0, u','},
        {"start-date\tdue-date\n2026-01-02\t2026-02-03\n2026-03-04\t2026-04-05", u'\t', u','},
        {"price, net\tprice, gross\n1,5\t2,5\n3,5\t4,5", u'\t', u','},
        {"price, net;price, gross\n1,5;2,5\n3,5;4,5", u';', u','},
        {"Avg. price\n1.5\n2.75", 0, u'.'},
        {"phone-no\n555-1234\n555-9876", 0, u','},
        {"population\n211,569\n99,224\n8,336,817", 0, u'.'},
        {"rate\n0,125\n211.569", 0, u','},
        {"weight\n1234.567\n1.234", 0, u'.'},
        {"a\tb\n" + QByteArray("1\t2\n").repeated(300) + "1\t12.3456", u'\t', u'.'}};
    for (const auto& [text, delimiter, decimal] : cases) {
        TStream stream(text);
        const TTextFormat format = TTextFormat::Detect(stream, TEncoding::UTF8());
        EXPECT_EQ(format.Delimiter.unicode(), delimiter) << text.toStdString();
        EXPECT_EQ(format.DecimalSeparator.unicode(), decimal) << text.toStdString();
    }
}

TEST(TextDetection, OpenNumbersAreReadAsTheUsersSpreadsheetsWriteThem)
{
    const auto restore = qScopeGuard([locale = QLocale()] { QLocale::setDefault(locale); });
    const std::tuple<const char*, QByteArray, char16_t> cases[] = {
        {"fr_FR", "ville\tlat\tlon\nParis\t48.857\t2.352", u'.'},
        {"pl_PL", "lat\n52.229", u'.'},
        {"pl_PL", "miasto\ttelefon\tlat\nWarszawa\t600 123 456\t52.229", u'.'},
        {"fr_FR", "Stadt\tEinwohner\tHunde\nNew York\t8.336.817\t48.857", u','},
        {"fr_FR", "le\tprix\tkilos\n12.05\t12,50\t1.250", u','},
        {"fr_FR", "kilos\n1,250", u','},
        {"de_AT", "Ort\tEinwohner\nEnns\t11.889", u','},
        {"de_DE", "Artikel,kg\nMehl,\"1,250\"\nZucker,\"0,5\"", u','},
        {"fr_FR", "article,prix\nfarine,\"1.250,75\"", u','},
        {"en_US", "host\tseconds\n192.168.100.101\t12.345", u'.'},
        {"en_US", "Artikel,kg\nMehl,\"1,250\"\nZucker,\"0,5\"", u'.'},
        {"de_DE", "rooms,size\n\"3,4\",1.250", u'.'},
        {"de_DE", "rooms,people\n\"3,4\",\"8,336,817\"\n\"1,2\",\"211,569\"", u'.'},
        {"de_DE", "host,bytes\n192.168.100.101,\"1,250\"", u'.'}};
    for (const auto& [locale, text, decimal] : cases) {
        QLocale::setDefault(QLocale(locale));
        TStream stream(text);
        EXPECT_EQ(TTextFormat::Detect(stream, TEncoding::UTF8()).DecimalSeparator.unicode(), decimal)
            << locale << ": " << text.toStdString();
    }
}

TEST(TextImport, EachColumnGetsTheNarrowestType)
{
    TDLMemDataSet rows;
    LoadText(rows, "id;ID;id;zip;ok;data;note;gap\nx;1,5;a;007;TRUE;x'41';\"a\nb\";1\n2;2;b;12;false;;c;\n");
    EXPECT_THAT(Described(rows), ElementsAre("id ftWideString", "ID_1 ftFloat", "id_2 ftWideString", "zip ftWideString",
                                             "ok ftBoolean", "data ftBlob", "note ftWideMemo", "gap ftWideString"));
    EXPECT_THAT(Column(rows, "id_2"), ElementsAre("a", "b"));

    LoadText(rows, "n\tf\n1.234\t1,5\n\t2,5\n");
    EXPECT_THAT(Described(rows), ElementsAre("n ftLargeint", "f ftFloat"));
    EXPECT_THAT(Column(rows, "n"), ElementsAre("1234", ""));
}

TEST(TextImport, DamagedRecordsAreErrorsUnlessIgnored)
{
    const QByteArray text = "a,b\n1,5\" pipe\n2,\"6\" x 4\"\n3,x,y\n4,fine,,\n5,\"open\n6,swallowed\n";
    TDLMemDataSet rows;
    EXPECT_RAISES(LoadText(rows, text), Exception, "Line 1: CSV parser error: unexpected double-quote character.");

    TTextImporter importer;
    importer.IgnoreErrors = true;
    QString progress;
    importer.OnProgress = [&](QObject*, const QString& message, bool&) { progress = message; };
    TStream stream(text);
    importer.DetectFields(rows, stream, {}, TFieldTyping::Text);
    importer.LoadDataSet(rows, stream, {});
    EXPECT_THAT(Column(rows, "b"), ElementsAre("fine"));
    EXPECT_EQ(importer.Errors.size(), 4);
    EXPECT_EQ(importer.Errors.value(2), "Line 3: The row has 3 values, but there are only 2 columns");
    EXPECT_EQ(progress, "1 rows imported, 4 rows skipped");
}

TEST(TextImport, ACancelledDetectionCreatesNothing)
{
    TTextImporter importer;
    importer.OnProgress = [](QObject*, const QString&, bool& canceled) { canceled = true; };
    TStream stream(QByteArray("1,2\n").repeated(2000));
    TDLMemDataSet rows;
    importer.DetectFields(rows, stream, {}, TFieldTyping::AutoDetect);
    EXPECT_EQ(rows.GetFieldCount(), 0);
}

TEST(TextImport, NamesFromTheTextCannotChangeTheInsert)
{
    TTestDatabase db(R"(create table t("[a]) --" text, n, b))");
    TStream stream("[a]) --;n;b\n1.10;1,5;x'41'\nx\n");
    const TTextFormat format{.Delimiter = u';', .DecimalSeparator = u','};
    TTextImporter importer;
    importer.OnSQLCallback = [&](const QString& sql, const TParams& params) {
        db->Execute(sql, {params[0].GetValue(), params[1].GetValue(), params[2].GetValue()});
    };
    TDLMemDataSet columns;
    importer.DetectFields(columns, stream, format, TFieldTyping::AutoDetect);
    importer.SQLImport(columns, stream, format, "main.t");
    EXPECT_THAT(db.Shell(R"(select quote("[a]) --"), quote(n), quote(b) from t)"),
                ElementsAre("'1.10'|1.5|X'41'", "'x'|NULL|NULL"));
}

TEST(JSONImport, MakesFieldsAndRows)
{
    TStream stream(R"({"columns":[{"name":"s","type":"WideString","size":20},{"name":"m","type":"text","size":0},
        {"name":"c","type":"CURRENCY","size":0},{"name":"b","type":"blob","size":0}],
        "rows":[{"c":1.23456,"s":"x","b":"no base64!","other":1},{"m":{"blob":"QQ=="},"b":"QU\r\nI=","s":null}]})");
    TDLMemDataSet rows;
    const TStoredValues stored = LoadJSONIntoMemDataSet(rows, stream);
    EXPECT_THAT(Described(rows), ElementsAre("s ftWideString", "m ftWideMemo", "c ftCurrency", "b ftBlob"));
    EXPECT_EQ(rows.GetFieldValues("s;m;c;b"), (QVariantList{"x", {}, VarFrom(Currency::FromScaled(12346)), {}}));
    rows.Next();
    EXPECT_EQ(rows.GetFieldValues("s;b"), (QVariantList{{}, QByteArray("AB")}));
    EXPECT_EQ(stored, (TStoredValues{{}, {QVariant(), QByteArray("A")}, {}, {}}));
}

TEST(JSONImport, RefusesWhatItCannotRead)
{
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {R"("xml")", "1", "Unsupported data type xml"},
        {"5", "1", "Conversion from TJSONNumber to string is not supported"},
        {R"("boolean")", "1", "Conversion from TJSONNumber to Boolean is not supported"},
        {R"("integer")", R"({"integer":"x"})", "'x' is not a valid integer value"},
        {R"("date")", R"("soon")", "'soon' is not a valid date value"},
        {R"("text")", "]", "The data is not a valid JSON object"}};
    for (const auto& [type, value, message] : cases) {
        TStream stream(
            Format(R"({"columns":[{"name":"v","type":%s,"size":0}],"rows":[{"v":%s}]})", type, value).toUtf8());
        TDLMemDataSet rows;
        EXPECT_RAISES(LoadJSONIntoMemDataSet(rows, stream), EConvertError, message);
    }
}
