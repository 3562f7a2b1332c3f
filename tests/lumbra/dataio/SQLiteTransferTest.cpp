#include "lumbra/dataio/migration/Destination.h"
#include "lumbra/dataio/wizard/ObjectSelection.h"
#include "lumbra/shell/sql/ScriptReader.h"
#include "platform/rtl/Streams.h"
#include "tests/lumbra/dataio/TransferFixture.h"
#include "tests/support/files/TestFiles.h"

#include <QSaveFile>
#include <QScopeGuard>

#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

using testing::HasSubstr;

namespace {

const QString OddValues = R"sql(
    pragma page_size = 1024; pragma auto_vacuum = 1;
    create table odd(a, n integer, d datetime, twice as (n * 2));
    insert into odd(rowid, a, n, d) values (3, 5.0, 'abc', 1700000000), (7, x'', 1.5, 'never'), (9, '', null, x'00ff'),
        (10, cast(x'e9ff41' as text), -9223372036854775808, 0.1), (11, 'a' || char(0) || '~<1>''' || char(0), 1, 1e300),
        (12, 'one' || char(10) || 'two' || char(13) || ';', 2, 9e999), (13, char(65279) || 'é😀', 3, -0.0),
        (14, replace(hex(zeroblob(1500)), '00', char(0)) || cast(zeroblob(1500) as text), 4, null);
    create table "x */ delete from odd; /*"("order", "a]b");
    insert into "x */ delete from odd; /*" values (1, 2);
    create table hen(id integer primary key autoincrement, egg references egg /* first */);
    create table egg(name text primary key, hen references hen) without rowid;
    insert into hen values (1, 'e'), (50, null); delete from hen where id = 50; insert into egg values ('e', 1);
    create table log(what any) strict;
    create index log_what on log(lower(what)) where what is not null;
    create trigger laid after insert on egg begin insert into log values (new.name); delete from log where 0; end;
    create view eggs as select * from egg;
    create trigger eggs_in instead of insert on eggs begin insert into egg values (new.name, new.hen); end;
)sql";

const QString VirtualTables = R"sql(
    create virtual table notes using fts5(body);
    insert into notes(rowid, body) values (5, 'red fox'), (90, 'blue whale');
    insert into notes(notes, rank) values ('rank', 'bm25(10.0)');
    create virtual table words using fts5vocab(notes, 'row');
    create virtual table spoken using fts4(body, languageid="lang");
    insert into spoken(docid, body, lang) values (4, 'hallo', 2);
    create table text_rows(body); insert into text_rows(rowid, body) values (8, 'green frog');
    create virtual table an_index using fts4(content="text_rows"); insert into an_index(an_index) values ('rebuild');
    create virtual table boxes using rtree(id, low, high); insert into boxes values (17, 1, 2);
)sql";

const QString ManyRows = R"sql(
    create table t(a, b); insert into t select value, randomblob(2000) from generate_series(1, 3000);
)sql";

QByteArray ShellDump(const TTestDatabase& database)
{
    return RunTool("sqlite3", {database.Path(), ".dump"});
}

void ExpectFaithfulTransfers(TSourceDatabase& source, const QList<TEncoding>& encodings)
{
    const QStringList content = ContentOf(source);
    const QString properties = "pragma page_size; pragma auto_vacuum; pragma encoding";
    TTestDatabase direct;
    direct->Close();
    WriteFileBytes(direct.Path(), {});
    direct->Open();
    direct->Execute("pragma foreign_keys = on");
    TCopy(source, direct).Execute();
    EXPECT_TRUE(IsSameContent(ContentOf(direct), content));
    EXPECT_EQ(direct.Shell(properties), source.Shell(properties));
    EXPECT_EQ(direct.Rows("pragma foreign_keys"), QStringList{"1"});

    for (const TEncoding& encoding : encodings) {
        TSourceDatabase imported({});
        imported.Model.SetDatabase(nullptr);
        TImport(ExportScript(source, encoding), imported, encoding).Execute();
        EXPECT_TRUE(IsSameContent(ContentOf(imported), content)) << encoding.GetName().constData();
        EXPECT_EQ(imported.Shell(properties), source.Shell(properties));
    }

    TTestDatabase byShell;
    byShell->Close();
    WriteFileBytes(byShell.Path(), {});
    WriteFileBytes(byShell.Path("script.sql"), ExportScript(source));
    byShell.Shell(".read " + byShell.Path("script.sql"));
    EXPECT_TRUE(IsSameContent(ContentOf(byShell), content));
}

TEST(SQLiteTransfer, OddValuesAndNamesArriveAsTheyAreStored)
{
    TSourceDatabase source(OddValues);
    ExpectFaithfulTransfers(
        source, {TEncoding::UTF8(), TEncoding::UTF8().WithoutMark(), TEncoding::UTF16LE(), TEncoding::UTF16BE()});
}

TEST(SQLiteTransfer, TextsOfAUtf16FileKeepTheirUnits)
{
    TSourceDatabase source("pragma encoding = 'UTF-16be'; create table t(a);"
                           "insert into t values ('é😀'), (cast(x'0041d800' as text)), ('a' || char(0) || 'b'), ('')");
    ExpectFaithfulTransfers(source, {TEncoding::UTF8()});
}

TEST(SQLiteTransfer, VirtualTablesKeepIdsLanguagesAndSettings)
{
    TSourceDatabase source(VirtualTables);
    ExpectFaithfulTransfers(source, {*TEncoding::FromName("US-ASCII")});
    TTestDatabase dest;
    TCopy(source, dest).Execute();
    EXPECT_EQ(dest.Shell("select rowid from notes('whale'); select v from notes_config where k = 'rank';"
                         "select docid from spoken where body match 'hallo' and lang = 2;"
                         "select docid from an_index where an_index match 'frog'"),
              (QStringList{"90", "bm25(10.0)", "4", "8"}));
}

TEST(SQLiteTransfer, ADatabaseOfAnotherProgramArrivesWholeAlsoFromTheShellsDump)
{
    // Its largest tables would only make the test slow.
    TSourceDatabase source("delete from usage; delete from alias_name; delete from projected_crs; "
                           "delete from conversion_table; delete from extent; delete from helmert_transformation_table",
                           "/usr/share/proj/proj.db");
    ExpectFaithfulTransfers(source, {TEncoding::UTF16LE()});
    TTestDatabase dumped, byShell;
    WriteFileBytes(byShell.Path("dump.sql"), ShellDump(source));
    byShell.Shell(".read " + byShell.Path("dump.sql"));
    TImport(ShellDump(source), dumped).Execute();
    EXPECT_TRUE(IsSameContent(ContentOf(dumped), ContentOf(byShell)));
}

TEST(SQLiteTransfer, OfATableWithoutContentOnlyTheStructureIsCopied)
{
    TSourceDatabase source("create virtual table f using fts5(a, content=''); insert into f(rowid, a) values (1, 'x')");
    TTestDatabase dest;
    TCopy copy(source, dest);
    copy.Execute();
    EXPECT_EQ(dest.Shell("select count(*) from f_docsize"), QStringList{"0"});
    EXPECT_THAT(copy.Lines.join(u'\n').toStdString(), HasSubstr("without content"));
}

TEST(SQLiteTransfer, OnlyWhatIsCreatedAgainIsDropped)
{
    TSourceDatabase source("create table t(a); insert into t values (1);"
                           "create trigger g after delete on t begin select 'new'; end");
    TTestDatabase dest("create table t(a, mine); insert into t(rowid, a) values (9, 2);"
                       "create trigger g after delete on t begin select 'old'; end");
    TCopy copy(source, dest);
    copy.GetOptions().DropDestination = true;
    copy.Option("t").IncludeStructure = false;
    copy.Execute();
    EXPECT_EQ(dest.Shell("select * from t; select sql like '%new%' from sqlite_master where name = 'g'"),
              (QStringList{"1|", "2|", "0"}));
}

TEST(SQLiteTransfer, RowsAloneArriveAsTheyAreWhateverTriggersTheDestinationHas)
{
    const QString schema = R"sql(
        create table customers(id integer primary key, credit);
        create table orders(id integer primary key, customer);
        create trigger g after insert on orders begin update customers set credit = credit + 1; end;
        create table docs(id integer primary key, body);
        create virtual table found using fts5(body, content='docs', content_rowid='id');
        create trigger d after insert on docs begin insert into found(rowid, body) values (new.id, new.body); end;
        create view spoken as select id as rowid, body || ' said' as body from docs;
        create virtual table heard using fts5(body, content='spoken');
        insert into customers values (1, 10); insert into orders values (1, 1);
    )sql";
    TSourceDatabase source(schema + "insert into docs values (5, 'red fox'), (6, 'blue whale')");
    TTestDatabase dest;
    dest.Shell(schema + "insert into docs values (7, 'old news')");
    dest->Execute("create temp trigger mine after insert on main.orders begin delete from customers; end");

    TCopy copy(source, dest);
    copy.GetOptions().EmptyDestination = true;
    for (TObjectOption& option : copy.GetOptions().ObjectOptions)
        option.IncludeStructure = false;
    copy.Untick({"found", "heard"});
    copy.Execute();
    EXPECT_EQ(copy.Lines.last(), "complete");
    EXPECT_EQ(
        dest.Shell("select * from customers; select rowid from found('fox OR news'); select rowid from heard('said')"),
        (QStringList{"1|11", "5", "5", "6"}));
    dest.Shell("insert into orders values (2, 1)");
    EXPECT_EQ(dest.Shell("select credit from customers"), QStringList{"12"});
    dest->Execute("insert into orders values (3, 1)");
    EXPECT_EQ(dest.Shell("select count(*) from customers"), QStringList{"0"});
}

TEST(SQLiteTransfer, IndexesFollowAlsoTheRowsThatStayAfterAFailure)
{
    const QString schema = "create table docs(body); create virtual table found using fts5(body, content='docs');"
                           "create table later(a unique); insert into later values (1);";
    TSourceDatabase source(schema + "insert into docs values ('red fox')");
    TTestDatabase dest;
    dest.Shell(schema);
    TCopy copy(source, dest);
    copy.GetOptions().UseTransaction = false;
    for (TObjectOption& option : copy.GetOptions().ObjectOptions)
        option.IncludeStructure = false;
    copy.Untick({"found"});
    EXPECT_THROW(copy.Execute(), ESQLiteException);
    EXPECT_EQ(dest.Shell("select body from found('fox')"), QStringList{"red fox"});
}

TEST(SQLiteTransfer, AVirtualTableThatCannotBeMadeAgainIsNamedAndTheRestArrives)
{
    TSourceDatabase source(R"sql(
        create virtual table merged using fts3(a); insert into merged values ('red fox');
        insert into merged(merged) values ('merge=10,2');
        create table merged_notes(a);
        create virtual table orphan using fts5(a, content='gone');
        create virtual table orphan4 using fts4(a, content='gone');
        create view foreign_view as select 1 as rowid, their_function() as a;
        create virtual table foreign_index using fts5(a, content='foreign_view');
        create virtual table tokens using fts5(a);
        create virtual table damaged using fts5(a, content='kept'); delete from damaged_data;
        create table kept(a); insert into kept values (1);
        pragma writable_schema = on;)sql"
                           "\nupdate sqlite_master set sql = replace(sql, '(a)', '(a, tokenize=theirs)') "
                           "where name = 'tokens'");
    const QString names =
        "select group_concat(name, ' ') from (select name from pragma_table_list where schema = 'main' "
        "and type <> 'shadow' and name not like 'sqlite%' order by name)";
    const QStringList arrived{"foreign_view kept merged merged_notes", "1", "red fox"};
    const QString check = names + "; select * from kept; select * from merged where a match 'fox'";

    TTestDatabase direct;
    TCopy copy(source, direct);
    copy.Execute();
    EXPECT_EQ(direct.Shell(check), arrived);
    EXPECT_EQ(copy.Lines.filter("Left out").size(), 5) << copy.Lines.join(u'\n').toStdString();
    EXPECT_EQ(copy.Lines.last(), "complete");

    TTestDatabase byShell;
    WriteFileBytes(byShell.Path("script.sql"), ExportScript(source));
    byShell.Shell(".read " + byShell.Path("script.sql"));
    EXPECT_EQ(byShell.Shell(check), arrived);
}

TEST(SQLiteTransfer, AnIndexWithoutItsTableIsLeftOutAndTheFormerOneStays)
{
    TSourceDatabase source("create table docs(a); insert into docs values ('fox');"
                           "create virtual table found using fts4(content='docs'); create table t(b)");
    TTestDatabase dest("create virtual table found using fts5(mine); insert into found values ('old')");
    TCopy copy(source, dest);
    copy.GetOptions().DropDestination = true;
    copy.Untick({"docs"});
    copy.Execute();
    EXPECT_EQ(copy.Lines.filter("Left out").size(), 1);
    EXPECT_EQ(dest.Shell("select mine from found('old'); select count(*) from t"), (QStringList{"old", "0"}));
}

TEST(SQLiteTransfer, UntickedPartsAreLeftOutAndTheSourcesModelStays)
{
    TSourceDatabase source("create table k(a text primary key, b not null unique) without rowid; create table other(a);"
                           "create index i1 on k(b); create index i2 on k(a, b); insert into k values ('x', 1);"
                           "create table counted(id integer primary key autoincrement); insert into counted values (5);"
                           "delete from counted; create table strictly(a int primary key) strict");
    TObjectSelection selection;
    for (const TObjectNode& object : ListObjectNodes(source.Model, {.Constraints = false})) {
        for (const TObjectNode& part : object.Children) {
            if (part.Checked && part.Text != "i1" && object.Text != "other")
                selection += {object.Key, part.Key};
        }
    }
    TTestDatabase dest;
    TCopy copy(source, dest);
    ApplyObjectSelection(selection, copy.GetOptions().ObjectOptions);
    copy.Execute();
    EXPECT_EQ(dest.Shell("select name from sqlite_master order by 1; select rowid, * from k"),
              (QStringList{"counted", "i2", "k", "sqlite_autoindex_strictly_1", "strictly", "1|x|1"}));
    EXPECT_EQ(source.Model.FindTable("k")->GetIndexes()->Count(), 2);
}

TEST(SQLiteTransfer, WhatWouldDoHarmIsRefusedBeforeAnythingIsWritten)
{
    TTestDatabase shared("create table t(a); insert into t values (1)");
    TSourceDatabase source("create table first(a)");
    TTestDatabase dest;
    source->Attach(shared.Path(), "aux");
    dest->Attach(shared.Path(), "aux");
    source.RefreshModel();
    TCopy copy(source, dest);
    copy.GetOptions().DropDestination = true;
    copy.GetOptions().UseTransaction = false;
    EXPECT_RAISES(copy.Execute(), Exception,
                  "aux.t cannot be transferred: its source and its destination are the same file.");
    EXPECT_EQ(shared.Shell("select * from t"), QStringList{"1"});

    TSourceDatabase garbled("create table g(a default 'e'); pragma writable_schema = on;\n"
                            "update sqlite_master set sql = replace(sql, '''e', '''' || cast(x'e9' as text))");
    EXPECT_RAISES(TCopy(garbled, dest).Execute(), Exception,
                  "g cannot be transferred: its definition is not valid UTF-8.");
    TCopy onlyRows(garbled, dest);
    onlyRows.GetOptions().ObjectOptions.front().IncludeStructure = false;
    EXPECT_TRUE(RaisedMessage([&] { onlyRows.Execute(); }).contains("not valid UTF-8"));

    dest->Execute("pragma foreign_keys = on; begin");
    TSourceDatabase plain("create table p(a)");
    TCopy hidden(plain, dest);
    hidden.GetOptions().HideExceptions = true;
    hidden.Execute();
    EXPECT_EQ(hidden.Lines, QStringList{"error: Active transaction on destination database, transfer aborted"});
    EXPECT_EQ(dest.Rows("select name from main.sqlite_master"), QStringList());
}

TEST(SQLiteTransfer, CancelFailureAndAFullDiskLeaveTheDestinationAsItWas)
{
    TSourceDatabase source(ManyRows);
    TTestDatabase dest("pragma foreign_keys = on; create table t(a unique on conflict rollback, b);"
                       "insert into t(rowid, a) values (9999, 3000)");
    const QStringList before = ContentOf(dest);
    const auto expectUnchanged = [&] {
        EXPECT_TRUE(IsSameContent(ContentOf(dest), before));
        EXPECT_FALSE(dest->GetInTransaction());
        EXPECT_EQ(dest.Rows("pragma foreign_keys"), QStringList{"1"});
    };

    TCopy cancelled(source, dest);
    qint64 copied = 0;
    cancelled.GetOptions().DropDestination = true;
    cancelled.OnTableProgress = [&](QObject*, const QString&, qint64 records, qint64) { copied = records; };
    cancelled.OnCheckAbort = [&](QObject*, bool& aborted) { aborted = copied > 0; };
    cancelled.Execute();
    EXPECT_EQ(cancelled.Lines.last(), "aborted");
    EXPECT_EQ(copied, 100);
    expectUnchanged();

    TCopy failing(source, dest);
    failing.Option("t").IncludeStructure = false;
    EXPECT_THAT(RaisedMessage([&] { failing.Execute(); }).toStdString(), HasSubstr("UNIQUE constraint failed"));
    expectUnchanged();

    TCopy tooLarge(source, dest);
    tooLarge.GetOptions().DropDestination = true;
    {
        const TFullDisk fullDisk(100'000);
        EXPECT_THROW(tooLarge.Execute(), ESQLiteException);
    }
    expectUnchanged();
}

TEST(SQLiteTransfer, CancelLeavesTheUsersOwnTransactionOpen)
{
    TSourceDatabase source(ManyRows);
    TTestDatabase dest("pragma foreign_keys = off; begin; create table mine(a)");
    TCopy copy(source, dest);
    copy.OnCheckAbort = [&](QObject*, bool& aborted) { aborted = copy.Lines.contains("Copy data"); };
    copy.Execute();
    EXPECT_TRUE(dest->GetInTransaction());
    EXPECT_EQ(dest->GetSavepointCount(), 0);
    EXPECT_EQ(dest.Rows("select name from sqlite_master"), QStringList{"mine"});
}

TEST(SQLiteTransfer, WhatComesWhileTheWindowBreathesLeavesTheReaderAlone)
{
    TSourceDatabase source(ManyRows);
    TTestDatabase dest;
    TCopy copy(source, dest);
    dest->OnProgress = [&](QObject*, bool&) { source->ResetHandles(); };
    copy.OnCheckAbort = [&](QObject*, bool&) { source->ResetHandles(); };
    copy.Execute();
    EXPECT_TRUE(IsSameContent(ContentOf(dest), ContentOf(source)));
}

TEST(SQLiteTransfer, AReaderThatIsResetDoublesNoRows)
{
    TSourceDatabase source(ManyRows);
    TTestDatabase dest;
    TCopy copy(source, dest);
    copy.GetOptions().PreserveRowID = false;
    copy.OnTableProgress = [&](QObject*, const QString&, qint64, qint64) { source->ResetHandles(); };
    EXPECT_RAISES(copy.Execute(), Exception, "Reading t was disturbed by another statement.");
}

TEST(SQLiteTransfer, AKilledProgramLeavesDestinationAndFormerScript)
{
    TSourceDatabase source(ManyRows);
    TTestDatabase dest("create table t(old)");
    const QStringList before = ContentOf(dest);
    WriteFileBytes(dest.Path("former.sql"), "former");
    const auto killNearTheEnd = [](TDataMigrationService& service) {
        service.OnTableProgress = [](QObject*, const QString&, qint64 records, qint64) {
            if (records == 2900)
                raise(SIGKILL);
        };
        if (fork() == 0) {
            Guard([&] { service.Execute(); });
            _exit(0);
        }
        int status = 0;
        wait(&status);
        EXPECT_TRUE(WIFSIGNALED(status));
    };
    TCopy copy(source, dest);
    copy.GetOptions().DropDestination = true;
    killNearTheEnd(copy);
    EXPECT_TRUE(IsSameContent(ContentOf(dest), before));

    QSaveFile file(dest.Path("former.sql"));
    TExport script(source, file);
    killNearTheEnd(script);
    EXPECT_EQ(ReadFileBytes(dest.Path("former.sql")), "former");
}

TEST(ScriptExport, HasItsStepsInOrderWithCrLfOutsideLiterals)
{
    TSourceDatabase source("create table t(a); create index i on t(a); insert into t values ('x' || char(10, 13, 10))");
    QBuffer stream;
    TExport script(source, stream);
    script.GetOptions().IncludeDBProperties = script.GetOptions().PreserveRowID = false;
    script.Execute();
    EXPECT_EQ(stream.data(), "\xEF\xBB\xBF/* Disable foreign keys */\r\nPRAGMA foreign_keys = 'off';\r\n"
                             "\r\n/* Begin transaction */\r\nBEGIN;\r\n"
                             "\r\n/* Database properties */\r\n"
                             "\r\n/* Table structure [t] */\r\nCREATE TABLE [main].t(a);\r\n"
                             "CREATE INDEX [main].i on t(a);\r\n"
                             "\r\n/* Table data [t] Record count: 1 */\r\nINSERT INTO [t] VALUES('x\n\r\n');\r\n"
                             "\r\n/* Commit transaction */\r\nCOMMIT;\r\n"
                             "\r\n/* Enable foreign keys */\r\nPRAGMA foreign_keys = 'on';\r\n");
    TTestDatabase dest;
    TImport(stream.data(), dest).Execute();
    EXPECT_EQ(dest.Shell("select hex(a) from t"), QStringList{"780A0D0A"});
}

TEST(ScriptExport, OnlyAWholeScriptReplacesTheFormer)
{
    TSourceDatabase source(ManyRows + "create table z(a); insert into z values ('é')");
    const QString fileName = source.Path("former.sql");
    WriteFileBytes(fileName, "former");
    const auto run = [&](const TEncoding& encoding, bool cancel) {
        QSaveFile file(fileName);
        TExport script(source, file, encoding);
        script.GetOptions().HideExceptions = true;
        script.OnCheckAbort = [&](QObject*, bool& aborted) { aborted = cancel && script.Lines.contains("Copy data"); };
        script.Execute();
        return script.Lines.last();
    };
    EXPECT_EQ(run(TEncoding::UTF8(), true), "aborted");
    EXPECT_EQ(run(*TEncoding::FromName("US-ASCII"), false),
              "error: z holds characters that the encoding US-ASCII cannot represent.");
    {
        const TFullDisk fullDisk(100'000);
        EXPECT_TRUE(run(TEncoding::UTF8(), false).startsWith("error: "));
    }
    EXPECT_EQ(ReadFileBytes(fileName), "former");
    EXPECT_EQ(run(TEncoding::UTF8(), false), "complete");
    EXPECT_TRUE(ReadFileBytes(fileName).endsWith("'on';\r\n"));
}

TEST(ScriptImport, GivesTheSameDatabaseWhereverABlockEnds)
{
    const QByteArray script = "create table log(a); create table t(a); insert into log values ('é;'), (2);\n"
                              "create trigger g after insert on t begin select 1; delete from log where a = 0; end;\n"
                              "delete from log where a = 2; insert into t values (1)";
    for (qsizetype cut = 0; cut < script.size(); ++cut) {
        TTestDatabase dest("pragma synchronous = off");
        TImport(QByteArray(TStringBuffer::BlockSize - cut, ' ') + script, dest).Execute();
        ASSERT_EQ(dest.Rows("select * from log union all select * from t union all select count(*) from sqlite_master"),
                  (QStringList{"é;", "1", "3"}))
            << cut;
    }
}

TEST(ScriptImport, WhatAScriptLeavesOpenIsRolledBackAndReported)
{
    const QString open = "error: The script ends inside a transaction, which has been rolled back.";
    const struct {
        QByteArray Script;
        bool UseTransaction;
        QString End;
        TEncoding Encoding = TEncoding::UTF8();
    } cases[] = {
        {"pragma foreign_keys = off; begin; insert into t values (1);", false, open},
        {"savepoint s; insert into t values (1);", true, open},
        {"begin; insert into t values (1); insert into gone values (2); commit;", false, "error: no such table: gone"},
        {"insert into t values (1); insert into t values ('\xE9');", true, "error: The script holds bytes"},
        {"insert into t values ('é');", true, "error: The script holds bytes", *TEncoding::FromName("US-ASCII")},
        {"begin; insert into t values (1); with recursive n as (select 1 union all select 1 from n) "
         "insert into t select 1 from n where random() = 0;",
         false, "aborted"},
    };
    for (const auto& [script, useTransaction, end, encoding] : cases) {
        TTestDatabase dest("pragma foreign_keys = on; create table t(a)");
        TImport import(script, dest, encoding);
        import.GetOptions().UseTransaction = useTransaction;
        import.GetOptions().HideExceptions = true;
        int checks = 0;
        import.OnCheckAbort = [&](QObject*, bool& aborted) { aborted = ++checks > 20;
    };
    import.Execute();
    EXPECT_EQ(import.Lines.join(u'|').left(end.size()), end) << script.constData();
    EXPECT_FALSE(dest->GetInTransaction());
    EXPECT_EQ(dest.Rows("select count(*), foreign_keys from pragma_foreign_keys left join t on 0 "
                        "where not exists (select 1 from t)"),
              QStringList{"1|1"});
}
} // namespace

TEST(MigrationRegistry, TheNearestServiceAnswersAndAPairHasOnlyOne)
{
    struct TRival : TSQLiteToSQLiteDb {};
    const auto clear = qScopeGuard(ClearDataMigrationServices);
    const TDataMigrationServiceClass generic = CreateMigrationService<TBaseDatabaseToSQLite>;
    const TDataMigrationServiceClass exact = CreateMigrationService<TSQLiteToSQLiteDb>;
    for (const auto serviceClass : {&CreateMigrationService<TDataMigrationService>, generic, exact, exact})
        RegisterDataMigrationService(serviceClass);
    EXPECT_RAISES(RegisterDataMigrationService(CreateMigrationService<TRival>), Exception,
                  "Data migration Service already registered");

    const TClass connection = TClass::Of<TDLSQLiteDatabaseExt>();
    EXPECT_EQ(FindDataMigrationService(connection, connection).ServiceClass, exact);
    EXPECT_EQ(FindDataMigrationService(connection, connection).Distance, 2);
    EXPECT_EQ(FindDataMigrationService(TClass::Of<TBaseDatabase>(), connection).ServiceClass, generic);
    EXPECT_EQ(FindDataMigrationService(connection, TClass::Of<QBuffer>()).Distance, -1);
}

} // namespace
