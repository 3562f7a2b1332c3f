#include "lumbra/dataio/migration/SQLiteToSQLiteDb.h"

#include "lumbra/dataio/migration/Destination.h"
#include "lumbra/schema/design/Dependants.h"
#include "lumbra/schema/items/Identifier.h"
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
        FFreshIndexes.clear();
        WriteToDestination(
            DestDatabase(), FOptions, [&] { TransferObjects(plan); },
            [&] {
                for (const QString& index : RebuildIndexesOver(DestDatabase(), WrittenTables(), FFreshIndexes))
                    DoLog("Could not rebuild a full-text index", index);
            });
    });
}

QStringList TSQLiteToSQLiteDb::ListReplaced() const
{
    return ::ListReplaced(DestDatabase(), FOptions,
                          [](const TObjectOption& option) { return SplitObjectName(option.GetDest()->GetName()); });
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

void TSQLiteToSQLiteDb::MakeVirtualTable(const TPlannedObject& table, const std::function<void()>& make)
{
    const QString name = QuoteName(table.Name);
    // One that stands in the way is no fault of SQLite's, and fails the transfer as any other table would.
    if (table.IsCreated() && !FOptions.DropDestination && DestDatabase().TableExists(name))
        return make();
    const QString objection = Objection([&] { DestDatabase().RunInSavepoint(make); });
    if (!objection.isEmpty())
        LeaveOut(table, objection);
    else if (table.IsIndex)
        FFreshIndexes.append(table.Name);
}

void TSQLiteToSQLiteDb::WriteRows(const std::function<void()>& write)
{
    const TTriggersOff triggersOff(DestDatabase());
    write();
}

QStringList TSQLiteToSQLiteDb::MissingTriggers(const TPlannedObject& object)
{
    const QString owner = QuoteName(object.Name);
    QStringList statements;
    for (const TPlannedTrigger& trigger : object.Triggers) {
        const QStringList standing = IsTempSchema(trigger.Name.Schema) ? DestDatabase().GetTemporaryTriggerNames(owner)
                                                                       : DestDatabase().GetTriggerNames(owner);
        if (!standing.contains(QuoteNameIfNeeded(trigger.Name.Name), Qt::CaseInsensitive))
            statements.append(trigger.SQL);
    }
    return statements;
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
    return [insert, &source = SourceDatabase()](const TSQLHandle& row) {
        insert->BindRow(row);
        const TDLSQLiteDatabase::TBusy betweenSteps(source);
        insert->Step();
    };
}
