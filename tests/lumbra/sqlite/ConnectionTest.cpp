#include "tests/lumbra/sqlite/Fixtures.h"

#include <QFile>

namespace {

struct TConnection : TDLSQLiteDatabaseExt {
    explicit TConnection(const QString& fileName, TSQLite3Driver* driver = SystemDriver())
    {
        SetSQLite3Driver(driver);
        SetFileName(fileName);
    }
};

/// Everything that a connection tells its listeners about statements.
struct TStatementLog {
    explicit TStatementLog(TDLSQLiteDatabase& database)
    {
        const auto add = [this](QObject*, const QString& sql) { Text += sql + '\n'; };
        database.BeforePrepare = database.BeforeExecute = database.AfterExecute = add;
        database.AfterPrepare = [add](QObject* sender, const QString& sql, int) { add(sender, sql); };
        database.OnProfile = [add](QObject* sender, const QString& sql, quint64) { add(sender, sql); };
    }

    QString Text;
};

} // namespace

TEST(Connection, SaysWhyAFileDoesNotOpen)
{
    const TTempFolder folder;
    TConnection missing(folder.Path("missing.db"));
    EXPECT_RAISES(missing.Open(), ESQLiteException, "File " + folder.Path("missing.db") + " does not exist");
    EXPECT_EQ(missing.GetStatus(), dsUnavailable);
    EXPECT_RAISES(missing.Execute("select 1"), ESQLiteException, "Database not connected.");

    TSQLite3Driver unloaded;
    EXPECT_RAISES(TConnection(":memory:", &unloaded).Open(), ESQLiteException, "SQLite Library not loaded");

    TConnection old(
        folder.Write("old.db", QByteArray("** This file contains an SQLite 2.1 database **").leftJustified(2048)));
    try {
        old.Open();
        FAIL();
    } catch (const ESQLiteException& failure) {
        EXPECT_EQ(failure.Message(), "Database version is not supported");
        EXPECT_EQ(failure.ErrorCode(), SQLITE_NOTADB);
        EXPECT_TRUE(failure.GetIsFatal());
    }
    EXPECT_EQ(old.GetStatus(), dsAccessError);
}

TEST(Connection, MemoryInCapitalsMakesNoFile)
{
    TConnection memory(":MEMORY:");
    memory.Open();
    memory.Execute("create table t(a)");
    EXPECT_EQ(memory.GetDatabases().front().FileName, "");
    EXPECT_EQ(memory.GetPragmaByName("foreign_keys")->GetValue(), "on");
}

TEST(Connection, ReadOnlyRefusesWrites)
{
    TTestDatabase db("create table t(a)");
    TConnection reader(db.Path());
    reader.SetOpenReadOnly(true);
    reader.Open();
    EXPECT_TRUE(reader.GetDatabaseReadOnly("main"));
    EXPECT_EQ(RaisedCode([&] { reader.Execute("insert into t values (1)"); }), SQLITE_READONLY);
    EXPECT_RAISES(reader.SetOpenReadOnly(false), Exception, "Cannot set ReadOnly while connected");
    EXPECT_RAISES(reader.SetFileName("x"), ESQLiteException, "Cannot change FileName while connected");
}

TEST(Connection, ANewFileKeepsItsSettingsEvenWithoutATable)
{
    const TTempFolder folder;
    TConnection database(folder.Path("new.db"));
    database.CreateDatabase(2, 8192, "UTF-16be", {});
    EXPECT_THAT(database.GetDatabaseNames(), ElementsAre("main"));
    EXPECT_EQ(database.GetEncoding(), TEncoding::UTF16BE());
    EXPECT_RAISES(database.CreateDatabase(0, 512, "UTF-8", "key"), ESQLiteException, "Already connected");
    EXPECT_EQ(database.GetEncryptionKeys("main"), "");
    database.Close();

    EXPECT_THAT(RunShell(folder.Path("new.db"),
                         "pragma auto_vacuum; pragma page_size; pragma encoding; select count(*) from sqlite_master"),
                ElementsAre("2", "8192", "UTF-16be", "0"));
    EXPECT_RAISES(database.CreateDatabase(0, 512, "UTF-8", {}), ESQLiteException,
                  "File " + folder.Path("new.db") + " already exists");
    database.SetFileName(folder.Path("other.db"));
    database.CreateDatabase(0, 512, "UTF-8", {});
    EXPECT_EQ(database.GetEncoding(), TEncoding::UTF8());
}

TEST(Connection, ClosingRollsBackAndEndsClosedEvenIfThatFails)
{
    TTestDatabase db("create table t(a); begin; insert into t values (1)");
    const std::unique_ptr<TSQLHandle> survivor = db->PrepareSQL("select * from t");
    const THandledFailures failures;
    db->BeforeExecute = [](QObject*, const QString&) { throw Exception("no rollback"); };

    db->Close();

    EXPECT_FALSE(db->GetConnected());
    EXPECT_THAT(failures.Messages(), ElementsAre("no rollback"));
    EXPECT_THAT(db.Shell("select count(*) from t"), ElementsAre("0"));
    EXPECT_RAISES(survivor->Step(), ESQLiteException, "Database not connected.");
}

TEST(Connection, MakesUpCollationsOnlyWhenAllowed)
{
    TTestDatabase db("create table t(a text); insert into t values ('10'), ('9x'), ('9'), ('B'), ('a'), ('-1.5')");
    EXPECT_FALSE(db->IsValidSQL("select a from t order by a collate numericstring"));
    db->SetAutoInstallGenericCollations(true);
    EXPECT_THAT(db.Rows("select a from t order by a collate numericstring"),
                ElementsAre("-1.5", "9", "10", "9x", "a", "B"));
    EXPECT_THAT(db.Rows("select 'ä' = 'Ä' collate anything, 'ä' = 'Ä' collate iunicode"), ElementsAre("1|0"));
}

TEST(Pragmas, ReadByNameAndWriteAnyValueSafely)
{
    TTestDatabase db("create table t(a)");
    EXPECT_EQ(db->GetPragmaCount(), 39);
    EXPECT_EQ(db->GetPragmaByName("no_such"), nullptr);
    const std::pair<const char*, const char*> settings[] = {
        {"JOURNAL_MODE", "wal"}, {"user_version", "-7"}, {"case_sensitive_like", "on"}, {"secure_delete", "fast"}};
    for (const auto& [name, value] : settings) {
        db->GetPragmaByName(name)->SetValue("main", value);
        EXPECT_EQ(db->GetPragmaByName(name)->GetValue("main"), value);
    }
    RunShell(db.Path("aux.db"), "create table t(a)");
    db->Attach(db.Path("aux.db"), "aux");
    db->GetPragmaByName("user_version")->SetValue("aux", "3");
    EXPECT_THAT(RunShell(db.Path("aux.db"), "pragma user_version"), ElementsAre("3"));
    EXPECT_EQ(db->GetPragmaByName("user_version")->GetValue("main"), "-7");
    EXPECT_EQ(db->GetPragmaByName("page_size")->GetValue(), "4096");
    EXPECT_TRUE(db->GetPragmaByName("collation_list")->GetValue("main").startsWith("[BINARY], [NOCASE]"));

    db->GetPragmaByName("user_version")->SetValue("main", R"(1"; drop table t; --)");
    EXPECT_TRUE(db->TableExists("t"));
}

TEST(Encryption, OpensOnlyWithTheRightKey)
{
    const TTempFolder folder;
    TConnection database(folder.Path("secret.db"), CipherDriver());
    database.CreateDatabase(0, 8192, "UTF-8", "first");
    database.Execute("create table t(a); insert into t values ('hidden')");
    database.SetEncryptionKeys("main", "second");
    database.Execute("pragma rekey = 'it''s third'");
    EXPECT_EQ(database.GetEncryptionKeys("main"), "it's third");
    EXPECT_RAISES(database.Backup(folder.Path("copy.db"), {}), Exception, "Cannot backup encrypted database");
    database.Close();
    EXPECT_FALSE(folder.Read("secret.db").contains("hidden"));

    database.Open();
    EXPECT_EQ(database.GetStringValue("select a from t"), "hidden");
    database.Close();
    database.SetEncryptionKeys("main", "second");
    EXPECT_RAISES(database.Open(), ESQLiteException,
                  "File is encrypted or not a SQLite3 database or encryption key does not match");
    database.SetSQLite3Driver(SystemDriver());
    EXPECT_RAISES(database.Open(), ESQLiteException, "SQLite library does not support encryption.");
}

TEST(Encryption, AKeyThatDidNotTakeIsNotKept)
{
    TTestDatabase plain("create table t(a)", CipherDriver());
    EXPECT_THROW(plain->SetEncryptionKeys("main", "key"), ESQLiteException);
    EXPECT_THROW(plain->Execute("pragma rekey = 'key'"), ESQLiteException);
    EXPECT_EQ(plain->GetEncryptionKeys("main"), "");

    TTestDatabase system;
    EXPECT_RAISES(system->SetEncryptionKeys("main", "key"), ESQLiteException,
                  "Encryption is not supported by the SQLite library.");
    EXPECT_EQ(system->GetEncryptionKeys("main"), "");
}

TEST(Encryption, AttachedFilesHaveKeysOfTheirOwnThatNobodyGetsToSee)
{
    const TTempFolder folder;
    RunShell(folder.Path("plain.db"), "create table p(a)");
    TConnection database(folder.Path("main.db"), CipherDriver());
    database.CreateDatabase(0, 1024, "UTF-8", "main key");
    const TStatementLog log(database);

    database.Attach(folder.Path("bound.db"), "bound one", "s3cret1");
    database.Execute(Format("attach '%s' as typed key 's3cret2'", folder.Path("typed.db")));
    database.Attach(folder.Path("plain.db"), "plain");
    database.Execute("create table [bound one].b(a); pragma rekey = 's3cret3'");

    EXPECT_EQ(database.GetEncryptionKeys("bound one"), "s3cret1");
    EXPECT_EQ(database.GetEncryptionKeys("typed"), "s3cret2");
    EXPECT_TRUE(database.TableExists("plain.p"));
    database.Detach("bound one");
    EXPECT_EQ(database.GetEncryptionKeys("bound one"), "");
    EXPECT_EQ(GetSQLiteFileVersion(folder.Path("bound.db")), 0);

    QString failures;
    for (const char* wrong :
         {"attach 'no/such' as x key 's3cret4'", "attach 'a' as b key 's3cret5", "pragma key = 's3cret6"}) {
        try {
            database.Execute(wrong);
            ADD_FAILURE() << wrong;
        } catch (const ESQLiteException& failure) {
            failures += failure.Message() + failure.GetValues().join(u' ');
        }
    }
    EXPECT_THAT(log.Text.toStdString(), testing::HasSubstr("as typed key"));
    EXPECT_THAT((log.Text + failures).toStdString(), testing::Not(testing::HasSubstr("s3cret")));
    database.Close();
}

TEST(Backup, CopiesAFewPagesAtATimeWhileStatementsGoOn)
{
    TTestDatabase db(NumberedTable(3000));
    const int pages = db->GetStringValue("pragma page_count").toInt();
    QList<int> remaining;

    const int result = db->Backup(db.Path("copy.db"), [&](int left, int total, bool&) {
        remaining.append(left);
        EXPECT_EQ(total, pages);
        EXPECT_EQ(db->GetStringValue("select count(*) from t"), "3000");
        EXPECT_THROW(db->Close(), ESQLiteException);
    });

    EXPECT_EQ(result, SQLITE_OK);
    EXPECT_EQ(remaining.front(), pages - 5);
    EXPECT_EQ(remaining.back(), 0);
    EXPECT_THAT(RunShell(db.Path("copy.db"), "pragma integrity_check; select count(*) from t"),
                ElementsAre("ok", "3000"));
    EXPECT_EQ(db->IntegrityCheck(), "ok\r\n");
}

TEST(Backup, AnswersWithACodeWhenItCannotFinish)
{
    TTestDatabase db(NumberedTable(3000));
    int calls = 0;
    EXPECT_EQ(db->Backup(db.Path("cancelled.db"), [&](int, int, bool& cancel) { cancel = ++calls; }), SQLITE_OK);
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(db->Backup(db.Path("no/such/folder.db"), {}), SQLITE_CANTOPEN);

    db->Execute("begin; delete from t");
    EXPECT_EQ(db->Backup(db.Path("blocked.db"), {}, std::chrono::milliseconds(100)), SQLITE_BUSY);
}

TEST(FileVersion, IsToldWithoutLosingTheLocksOnTheFile)
{
    TTestDatabase db("create table t(a); begin exclusive");
    EXPECT_EQ(GetSQLiteFileVersion(db.Path()), 3);
    EXPECT_EQ(GetSQLiteFileVersion(db.Path("missing")), 0);

    QProcess reader;
    reader.start("sqlite3", {db.Path(), "select * from t"});
    ASSERT_TRUE(reader.waitForFinished());
    EXPECT_TRUE(reader.readAllStandardError().contains("locked"));
}
