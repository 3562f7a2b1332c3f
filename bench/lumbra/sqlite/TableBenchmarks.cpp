// A table of a million rows and ten columns: the dataset against the bare library.

#include "bench/support/Comparison.h"
#include "lumbra/core/dataset/DateTimeFields.h"
#include "lumbra/sqlite/DatabaseExt.h"
#include "lumbra/sqlite/dataset/Table.h"
#include "platform/rtl/Format.h"

#include <QCoreApplication>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include <sys/resource.h>

#include <cstdio>

namespace {

constexpr int WindowRows = 512;
/// Opening takes too little time to be measured once.
constexpr int Openings = 100;
const QString Filter = "[quantity] = 7 and [price] > 90";

/// What the least program would do: statements on a connection of its own, every value fetched and dropped.
class TBareLibrary {
public:
    TBareLibrary(const TSQLite3Driver& driver, const QString& fileName)
        : FDriver(driver), FConnection(driver, {fileName, SQLITE_OPEN_READWRITE})
    {}

    void Read(const QString& sql) const
    {
        const TStatement statement = Prepare(sql);
        while (Step(statement)) {
            for (int column = FDriver.sqlite3_column_count(statement.get()) - 1; column >= 0; --column) {
                if (FDriver.sqlite3_column_type(statement.get(), column) == SQLITE_TEXT)
                    KeepResult(FDriver.sqlite3_column_text16(statement.get(), column));
                else
                    KeepResult(FDriver.sqlite3_column_double(statement.get(), column));
            }
        }
    }

    void Edit(qint64 rows) const
    {
        Read("savepoint edits");
        const TStatement update = Prepare("update t set quantity = quantity + 1 where rowid = ?");
        for (qint64 row = 1; row <= rows; ++row) {
            FDriver.sqlite3_bind_int64(update.get(), 1, row);
            Step(update);
            FDriver.sqlite3_reset(update.get());
        }
        Read("release edits");
    }

    void Backup(const QString& fileName) const
    {
        constexpr int AllPages = -1;
        const TRawConnection copy(FDriver, {fileName, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE});
        sqlite3_backup* backup = FDriver.sqlite3_backup_init(copy.Handle(), "main", FConnection.Handle(), "main");
        FDriver.sqlite3_backup_step(backup, AllPages);
        Check(FDriver.sqlite3_backup_finish(backup));
    }

private:
    using TStatement = std::unique_ptr<sqlite3_stmt, decltype(TSQLite3EntryPoints::sqlite3_finalize)>;

    TStatement Prepare(const QString& sql) const
    {
        sqlite3_stmt* statement = nullptr;
        Check(FDriver.sqlite3_prepare_v2(FConnection.Handle(), sql.toUtf8().constData(), -1, &statement, nullptr));
        return {statement, FDriver.sqlite3_finalize};
    }

    bool Step(const TStatement& statement) const { return Check(FDriver.sqlite3_step(statement.get())) == SQLITE_ROW; }

    int Check(int result) const
    {
        FDriver.sqlite3drv_check_error_msg(FConnection.Handle(), result);
        return result;
    }

    const TSQLite3Driver& FDriver;
    TRawConnection FConnection;
};

void FillTable(TDLSQLiteDatabase& database, qint64 rows)
{
    database.Execute(R"(
        create table t(id integer primary key, name text, city varchar(30), note text, quantity int, price float,
                       total money, created datetime, active boolean, parent int);
        with recursive n(i) as (select 1 union all select i + 1 from n where i < ?)
        insert into t select i, 'Name ' || i, 'City ' || (i % 500), hex(randomblob(16)), i % 100, i % 997 / 10.0,
                             i * 0.01, datetime(1600000000 + i, 'unixepoch'), i % 2, i / 10 from n)",
                     {rows});
}

void Walk(TDataSet& rows)
{
    for (; !rows.Eof(); rows.Next())
        KeepResult(rows.GetActiveRecord());
}

void Edit(TDLTable& table, qint64 rows)
{
    table.GetDatabase()->Execute("savepoint edits");
    TField& quantity = table.FieldByName("quantity");
    for (qint64 row = 0; row < rows; ++row, table.Next()) {
        table.Edit();
        quantity.SetAsLargeInt(quantity.GetAsLargeInt() - 1);
        table.Post();
    }
    table.GetDatabase()->Execute("release edits");
}

long PeakKilobytes()
{
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss;
}

void CompareReading(TDLTable& table, const TBareLibrary& bare)
{
    const auto close = [&] { table.Close(); };
    Compare({"sqlite: open and show the first window, 100 times",
             [&] {
                 for (int round = 0; round < Openings; ++round, table.Close())
                     table.Open();
             },
             [&] {
                 for (int round = 0; round < Openings; ++round)
                     bare.Read(Format("select rowid, * from t limit %d", WindowRows));
             }});

    const long peakBefore = PeakKilobytes();
    Compare({"sqlite: walk to the end",
             [&] {
                 table.Open();
                 Walk(table);
             },
             [&] { bare.Read("select rowid, * from t"); }, close});
    std::fprintf(stderr, "sqlite: walking raised the peak of memory by %ld KB\n", PeakKilobytes() - peakBefore);

    Compare({"sqlite: jump to the last row",
             [&] {
                 table.Open();
                 table.Last();
             },
             [&] {
                 bare.Read("select count(*) from t");
                 bare.Read(Format("select rowid, * from t order by rowid desc limit %d", WindowRows));
             },
             close});

    table.Close();
    table.SetFilter(Filter);
    table.SetFiltered(true);
    Compare({"sqlite: filter that SQLite runs",
             [&] {
                 table.Open();
                 Walk(table);
             },
             [&] { bare.Read("select rowid, * from t where " + Filter); }, close});
    table.Close();
    table.SetFiltered(false);
}

void CompareWriting(TDLTable& table, const TBareLibrary& bare, const QString& copy)
{
    TDLSQLiteDatabase& database = *table.GetDatabase();
    const qint64 edits = ScaledSize(10'000);
    Compare({"sqlite: post 10,000 edits in a savepoint",
             [&] {
                 table.Open();
                 Edit(table, edits);
                 table.Close();
             },
             [&] { bare.Edit(edits); }});

    const auto backup = [&] { Assert(database.Backup(copy, {}) == SQLITE_OK); };
    const auto removeCopy = [&] { QFile::remove(copy); };
    Compare({"sqlite: backup against the library's in one step", backup, [&] { bare.Backup(copy); }, removeCopy});
    // That copies within the kernel, takes no lock and does not wait for the disk.
    Compare({"sqlite: backup against cp", backup,
             [&] {
                 Assert(QProcess::execute("cp", {"--reflink=never", database.GetFileName(), copy}) == 0);
             },
             removeCopy});
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    InstallDateTimeFields();
    const QTemporaryDir folder;
    TSQLite3Driver driver;
    Assert(driver.sqlite3drv_load_library("libsqlite3.so.0"), "Cannot load SQLite");

    TDLSQLiteDatabaseExt database;
    database.SetSQLite3Driver(&driver);
    database.SetFileName(folder.filePath("large.db"));
    database.CreateDatabase(0, 4096, "UTF-8", {});
    FillTable(database, ScaledSize(1'000'000));

    const TBareLibrary bare(driver, database.GetFileName());
    TDLTable table;
    table.SetDatabase(&database);
    table.SetTableName("t");
    CompareReading(table, bare);
    CompareWriting(table, bare, folder.filePath("copy.db"));
}
