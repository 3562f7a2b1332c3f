#pragma once

#include "lumbra/sqlite/DatabaseExt.h"
#include "tests/support/Testing.h"

#include <QProcess>

/// The program's shared driver with the system's SQLite loaded.
TSQLite3Driver* SystemDriver();
/// A driver of its own with SQLCipher, which encrypts but, on Debian 12, is as old as SQLite 3.15.
TSQLite3Driver* CipherDriver();
/// Whether its ALTER TABLE renames no column yet, and a table only in some of what names it.
bool IsCipherDriverOld();
/// A library whose entry point "sample_init" adds the SQL function answer().
QString SampleExtensionPath();

/// Runs a script with the sqlite3 shell, another process that shares no code with ours, and answers the lines
/// of its output; the values of a row are joined by "|". It waits for locks. A failure fails the test.
QStringList RunShell(const QString& fileName, const QString& script);

/// An open connection to a new file in a temporary folder:
///
///     TTestDatabase db("create table t(a); insert into t values (1)");
///     db->Execute("update t set a = 2");
///     EXPECT_EQ(db.Shell("select a from t"), QStringList{"2"});
class TTestDatabase {
public:
    explicit TTestDatabase(const QString& script = {}, TSQLite3Driver* driver = SystemDriver());

    TDLSQLiteDatabaseExt* operator->() { return &FConnection; }
    TDLSQLiteDatabaseExt* Get() { return &FConnection; }
    /// The database's file, or another one beside it.
    QString Path(const QString& name = "test.db") const { return FFolder.Path(name); }

    /// Through the connection, so it sees what is not committed. The values of a row are joined by "|".
    QStringList Rows(const QString& query);
    QStringList Shell(const QString& script) const { return RunShell(Path(), script); }

private:
    TTempFolder FFolder;
    TDLSQLiteDatabaseExt FConnection;
};

/// Another program in the middle of its work on a file: the shell, which has run the script and stays.
class TOtherProgram {
public:
    TOtherProgram(const QString& fileName, const QString& script);
    ~TOtherProgram();

    /// Returns when the shell has run it.
    void Run(const QString& script);
    /// Returns at once.
    void Start(const QString& script);

private:
    QProcess FShell;
};
