// Changing the key of a file that holds data, in a real encrypted file.

#include "tests/lumbra/sqlite/Fixtures.h"
#include "tests/support/files/TestFiles.h"

#include <QFile>

#include <atomic>
#include <thread>

namespace {

constexpr int RowCount = 3000;

/// The rows of a file that opens whole with the key; -1 for any other.
int RowsWith(const QString& fileName, const QByteArray& key)
{
    TDLSQLiteDatabaseExt database;
    database.SetSQLite3Driver(CipherDriver());
    database.SetFileName(fileName);
    database.SetEncryptionKeys("main", key);
    try {
        database.Open();
        return database.IntegrityCheck() == "ok\r\n" ? database.GetStringValue("select count(*) from t").toInt() : -1;
    } catch (const ESQLiteException&) {
        return -1;
    }
}

/// An open file with the key "old" and 3000 rows, and others attached: "same" got the key of the main database,
/// "own" has one of its own, and "plain" has none.
struct TSecrets : TTestDatabase {
    TSecrets()
        : TTestDatabase("pragma key = 'old'; pragma busy_timeout = 20;" + NumberedTable(RowCount), CipherDriver())
    {
        const std::pair<const char*, const char*> files[] = {{"same", ""}, {"own", "key 'own'"}, {"plain", "key ''"}};
        for (const auto& [name, key] : files) {
            EXPECT_TRUE(QFile(Path(name)).open(QIODevice::WriteOnly));
            (*this)->Execute(Format("attach '%s' as %s %s", Path(name), name, key));
            (*this)->Execute(Format("create table %s.t as select * from main.t", name));
        }
    }

    /// Another program's connection to one of the files.
    std::unique_ptr<TRawConnection> Other(const QString& script, const QString& name = "test.db",
                                          const QByteArray& key = "old") const
    {
        auto other =
            std::make_unique<TRawConnection>(*CipherDriver(), TOpenRequest{Path(name), SQLITE_OPEN_READWRITE, key});
        EXPECT_EQ(CipherDriver()->sqlite3_exec(other->Handle(), script.toUtf8().constData(), nullptr, nullptr, nullptr),
                  SQLITE_OK);
        return other;
    }
};

/// However the attempt ended, the connection goes on writing with the former keys.
void ExpectFormerKeys(TSecrets& db)
{
    const std::tuple<const char*, const char*, const char*> files[] = {
        {"main", "test.db", "old"}, {"same", "same", "old"}, {"own", "own", "own"}, {"plain", "plain", ""}};
    for (const auto& [schema, file, key] : files) {
        db->Execute(Format("insert into %s.t(name) values ('one more')", schema));
        EXPECT_EQ(db->GetEncryptionKeys(schema), key);
        EXPECT_EQ(RowsWith(db.Path(file), key), RowCount + 1) << schema;
    }
}

} // namespace

TEST(Keys, AreChangedInEachSchemaAndJournalMode)
{
    for (const char* mode : {"delete", "wal"}) {
        TSecrets db;
        for (const char* schema : {"main", "same", "own"}) {
            db->Execute(Format("pragma %s.journal_mode = %s; pragma %s.rekey = 'new'", schema, mode, schema));
            db->Execute(Format("insert into %s.t(name) values ('one more')", schema));
            EXPECT_EQ(db->GetEncryptionKeys(schema), "new");
        }
        for (const char* file : {"test.db", "same", "own"})
            EXPECT_EQ(RowsWith(db.Path(file), "new"), RowCount + 1) << file << ' ' << mode;
        EXPECT_EQ(RowsWith(db.Path("plain"), ""), RowCount);
    }
}

TEST(Keys, AreReadAsSQLiteReadsThem)
{
    TTestDatabase db(NumberedTable(3).prepend("pragma key = 'old';"), CipherDriver());
    const std::pair<const char*, const char*> cases[] = {{"pragma rekey = -5", "-5"},
                                                         {"pragma rekey = + 5", "5"},
                                                         {"pragma main . [rekey] == 'it''s'", "it's"},
                                                         {"/**/ pragma REKEY(\"a\"\"b\")", "a\"b"},
                                                         {"pragma rekey = on -- x", "on"},
                                                         {"pragma rekey = 0x1F", "0x1F"},
                                                         {"pragma hexrekey = '4142437'", "ABC"}};
    for (const auto& [sql, key] : cases) {
        db->Execute(sql);
        EXPECT_EQ(db->GetEncryptionKeys("main"), key) << sql;
        EXPECT_EQ(RowsWith(db.Path(), key), 3) << sql;
    }
}

TEST(Keys, OfAnEmptyFileHoldForAllThatItGets)
{
    for (const char* pragma : {"rekey", "key", "rekey = 'first'; pragma rekey"}) {
        TTestDatabase db(Format("pragma %s = 'secret';", QString(pragma)) + NumberedTable(3), CipherDriver());
        EXPECT_EQ(RowsWith(db.Path(), ""), -1) << pragma;
        EXPECT_EQ(RowsWith(db.Path(), "secret"), 3) << pragma;
    }
}

TEST(Keys, ThatCannotBeChangedStayInUse)
{
    for (const char* sql :
         {"pragma key = 'new'", "pragma main.key = 'new'", "pragma own.key = 'old'", "pragma plain.key = 'new'",
          "pragma plain.rekey = 'new'", "pragma rekey = ''", "explain pragma rekey = 'new'",
          "explain query plan pragma own.rekey = 'new'", "pragma rekey = my new one", "pragma rekey = 'new' 'er'",
          "pragma nowhere.rekey = 'new'", "pragma cipher_use_hmac = off", "pragma own.cipher_hmac_pgno = 'be'",
          "pragma rekey_cipher = 'aes-128-cbc'", "pragma kdf_iter = 1000"}) {
        SCOPED_TRACE(sql);
        TSecrets db;
        EXPECT_THROW(db->Execute(sql), ESQLiteException);
        EXPECT_FALSE(db->GetInTransaction());
        ExpectFormerKeys(db);
    }
    TSecrets db;
    EXPECT_THROW(db->SetEncryptionKeys("nowhere", "new"), ESQLiteException);
    db->TryPrepareSQL("pragma rekey = 'new'");
    ExpectFormerKeys(db);
}

TEST(Keys, AreNotChangedInATransaction)
{
    TSecrets db;
    db->Execute("begin; delete from t");
    EXPECT_THROW(db->Execute("pragma rekey = 'new'"), ESQLiteException);
    EXPECT_THROW(db->Execute("pragma key = 'new'"), ESQLiteException);
    db->Execute("pragma key = 'old'; rollback");
    ExpectFormerKeys(db);
}

TEST(Keys, AreNotChangedWhereNobodyElseCanLook)
{
    TSecrets db;
    db->Execute("pragma locking_mode = exclusive; update t set name = name");
    EXPECT_THROW(db->Execute("pragma rekey = 'new'"), ESQLiteException);
    db->Execute("pragma locking_mode = normal; select * from t; select * from same.t; select * from own.t;"
                "select * from plain.t");
    ExpectFormerKeys(db);
}

TEST(Keys, AreNotChangedWhileAnotherProgramIsInTheWay)
{
    for (const char* begin : {"begin immediate", "begin exclusive", "begin; select * from t"}) {
        SCOPED_TRACE(begin);
        for (const char* pragma : {"rekey", "own.rekey"}) {
            TSecrets db;
            const bool isOwn = QString(pragma).startsWith("own");
            auto other = isOwn ? db.Other(begin, "own", "own") : db.Other(begin);
            EXPECT_EQ(RaisedCode([&] { db->Execute(Format("pragma %s = 'new'", QString(pragma))); }), SQLITE_BUSY);
            other.reset();
            ExpectFormerKeys(db);
        }
    }
}

TEST(Keys, AreChangedAlsoWhenAnotherProgramTakesTheFileAtOnce)
{
    TSecrets db;
    db->Execute("pragma busy_timeout = 300");
    std::atomic stop = false;
    std::thread other([&] {
        const TRawConnection connection(*CipherDriver(), {db.Path(), SQLITE_OPEN_READWRITE, "new"});
        const auto run = [&](const char* sql) {
            return CipherDriver()->sqlite3_exec(connection.Handle(), sql, nullptr, nullptr, nullptr);
        };
        // Until the file has the new key, this only fails.
        while (!stop && run("begin exclusive") != SQLITE_OK) {
        }
        while (!stop)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    });
    EXPECT_NO_THROW(db->Execute("pragma rekey = 'new'"));
    stop = true;
    other.join();
    EXPECT_EQ(db->GetEncryptionKeys("main"), "new");
    db->Execute("insert into t(name) values ('one more')");
    EXPECT_EQ(RowsWith(db.Path(), "new"), RowCount + 1);
}

TEST(Keys, AreNotChangedOnAFullDisk)
{
    for (const char* mode : {"delete", "wal"}) {
        for (const int freeBytes : {35'000, 50'000}) {
            TSecrets db;
            db->Execute(Format("pragma journal_mode = %s", mode));
            // It is stored when the connection closes, and must not be with the new key.
            TOpenTable table(db, "t");
            table.Edit();
            table.FieldByName("name").SetAsString("typed");
            const THandledFailures refused;
            {
                const TFullDisk full(freeBytes);
                EXPECT_THROW(db->Execute("pragma rekey = 'new'"), ESQLiteException) << mode << freeBytes;
            }
            ExpectFormerKeys(db);
        }
    }
}

TEST(Keys, ThatAnAttachedFileKeepsCostTheOthersNothing)
{
    TSecrets db;
    db->Execute("create temp table kept(a)");
    {
        const TFullDisk full(35'000);
        EXPECT_THROW(db->Execute("pragma own.rekey = 'new'"), ESQLiteException);
    }
    EXPECT_TRUE(db->TableExists("temp.kept"));
    ExpectFormerKeys(db);
}

TEST(Keys, NobodyBelievesThatAPlainLibraryEncrypts)
{
    TTestDatabase db;
    EXPECT_RAISES(db->Execute("pragma rekey = 'key'"), ESQLiteException,
                  "Encryption is not supported by the SQLite library.");
    db->Execute("pragma rekey = ''; pragma key = 'key'; pragma cipher_use_hmac = off; create table t(a)");
    EXPECT_THAT(db.Shell("select count(*) from t"), ElementsAre("0"));
}
