#include "lumbra/shell/tools/repair/Repair.h"

#include "platform/rtl/Streams.h"
#include "tests/support/files/TestFiles.h"
#include "tests/support/sqlite/TestDatabase.h"

#include <QFileInfo>
#include <QRandomGenerator>

namespace {

using enum TRepairPlace;
using testing::Contains;
using testing::Not;

MATCHER_P(Begins, text, "")
{
    return arg.startsWith(text);
}

/// 4000 rows with every kind of value; some are too long for their page.
QString Rows(const QString& rowID)
{
    return QString(R"(with recursive n(i) as (select 1 union all select i + 1 from n where i < 4000)
        insert into t(rowid, a, b) select %1,
            case i % 6 when 0 then i when 1 then i / 7.0 when 2 then '2020-01-0' || i when 3 then randomblob(i % 5)
                       when 4 then cast(x'ff00e9' as text) end,
            case when i % 500 = 0 then randomblob(9000) else 'word' || i || hex(zeroblob(20)) end from n;)")
        .arg(rowID);
}

class Repair : public testing::Test {
protected:
    /// With another key or library, set Options first.
    void Make(const QString& script)
    {
        TRawFile file(Folder.Write("a.db", {}), Options);
        file.Check(Options.Driver->sqlite3_exec(file.Handle(), script.toUtf8().constData(), nullptr, nullptr, nullptr));
    }

    void Run(TRepairPlace place, const QString& source = "a.db")
    {
        Log.clear();
        TSQLiteRepair repair;
        repair.PreserveRowID = true;
        repair.Callback = [this](const QString& line) {
            Log.append(line);
            OnLine(line);
        };
        repair.SQLiteRepair(Options, Folder.Path(source), Folder.Path("new.db"), place);
    }

    /// Counted from 1.
    void Destroy(const QList<int>& pages)
    {
        const int pageSize = TRawFile(File, Options).Value("pragma page_size").toInt();
        QByteArray bytes = ReadFileBytes(File);
        for (const int page : pages)
            bytes.replace((page - 1) * pageSize, pageSize, QByteArray(pageSize, '\xEE'));
        WriteFileBytes(File, bytes);
    }

    QList<int> LeavesOf(const QString& table)
    {
        QList<int> pages;
        for (const QString& page : RunShell(File, "select pageno from dbstat where pagetype = 'leaf' and name = '" +
                                                      table + "' order by path;"))
            pages.append(page.toInt());
        return pages;
    }

    /// Those that the library can fetch one by one, with the type and the bytes of each value.
    QByteArrayList Fetch(const QString& fileName, const QList<QByteArrayList>& rowIDs)
    {
        TRawFile file(fileName, Options);
        TRawStatement query(file,
                            "select rowid, typeof(a), quote(a), hex(a), typeof(b), hex(b) from t where rowid = ?");
        QByteArrayList rows;
        for (const QByteArrayList& rowID : rowIDs) {
            query.Bind(1, rowID[0].toLongLong());
            if (query.Step() == SQLITE_ROW)
                rows.append(query.Texts().join('|'));
            query.Reset();
        }
        return rows;
    }

    TTempFolder Folder;
    QString File = Folder.Path("a.db");
    TRawFileOptions Options{SystemDriver()};
    QStringList Log;
    std::function<void(const QString&)> OnLine = [](const QString&) {};
};

TEST_F(Repair, SavesEveryRowThatCanStillBeFetchedAndKeepsTheOriginal)
{
    const struct {
        const char* Name;
        QString Setup, RowID;
        TRepairPlace Place;
        QByteArray Key = {};
    } cases[] = {{"new file", "", "i", NewFile},
                 {"WAL", "pragma journal_mode = wal;", "i", InPlace},
                 {"UTF-16", "pragma encoding = 'UTF-16be';", "i - 2000", InPlace},
                 {"sparse ids", "", "1700000000000 + i * 1000", NewFile},
                 {"encrypted", "", "i", InPlace, "secret"}};
    QRandomGenerator random(7);
    for (const auto& [name, setup, rowID, place, key] : cases) {
        SCOPED_TRACE(name);
        Options = {key.isEmpty() ? SystemDriver() : CipherDriver(), key};
        Make(setup + "create table t(a date, b); " + Rows(rowID));
        const QList<QByteArrayList> rowIDs = TRawFile(File, Options).Query("select rowid from t");
        QList<int> pages = key.isEmpty() ? LeavesOf("t") : QList<int>{20, 21, 23, 90, 140, 141, 142, 200};
        if (key.isEmpty())
            pages.removeIf([&, last = pages.back()](int page) { return page != last && random.bounded(4) > 0; });
        Destroy(pages);
        const QByteArrayList readable = Fetch(File, rowIDs);
        const QByteArray damaged = ReadFileBytes(File);
        ASSERT_TRUE(readable.size() > 1000 && readable.size() < rowIDs.size()) << readable.size();

        Run(place);

        const QString result = place == InPlace ? File : Folder.Path("new.db");
        const QByteArrayList saved = Fetch(result, rowIDs);
        EXPECT_EQ(saved.size(), readable.size());
        EXPECT_TRUE(saved == readable);
        EXPECT_EQ(TRawFile(result, Options).Value("pragma integrity_check"), "ok");
        EXPECT_TRUE(ReadFileBytes(place == InPlace ? File + ".bak" : File) == damaged);
        EXPECT_THAT(Log, Contains(Begins("Lost the rows between row id")));
        EXPECT_THAT(Log, Not(Contains("Repair successful!")));
        for (const QString& file : FilesBelow(Folder.Path()))
            QFile::remove(Folder.Path(file));
    }
}

TEST_F(Repair, ASoundFileIsReplacedByItsEqualBehindItsLink)
{
    Make(R"(pragma page_size = 1024; pragma auto_vacuum = 2; pragma journal_mode = wal;
            pragma user_version = 7; pragma application_id = -9;
            create table t(id integer primary key autoincrement, a, twice as (a * 2), half as (a / 2) stored);
            create table audit(rowid, a); create table k(a collate nocase, b, primary key(a desc, b)) without rowid;
            create index i on t(a); create view v as select * from t;
            create trigger g after insert on t begin insert into audit values ('x', new.a); end;
            insert into t(a) values (1), (2), (3); delete from t where id = 3; insert into k values ('a', 1), ('B', 2);
            create virtual table f using fts5(a, content=''); insert into f(rowid, a) values (5, 'needle');
            create virtual table r using rtree(id, x, y); insert into r values (1, 2, 3); vacuum;)");
    const QString everything = R"(.dump
        pragma page_size; pragma auto_vacuum; pragma journal_mode; pragma user_version; pragma application_id;
        select rowid from f where f match 'needle'; select * from r;)";
    QStringList before = RunShell(File, everything);
    QFile::setPermissions(File, PrivateToGroup);
    const QFile::Permissions permissions = QFile::permissions(File);
    QFile::link(File, Folder.Path("link.db"));
    Folder.Write("a.db.repaired", "somebody's");

    Run(InPlace, "link.db");

    EXPECT_EQ(Log.back(), "Repair successful!") << Log.join(u'\n');
    EXPECT_THAT(RunShell(File, everything), testing::UnorderedElementsAreArray(before));
    EXPECT_EQ(FilesBelow(Folder.Path()), QStringList({"a.db", "a.db.repaired", "link.db"}));
    EXPECT_TRUE(QFileInfo(Folder.Path("link.db")).isSymLink());
    EXPECT_EQ(QFile::permissions(File), permissions);
}

TEST_F(Repair, RebuildsFullTextTablesAndReadsKeyedOnesFromBothEnds)
{
    Make("create table t(a, b);" + Rows("i") + R"(
        create virtual table f using fts5(b); insert into f select b || ' all' from t where typeof(b) = 'text';
        create virtual table bare using fts5(b, content=''); insert into bare select b from f;
        create table k(id primary key, b) without rowid; insert into k select rowid, b from f; vacuum;)");
    Destroy({LeavesOf("f_data")[2], LeavesOf("bare_data")[2], LeavesOf("k")[20]});

    Run(NewFile);

    EXPECT_EQ(RunShell(Folder.Path("new.db"), R"(select count(*) from f where f match 'all';
                                                 select min(id), max(id), count(*) between 3800 and 3990 from k;)"),
              QStringList({"3992", "1|3992|1"}));
    EXPECT_THAT(Log, Contains(Begins("Virtual table bare is still damaged")));
    EXPECT_THAT(Log, Contains(Begins("Lost the rows between the first")));
}

TEST_F(Repair, AFullTextIndexForgetsTheRowsThatItsContentTableLost)
{
    Make("create table t(a, b);" + Rows("i") + R"(update t set b = 'all ' || hex(zeroblob(20));
        create virtual table f using fts5(b, content = 't'); insert into f(f) values ('rebuild');)");
    Destroy({LeavesOf("t")[5]});

    Run(NewFile);

    EXPECT_EQ(RunShell(Folder.Path("new.db"), "select count(b) = (select count(*) from t) from f where f match 'all';"),
              QStringList{"1"});
}

TEST_F(Repair, RowsThatVanishWithoutAReadErrorKeepTheOriginal)
{
    Make("pragma page_size = 4096; create table t(a, b); create index i on t(a);" + Rows("i"));
    Destroy({LeavesOf("i")[1]});
    Run(InPlace);
    EXPECT_EQ(Log.back(), "Repair successful!") << "an index holds nothing of its own";

    constexpr int CellCountOffset = 3;
    QByteArray bytes = ReadFileBytes(File);
    bytes.replace((LeavesOf("t")[3] - 1) * 4096 + CellCountOffset, 2, QByteArray("\0\1", 2));
    WriteFileBytes(File, bytes);

    Run(InPlace);

    EXPECT_THAT(Log, Contains(Begins("The old file may hold rows")));
    EXPECT_TRUE(ReadFileBytes(File + ".bak") == bytes);
}

TEST_F(Repair, NoDamageThatSQLiteNamesIsCalledASuccess)
{
    constexpr int PageSize = 4096;
    constexpr int PointerOfSecondCell = 3 * PageSize + 10;
    const QString script = "create table t(id integer primary key, a); with recursive n(i) as (select 1 union all "
                           "select i + 1 from n where i < 300) insert into t select i, 'row ' || i from n; "
                           "create table u as select a, 0.5 as b from t;";
    Make(script);
    const QByteArray sound = ReadFileBytes(File);
    QRandomGenerator random(36);
    int named = 0;
    for (int damage = 0; damage < 100; ++damage) {
        for (const QString& file : FilesBelow(Folder.Path()))
            QFile::remove(Folder.Path(file));
        const int offset = damage == 0 ? PointerOfSecondCell : random.bounded(PageSize, int(sound.size()) - 2);
        const char spot[] = {char(random.bounded(256)), char(random.bounded(256))};
        QByteArray damaged = sound;
        damaged.replace(offset, 2, damage == 0 ? QByteArray("\x00\x17", 2) : QByteArray(spot, 2));
        WriteFileBytes(File, damaged);
        const QString finding = TRawFile(File, Options).Value("pragma quick_check");
        if (finding == "ok")
            continue;
        ++named;
        const TRepairPlace place = damage % 4 > 0 ? InPlace : NewFile;
        Run(place);
        EXPECT_TRUE(ReadFileBytes(place == InPlace ? File + ".bak" : File) == damaged) << offset << ' ' << finding;
        EXPECT_THAT(Log, Not(Contains("Repair successful!"))) << offset << ' ' << finding;
    }
    EXPECT_GT(named, 20);
}

TEST_F(Repair, AFormerResultStaysUntilABetterOneIsThere)
{
    Make("create table t(a); insert into t values (1)");
    Run(NewFile);
    const QString result = Folder.Path("new.db");
    {
        const TOtherProgram other(File, "begin exclusive;");
        EXPECT_THROW(Run(NewFile), Exception);
    }
    const QByteArray source = ReadFileBytes(File);
    WriteFileBytes(File, {});
    EXPECT_THROW(Run(NewFile), Exception);
    WriteFileBytes(File, source);
    EXPECT_EQ(RunShell(result, "select a from t;"), QStringList{"1"});

    RunShell(File, "update t set a = 2;");
    Run(NewFile);
    EXPECT_EQ(RunShell(result, "select a from t;"), QStringList{"2"});
    EXPECT_EQ(FilesBelow(Folder.Path()), QStringList({"a.db", "new.db"}));

    Destroy({LeavesOf("t")[0]});
    Run(NewFile);
    EXPECT_EQ(RunShell(result, "select a from t;"), QStringList());
    EXPECT_EQ(RunShell(result + ".bak", "select a from t;"), QStringList{"2"});
}

TEST_F(Repair, WhatTheNewFileRefusesIsLoggedAndKeepsTheOriginal)
{
    Make("create table t(a, b); insert into t values (1, 1), (null, 2), (3, 1); create index i on t(b)");
    RunShell(File, R"(.dbconfig defensive off
        pragma writable_schema = on;
        update sqlite_master set sql = 'create table t(a not null on conflict ignore, b)' where name = 't';
        update sqlite_master set sql = 'create unique index i on t(b)' where name = 'i';)");

    Run(InPlace);

    EXPECT_THAT(Log, Contains("Skipped record 2: NOT NULL constraint failed: t.a"));
    EXPECT_THAT(Log, Contains("Records copied: 2, skipped: 1"));
    EXPECT_THAT(Log, Contains(Begins("Could not copy index i")));
    EXPECT_THAT(Log, Contains("The old database has been kept as " + File + ".bak"));
}

TEST_F(Repair, AFileThatAnotherProgramHasOpenIsNotRenamed)
{
    Make("pragma journal_mode = wal; create table t(a)");
    TOtherProgram other(File, "insert into t values (1);");

    Run(InPlace);

    EXPECT_EQ(Log.back(), "The repaired database has been saved to " + File + ".repaired");
    other.Run("insert into t values (2);");
    EXPECT_EQ(RunShell(File, "select count(*) from t;"), QStringList{"2"});
    EXPECT_EQ(RunShell(File + ".repaired", "select a from t;"), QStringList{"1"});
}

TEST_F(Repair, AFormerResultThatAnotherProgramHasOpenIsNotReplaced)
{
    Make("pragma journal_mode = wal; create table t(a); insert into t values (1)");
    Run(NewFile);
    const QString result = Folder.Path("new.db");
    {
        TOtherProgram other(result, "insert into t values (2);");
        Run(NewFile);
        EXPECT_EQ(Log.back(), "The repaired database has been saved to " + result + ".repaired");
        other.Run("insert into t values (3);");
    }
    EXPECT_EQ(RunShell(result, "select a from t;"), QStringList({"1", "2", "3"}));

    // What cannot be locked at all is replaced, as the user has agreed.
    for (const QByteArray& unfit : {QByteArray("no database"), ReadFileBytes(result).chopped(4096)}) {
        WriteFileBytes(result, unfit);
        Run(NewFile);
        EXPECT_EQ(RunShell(result, "select a from t;"), QStringList{"1"});
    }
}

TEST_F(Repair, WhoeverOpensTheNewFileAtOnceKeepsWhatHeWrites)
{
    Options = {CipherDriver()};
    Make("pragma journal_mode = wal; create table t(a); insert into t values (1)");
    Run(NewFile);
    for (const TRepairPlace place : {InPlace, NewFile}) {
        const QString result = place == InPlace ? File : Folder.Path("new.db");
        std::optional<TOtherProgram> other;
        OnLine = [&](const QString& line) {
            if (line.startsWith("Deleting old database"))
                other.emplace(result, "insert into t values (2);");
        };
        Run(place);
        ASSERT_TRUE(other);
        EXPECT_EQ(RunShell(result, "select a from t;"), QStringList({"1", "2"}));
        other.reset();
        RunShell(File, "delete from t where a = 2;");
    }
}

TEST_F(Repair, AFullDiskLeavesTheOriginalAsItWas)
{
    Make("pragma journal_mode = wal; create table t(a, b);" + Rows("i") +
         "insert into t values (1, randomblob(5000000));");
    const QByteArray before = ReadFileBytes(File);
    {
        const TFullDisk disk(100'000);
        EXPECT_THROW(Run(InPlace), Exception);
    }
    EXPECT_EQ(FilesBelow(Folder.Path()), QStringList{"a.db"});
    EXPECT_TRUE(ReadFileBytes(File) == before);
}

} // namespace
