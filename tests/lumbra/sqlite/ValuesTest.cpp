#include "lumbra/core/dataset/BlobCache.h"
#include "lumbra/core/dataset/MemDataSet.h"
#include "lumbra/sqlite/Storage.h"
#include "lumbra/sqlite/dataset/ZentDataSet.h"
#include "platform/rtl/Variants.h"
#include "tests/lumbra/sqlite/Fixtures.h"

#include <QScopedValueRollback>

namespace {

const QString Guid = "00112233-4455-6677-8899-AABBCCDDEEFF";

/// Rows whose blobs are too large to come with them, each different.
QString BlobTable(const QString& definition, int rows)
{
    return "create table " + definition + ";" + Numbers(rows) + "insert into t select i, randomblob(300) from n;";
}

/// One row of one column.
struct TForeignValue : IZentDataSet, IZentField {
    TFieldType GetDataType() const override { return ftDate; }
    QString GetFieldName() const override { return "the day"; }
    int GetSize() const override { return 0; }
    int GetPrecision() const override { return 0; }
    bool GetRequired() const override { return false; }
    QVariant GetAsVariant() const override { return VarFrom(EncodeDate(2020, 1, 31)); }

    IZentField* FieldByName(const QString&) override { return this; }
    IZentField* GetFields(int) override { return this; }
    int GetFieldCount() const override { return 1; }
    void First() override {}
    void Next() override {}
    bool Bof() const override { return true; }
    bool Eof() const override { return false; }
};

} // namespace

TEST(Values, OfAForeignSourceAreInsertedByTheirType)
{
    TTestDatabase db("create table t([the day])");
    TForeignValue source;
    db->InsertCurrentRecord(source, "t");
    EXPECT_THAT(db.Rows("select * from t"), ElementsAre("2020-01-31"));
}

TEST(Values, AreReadAsTheirFieldsTypeAndFlaggedWhereTheyDoNotFit)
{
    const std::tuple<const char*, QString, QString, bool> cases[] = {
        {"integer", "9223372036854775807", "9223372036854775807", false},
        {"integer", "'abc'", "0", true},
        {"integer", "2.7", "2", true},
        {"integer", "1e30", "0", true},
        {"", "12", "12", true},
        {"", "0.1", "0.1", true},
        {"varchar(2)", "'longer than declared'", "longer than declared", false},
        {"boolean", "'TRUE'", "True", true},
        {"boolean", "0", "False", false},
        {"numeric(1.5)", "3", "3", false},
        {"money", "1e300", "0", false},
        {"date", "2459000.5", "2020-05-31", false},
        {"datetime", "'2020-01-31 10:20:30.456'", "2020-01-31 10:20:30.456", false},
        {"time", "'00:00:00'", "00:00:00.000", false},
        {"date", "'yesterday'", "1899-12-30", true},
        {"guid", "'" + Guid + "'", "{" + Guid + "}", false},
        {"guid", "x'33221100554477668899AABBCCDDEEFF'", "{" + Guid + "}", false},
        {"guid", "7", "{00000000-0000-0000-0000-000000000000}", true},
        {R"("x(y")", "'odd'", "odd", false},
    };
    TTestDatabase db;
    for (const auto& [type, literal, text, suspicious] : cases) {
        db->Execute(Format("drop table if exists t; create table t(a %s); insert into t values (%s)", type, literal));
        TOpenTable table(db, "t");
        EXPECT_EQ(Text(table, "a"), text) << type << ' ' << literal;
        EXPECT_EQ(table.GetActiveRecord()->IsSuspicious(table.FieldByName("a")), suspicious) << type << ' ' << literal;
    }
}

TEST(Values, AreShownAsStored)
{
    TTestDatabase db(
        "create table t(i integer, d date, far date, f float, g guid, b blob);"
        "insert into t values ('abc', 2459000.5, 1e12, 'n/a', x'33221100554477668899AABBCCDDEEFF', x'01')");
    TOpenQuery query(db, "select * from t");
    QStringList shown;
    for (const char* name : {"i", "d", "far", "f", "g", "b"})
        shown.append(query.GetActualDisplayValue(query.FieldByName(name)));
    EXPECT_THAT(shown, ElementsAre("abc", "2020-05-31", "1000000000000", "n/a", "{" + Guid + "}", ""));
    EXPECT_EQ(query.GetDeclaredType(query.FieldByName("d")), "date");
}

TEST(Values, DatesAndGuidsAreWrittenAsTheOptionsSayFromAnyDataset)
{
    const std::pair<TStorageOptions, QString> cases[] = {
        {{gtBlob, ttText}, "'1970-01-02 00:00:01.250'|X'33221100554477668899AABBCCDDEEFF'"},
        {{gtText, ttNumeric, ntUnixTimeSec}, "86401|'" + Guid + "'"},
        {{gtTextWithBraces, ttNumeric, ntUnixTimeMilliSec}, "86401250|'{" + Guid + "}'"},
        {{gtText, ttNumeric, ntUnixTimeMicroSec}, "86401250000|'" + Guid + "'"},
    };
    const TFieldValues values = {{"d", VarFrom(TDateTime(EncodeDate(1970, 1, 2) + EncodeTime(0, 0, 1, 250)))},
                                 {"g", Guid}};
    for (const auto& [options, stored] : cases) {
        const QScopedValueRollback chosen(StorageOptions(), options);
        TTestDatabase db("create table t(d datetime, g guid)");
        TOpenTable table(db, "t");
        AppendRow(table, values);
        TDLMemDataSet memory;
        memory.AddField("d", ftDateTime);
        memory.AddField("g", ftGuid);
        memory.Open();
        AppendRow(memory, values);
        db->InsertDataSet(memory, "t", TInsertNulls::Skip);
        EXPECT_THAT(db.Rows("select quote(d), quote(g) from t"), ElementsAre(stored, stored));
    }
}

TEST(Values, CopyingChangesNoneInAnyEncoding)
{
    for (const char* encoding : {"UTF-8", "UTF-16be"}) {
        TTestDatabase db(
            Format(R"(pragma encoding = '%s'; create table t(a date, b blob); create table copy(a date, b blob);
            insert into t values (null, null), ('', ''), (x'', x''), ('no date', 0.1), (7, 'a' || char(0) || 'b'),
                                 (char(65279, 128512), zeroblob(200000)), (randomblob(999), 9e999))",
                   encoding));
        TOpenTable table(db, "t");
        db->InsertDataSet(table, "copy", TInsertNulls::Include);
        const QString dump = "select typeof(a), hex(a), typeof(b), hex(b) from ";
        EXPECT_EQ(db.Shell(dump + "copy"), db.Shell(dump + "t")) << encoding;
    }
}

TEST(Values, NativeTextIsInTheEncodingOfTheFile)
{
    TTestDatabase db("pragma encoding = 'UTF-16be'; create table t(a text); insert into t values ('é')");
    TOpenTable table(db, "t");
    EXPECT_EQ(table.GetNativeFieldData(table.FieldByName("a")), QByteArray::fromHex("00e9"));
    table.Edit();
    table.SetNativeFieldData(table.FieldByName("a"), QByteArray::fromHex("00fc"));
    table.Post();
    EXPECT_THAT(db.Shell("select a from t"), ElementsAre("ü"));
}

TEST(Blobs, LargeOnesWaitUntilTheyAreAskedForEvenInAnEdit)
{
    TTestDatabase db("create table t(small text, odd text, fits blob, large blob);"
                     "insert into t values (zeroblob(255), zeroblob(256), zeroblob(100000), zeroblob(100001))");
    TOpenTable table(db, "t");
    QList<bool> whole;
    for (const char* name : {"small", "odd", "fits", "large"})
        whole.append(table.HasFullData(table.FieldByName(name)));
    EXPECT_THAT(whole, ElementsAre(true, false, true, false));

    table.Edit();
    EXPECT_EQ(table.FieldByName("large").GetAsBytes().size(), 100'001);
    Post(table, {{"small", "x"}});
    EXPECT_THAT(db.Shell("select small, length(odd), length(large) from t"), ElementsAre("x|256|100001"));

    db->Execute("delete from t");
    EXPECT_RAISES(table.FieldByName("odd").GetAsString(), Exception, "Could not load data for field [odd]");
}

TEST(Blobs, AreCopiedWholeFromAnySourceWithoutRestartingIt)
{
    constexpr int Rows = 600;
    const std::pair<const char*, const char*> sources[] = {
        {"t(k, b)", "select * from t"},
        {"t(k primary key, b) without rowid", "select * from t"},
        {"t(k, b); create view v as select * from t", "select b from v"},
        {"t(k, b)", "select k + 0 as k, b from t"},
        {"t(k integer primary key, b)", "select x.k, y.b from t x join t y using (k)"},
    };
    for (const auto& [definition, select] : sources) {
        TTestDatabase db(BlobTable(definition, Rows) + "create table copy(k, b); begin");
        TTestQuery source(db, select);
        source.SetAllowPreprocess(false);
        source.Open();
        TWorkMeter work(db);
        db->InsertDataSet(source, "copy", TInsertNulls::Include);
        EXPECT_LT(work.Take(), Rows) << select;
        EXPECT_EQ(db.Rows("select hex(b) from copy"), db.Rows("select hex(b) from t")) << select;
    }
}

TEST(Blobs, AreNeverTakenFromAnotherRow)
{
    TTestDatabase db(BlobTable("t(k, b)", 3));
    TOpenQuery query(db, "select k + 0 as k, b from t");
    db->Execute("delete from t where k = 1");
    EXPECT_RAISES(query.FieldByName("b").GetAsString(), Exception, "Could not load data for field [b]");
}

TEST(Blobs, InAKeyStayWhileOthersAreDiscarded)
{
    TBlobCache::Instance().SetLimit(1000);
    TTestDatabase db("create table t(k blob primary key, b blob, n) without rowid;" + Numbers(3) +
                     "insert into t select randomblob(200000), randomblob(5000), 0 from n");
    TOpenTable table(db, "t");
    ASSERT_FALSE(table.HasFullData(table.FieldByName("b")));
    EditRow(table, {{"n", 1}});
    EXPECT_EQ(table.FieldByName("b").GetAsBytes(), db->ReadValue("select b from t where n = '1'").toByteArray());
    TBlobCache::Instance().SetLimit(TBlobCache::DefaultLimit);
}

TEST(Values, AGridShowsAndReplacesWhatIsStored)
{
    const std::tuple<const char*, const char*, QString, QString, QString> cases[] = {
        {"integer", "2.5", "2.5", "2", "2"},
        {"real", "'n/a'", "n/a", "0", "0.0"},
        {"date", "'soon'", "soon", "1899-12-30", "'1899-12-30'"},
        {"date", "'2020-01-31 10:20'", "2020-01-31 10:20", "2020-01-31", "'2020-01-31'"},
        {"boolean", "'yes'", "yes", "False", "0"},
        {"money", "1.23456", "1.23456", "1.2346", "1.2346"},
        {"numeric(19)", "9007199254740993", "9007199254740993", "1234567890123456789", "1234567890123456789"},
    };
    TTestDatabase db;
    for (const auto& [type, literal, shown, typed, stored] : cases) {
        db->Execute(Format("drop table if exists t; create table t(a %s); insert into t values (%s)", type, literal));
        TOpenTable table(db, "t");
        TRowsOnShow grid(table);
        EXPECT_EQ(grid.Cell(0, 0), shown);
        EXPECT_EQ(table.FieldByName("a").GetDisplayText(), shown);
        EXPECT_TRUE(grid.Type(0, 0, typed));
        EXPECT_THAT(db.Shell("select quote(a) from t"), ElementsAre(stored));
    }
}

TEST(Values, ABlobIsReadWholeAsATextButNotOfferedAsOne)
{
    TTestDatabase db("create table t(a text); insert into t values (x'616263646566'), (x'01')");
    EXPECT_THAT(db->GetRecordSet("select a from t").GetColumn("a"), ElementsAre("abcdef", "\x01"));
    TOpenTable table(db, "t");
    TRowsOnShow grid(table);
    EXPECT_EQ(grid.Cell(0, 0), "(blob)");
    EXPECT_FALSE(grid.Type(0, 0, "text"));
}

TEST(Values, TextsThatAreNotValidInTheirEncodingAreBrowsedAndCopiedUnharmed)
{
    for (const auto& [encoding, key] : {std::pair("UTF-8", "cast(x'e9' as text) || (10000 + i)"),
                                        std::pair("UTF-16le", "cast(cast(x'00d8' || i as blob) as text)")}) {
        TTestDatabase db(Format("pragma encoding = '%s'; create table t(k text primary key, v int) without rowid;"
                                "create table copy(k text, v int); %s insert into t select %s, i from n; begin",
                                encoding, Numbers(1200), key));
        TOpenTable table(db, "t");
        const TBookmark first = table.GetBookmark();
        db->InsertDataSet(table, "copy", TInsertNulls::Include);
        db->Commit();
        EXPECT_EQ(db.Shell("select typeof(k), hex(k) from copy"), db.Shell("select typeof(k), hex(k) from t"));
        table.SetOrderClause("order by v desc");
        table.GotoBookmark(first);
        EXPECT_EQ(table.GetRecNo(), 1200) << encoding;
    }
}

TEST(Values, AreWrittenInTheirOwnStorageClassOnRequest)
{
    const std::pair<QVariant, QString> cases[] = {{"abc", "text|616263"},
                                                  {1.5, "real|312E35"},
                                                  {QByteArray(""), "blob|"},
                                                  {TextFromBytes("\xe9"), "text|E9"},
                                                  {{}, "null|"}};
    TTestDatabase db("create table t(a integer); insert into t values (1)");
    TOpenTable table(db, "t");
    for (const auto& [value, stored] : cases) {
        table.Edit();
        table.SetActualValue(table.FieldByName("a"), value);
        table.Refresh();
        EXPECT_THAT(db.Shell("select typeof(a), hex(a) from t"), ElementsAre(stored));
        EXPECT_EQ(table.GetActualValue(table.FieldByName("a")), value);
    }
}
