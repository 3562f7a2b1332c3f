#include "lumbra/core/Startup.h"
#include "lumbra/sqlite/Startup.h"
#include "lumbra/sqlite/driver/DriverHack.h"
#include "tests/lumbra/sqlite/Fixtures.h"

#include <QFile>

TEST(Driver, LoadsOnlyWhatIsAnSQLiteLibrary)
{
    TSQLite3Driver driver;
    for (const char* name : {"", "no-such-library.so", "libm.so.6"}) {
        ASSERT_TRUE(driver.sqlite3drv_load_library("libsqlite3.so.0"));
        EXPECT_TRUE(driver.sqlite3drv_driver_present());
        EXPECT_FALSE(driver.sqlite3drv_load_library(name)) << name;
        EXPECT_FALSE(driver.GetDriverLoaded());
        EXPECT_EQ(driver.sqlite3_step, nullptr);
    }
}

TEST(Driver, DescribesWhatTheLibraryCanDo)
{
    EXPECT_THAT(SystemDriver()->GetDescription().toStdString(),
                testing::MatchesRegex(R"(libsqlite3\.so\.0 3\.[0-9.]+ \[FTS3 FTS4 FTS5 RTREE\])"));
    EXPECT_THAT(CipherDriver()->GetDescription().toStdString(), testing::EndsWith(" ENC2]"));
}

TEST(Driver, HasItsOwnTextsWhereTheLibraryGivesNone)
{
    TTestDatabase db;
    const TSQLite3Driver& driver = *SystemDriver();
    EXPECT_EQ(driver.sqlite3drv_get_error_msg(db->GetHandle(), SQLITE_BUSY), "The database file is locked");
    EXPECT_EQ(driver.sqlite3drv_get_error_msg(nullptr, 27), "Unknown error, code 27");
    for (const int code : {SQLITE_OK, SQLITE_ROW, SQLITE_DONE})
        EXPECT_NO_THROW(driver.sqlite3drv_check_error_msg(nullptr, code));
    EXPECT_EQ(RaisedCode([&] { driver.sqlite3drv_check_error_msg(nullptr, SQLITE_CONSTRAINT); }), SQLITE_CONSTRAINT);
}

TEST(Driver, ScanListsEachLibraryOnceAndLeavesTheOneInUseRunning)
{
    TTestDatabase db("create table t(a); insert into t values (1)");
    const TTempFolder folder;
    folder.Write("garbage.so", "not a library");
    ASSERT_TRUE(QFile::copy(SampleExtensionPath(), folder.Path("extension.so")));
    ASSERT_TRUE(QFile::link(SystemDriver()->GetLibraryPath(), folder.Path("link.so")));

    const QList<TSQLiteLibrary> libraries = GetSQLiteLibraries(folder.Path());

    ASSERT_EQ(libraries.size(), 2);
    EXPECT_EQ(libraries[0].Name, SystemDriver()->GetDLLFileName());
    TSQLite3Driver chosen;
    EXPECT_TRUE(chosen.sqlite3drv_load_library(libraries[1].Name) && chosen.sqlite3drv_supports_encryption());
    EXPECT_THAT(db.Rows("select a from t"), ElementsAre("1"));
}

TEST(Driver, ClassCannotChangeOnceTheDriverExists)
{
    TSQLite3DriverList drivers;
    drivers.SetDriverClass<TSQLite3DriverHack>();
    auto* driver = qobject_cast<TSQLite3DriverHack*>(drivers.SQLite3Driver());
    ASSERT_TRUE(driver && driver->sqlite3drv_load_library("libsqlite3.so.0"));
    EXPECT_NE(driver->sqlite3_api_routines, nullptr);
    EXPECT_RAISES(drivers.SetDriverClass<TSQLite3Driver>(), EAssertionFailed,
                  "Cannot change driver class: at least one driver is already loaded");
}

TEST(Driver, StartUpGivesOneThatKnowsExtensionsAndUnloadsItAtTheEnd)
{
    SQLite3Drivers().Clear();
    QPointer<TSQLite3Driver> driver;
    {
        TStartup startup;
        StartSQLite(startup);
        driver = SystemDriver();
        EXPECT_TRUE(qobject_cast<TSQLite3DriverHackExtensions*>(driver));
    }
    EXPECT_TRUE(driver.isNull());
}

TEST(Extensions, AutomaticOnesReachNewConnectionsAndOutliveAReset)
{
    TSQLite3DriverHackExtensions driver;
    ASSERT_TRUE(driver.sqlite3drv_load_library("libsqlite3.so.0"));
    EXPECT_RAISES(driver.sqlite3drv_auto_load_extension(SampleExtensionPath(), "nope"), Exception,
                  "Entry point nope not found in library: " + SampleExtensionPath());
    EXPECT_TRUE(RaisedMessage([&] {
                    driver.sqlite3drv_auto_load_extension("nope.so", "x");
                }).startsWith("Could not load library: nope.so\r\n"));
    driver.sqlite3drv_auto_load_extension(SampleExtensionPath(), "sample_init");
    driver.sqlite3drv_auto_load_extension(SampleExtensionPath(), "sample_init");
    EXPECT_EQ(driver.GetAutoExtensions().Count(), 1);

    TTestDatabase before({}, &driver);
    ASSERT_EQ(before->GetExtensions()->Count(), 1);
    EXPECT_TRUE(before->GetExtensions()->GetItems(0)->GetAuto());
    driver.sqlite3drv_reset_auto_extension();

    EXPECT_EQ(before->GetStringValue("select answer()"), "42");
    TTestDatabase after({}, &driver);
    EXPECT_FALSE(after->IsValidSQL("select answer()"));
}

TEST(Extensions, AreLoadedOnRequestAndListed)
{
    const QString call = Format("select load_extension('%s', 'sample_init')", SampleExtensionPath());
    const std::function<void(TTestDatabase&)> ways[] = {
        [](TTestDatabase& db) { db->LoadExtension(SampleExtensionPath(), "sample_init"); },
        [&](TTestDatabase& db) { db->Execute(call); }, [&](TTestDatabase& db) { TOpenQuery query(db, call); }};
    for (const auto& load : ways) {
        TTestDatabase db;
        load(db);
        EXPECT_EQ(db->GetStringValue("select answer()"), "42");
        EXPECT_NE(db->GetExtensions()->Find(SampleExtensionPath(), "sample_init"), nullptr);
        EXPECT_FALSE(db->GetLoadExtensionEnabled());
        EXPECT_THROW(db->LoadExtension("nope.so", {}), Exception);
        EXPECT_RAISES(db->LoadExtension(SampleExtensionPath(), "crashing_init"), ESQLiteException,
                      "The extension was not loaded, because it crashes with this SQLite library: " +
                          SampleExtensionPath());
    }
}

TEST(Extensions, AFileCannotLoadOneThroughAViewATriggerOrAName)
{
    const QString call = Format("load_extension('%s', 'sample_init')", SampleExtensionPath());
    TTestDatabase db(Format(R"(create view v as select %s as a;
                               create table "load_extension"(a);
                               create trigger g after insert on "load_extension" begin select %s; end;
                               create table t("[a] from t union select %s --]");)",
                            call, call, call),
                     CipherDriver());

    EXPECT_THROW(TOpenTable(db, "v"), ESQLiteException);
    EXPECT_THROW(db->Execute("insert into [load_extension](a) values (1)"), ESQLiteException);
    TDLTable table;
    table.SetDatabase(db.Get());
    table.SetTableName("t");
    table.AddField(db->GetFieldNamesFromTable("t").front(), ftWideMemo);
    table.Open();
    EXPECT_FALSE(db->IsValidSQL("select answer()"));
}
