#include "bench/support/Comparison.h"
#include "lumbra/schema/design/ApplyDesign.h"
#include "lumbra/schema/model/Metadata.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"
#include "tests/support/engine/BareEngine.h"

#include <QCoreApplication>

namespace {

/// Each table refers to the next one and back, so there are circles everywhere.
QString SchemaScript(qint64 tableCount)
{
    QString script = "begin;";
    for (qint64 n = 0; n < tableCount; ++n) {
        script += Format("create table t%d(id integer primary key, name text not null default '', price numeric(10, 2) "
                         "check (price >= 0), made date, note text, next references t%d(id), prior references t%d);"
                         "create index a%d on t%d(name, made desc); create unique index b%d on t%d(next);",
                         n, (n + 1) % tableCount, (n + tableCount - 1) % tableCount, n, n, n, n);
    }
    for (qint64 n = 0; n + 1 < tableCount; n += 4) {
        script += Format("create view v%d as select a.id, b.name from t%d a join t%d b on b.id = a.next;"
                         "create trigger g%d after update on t%d begin update t%d set made = new.made; end;",
                         n, n, n + 1, n, n, n + 1);
    }
    return script + "commit;";
}

/// A connection to a database in memory, with its model.
struct TOpenDatabase {
    explicit TOpenDatabase(const QString& script)
    {
        Connection.SetSQLite3Driver(SQLite3Drivers().SQLite3Driver());
        Connection.SetFileName(":memory:");
        Connection.Open();
        Connection.Execute(script);
        Model.SetDatabase(&Connection);
        Model.Refresh();
        // Refreshes are what is measured, so none may happen by itself.
        Model.BeginUpdate();
    }

    TDLSQLiteDatabaseExt Connection;
    TDLSQLiteMetadata Model;
};

void CompareReading()
{
    const QString script = SchemaScript(ScaledSize(2000));
    TOpenDatabase ours(script);
    TBareEngine bare(script);
    const auto readAndPrepare = [&] {
        // Under another name, or SQLite would stop at finding that the object exists.
        for (QString sql : bare.Run("select sql from sqlite_master")) {
            const qsizetype kind = sql.startsWith(u"CREATE UNIQUE") ? 2 : 1;
            bare.Prepare(sql.insert(sql.section(u' ', 0, kind).size() + 1, u'x').toUtf8());
        }
    };
    Compare({.Name = "schema: first reading",
             .Ours = [&] { ours.Model.Refresh(); },
             .Reference = readAndPrepare,
             .Prepare = [&] { ours.Model.Clear(); }});

    int added = 0;
    Compare({.Name = "schema: refresh after one changed table",
             .Ours = [&] { ours.Model.Refresh(); },
             .Reference = readAndPrepare,
             .Prepare = [&] { ours.Connection.Execute(Format("alter table t0 add c%d", ++added)); }});
    Compare({.Name = "schema: refresh and script of the whole schema",
             .Ours =
                 [&] {
                     ours.Model.Refresh();
                     KeepResult(ours.Model.GetDDL());
                 },
             .Reference = readAndPrepare,
             .Prepare = [&] { ours.Connection.Execute(Format("alter table t0 add c%d", ++added)); }});
}

void CompareRebuilding()
{
    const QString columns = "(id integer primary key, name text, price)";
    const QString index = "create index i on t(name);";
    const QString script = Format("create table t%s; with recursive n(i) as (select 1 union all select i + 1 from n "
                                  "limit %d) insert into t select i, hex(i * 7919), i / 4.0 from n;%s",
                                  columns, ScaledSize(500'000), index);
    TOpenDatabase ours(script);
    TBareEngine bare(script);
    Compare({.Name = "schema: design that rebuilds a table",
             .Ours =
                 [&] {
                     const auto* table = static_cast<TSQLiteTableInfo*>(ours.Model.FindTable("t"));
                     const auto design = CloneObject(table);
                     TBaseFieldInfo& name = *design->FieldByName("name");
                     name.SetNotNull(!name.GetNotNull());
                     ApplyDesignChange(ours.Connection, PlanTableChange(table, *design));
                     ours.Model.Refresh();
                 },
             .Reference =
                 [&] {
                     bare.Run("begin; drop index i; alter table t rename to old; create table t" + columns +
                              "; insert into t select id, name, price from old; drop table old;" + index + "commit");
                 }});
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    Assert(SQLite3Drivers().SQLite3Driver()->sqlite3drv_load_library("libsqlite3.so.0"), "SQLite is not installed");
    CompareReading();
    CompareRebuilding();
    SQLite3Drivers().Clear();
}
