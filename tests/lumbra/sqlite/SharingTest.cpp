// One file, and others who use it: our own workers and other programs.

#include "lumbra/core/files/CharsetDetector.h"
#include "lumbra/core/files/FileTools.h"
#include "platform/rtl/SharedFile.h"
#include "platform/rtl/Streams.h"
#include "tests/lumbra/sqlite/Fixtures.h"

#include <QElapsedTimer>

namespace {

/// The answer arrives later.
std::shared_ptr<std::optional<QVariant>> Ask(TTestDatabase& db, const QString& sql)
{
    auto answer = std::make_shared<std::optional<QVariant>>();
    db->RunAsyncTask(std::make_unique<TQueryTask>(
        sql, [answer](QObject* task) { *answer = static_cast<TQueryTask*>(task)->GetResult(); }));
    return answer;
}

QVariant Await(const std::shared_ptr<std::optional<QVariant>>& answer)
{
    EXPECT_TRUE(WaitUntil([&] { return answer->has_value(); }));
    return answer->value_or("no answer");
}

bool RunsAtOnce(const QString& fileName, const QString& sql)
{
    QProcess writer;
    writer.start("sqlite3", {fileName, sql});
    return writer.waitForFinished() && writer.exitCode() == 0;
}

bool CanBeLocked(const QString& fileName)
{
    return RunsAtOnce(fileName, "begin exclusive");
}

} // namespace

/// On Linux a process loses its locks on a file when it closes any descriptor of it.
TEST(Locks, OutliveWhoeverReadsTheFile)
{
    const std::function<void(const QString&)> readers[] = {GetSQLiteFileVersion, ReadFileBytes, DetectFileEncoding,
                                                           [](const QString& name) { LoadTextFromFile(name); }};
    for (const QString mode : {"delete", "wal"}) {
        TTestDatabase db("pragma journal_mode = " + mode + "; create table t(a); begin; insert into t values (1)");
        for (const auto& read : readers) {
            read(db.Path());
            EXPECT_FALSE(CanBeLocked(db.Path())) << mode;
            EXPECT_EQ(QFile::exists(db.Path("test.db-wal")), mode == "wal");
        }
        db->Execute("commit");
        EXPECT_EQ(db.Shell("select a from t"), QStringList{"1"});
        db->Close();
        EXPECT_TRUE(WaitUntil([&] { return GetOpenDescriptors(db.Path()).isEmpty(); })) << "the disk can't be removed";
    }
}

TEST(Workers, AnswerWithANumberATextOrNull)
{
    TTestDatabase db("create table t(a); insert into t values ('10'), ('9')");
    db->SetAutoInstallGenericCollations(true);
    const std::pair<const char*, QVariant> cases[] = {{"select count(*) from t", qint64(2)},
                                                      {"select 1.5", 1.5},
                                                      {"select min(a collate numericstring) from t", "9"},
                                                      {"select x'01'", {}},
                                                      {"select * from nowhere", {}},
                                                      {"delete from t returning 1", {}}};
    for (const auto& [sql, value] : cases)
        EXPECT_EQ(Await(Ask(db, sql)), value) << sql;
}

TEST(Workers, FollowAChangeOfKey)
{
    TTestDatabase db("pragma key = 'first'; create table t(a); insert into t values (1)", CipherDriver());
    EXPECT_EQ(Await(Ask(db, "select a from t")), QVariant(1));
    db->SetEncryptionKeys("main", "second");
    EXPECT_EQ(Await(Ask(db, "select a from t")), QVariant(1));
}

TEST(Workers, MakeWayForAWriteAndStartAgain)
{
    TTestDatabase db("create table t(last); insert into t values (1e18)");
    const auto answer = Ask(db, "with recursive n(i) as (select 1 union all select i + 1 from n, t where i < last) "
                                "select count(*) from n");
    ASSERT_TRUE(WaitUntil([&] { return !CanBeLocked(db.Path()); }));

    db->Execute("update t set last = 5");

    EXPECT_EQ(Await(answer), QVariant(5));
}

TEST(Workers, KeepNobodyInWalModeOrFromClosing)
{
    TTestDatabase db("pragma journal_mode = wal; create table t(a)");
    EXPECT_EQ(Await(Ask(db, "select count(*) from t")), QVariant(0));
    const auto endless = Ask(db, EndlessQuery);

    EXPECT_EQ(db->GetStringValue("pragma journal_mode = delete"), "delete");
    db->Close();

    ProcessEvents();
    EXPECT_FALSE(endless->has_value());
}

TEST(Workers, WaitForAnotherProgramsLock)
{
    TTestDatabase db("create table t(a)");
    TOtherProgram other(db.Path(), "begin exclusive; insert into t values (1)");
    const auto answer = Ask(db, "select count(*) from t");
    other.Start(".shell sleep 0.3\ncommit;");
    EXPECT_EQ(Await(answer), QVariant(1));
}

TEST(OtherPrograms, TheirWritesAreNoticedInEveryJournalModeAndSchema)
{
    TTestDatabase db("create table t(a)");
    RunShell(db.Path("aux.db"), "pragma journal_mode = wal; create table t(a)");
    db->Attach(db.Path("aux.db"), "aux");
    for (const char* file : {"test.db", "aux.db"}) {
        const QString before = db->GetDataVersion();
        const TOtherProgram other(db.Path(file), "insert into t values (1)");
        EXPECT_TRUE(WaitUntil([&] { return db->GetDataVersion() != before; })) << file;
    }
}

TEST(OtherPrograms, ALockedFileIsCheckedLaterInsteadOfWaitedFor)
{
    TTestDatabase db("create table t(a)");
    TDLSQLiteDatabase unwatched;
    unwatched.SetSQLite3Driver(SystemDriver());
    unwatched.SetFileName(db.Path());
    unwatched.Open();
    const QString before = unwatched.GetDataVersion();
    TOtherProgram other(db.Path(), "begin exclusive; insert into t values (1)");

    QElapsedTimer clock;
    clock.start();
    unwatched.CheckChanges();
    EXPECT_LT(clock.elapsed(), 2500);

    other.Run("commit");
    EXPECT_TRUE(WaitUntil([&] { return unwatched.GetDataVersion() != before; }));
}

TEST(OtherPrograms, NothingIsWrittenToAFileThatAnotherHasReplaced)
{
    const std::tuple<const char*, TSQLite3Driver*> cases[] = {
        {"wal", SystemDriver()}, {"delete", SystemDriver()}, {"wal", CipherDriver()}};
    for (const auto& [journal, driver] : cases) {
        TTestDatabase db(Format("pragma journal_mode = %s; create table t(a); insert into t values (1)", journal),
                         driver);
        TOpenTable table(db, "t");
        EditRow(table, {{"a", 2}});
        db.Shell("vacuum into '" + db.Path("copy.db") + '\'');
        RunShell(db.Path("copy.db"), "update t set a = 'new'");
        ASSERT_EQ(rename(qPrintable(db.Path("copy.db")), qPrintable(db.Path())), 0);

        const QString message = RaisedMessage([&] { EditRow(table, {{"a", 3}}); });
        EXPECT_TRUE(message.contains("has been replaced, moved or deleted since it was opened")) << message;
        EXPECT_EQ(table.GetState(), dsEdit);
        EXPECT_NE(RaisedMessage([&] { db->Execute("begin; insert into t values (4); commit"); }), QString());
        table.Cancel();

        EXPECT_EQ(message.contains("If test.db-wal is older than the new file, delete it first."),
                  journal == QLatin1String("wal"));
        db->Close();
        QFile::remove(db.Path("test.db-wal"));
        db->Open();
        EXPECT_THAT(db.Rows("select a from t"), ElementsAre("new"));
    }
}

TEST(OtherPrograms, ATransactionThatTheyHaveOvertakenIsToldToRollBack)
{
    const std::tuple<const char*, const char*, bool> cases[] = {{"wal", "insert into t values (2)", true},
                                                                {"wal", "begin immediate", false},
                                                                {"delete", "begin immediate", false}};
    for (const auto& [journal, theirWork, isOvertaken] : cases) {
        TTestDatabase db(Format("pragma journal_mode = %s; create table t(a); insert into t values (1)", journal));
        db->Execute("pragma busy_timeout = 0; begin; select * from t");
        const TOtherProgram other(db.Path(), theirWork);

        const QString message = RaisedMessage([&] { db->Execute("update t set a = 3"); });
        EXPECT_TRUE(message.startsWith("database is locked")) << message;
        EXPECT_EQ(message.contains("Roll back and begin again."), isOvertaken) << message;
        EXPECT_EQ(db->IsTransactionOutdated(), isOvertaken);

        db->Execute("rollback; begin");
        EXPECT_FALSE(db->IsTransactionOutdated());
    }
}

TEST(OtherPrograms, OpeningAndWritingWaitForThemAndNothingIsLost)
{
    TTestDatabase db("create table t(who, n)");
    db->Close();
    {
        TOtherProgram other(db.Path(), "pragma synchronous = off; begin exclusive");
        other.Start(".shell sleep 0.2\ncommit;" + QString("insert into t values ('other', 1);").repeated(100));
        db->Open();
        db->Execute("pragma synchronous = off");
        TOpenTable table(db, "t");
        for (int row = 0; row < 100; ++row)
            AppendRow(table, {{"who", "we"}, {"n", row}});
    }
    EXPECT_THAT(db.Shell("select who, count(*) from t group by 1; pragma integrity_check"),
                ElementsAre("other|100", "we|100", "ok"));
}

TEST(OtherPrograms, AnIdleDatasetLetsThemWriteAndThenGoesOnWhereItWas)
{
    TTestDatabase db(NumberedTable(1500));
    TOpenQuery query(db, "select * from t");
    EXPECT_FALSE(CanBeLocked(db.Path()));
    ASSERT_TRUE(WaitUntil([&] { return !db->HoldsReadLock(); }));
    EXPECT_TRUE(CanBeLocked(db.Path()));
    EXPECT_EQ(Column(query, "id"), db.Rows("select id from t"));
}

TEST(OtherPrograms, ALockedFileRefusesRowsButLeavesThoseOnShow)
{
    TTestDatabase db(NumberedTable(1500) + "pragma busy_timeout = 20");
    TOpenTable table(db, "t");
    table.SetRecNo(7);
    TDataSource source;
    source.SetDataSet(&table);
    db->ResetHandles();
    TOtherProgram other(db.Path(), "begin exclusive");

    EXPECT_THROW(table.ReadPage(1000, 10), ELoadRefused);
    EXPECT_THROW(table.SetRecNo(1000), ELoadRefused);
    EXPECT_THROW(table.Last(), ELoadRefused);
    EXPECT_THROW(table.Refresh(), ELoadRefused);
    ASSERT_TRUE(table.GetActive());
    EXPECT_EQ(Text(table, "id"), "7");

    bool told = false;
    source.OnDataChange = [&](QObject*, TField*) { told = true; };
    other.Run("commit");
    EXPECT_TRUE(WaitUntil([&] { return told; }));
    EXPECT_EQ(table.ReadPage(1000, 10).size(), 10U);
    source.OnDataChange = nullptr;
}

TEST(OtherPrograms, AfterAFailureNobodyEditsTheRowThatTookThePlaceOfAnother)
{
    const auto cancelWhileLocked = [](TTestDatabase& db, TDLQuery& query) {
        EXPECT_THROW(query.Post(), EDatabaseError);
        const TOtherProgram other(db.Path(), "begin exclusive;");
        const TDLSQLiteDatabase::TNoWaiting noWaiting(*db.Get());
        EXPECT_THROW(query.Cancel(), ELoadRefused);
    };
    const auto failInSavepoint = [](TTestDatabase&, TDLQuery& query) {
        query.Cancel();
        EXPECT_THROW(query.RunInSavepoint([] { throw EAbort(); }), EAbort);
    };
    for (const auto& fail : {std::function<void(TTestDatabase&, TDLQuery&)>(cancelWhileLocked), {failInSavepoint}}) {
        TTestDatabase db(NumberedTable(4));
        TOpenQuery query(db, "select * from t where name like 'row%' order by id");
        query.Next();
        query.Edit();
        query.FieldByName("name").SetAsVariant("typed");
        db->ResetHandles();
        db.Shell("update t set name = 'gone' where id = 2");
        fail(db, query);
        ASSERT_TRUE(WaitUntil([&] { return !query.IsEmpty(); }));
        EXPECT_EQ(Text(query, "id"), "3");
        EXPECT_THROW(query.Edit(), EDatabaseError);
        query.Next();
        query.Edit();
    }
}

TEST(OtherPrograms, ADetailThatTheyKeptFromFollowingItsMasterCatchesUp)
{
    TTestDatabase db("create table t(k int primary key); insert into t values (1), (2); pragma busy_timeout = 0");
    TOpenTable master(db, "t");
    TDataSource source;
    source.SetDataSet(&master);
    TOpenTable detail(db, "t");
    detail.SetMasterFields("k");
    detail.SetMasterSource(&source);
    {
        const TOtherProgram other(db.Path(), "begin exclusive");
        EXPECT_THROW(master.Next(), ELoadRefused);
    }
    EXPECT_EQ(Text(master, "k"), "2");
    EXPECT_TRUE(WaitUntil([&] { return Text(detail, "k") == u"2"; }));
}

TEST(OtherPrograms, ATransactionThatHasOnlyBegunHindersNeitherThemNorUs)
{
    const std::tuple<const char*, const char*, TSQLite3Driver*> cases[] = {
        {"wal", "begin", SystemDriver()}, {"delete", "savepoint s", SystemDriver()}, {"wal", "begin", CipherDriver()}};
    for (const auto& [journal, begin, driver] : cases) {
        TTestDatabase db(Format("pragma journal_mode = %s; create table t(a); insert into t values (1)", journal),
                         driver);
        TOpenTable table(db, "t");
        db->Execute(begin);
        for (int round = 0; round < 2; ++round) {
            db->CheckChanges();
            db->HasPendingChanges();
            db.Shell("insert into t values (2)");
        }
        EXPECT_TRUE(db->IsTransactionUntouched());
        EditRow(table, {{"a", "ours"}});
        EXPECT_FALSE(db->IsTransactionUntouched());
        db->Commit();
        EXPECT_THAT(db.Shell("select a from t"), ElementsAre("ours", "2", "2"));
    }
}

TEST(OtherPrograms, AnAttachedFileStaysFreeWhileATransactionWorksOnAnother)
{
    TTestDatabase db("create table t(a)");
    RunShell(db.Path("aux.db"), "create table t(a)");
    db->Attach(db.Path("aux.db"), "aux");
    db->Execute("begin; insert into main.t values (1)");
    db->CheckChanges();
    EXPECT_TRUE(CanBeLocked(db.Path("aux.db")));
}

TEST(OtherPrograms, ABackupEndsThoughTheyWriteBetweenAllItsSteps)
{
    for (const QString journal : {"wal", "delete"}) {
        TTestDatabase db("pragma journal_mode = " + journal + ';' + NumberedTable(10'000));
        int steps = 0;
        int writes = 0;
        const int result = db->Backup(db.Path("copy.db"), [&](int, int, bool& cancel) {
            cancel = ++steps > 50;
            writes += RunsAtOnce(db.Path(), "update t set name = random() where id = 1");
        });
        EXPECT_EQ(result, SQLITE_OK);
        EXPECT_EQ(writes == steps, journal == u"wal");
        EXPECT_THAT(RunShell(db.Path("copy.db"), "pragma integrity_check; select count(*) from t"),
                    ElementsAre("ok", "10000"));
        EXPECT_TRUE(CanBeLocked(db.Path()));
    }
}

TEST(IdleLocks, AReaderAtWorkIsNotReset)
{
    TTestDatabase db(NumberedTable(300));
    const TOpenTable startsTheTimer(db, "t");
    EXPECT_GT(db->GetLastLockTime(), TDateTime());
    const std::unique_ptr<TSQLHandle> rows = db->PrepareSQL("select * from t");
    int count = 0;
    db->ReadRows(*rows, [&] {
        if (++count == 97) {
            EXPECT_FALSE(WaitUntil([&] { return !rows->IsActive(); }, std::chrono::milliseconds(1400)));
        }
        return true;
    });
    EXPECT_EQ(count, 300);
}
