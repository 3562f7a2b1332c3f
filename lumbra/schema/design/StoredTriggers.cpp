#include "lumbra/schema/design/StoredTriggers.h"

#include "lumbra/schema/items/Identifier.h"
#include "lumbra/schema/items/SQLText.h"
#include "lumbra/sqlite/Database.h"

QString TStoredTrigger::DropSQL() const
{
    return "DROP TRIGGER " + QuoteName(Name);
}

QString TStoredTrigger::CreateSQL() const
{
    return TriggerInSchema(SQL, Name.Schema);
}

TStoredTriggers ReadTriggers(TDLSQLiteDatabase& database, const TQualifiedName& object)
{
    TStoredTriggers triggers;
    const auto read = [&](const QString& schema, const QStringList& displayNames) {
        for (const QString& displayName : displayNames) {
            const TQualifiedName name{schema, UnquoteIdentifier(displayName)};
            triggers.append({name, database.GetTriggerDDL({}, QuoteName(name), IsTempSchema(schema))});
        }
    };
    read(object.Schema, database.GetTriggerNames(QuoteName(object)));
    read(TempSchemaName, database.GetTemporaryTriggerNames(QuoteName(object)));
    return triggers;
}

TStoredTriggers TriggersNamed(TStoredTriggers triggers, const QStringList& names)
{
    TStoredTriggers named;
    for (const QString& name : names) {
        // A temporary trigger may have the name of a lasting one.
        const auto found = std::ranges::find(triggers, name, [](const auto& trigger) { return trigger.Name.Name; });
        if (found != triggers.end())
            named.append(triggers.takeAt(found - triggers.begin()));
    }
    return named;
}
