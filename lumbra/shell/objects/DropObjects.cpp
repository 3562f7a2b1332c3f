#include "lumbra/shell/objects/DropObjects.h"

#include "lumbra/schema/items/SQLiteObjects.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QScopeGuard>

#include <algorithm>

namespace {

using enum TNamedObject::TKind;

/// The last selected first.
QList<TNamedObject> OfKind(QList<TNamedObject> objects, TNamedObject::TKind kind)
{
    objects.removeIf([kind](const TNamedObject& object) { return object.Kind != kind; });
    std::ranges::reverse(objects);
    return objects;
}

/// A virtual table takes its shadow tables along.
void DropUnlessGone(TDLSQLiteDatabase& database, const TNamedObject& table)
{
    if (database.TableExists(table.Name))
        database.DropTable(table.Name);
}

void DropTables(TDLSQLiteDatabase& database, QList<TNamedObject> tables)
{
    QHash<QString, int> childCounts;
    for (const TNamedObject& table : std::as_const(tables)) {
        for (const QString& parent : table.Parents)
            ++childCounts[parent];
    }
    const auto isReferencedBySelected = [&](const TNamedObject& table) {
        return childCounts.value(ObjectKey(SplitObjectName(table.Name))) > 0;
    };

    while (!tables.isEmpty()) {
        QList<TNamedObject> remaining;
        for (const TNamedObject& table : std::as_const(tables)) {
            if (isReferencedBySelected(table)) {
                remaining.append(table);
                continue;
            }
            DropUnlessGone(database, table);
            for (const QString& parent : table.Parents)
                --childCounts[parent];
        }
        if (remaining.size() == tables.size())
            throw Exception(Localize("Could not delete all the selected objects."));
        tables = remaining;
    }
}

} // namespace

TNamedObject::TNamedObject(const TMetadataBaseItem& item) : Name(item.GetName())
{
    const auto* table = qobject_cast<const TSQLiteTableInfo*>(&item);
    if (!table) {
        Kind = qobject_cast<const TSQLiteViewInfo*>(&item) ? View : VirtualTable;
        return;
    }
    const TQualifiedName own = SplitObjectName(Name);
    for (const TSQLiteForeignKeyInfo* key : *table->GetForeignKeys())
        Parents.append(ObjectKey({own.Schema, key->GetParentTableName()}));
    Parents.removeAll(ObjectKey(own));
}

void DropObjects(TDLSQLiteDatabase& database, const QList<TNamedObject>& objects)
{
    database.DisableChangeNotifications();
    const auto refreshOnce = qScopeGuard([&] { Guard([&] { database.EnableChangeNotifications(); }); });
    database.RunInSavepoint([&] {
        for (const TNamedObject& view : OfKind(objects, View))
            database.DropView(view.Name);
        for (const TNamedObject& table : OfKind(objects, VirtualTable))
            DropUnlessGone(database, table);
        DropTables(database, OfKind(objects, Table));
    });
}
