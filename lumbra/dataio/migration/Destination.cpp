#include "lumbra/dataio/migration/Destination.h"

#include "lumbra/dataio/migration/TransferPlan.h"
#include "lumbra/schema/design/Dependants.h"
#include "lumbra/schema/items/SQLGen.h"
#include "lumbra/schema/items/SQLText.h"
#include "lumbra/schema/model/VirtualTables.h"
#include "lumbra/sqlite/Database.h"
#include "lumbra/sqlite/UndoScope.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QScopeGuard>
#include <QSet>

namespace {

bool HasForeignKeysOn(TDLSQLiteDatabase& database)
{
    return SameText(database.GetPragmaByName("foreign_keys")->GetValue(), u"on");
}

void RunInTransaction(TDLSQLiteDatabase& database, const std::function<void()>& work)
{
    if (database.GetInTransaction() || database.GetStringValue("pragma main.page_count") != u"0")
        return database.RunInSavepoint(work);

    // Taking the write lock of an empty file would settle its page size before the work could choose one.
    const TUndoScope undoUnlessCommitted(database);
    database.BeginTransaction();
    work();
    database.Commit();
}

void RunUntransacted(const std::function<void()>& work, const std::function<void()>& finish)
{
    try {
        work();
    } catch (...) {
        // What has arrived stays, and needs its end as well.
        Guard(finish);
        throw;
    }
    finish();
}

} // namespace

void WriteToDestination(TDLSQLiteDatabase& database, const TDataMigrationOptions& options,
                        const std::function<void()>& work, const std::function<void()>& finish)
{
    const TChangesUnannounced unannounced(database);
    const bool hadForeignKeys = HasForeignKeysOn(database);
    if (hadForeignKeys && database.GetInTransaction())
        throw Exception(Localize("Active transaction on destination database, transfer aborted"));
    if (hadForeignKeys)
        database.Execute(SwitchForeignKeysSQL(false));
    // A script may switch them too.
    const auto restore = qScopeGuard([&] {
        Guard([&] {
            if (HasForeignKeysOn(database) != hadForeignKeys)
                database.Execute(SwitchForeignKeysSQL(hadForeignKeys));
        });
    });
    if (!options.UseTransaction)
        return RunUntransacted(work, finish);
    RunInTransaction(database, [&] {
        work();
        finish();
    });
}

QStringList ListReplaced(TDLSQLiteDatabase& database, const TObjectTransferOptions& options,
                         const std::function<TQualifiedName(const TObjectOption&)>& destNameOf)
{
    QSet<QString> standing;
    for (const QString& name : database.GetTableNames() + database.GetViewNames())
        standing.insert(ObjectKey(SplitObjectName(name)));
    QStringList replaced;
    for (const TObjectOption& option : options.ObjectOptions) {
        const bool replaces = options.EmptyDestination || (options.DropDestination && option.IncludeStructure);
        const TQualifiedName name = destNameOf(option);
        if (replaces && standing.contains(ObjectKey(name)))
            replaced.append(DisplayName(name));
    }
    return replaced;
}

QString SwitchForeignKeysSQL(bool on)
{
    return GeneratePragmaSQL({}, "foreign_keys", on ? "on" : "off");
}

TChangesUnannounced::TChangesUnannounced(TDLSQLiteDatabase& database) : FDatabase(database)
{
    FDatabase.DisableChangeNotifications();
}

TChangesUnannounced::~TChangesUnannounced()
{
    Guard([this] { FDatabase.EnableChangeNotifications(); });
}

TTriggersOff::TTriggersOff(TDLSQLiteDatabase& database)
    : FDatabase(database), FSwitch(database, SQLITE_DBCONFIG_ENABLE_TRIGGER, false)
{
    // From 3.35 on, the switch spares temporary triggers.
    const TRecordSet triggers =
        FDatabase.GetRecordSet("select name, sql from sqlite_temp_master where type = 'trigger'");
    for (const QStringList& trigger : triggers.GetRecs()) {
        const QString name = QuoteName(TempSchemaName, trigger.front());
        FDatabase.Execute("DROP TRIGGER " + name);
        FTemporaryTriggers.append(WithCreatedName(trigger.back(), "IF NOT EXISTS " + name));
    }
}

TTriggersOff::~TTriggersOff()
{
    for (const QString& trigger : std::as_const(FTemporaryTriggers))
        Guard([&] { FDatabase.ExecuteNext(*FDatabase.PrepareSQL(trigger)); });
}

QStringList RebuildIndexesOver(TDLSQLiteDatabase& database, const QList<TQualifiedName>& writtenTables,
                               const QList<TQualifiedName>& freshIndexes)
{
    QStringList failures;
    if (writtenTables.isEmpty())
        return failures;
    const TDDLInternalCache schema(database);
    for (const TDDLItem& item : schema.Items()) {
        const TQualifiedName name = item.GetQualifiedName();
        if (item.ItemType != TDDLItemType::VirtualTable || freshIndexes.contains(name) ||
            !IsIndexOver(database, name, writtenTables))
            continue;
        const QString objection =
            VirtualTableObjection([&] { database.RunInSavepoint([&] { database.Execute(FtsRebuildSQL(name)); }); });
        if (!objection.isEmpty())
            failures.append(Format("%s (%s)", DisplayName(name), objection));
    }
    return failures;
}

TClass TBaseDatabaseToSQLite::SourceClass() const
{
    return TClass::Of<TBaseDatabase>();
}

TClass TBaseDatabaseToSQLite::DestClass() const
{
    return TClass::Of<TDLSQLiteDatabase>();
}
