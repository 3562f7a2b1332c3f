#include "platform/firebird/Backups.h"
#include "platform/rtl/Streams.h"
#include "tests/support/Testing.h"
#include "tests/support/firebird/TestFirebird.h"

#include <QBuffer>

using testing::HasSubstr;

namespace {

class FirebirdServices : public testing::Test {
protected:
    FirebirdServices() { AddRows(3000); }

    void AddRows(int count)
    {
        const auto database = Firebird.Connect(Path);
        database->ExecSQL("recreate table T (ID integer, NAME varchar(400))");
        database->ExecSQL("execute block (N integer = :COUNT) as begin while (N > 0) do begin "
                          "insert into T values (:N, rpad('ç', 400, uuid_to_char(gen_uuid()))); N = N - 1; end end",
                          {{"COUNT", count}});
    }

    QByteArray Backup(const TFirebirdServices::TBytesEvent& onProgress = {})
    {
        QBuffer target;
        target.open(QIODevice::WriteOnly);
        Services.Backup(Path, target, onProgress);
        return target.data();
    }

    void Restore(QByteArray backup, const QString& path, const TFirebirdServices::TLineEvent& onLine = {})
    {
        QBuffer source(&backup);
        source.open(QIODevice::ReadOnly);
        Services.Restore(source, path, onLine);
    }

    TTestFirebird Firebird;
    TFirebirdServices Services{Firebird.Server()};
    QString Path = Firebird.Create(TTestDatabase::Empty, "Loja São João.FDB");
    QString NewPath = Firebird.Path("NEW.FDB");
};

TEST_F(FirebirdServices, ABackupRestoresToTheSameRows)
{
    EXPECT_THAT(Services.ServerVersion().toStdString(), HasSubstr("Firebird 3"));
    qint64 reported = 0;
    const QByteArray backup = Backup([&](qint64 bytes) { reported = bytes; });
    EXPECT_EQ(reported, backup.size());

    QStringList lines;
    Restore(backup, NewPath, [&](const QString& line) { lines << line; });
    EXPECT_EQ(Firebird.Dump(NewPath).size(), 3001);
    EXPECT_TRUE(Firebird.Dump(NewPath) == Firebird.Dump(Path));
    EXPECT_EQ(lines.filter("3000 records restored").size(), 1);
}

TEST_F(FirebirdServices, AFailedRestoreLeavesNoDatabase)
{
    const QByteArray backup = Backup();
    const auto garbledFrom = [&](qsizetype start) { return backup.first(start).leftJustified(backup.size(), 'x'); };
    for (const QByteArray& damaged : {backup.first(backup.size() / 2), garbledFrom(300), garbledFrom(backup.size() / 2),
                                      QByteArray(), QByteArray("not a backup at all")}) {
        EXPECT_THROW(Restore(damaged, NewPath), EFirebirdError) << damaged.size();
        EXPECT_FALSE(QFile::exists(NewPath)) << damaged.size();
    }

    const auto cancel = [](const QString& line) {
        if (line.contains("restoring data"))
            throw EAbort();
    };
    EXPECT_RAISES(Restore(backup, NewPath, cancel), Exception, "Operation aborted");
    EXPECT_FALSE(QFile::exists(NewPath));
}

TEST_F(FirebirdServices, ARestoreThatLacksIndexesSaysWhichAndLeavesTheDatabaseOpen)
{
    RunScript(*Firebird.Connect(Path), "create table CLIENTE (NOME varchar(20) not null primary key);"
                                       "create table VENDA (CLIENTE varchar(20) references CLIENTE);"
                                       "create table PRODUTO (EAN varchar(20), NOME varchar(20));"
                                       "create unique index UM_EAN on PRODUTO (EAN);"
                                       "create unique index UM_NOME on PRODUTO computed by (upper(NOME));"
                                       "insert into CLIENTE values ('João-01');"
                                       "insert into VENDA values ('João-01');"
                                       "insert into PRODUTO values ('7891-01', 'Saia-01');"
                                       "insert into PRODUTO values ('7891-02', 'Saia-02')");
    DamageValue(Path, "Jo\xE3o-01", "Jo\xE3o-03");
    DamageValue(Path, "7891-02", "7891-01");
    DamageValue(Path, "Saia-02", "SAIA-01");

    const QString message = RaisedMessage<EIndexesMissing>([&] { Restore(Backup(), NewPath); });
    for (const char* part : {"cannot commit index RDB$FOREIGN", "'João-01'", "cannot commit index UM_EAN", "'7891-01'",
                             "cannot commit index UM_NOME", "'SAIA-01'"})
        EXPECT_TRUE(message.contains(QString(part))) << part << " is not in " << message;
    const auto client = Firebird.Connect(NewPath);
    EXPECT_TRUE(Firebird.Dump(NewPath) == Firebird.Dump(Path));

    const auto hide = [this](const QString& line) {
        if (line.contains("not online"))
            QFile::rename(Firebird.Path("OTHER.FDB"), Firebird.Path("HIDDEN.FDB"));
    };
    const auto restoreAndHide = [&] { Restore(Backup(), Firebird.Path("OTHER.FDB"), hide); };
    EXPECT_TRUE(RaisedMessage<EIndexesMissing>(restoreAndHide).contains("Cannot reopen"));
}

TEST_F(FirebirdServices, ARestoreNeverTouchesAnExistingDatabase)
{
    const QString other = Firebird.Create(TTestDatabase::Merrant);
    const QStringList before = Firebird.Dump(other);
    EXPECT_THROW(Restore(Backup(), other), EFirebirdError);
    EXPECT_EQ(Firebird.Dump(other), before);
}

TEST_F(FirebirdServices, ADamagedPageEndsTheBackupInAnError)
{
    constexpr qsizetype pageSize = 8192;
    QByteArray file = ReadFileBytes(Path);
    const qsizetype page = file.lastIndexOf("\xE7") / pageSize - 20;
    file.replace(page * pageSize, pageSize, QByteArray(pageSize, '\0'));
    Path = Firebird.Path("DAMAGED.FDB");
    WriteFileBytes(Path, file);
    EXPECT_THROW(Backup(), EFirebirdError);
}

TEST_F(FirebirdServices, ABackupThatCannotBeCompletedRaises)
{
    QFile fullDisk("/dev/full");
    OpenFile(fullDisk, QIODevice::WriteOnly);
    EXPECT_THROW(Services.Backup(Path, fullDisk), EStreamError);
    EXPECT_THROW(Services.Backup(NewPath, fullDisk), EFirebirdError);
    EXPECT_THROW(Backup([&](qint64) { Firebird.Kill(); }), EFirebirdError);
}

TEST_F(FirebirdServices, ADatabaseIsReplacedOnlyWhenNobodyIsConnected)
{
    const QString replacement = Firebird.Create(TTestDatabase::Merrant);
    const QStringList newRows = Firebird.Dump(replacement);
    {
        const auto user = Firebird.Connect(Path);
        EXPECT_THROW(Services.ReplaceDatabase(Path, replacement), EFirebirdError);
        EXPECT_EQ(user->ExecSQL("insert into T (ID) values (0)"), 1);
    }
    EXPECT_THROW(Services.ReplaceDatabase(Path, Firebird.Path("MISSING.FDB")), EFirebirdError);
    EXPECT_EQ(Firebird.Dump(Path).size(), 3002);

    Services.ReplaceDatabase(Path, replacement);
    EXPECT_EQ(Firebird.Dump(Path), newRows);
}

} // namespace
