// A table of a million rows and ten columns: the dataset against the bare library.

#include "bench/support/Comparison.h"
#include "lumbra/core/dataset/DateTimeFields.h"
#include "lumbra/sqlite/DatabaseExt.h"
#include "lumbra/sqlite/dataset/Table.h"
#include "platform/data/DataSetTableModel.h"
#include "platform/rtl/Format.h"

#include <QCoreApplication>
#include <QFile>
#include <QRandomGenerator>
#include <QTemporaryDir>

#include <sys/resource.h>

#include <cstdio>

namespace {

constexpr int WindowRows = 512;
/// Opening takes too little time to be measured once.
constexpr int Openings = 100;
const QString Filter = "[quantity] = 7 and [price] > 90";
const QString DateFilter = "([created] >= '2020-09-14') and ([created] < '2020-09-15')";
const QString Order = "order by note";

/// What the least program would do: statements on a connection of its own, every value fetched and dropped.
class TBareLibrary {
public:
    TBareLibrary(const TSQLite3Driver& driver, const QString& fileName)
        : FDriver(driver), FConnection(driver, {fileName, SQLITE_OPEN_READWRITE})
    {}

    void Read(const QString& sql, qint64 rows = std::numeric_limits<qint64>::max()) const
    {
        const TStatement statement = Prepare(sql);
        while (rows-- > 0 && Step(statement)) {
            for (int column = FDriver.sqlite3_column_count(statement.get()) - 1; column >= 0; --column)
                ReadValue(statement.get(), column);
        }
    }

    void Run(const QByteArray& script) const
    {
        Check(FDriver.sqlite3_exec(FConnection.Handle(), script.constData(), nullptr, nullptr, nullptr));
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

    void ReadValue(sqlite3_stmt* statement, int column) const
    {
        switch (FDriver.sqlite3_column_type(statement, column)) {
        case SQLITE_INTEGER: return KeepResult(FDriver.sqlite3_column_int64(statement, column));
        case SQLITE_FLOAT: return KeepResult(FDriver.sqlite3_column_double(statement, column));
        case SQLITE_TEXT: return KeepResult(FDriver.sqlite3_column_text(statement, column));
        case SQLITE_BLOB: return KeepResult(FDriver.sqlite3_column_blob(statement, column));
        }
    }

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
                       total money, created datetime, active boolean, token blob);
        with recursive n(i) as (select 1 union all select i + 1 from n where i < ?)
        insert into t select i, 'Name ' || i, 'City ' || (i % 500), hex(randomblob(16)), i % 100, i % 997 / 10.0,
                             i * 0.01, datetime(1600000000 + i, 'unixepoch'), i % 2, randomblob(24) from n)",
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
    table.SetFilter(DateFilter);
    Compare({"sqlite: filter on a date",
             [&] {
                 table.Open();
                 Walk(table);
             },
             [&] { bare.Read("select rowid, * from t where " + DateFilter); }, close});
    table.Close();
    table.SetFiltered(false);
}

/// An open table behind a model, used as a grid would.
class TGrid {
public:
    TGrid(TDLSQLiteDatabase& database, const QString& tableName, const QString& order = {})
    {
        FTable.SetDatabase(&database);
        FTable.SetTableName(tableName);
        FTable.Open();
        FTable.SetOrderClause(order);
        FTable.Last();
        FSource.SetDataSet(&FTable);
        FModel.SetDataSource(&FSource);
        FRowCount = FModel.rowCount();
    }

    void JumpAtRandom()
    {
        for (int screen = 0; screen < Screens; ++screen)
            Show(FRandom.bounded(FRowCount - ScreenRows));
    }

    void PageUpFromTheEnd()
    {
        for (int screen = 1; screen <= Screens; ++screen)
            Show(std::max(FRowCount - screen * ScreenRows, 0));
    }

    void ShowTheMiddle() { Show(FRowCount / 2); }

    /// After ShowTheMiddle: only rows on the screen can be edited.
    void EditAndRepaint()
    {
        constexpr int QuantityColumn = 4;
        const int top = FRowCount / 2;
        FTable.RunInSavepoint([&] {
            for (int edit = 0; edit < Screens; ++edit) {
                const QModelIndex cell = FModel.index(top + edit % ScreenRows, QuantityColumn);
                Assert(FModel.setData(cell, FRandom.bounded(100), Qt::EditRole) && FModel.submit());
                Paint(top);
            }
        });
    }

    void Show(int top)
    {
        FTable.SetRecNo(top + 1);
        Paint(top);
    }

private:
    static constexpr int Screens = 100;
    static constexpr int ScreenRows = 40;

    void Paint(int top) const
    {
        for (int row = top; row < std::min(top + ScreenRows, FRowCount); ++row) {
            Assert(FModel.GetRecord(row) != nullptr, "The model has put a row off, which would make it look quick");
            for (int column = 0; column < FModel.columnCount(); ++column)
                KeepResult(FModel.index(row, column).data());
        }
    }

    TDLTable FTable;
    TDataSource FSource;
    TDataSetTableModel FModel;
    QRandomGenerator FRandom{1};
    /// The model's own count becomes a guess again once the other grid has edited the table.
    int FRowCount = 0;
};

void CompareSorting(TDLTable& table, const TBareLibrary& bare)
{
    Compare({"sqlite: first window of a sort", [&] { table.SetOrderClause(Order); },
             [&] { bare.Read("select rowid, * from t " + Order, WindowRows); },
             [&] {
                 table.Close();
                 table.Open();
             },
             3});
    table.Close();

    TGrid sorted(*table.GetDatabase(), "t", Order);
    TGrid unsorted(*table.GetDatabase(), "t");
    const auto compare = [&](const QString& name, void (TGrid::*use)(), std::function<void()> prepare = {}) {
        Compare({"sqlite: " + name + ", sorted against unsorted", [&] { (sorted.*use)(); }, [&] { (unsorted.*use)(); },
                 std::move(prepare)});
    };
    compare("100 random screens", &TGrid::JumpAtRandom);
    compare("100 pages up", &TGrid::PageUpFromTheEnd);
    compare("100 edits", &TGrid::EditAndRepaint, [&] {
        sorted.ShowTheMiddle();
        unsorted.ShowTheMiddle();
    });
}

/// Comes first, while the peak of memory still tells something.
void MeasureLargeTexts(TDLSQLiteDatabase& database)
{
    database.Execute("create table texts as with recursive n(i) as (select 1 union all select i + 1 from n where i < ?)"
                     "select i, hex(zeroblob(500000)) body from n",
                     {ScaledSize(600)});
    TGrid(database, "texts").Show(0);
    std::fprintf(stderr, "sqlite: a screen of texts of 1 MB each took %ld MB at its peak\n", PeakKilobytes() / 1024);
}

void CompareScript(TDLSQLiteDatabase& database, const TBareLibrary& bare)
{
    constexpr qsizetype PieceSize = 64 * 1024;
    QByteArrayList pieces(ScaledSize(100'000'000) / PieceSize + 1);
    qint64 row = 0;
    for (QByteArray& piece : pieces) {
        for (; piece.size() < PieceSize; ++row) {
            piece += Format("INSERT INTO dump VALUES(%d,'Name %d','City %d','%s',%d.5,'2020-09-14 10:20:30');\n", row,
                            row, row % 500, QString::number(row * row, 16).repeated(3), row % 997)
                         .toUtf8();
        }
    }
    pieces.prepend("BEGIN;");
    pieces.append("COMMIT;");
    Compare({"sqlite: script of 100 MB in pieces",
             [&] {
                 for (const QByteArray& piece : std::as_const(pieces))
                     database.Execute(QString::fromUtf8(piece));
             },
             [&] {
                 for (const QByteArray& piece : std::as_const(pieces))
                     bare.Run(piece);
             },
             [&] { bare.Run("drop table if exists dump; create table dump(id integer primary key, a, b, c, d, e)"); },
             3});
}

void CompareWriting(TDLTable& table, const TBareLibrary& bare)
{
    const qint64 edits = ScaledSize(10'000);
    Compare({"sqlite: post 10,000 edits in a savepoint",
             [&] {
                 table.Open();
                 Edit(table, edits);
                 table.Close();
             },
             [&] { bare.Edit(edits); }});
}

/// By now the file has grown to about 1 GB.
void CompareBackup(TDLSQLiteDatabase& database, const TBareLibrary& bare, const QString& copy)
{
    Compare({"sqlite: backup against the library's in one step",
             [&] { Assert(database.Backup(copy, {}) == SQLITE_OK); }, [&] { bare.Backup(copy); },
             [&] { QFile::remove(copy); }, 3});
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
    MeasureLargeTexts(database);
    FillTable(database, ScaledSize(1'000'000));

    const TBareLibrary bare(driver, database.GetFileName());
    TDLTable table;
    table.SetDatabase(&database);
    table.SetTableName("t");
    CompareReading(table, bare);
    CompareSorting(table, bare);
    CompareWriting(table, bare);
    CompareScript(database, bare);
    CompareBackup(database, bare, folder.filePath("copy.db"));
}
