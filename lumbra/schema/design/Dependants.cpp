#include "lumbra/schema/design/Dependants.h"

#include "lumbra/schema/items/SQLText.h"
#include "lumbra/sqlite/Database.h"

#include <QRegularExpression>
#include <QSet>

bool MayName(const QString& sql, const QString& name)
{
    static const QRegularExpression quote("[\"'`]");
    return sql.contains(name.left(name.indexOf(quote)), Qt::CaseInsensitive);
}

QString Objection(const std::function<void()>& attempt)
{
    try {
        attempt();
        return {};
    } catch (const ESQLiteException& failure) {
        if (failure.ErrorCode() != SQLITE_ERROR)
            throw;
        return failure.Message().section(CrLf, 0, 0);
    }
}

QStringList ExplainedUses(TDLSQLiteDatabase& database, const TQualifiedName& object)
{
    QStringList assignments;
    // A broken view has no columns to tell, and is found by its own query.
    Objection([&] {
        for (const TTableShape::TColumn& column : ReadTableColumns(database, object.Schema, object.Name)) {
            if (!column.Generated)
                assignments.append(QuoteName(column.Name) + " = null");
        }
    });
    const QString name = QuoteName(object);
    return {"explain select * from " + name, "explain insert into " + name + " default values",
            "explain delete from " + name, "explain update " + name + " set " + assignments.join(u", ")};
}

qsizetype UseThatCompiles(const TDDLItem& item)
{
    if (item.ItemType == TDDLItemType::View)
        return 0;
    return 1 + QStringList{"INSERT", "DELETE", "UPDATE"}.indexOf(TriggerEvent(item.SQL));
}

QList<const TDDLItem*> FindDependants(const TDDLInternalCache& schema, const TDDLItem& object)
{
    QList<const TDDLItem*> dependants{&object};
    QSet<const TDDLItem*> found{&object};
    for (QStringList names{object.Name}; !names.isEmpty();) {
        const auto uses = [name = names.takeLast()](const TDDLItem* item) { return MayName(item->SQL, name); };
        for (const TDDLItem& item : schema.Items()) {
            const bool reads = item.ItemType == TDDLItemType::View || item.ItemType == TDDLItemType::VirtualTable;
            if (found.contains(&item) ||
                !((reads && uses(&item)) || std::any_of(item.Triggers.begin(), item.Triggers.end(), uses)))
                continue;
            dependants.append(&item);
            found.insert(&item);
            if (reads)
                names.append(item.Name);
        }
    }
    return dependants;
}
