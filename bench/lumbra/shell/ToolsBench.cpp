// Repair and backup of a file of 1 GB.

#include "bench/support/Comparison.h"
#include "lumbra/shell/common/Breathing.h"
#include "lumbra/shell/tools/backup/BackupDialog.h"
#include "lumbra/shell/tools/repair/Repair.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Format.h"

#include <QApplication>
#include <QLineEdit>
#include <QPushButton>
#include <QTemporaryDir>

namespace {

constexpr auto CreateTable = "create table t(id integer primary key, code integer, price real, name text, data blob)";
constexpr auto CreateIndex = "create index i on t(code)";

/// Knows the types of the columns, which the repair has to ask for.
void CopyBare(const TSQLite3Driver& api, const QString& source, const QString& destination)
{
    const TRawConnection from(api, {source});
    const TRawConnection to(api, {destination, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE});
    const auto execute = [&](const char* sql) {
        Assert(api.sqlite3_exec(to.Handle(), sql, nullptr, nullptr, nullptr) == SQLITE_OK);
    };
    execute("begin");
    execute(CreateTable);
    sqlite3_stmt *row = nullptr, *insert = nullptr;
    api.sqlite3_prepare_v2(from.Handle(), "select * from t", -1, &row, nullptr);
    api.sqlite3_prepare_v2(to.Handle(), "insert into t values (?, ?, ?, ?, ?)", -1, &insert, nullptr);
    while (api.sqlite3_step(row) == SQLITE_ROW) {
        api.sqlite3_bind_int64(insert, 1, api.sqlite3_column_int64(row, 0));
        api.sqlite3_bind_int64(insert, 2, api.sqlite3_column_int64(row, 1));
        api.sqlite3_bind_double(insert, 3, api.sqlite3_column_double(row, 2));
        const auto* name = static_cast<const char*>(api.sqlite3_column_blob(row, 3));
        api.sqlite3_bind_text(insert, 4, name, api.sqlite3_column_bytes(row, 3), SQLITE_STATIC);
        const void* data = api.sqlite3_column_blob(row, 4);
        api.sqlite3_bind_blob(insert, 5, data, api.sqlite3_column_bytes(row, 4), SQLITE_STATIC);
        Assert(api.sqlite3_step(insert) == SQLITE_DONE);
        api.sqlite3_reset(insert);
    }
    api.sqlite3_finalize(row);
    api.sqlite3_finalize(insert);
    execute(CreateIndex);
    execute("commit");
}

void BackUpThroughDialog(TDLSQLiteDatabase& database, const QString& destination)
{
    TfrmBackupDatabase dialog(database);
    dialog.show();
    dialog.findChild<QLineEdit*>()->setText(destination);
    dialog.findChild<QPushButton*>("btnStart")->click();
    Assert(QFile::exists(destination), "The backup failed");
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_LOGGING_RULES", "default.warning=false");
    const QApplication application(argc, argv);
    const std::vector<TServiceRegistration> services = RegisterUIServices();
    TSQLite3Driver driver;
    Assert(driver.sqlite3drv_load_library("libsqlite3.so.0"), "SQLite is missing");

    const QTemporaryDir folder;
    const QString source = folder.filePath("source.db"), copy = folder.filePath("copy.db");
    TDLSQLiteDatabase database;
    database.SetSQLite3Driver(&driver);
    database.SetFileName(source);
    database.CreateDatabase(0, 4096, {}, {});
    database.Execute(Format(R"(%s; with recursive n(i) as (select 1 union all select i + 1 from n where i < %d)
        insert into t select i, random(), i / 7.0, hex(randomblob(30)), randomblob(150) from n; %s)",
                            CreateTable, ScaledSize(4'000'000), CreateIndex));
    const auto removeCopy = [&] { QFile::remove(copy); };

    const auto repair = [&] {
        TSQLiteRepair tool;
        tool.PreserveRowID = true;
        TBreathing breathing;
        tool.SQLiteRepair({.Driver = &driver, .OnProgress = [&] { breathing.Breathe(); }}, source, copy,
                          TRepairPlace::NewFile);
    };
    Compare({.Name = "tools: repair",
             .Ours = repair,
             .Reference = [&] { CopyBare(driver, source, copy); },
             .Prepare = removeCopy,
             .Rounds = 3});
    Compare({.Name = "tools: backup",
             .Ours = [&] { BackUpThroughDialog(database, copy); },
             .Reference = [&] { Assert(database.Backup(copy, {}) == SQLITE_OK); },
             .Prepare = removeCopy});
}
