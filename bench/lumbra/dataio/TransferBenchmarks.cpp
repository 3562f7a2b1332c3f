// The four transfers against plain loops over the bare libraries, and against the shell's dump.

#include "bench/support/Comparison.h"
#include "lumbra/dataio/ado/ADOMetadata.h"
#include "lumbra/dataio/ado/DataLinks.h"
#include "lumbra/dataio/migration/ADOToSQLiteDb.h"
#include "lumbra/dataio/migration/SQLiteScriptToSQLite.h"
#include "lumbra/dataio/migration/SQLiteToSQLiteDb.h"
#include "lumbra/dataio/migration/SQLiteToSQLiteScript.h"
#include "lumbra/schema/model/Metadata.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Streams.h"
#include "tests/support/postgres/TestPostgres.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QSaveFile>

#include <sql.h>
#include <sqlext.h>
#include <sys/resource.h>

#include <cstdio>

namespace {

constexpr const char* TableSQL = "create table t(id integer primary key, n1 integer, n2 integer, n3 integer, f1 real, "
                                 "f2 real, s1 text, s2 text, d datetime, b blob)";

/// A source with its model, and a destination that is made anew for each measurement.
class TBench {
public:
    TBench()
    {
        Assert(FDriver.sqlite3drv_load_library("libsqlite3.so.0"), "Cannot load SQLite");
        Create(FSource, "source.db");
        FSource.Execute(TableSQL);
        FSource.Execute(Format("with recursive n(i) as (select 1 union all select i + 1 from n where i < %d) "
                               "insert into t select i, i %% 100, i * 7919, random() %% 1000000, i / 100.0, i / 7.0, "
                               "'name ' || i, hex(randomblob(12)), datetime(1600000000 + i, 'unixepoch'), "
                               "randomblob(8) from n",
                               ScaledSize(1'000'000)));
        FModel.SetDatabase(&FSource);
        FModel.Refresh();
    }

    void CompareCopy()
    {
        Run(
            "transfer: copying a table",
            [this] {
                TSQLiteToSQLiteDb service;
                service.SetSourceMetadata(&FModel);
                Execute(service, FDest);
            },
            [this] { BareCopy(); });
    }

    void CompareExport()
    {
        Run(
            "transfer: writing a script, against the shell's dump", [this] { Export(); },
            [this] {
                QProcess shell;
                shell.setStandardOutputFile(FFolder.filePath("dump.sql"));
                shell.start("sqlite3", {FSource.GetFileName(), ".dump"});
                Assert(shell.waitForFinished(-1) && shell.exitCode() == 0, "The shell has failed");
            });
    }

    void CompareImport()
    {
        // Half of the rows make a script of about 100 MB.
        FSource.Execute("delete from t where id % 2 = 0");
        Export();
        Run(
            "transfer: running a script",
            [this] {
                QFile file(ScriptFile());
                OpenFile(file, QIODevice::ReadOnly);
                TSQLiteScriptToSQLite service;
                service.SetSource(&file);
                service.SetDest(&FDest);
                service.GetOptions().Encoding = TEncoding::UTF8();
                Execute(service);
            },
            [this] { BareScript(); });
    }

    void CompareADO()
    {
        const TTestPostgres server(Format("create table t as select i::bigint id, i %% 100 n, i / 7.0::float8 f, "
                                          "'name ' || i s1, md5(i::text) s2 from generate_series(1, %d) i",
                                          ScaledSize(2'000'000)));
        TADODatabase database;
        database.GetConnection().ConnectionString = server.ConnectionString();
        database.Open();
        TADOMetadata model;
        model.SetDatabase(&database);
        model.TypeMappings = &FSource.GetTypeMappings();
        model.Refresh();
        const TOdbcConnection bareConnection(WithDriverDefaults(server.ConnectionString()));
        Run(
            "transfer: rows from PostgreSQL",
            [&] {
                TADOToSQLiteDb service;
                service.SetSourceMetadata(&model);
                Execute(service, FDest);
            },
            [&] { BareFetch(bareConnection.Handle()); });
    }

private:
    using TStatement = std::unique_ptr<sqlite3_stmt, decltype(TSQLite3EntryPoints::sqlite3_finalize)>;

    void Create(TDLSQLiteDatabase& database, const QString& name)
    {
        database.Close();
        QFile::remove(FFolder.filePath(name));
        database.SetSQLite3Driver(&FDriver);
        database.SetFileName(FFolder.filePath(name));
        database.CreateDatabase(0, 4096, "UTF-8", {});
    }

    void Run(const QString& name, std::function<void()> ours, std::function<void()> reference)
    {
        Compare({name, std::move(ours), std::move(reference), [this] { Create(FDest, "dest.db"); }, 3});
        rusage usage{};
        getrusage(RUSAGE_SELF, &usage);
        std::fprintf(stderr, "most memory so far: %ld MB\n", usage.ru_maxrss / 1024);
    }

    /// Like the wizard, the handler looks at the clock.
    static void Execute(TDataMigrationService& service)
    {
        QElapsedTimer clock;
        clock.start();
        service.OnCheckAbort = [&](QObject*, bool& aborted) { aborted = clock.hasExpired(INT_MAX); };
        service.Execute();
    }

    static void Execute(TDataMigrationService& service, QObject& dest)
    {
        service.SetDest(&dest);
        service.InitGlobalOptions();
        service.InitDetailOptions();
        Execute(service);
    }

    QString ScriptFile() const { return FFolder.filePath("script.sql"); }

    void Export()
    {
        QSaveFile file(ScriptFile());
        OpenFile(file, QIODevice::WriteOnly);
        TSQLiteToSQLiteScript service;
        service.SetSourceMetadata(&FModel);
        service.GetOptions().Encoding = TEncoding::UTF8().WithoutMark();
        Execute(service, file);
    }

    TStatement Prepare(TDLSQLiteDatabase& database, const char* sql) const
    {
        sqlite3_stmt* statement = nullptr;
        database.CheckError(FDriver.sqlite3_prepare_v2(database.GetHandle(), sql, -1, &statement, nullptr));
        return {statement, FDriver.sqlite3_finalize};
    }

    void Write(const TStatement& statement) const
    {
        FDest.CheckError(FDriver.sqlite3_step(statement.get()));
        FDriver.sqlite3_reset(statement.get());
    }

    void BareCopy()
    {
        FDest.Execute(QString("begin;") + TableSQL);
        const TStatement select = Prepare(FSource, "select * from t");
        const TStatement insert = Prepare(FDest, "insert into t values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)");
        while (FDriver.sqlite3_step(select.get()) == SQLITE_ROW) {
            for (int column = 0; column < 10; ++column)
                BareBind(insert.get(), select.get(), column);
            Write(insert);
        }
        FDest.Commit();
    }

    void BareBind(sqlite3_stmt* insert, sqlite3_stmt* row, int column) const
    {
        const TSQLite3Driver& d = FDriver;
        const int type = d.sqlite3_column_type(row, column);
        if (type == SQLITE_INTEGER) {
            d.sqlite3_bind_int64(insert, column + 1, d.sqlite3_column_int64(row, column));
        } else if (type == SQLITE_FLOAT) {
            d.sqlite3_bind_double(insert, column + 1, d.sqlite3_column_double(row, column));
        } else {
            const auto* bytes = static_cast<const char*>(d.sqlite3_column_blob(row, column));
            const int size = d.sqlite3_column_bytes(row, column);
            type == SQLITE_TEXT ? d.sqlite3_bind_text(insert, column + 1, bytes, size, SQLITE_STATIC)
                                : d.sqlite3_bind_blob(insert, column + 1, bytes, size, SQLITE_STATIC);
        }
    }

    /// Each statement of this script has a line of its own.
    void BareScript()
    {
        QFile file(ScriptFile());
        OpenFile(file, QIODevice::ReadOnly);
        for (char line[4096]; file.readLine(line, sizeof line) > 0;)
            FDest.CheckError(FDriver.sqlite3_exec(FDest.GetHandle(), line, nullptr, nullptr, nullptr));
    }

    void BareFetch(const TOdbcHandle& connection)
    {
        FDest.Execute("begin; create table t(id integer, n integer, f float, s1 char, s2 char)");
        const TStatement insert = Prepare(FDest, "insert into t values (?, ?, ?, ?, ?)");
        const TOdbcHandle rows(SQL_HANDLE_STMT, &connection);
        SQLCHAR sql[] = "select * from t";
        rows.Check(SQLExecDirect(rows.Get(), sql, SQL_NTS));
        qint64 whole = 0;
        double number = 0;
        char text[1024];
        SQLLEN size = 0;
        while (rows.Check(SQLFetch(rows.Get()))) {
            for (const int column : {1, 2}) {
                SQLGetData(rows.Get(), column, SQL_C_SBIGINT, &whole, 0, &size);
                FDriver.sqlite3_bind_int64(insert.get(), column, whole);
            }
            SQLGetData(rows.Get(), 3, SQL_C_DOUBLE, &number, 0, &size);
            FDriver.sqlite3_bind_double(insert.get(), 3, number);
            for (const int column : {4, 5}) {
                SQLGetData(rows.Get(), column, SQL_C_WCHAR, text, sizeof text, &size);
                FDriver.sqlite3_bind_text16(insert.get(), column, text, int(size), SQLITE_TRANSIENT);
            }
            Write(insert);
        }
        FDest.Commit();
    }

    QTemporaryDir FFolder;
    TSQLite3Driver FDriver;
    TDLSQLiteDatabaseExt FSource;
    TDLSQLiteDatabaseExt FDest;
    TDLSQLiteMetadata FModel;
};

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    TBench bench;
    bench.CompareCopy();
    bench.CompareExport();
    bench.CompareImport();
    bench.CompareADO();
}
