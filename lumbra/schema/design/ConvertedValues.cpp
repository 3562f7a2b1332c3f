#include "lumbra/schema/design/ConvertedValues.h"

#include "lumbra/schema/design/Dependants.h"
#include "lumbra/schema/design/Planning.h"
#include "lumbra/schema/items/SQLiteObjects.h"
#include "lumbra/sqlite/Database.h"
#include "lumbra/sqlite/Storage.h"
#include "lumbra/sqlite/TypeMapping.h"
#include "platform/rtl/Format.h"

QStringList FindConvertedValues(TDLSQLiteDatabase& database, const TSQLiteTableInfo& source,
                                const TSQLiteTableInfo& design)
{
    const std::unique_ptr<TSQLiteTableInfo> built = CloneObject(&design);
    LinkStoredColumns(source, *built);
    QStringList examples;
    for (const TBaseFieldInfo* stored : *source.GetFields()) {
        const QString& name = stored->GetFieldName();
        const TBaseFieldInfo* designed =
            built->GetFields()->FindFirst([&](const TBaseFieldInfo* field) { return field->StoredName == name; });
        if (!designed || designed->GetFullSQLType() == stored->GetFullSQLType())
            continue;
        const TStorageClass storage = StorageOfNumericText(designed->GetFullSQLType());
        if (storage == TStorageClass::Text || storage == StorageOfNumericText(stored->GetFullSQLType()))
            continue;
        // Compared with a number, a text counts as one exactly where it would be stored as one. The column's own
        // collation may be unknown here.
        const QString query = Format(
            "select old || ' → ' || new from (select old, cast(old as numeric) as number, cast(old as %s) as new "
            "from (select %s collate binary as old from %s)) "
            "where old = number and (cast(old as text) <> cast(number as text) or new <> number) limit 1",
            storage == TStorageClass::Float ? "real" : "numeric", QuoteName(name), QuoteName(source.Stored->Name));
        // A table that has been changed meanwhile is refused by the change itself.
        Objection([&] {
            for (const QString& example : database.GetValues(query))
                examples.append(name + ": " + example);
        });
    }
    return examples;
}

QStringList FindDeletedValues(TDLSQLiteDatabase& database, const TSQLiteTableInfo& source,
                              const TSQLiteTableInfo& design)
{
    QStringList counts;
    for (const QString& name : LinkStoredColumns(source, *CloneObject(&design))) {
        const QString query =
            Format("select nullif(count(%s), 0) from %s", QuoteName(name), QuoteName(source.Stored->Name));
        Objection([&] {
            if (const QString count = database.GetStringValue(query); !count.isEmpty())
                counts.append(name + ": " + count);
        });
    }
    return counts;
}
