#include "tests/support/sqlite/TestDatabase.h"

#include "lumbra/core/dataset/DateTimeFields.h"
#include "platform/rtl/StringList.h"

#include <QVersionNumber>

namespace {

TSQLite3Driver* Loaded(TSQLite3Driver* driver, const QString& library)
{
    Assert(driver->sqlite3drv_load_library(library), "Cannot load " + library);
    return driver;
}

void StartShell(QProcess& shell, const QString& fileName)
{
    // Newer shells let a script do no harm to a schema unless they are told to, which they confirm.
    shell.start("sqlite3", {"-batch", "-bail", "-cmd", ".timeout 20000", "-cmd", ".output /dev/null", "-cmd",
                            ".dbconfig defensive off", "-cmd", ".output", fileName});
    Assert(shell.waitForStarted(), "Cannot start the sqlite3 shell");
}

} // namespace

TSQLite3Driver* SystemDriver()
{
    return Loaded(SQLite3Drivers().SQLite3Driver(), "libsqlite3.so.0");
}

TSQLite3Driver* CipherDriver()
{
    static TSQLite3Driver driver;
    static const bool isDebian12 = !driver.sqlite3drv_load_library("libsqlcipher.so.1");
    Loaded(&driver, isDebian12 ? "libsqlcipher.so.0" : "libsqlcipher.so.1");
    // For the whole process. Deriving a key is meant to be slow, and takes seconds under the sanitizers.
    driver.sqlite3drv_can_execute("pragma cipher_default_kdf_iter = 10");
    return &driver;
}

bool IsCipherDriverOld()
{
    return QVersionNumber::fromString(CipherDriver()->sqlite3drv_libversion()) < QVersionNumber(3, 25);
}

QString SampleExtensionPath()
{
    return SAMPLE_EXTENSION;
}

QStringList RunShell(const QString& fileName, const QString& script)
{
    QProcess shell;
    StartShell(shell, fileName);
    shell.write(script.toUtf8() + "\n;");
    shell.closeWriteChannel();
    shell.waitForFinished(-1);
    EXPECT_EQ(shell.readAllStandardError(), QByteArray()) << script;
    return SplitLines(QString::fromUtf8(shell.readAllStandardOutput()));
}

TTestDatabase::TTestDatabase(const QString& script, TSQLite3Driver* driver)
{
    InstallDateTimeFields();
    FConnection.SetSQLite3Driver(driver);
    FConnection.SetFileName(FFolder.Write("test.db", {}));
    FConnection.SetAliasName("test");
    FConnection.Open();
    // No test pulls the plug, and waiting for the disk would be most of their time.
    FConnection.Execute("pragma synchronous = off");
    FConnection.Execute(script);
}

QStringList TTestDatabase::Rows(const QString& query)
{
    const TRecordSet result = FConnection.GetRecordSet(query);
    QStringList rows;
    for (const QStringList& values : result.GetRecs())
        rows.append(values.join(u'|'));
    return rows;
}

TOtherProgram::TOtherProgram(const QString& fileName, const QString& script)
{
    StartShell(FShell, fileName);
    Run(script);
}

TOtherProgram::~TOtherProgram()
{
    FShell.closeWriteChannel();
    FShell.waitForFinished(-1);
    EXPECT_EQ(FShell.readAllStandardError(), QByteArray());
}

void TOtherProgram::Start(const QString& script)
{
    FShell.write(script.toUtf8() + '\n');
    while (FShell.bytesToWrite() > 0 && FShell.waitForBytesWritten()) {
    }
}

void TOtherProgram::Run(const QString& script)
{
    Start(script + "\n;select 'finished';");
    QByteArray output;
    while (!output.endsWith("finished\n")) {
        if (!FShell.waitForReadyRead())
            FailAssertion("The shell has failed: " + QString::fromUtf8(FShell.readAllStandardError()));
        output += FShell.readAllStandardOutput();
    }
}
