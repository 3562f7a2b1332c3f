#include "lumbra/dataio/ado/ADOMetadata.h"
#include "lumbra/dataio/ado/ConnectionEditor.h"
#include "lumbra/dataio/ado/DataLinks.h"
#include "lumbra/dataio/migration/ADOToSQLiteDb.h"
#include "tests/lumbra/dataio/TransferFixture.h"
#include "tests/support/dialogs/DialogDriver.h"
#include "tests/support/files/TestFiles.h"
#include "tests/support/postgres/TestPostgres.h"

#include <QComboBox>
#include <QElapsedTimer>
#include <QLineEdit>

using testing::HasSubstr;

namespace {

/// The import of all tables of a data source, ready to be adjusted and executed.
struct TADOImport : TADOToSQLiteDb, TReport {
    TADOImport(const QString& connectionString, TTestDatabase& dest)
    {
        Database.GetConnection().ConnectionString = connectionString;
        Database.Open();
        Model.SetDatabase(&Database);
        Model.TypeMappings = &dest->GetTypeMappings();
        Model.Refresh();
        SetSourceMetadata(&Model);
        SetDest(dest.Get());
        InitGlobalOptions();
        InitDetailOptions();
        Observe(*this);
    }

    void LeaveOut(const QString& name)
    {
        std::erase_if(GetOptions().ObjectOptions,
                      [&](const auto& option) { return option.GetDest()->GetName() == name; });
    }

    TADODatabase Database;
    TADOMetadata Model;
};

TEST(ADOImport, PostgreSQLTablesOfTwoSchemasArriveWithTheirValues)
{
    const TTestPostgres server(R"sql(
        create schema s2;
        create table t(only_public int); create table s2.t(id bigint primary key, n int not null, whole numeric(19),
            part numeric(10, 2), f float8, yes boolean, name varchar(20), story text, day date, clock time,
            moment timestamp, exact timestamp, bytes bytea, key uuid, other jsonb);
        insert into s2.t values (9223372036854775807, 1, 9007199254740993, 12.50, 0.1::float8 + 0.2, true, 'é😀',
            repeat('😀x', 20000), '1850-02-03', '04:05:06', '2020-01-02 03:04:05.678', '2020-01-02 03:04:05.678901',
            decode(repeat('00ff', 20000), 'hex'), '00000000-0000-0000-0000-0000000000ab', '[1]');
        insert into s2.t(id, n, name, bytes) values (2, 2, '', '');
        create unique index by_text on s2.t(lower(n::text));
        create index by_two on s2.t(name desc, n);
        create table a_b("ü" int); create table axb(y int); create table "we""ird]é"(z int);
        insert into "we""ird]é" values (7); insert into a_b values (8); create view v as select 1;)sql");
    TTestDatabase dest("create table t(mine)");
    TADOImport import(server.ConnectionString(), dest);
    import.GetOptions().DropDestination = import.GetOptions().IncludeConstraints = true;
    import.GetOptions().PrefixIndexName = true;
    EXPECT_RAISES(import.Execute(), Exception,
                  "The tables public.t and s2.t would get the same name. Choose only one of them.");
    EXPECT_EQ(dest.Shell("select sql from sqlite_master"), QStringList{"CREATE TABLE t(mine)"});

    import.LeaveOut("public.t");
    import.Execute();
    EXPECT_EQ(
        dest.Shell("select group_concat(type || iif(\"notnull\", '!', ''), ' ') from pragma_table_info('t')"),
        QStringList{"INTEGER! INTEGER! INTEGER FLOAT FLOAT BOOLEAN CHAR(20) CHAR DATE TIME DATETIME DATETIME BLOB "
                    "GUID CHAR(255)"});
    EXPECT_EQ(
        dest.Shell("select id, whole, part, f = 0.1 + 0.2, quote(yes), name, day, clock, moment, exact, hex(key), "
                   "other, story = replace(hex(zeroblob(20000)), '00', '😀x'), "
                   "hex(bytes) = replace(hex(zeroblob(20000)), '00', '00FF') from t where n = 1;"
                   "select quote(name), quote(bytes), quote(story), quote(day) from t where n = 2;"
                   "select * from a_b, \"we\"\"ird]é\";"
                   "select name, \"unique\" from pragma_index_list('t') order by 1;"
                   "select name, desc from pragma_index_xinfo('t_by_two') where key"),
        (QStringList{"9223372036854775807|9007199254740993|12.5|1|1|é😀|1850-02-03|04:05:06.000|2020-01-02 "
                     "03:04:05.678|2020-01-02 03:04:05.678901|000000000000000000000000000000AB|[1]|1|1",
                     "''|X''|NULL|NULL", "8|7", "t_by_two|0", "t_t_pkey|1", "name|1", "n|0"}));
    EXPECT_EQ(import.Lines.filter("Left out").size(), 1);

    const std::string refusal =
        RaisedMessage<EADOError>([&] { TADOImport(server.ConnectionString("wrong-secret"), dest); }).toStdString();
    EXPECT_THAT(refusal, HasSubstr("password authentication failed"));
    EXPECT_THAT(refusal, testing::Not(HasSubstr("wrong-secret")));

    server.Run("drop table axb");
    const QStringList before = ContentOf(dest);
    EXPECT_THAT(RaisedMessage<EADOError>([&] { import.Execute(); }).toStdString(), HasSubstr("does not exist"));
    EXPECT_TRUE(IsSameContent(ContentOf(dest), before));
}

TEST(ADOImport, IndexesKeepTheirNamesUnlessTheseAreTaken)
{
    const TTestPostgres server(R"sql(
        create schema s2; create table a(x int); create table c(x int); create table s2.b(x int);
        create table s2.d(x int); create index by_x on a(x); create index by_x on s2.b(x); create index own on a(x);
        create index "C" on s2.b(x); create index b_by_x on s2.d(x); create index "Mine" on c(x);)sql");
    TTestDatabase dest("create table t(x); create index mine on t(x)");
    TADOImport import(server.ConnectionString(), dest);
    import.Execute();
    EXPECT_EQ(dest.Shell("select tbl_name, name from sqlite_master where type = 'index' order by 1, 2"),
              (QStringList{"a|by_x", "a|own", "b|b_C", "b|b_by_x", "c|c_Mine", "d|d_b_by_x", "t|mine"}));
}

TEST(ADOImport, BothPostgreSQLDriversKeepOddValuesOrSayWhatIsLost)
{
    const TTestPostgres server(R"sql(
        create table "é"(story text, f float8, fits numeric(38), huge numeric(38), cents numeric(30, 20), free numeric);
        insert into "é" values (repeat(E'é😀\n', 9000), 'NaN', 9007199254740993, 1e22 + 1, 12.5, 9007199254740993),
            ('', 1, 1, 1, 1, 1);
        create table soft(a int, gone boolean); create unique index alive on soft(a) where not gone;
        insert into soft values (1, true), (1, false);)sql");
    for (const char* driver : {"Unicode", "ANSI"}) {
        SCOPED_TRACE(driver);
        TTestDatabase dest;
        TADOImport import(server.ConnectionString().replace("Unicode", driver), dest);
        import.Execute();
        EXPECT_EQ(dest.Shell("select story = replace(hex(zeroblob(9000)), '00', 'é😀' || char(10)), length(story), f "
                             "from \"é\"; select count(*) from soft"),
                  (QStringList{"1|27000|NaN", "0|0|1.0", "2"}));
        EXPECT_THAT(import.Lines.filter("rounded").join(u'\n').toStdString(),
                    testing::MatchesRegex("[^\n]*[.]huge\n[^\n]*[.]free"));
        EXPECT_EQ(import.Lines.filter("Left out").size(), 1);
    }
}

TEST(ADOImport, ValuesThatAreNotOfTheirColumnsTypeArriveAsTheyAre)
{
    const TTempFolder folder;
    const QString file = folder.Path("closed.db");
    RunShell(file, "create table t(i integer, f double, b boolean); create unique index few on t(b) where i = 0;"
                   "insert into t values ('n/a', '1,5', 'maybe'), (1.5, 0.25, 7), ('12 apples', 2.0, 7), (3, null, 0)");
    TTestDatabase dest;
    TADOImport("Driver=SQLite3;Database=" + file, dest).Execute();
    const QString values = "select quote(i), quote(f), quote(b) from t";
    EXPECT_EQ(dest.Shell(values), RunShell(file, values));
}

TEST(ADOImport, CancelAndAFullDiskLeaveTheDestinationAsItWas)
{
    const TTempFolder folder;
    RunShell(folder.Path("closed.db"), "create table t as select hex(zeroblob(500)) a from generate_series(1, 500)");
    TTestDatabase dest("create table t(mine); insert into t values (1)");
    const QStringList before = ContentOf(dest);
    TADOImport import("Driver=SQLite3;Database=" + folder.Path("closed.db"), dest);
    import.GetOptions().DropDestination = true;
    {
        const TFullDisk fullDisk(100'000);
        EXPECT_THROW(import.Execute(), ESQLiteException);
    }
    EXPECT_TRUE(IsSameContent(ContentOf(dest), before));

    int checks = 0;
    import.OnCheckAbort = [&](QObject*, bool& aborted) { aborted = ++checks > 250;
};
import.Execute();
EXPECT_EQ(import.Lines.last(), "aborted");
EXPECT_TRUE(IsSameContent(ContentOf(dest), before));
} // namespace

TEST(ADOImport, NobodyWaitsForASilentServer)
{
    const TTestPostgres server("create table t as select i, repeat('x', 100) s from generate_series(1, 30000) i");
    TTestDatabase dest("create table t(mine); insert into t values (1)");
    const QStringList before = ContentOf(dest);
    TADOImport import(server.ConnectionString(), dest);
    import.GetOptions().DropDestination = true;

    QElapsedTimer sinceProgress;
    const auto observe = [&](QObject*, const QString&, qint64 records, qint64) {
        if (records == 100)
            server.FallSilent();
        sinceProgress.start();
    };
    const auto cancel = [&](QObject*, bool& aborted) {
        aborted = sinceProgress.isValid() && sinceProgress.hasExpired(500);
    };
    import.OnTableProgress = observe;
    import.OnCheckAbort = cancel;
    import.Execute();
    EXPECT_EQ(import.Lines.last(), "aborted");
    EXPECT_LT(sinceProgress.elapsed(), 2000);
    EXPECT_TRUE(IsSameContent(ContentOf(dest), before));

    TADOConnection another;
    another.ConnectionString = server.ConnectionString();
    another.SetOnWait([](QObject*, bool& givesUp) { givesUp = true; });
    EXPECT_THROW(another.SetConnected(true), EAbort);

    server.Resume();
    import.OnTableProgress = nullptr;
    import.OnCheckAbort = nullptr;
    import.Execute();
    EXPECT_EQ(import.Lines.last(), "complete");
    EXPECT_EQ(dest.Shell("select count(*), sum(i) from t"), QStringList{"30000|450015000"});
}

TEST(ADODatabase, OnlyTheOutermostTransactionCommits)
{
    const TTempFolder folder;
    const QString file = folder.Path("closed.db");
    RunShell(file, "create table t(a)");
    TADODatabase database;
    database.GetConnection().ConnectionString = "Driver=SQLite3;Database=" + file;
    database.Open();
    for (const auto end : {&TADODatabase::Rollback, &TADODatabase::Commit}) {
        database.BeginTransaction();
        database.BeginTransaction();
        EXPECT_TRUE(database.ExecuteCommand("insert into t values (1)")->Eof());
        database.Commit();
        (database.*end)();
    }
    EXPECT_EQ(RunShell(file, "select * from t"), QStringList{"1"});
}

TEST(ADOImport, SQLiteDriverThroughADataLinkFile)
{
    const TTempFolder folder;
    RunShell(folder.Path("closed.db"), "create table \"größe\"(k text primary key, f double, n bigint, d date);"
                                       "insert into \"größe\" values ('é', 0.25, 9007199254740993, 'some day')");
    const QString link =
        folder.Write("x.udl", "[oledb]\r\n; a comment\r\nDriver=SQLite3;Database=" + folder.Path("closed.db").toUtf8());
    TTestDatabase dest("create table \"größe\"(k, f, n, d); insert into \"größe\"(k) values ('mine');"
                       "create virtual table found using fts5(k, content='größe');"
                       "create trigger g after insert on \"größe\" begin delete from \"größe\"; end");
    TADOImport rowsOnly("FILE NAME=" + link, dest);
    rowsOnly.GetOptions().DropDestination = true;
    rowsOnly.GetOptions().ObjectOptions.at(0).IncludeStructure = false;
    rowsOnly.Execute();
    EXPECT_EQ(dest.Shell("select k, f = 0.25, n, d from \"größe\""),
              (QStringList{"mine|||", "é|1|9007199254740993|some day"}));
    EXPECT_EQ(dest.Shell("select rowid from found('é')"), QStringList{"2"});

    TTestDatabase fresh;
    TADOImport whole("FILE NAME=" + link, fresh);
    whole.Execute();
    EXPECT_EQ(whole.Lines.filter("name is reserved").size(), 1);
    EXPECT_EQ(fresh.Shell("select count(*) from \"größe\""), QStringList{"1"});
}

TEST(ConnectionEditor, BuildsAStringWhosePartsCannotBreakOut)
{
    const TDialogDriver user({[](QDialog& editor) {
                                  PressButton(editor, "Build...");
                                  PressButton(editor, "OK");
                              },
                              [](QDialog& builder) {
                                  builder.findChild<QComboBox*>()->setCurrentText("PostgreSQL Unicode");
                                  builder.findChild<QLineEdit*>("PasswordEdit")->setText("a;b}");
                                  PressButton(builder, "OK");
                              }});
    QString text = "driver={SQLite3};Server=here;sslmode=require";
    EXPECT_TRUE(EditConnectionString(text));
    EXPECT_EQ(text, "Driver=PostgreSQL "
                    "Unicode;Server=here;PWD={a;b}}};sslmode=require;UseDeclareFetch=1;Fetch=10000;BoolsAsChar=0");
    EXPECT_EQ(TConnectionParts::Parse(text).Password, "a;b}");
}

TEST(ConnectionEditor, ShowsAFileOfTheDataLinksFolderByItsName)
{
    for (const auto& [file, shown] : {std::pair(GetDataLinksFolder() + "/a.udl", "a.udl"), {"/b/c.udl", "/b/c.udl"}}) {
        const TDialogDriver user({[shown = shown](QDialog& editor) {
            EXPECT_EQ(editor.findChild<QComboBox*>()->currentText(), shown);
            PressButton(editor, "OK");
        }});
        QString text = "FILE NAME=" + file;
        EXPECT_FALSE(EditConnectionString(text)) << text;
    }
}

} // namespace
