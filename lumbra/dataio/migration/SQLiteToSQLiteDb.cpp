#include "lumbra/dataio/migration/SQLiteToSQLiteDb.h"

#include "lumbra/dataio/migration/Destination.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Localize.h"

#include <filesystem>

namespace {

/// Empty for a schema that is missing or has no file.
std::filesystem::path FileOf(const TDLSQLiteDatabase& database, const QString& schema)
{
    for (const TOpenSchema& open : database.GetDatabases()) {
        if (SameText(open.Name, schema))
            return open.FileName.toStdString();
    }
    return {};
}

} // namespace

TClass TSQLiteToSQLiteDb::DestClass() const
{
    return TClass::Of<TDLSQLiteDatabase>();
}

TDLSQLiteDatabase& TSQLiteToSQLiteDb::DestDatabase() const
{
    return *static_cast<TDLSQLiteDatabase*>(GetDest());
}

void TSQLiteToSQLiteDb::Execute()
{
    RunAndReport(FOptions, [this] {
        const QList<TPlannedObject> plan = Plan();
        CheckDistinctFiles(plan);
        WriteToDestination(DestDatabase(), FOptions, [&] { TransferObjects(plan); });
    });
}

void TSQLiteToSQLiteDb::CheckDistinctFiles(const QList<TPlannedObject>& plan) const
{
    for (const TPlannedObject& object : plan) {
        const QString& schema = object.Name.Schema;
        std::error_code hasNoFile;
        if (GetSource() == GetDest() ||
            equivalent(FileOf(SourceDatabase(), schema), FileOf(DestDatabase(), schema), hasNoFile))
            throw Exception(Localize("%s cannot be transferred: its source and its destination are the same file.",
                                     DisplayName(object.Name)));
    }
}

void TSQLiteToSQLiteDb::ExecuteSQL(const QString& statement)
{
    // Not Execute: whatever a crafted file stores behind an object's statement must not run.
    DestDatabase().ExecuteNext(*DestDatabase().PrepareSQL(statement));
}

TSQLiteToSQLite::TRowSink TSQLiteToSQLiteDb::BeginRows(const TQualifiedName& table, const TPlannedRows& rows, qint64)
{
    // The open statements of grids must not go on reading a table that grows under them.
    DestDatabase().ResetHandles();
    const std::shared_ptr<TSQLHandle> insert = DestDatabase().PrepareSQL(
        Format("insert into %s(%s) values(%s)", QuoteName(table), JoinQuotedNames(rows.Columns),
               QStringList(rows.Columns.size(), "?").join(u',')));
    return [insert](const TSQLHandle& row) {
        insert->BindRow(row);
        insert->Step();
    };
}
