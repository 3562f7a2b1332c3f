#include "lumbra/schema/design/ConvertedValues.h"

#include "lumbra/schema/design/Dependants.h"
#include "lumbra/schema/design/Planning.h"
#include "lumbra/schema/items/SQLiteObjects.h"
#include "lumbra/sqlite/Database.h"
#include "lumbra/sqlite/Storage.h"
#include "lumbra/sqlite/TypeMapping.h"
#include "lumbra/sqlite/dataset/SQLiteRecData.h"
#include "platform/rtl/Localize.h"

namespace {

struct TRetypedColumn {
    QString Name;
    QString FormerType;
    QString Type;
};

/// Under their stored names.
QList<TRetypedColumn> FindRetypedColumns(const TSQLiteTableInfo& source, const TSQLiteTableInfo& design)
{
    const std::unique_ptr<TSQLiteTableInfo> built = CloneObject(&design);
    LinkStoredColumns(source, *built);
    QList<TRetypedColumn> columns;
    for (const TBaseFieldInfo* stored : *source.GetFields()) {
        const QString& name = stored->GetFieldName();
        const TBaseFieldInfo* designed =
            built->GetFields()->FindFirst([&](const TBaseFieldInfo* field) { return field->StoredName == name; });
        if (designed && designed->GetFullSQLType() != stored->GetFullSQLType())
            columns.append({name, stored->GetFullSQLType(), designed->GetFullSQLType()});
    }
    return columns;
}

} // namespace

QStringList FindConvertedValues(TDLSQLiteDatabase& database, const TSQLiteTableInfo& source,
                                const TSQLiteTableInfo& design)
{
    QStringList examples;
    for (const TRetypedColumn& column : FindRetypedColumns(source, design)) {
        const TStorageClass storage = StorageOfNumericText(column.Type);
        if (storage == TStorageClass::Text || storage == StorageOfNumericText(column.FormerType))
            continue;
        // Compared with a number, a text counts as one exactly where it would be stored as one. The column's own
        // collation may be unknown here.
        const QString query = Format(
            "select old || ' → ' || new from (select old, cast(old as numeric) as number, cast(old as %s) as new "
            "from (select %s collate binary as old from %s)) "
            "where old = number and (cast(old as text) <> cast(number as text) or new <> number) limit 1",
            storage == TStorageClass::Float ? "real" : "numeric", QuoteName(column.Name),
            QuoteName(source.Stored->Name));
        // A table that has been changed meanwhile is refused by the change itself.
        Objection([&] {
            for (const QString& example : database.GetValues(query))
                examples.append(column.Name + ": " + example);
        });
    }
    return examples;
}

QStringList FindUnreadTexts(TDLSQLiteDatabase& database, const TSQLiteTableInfo& source, const TSQLiteTableInfo& design)
{
    QStringList counts;
    for (const TRetypedColumn& column : FindRetypedColumns(source, design)) {
        const TFieldType type = database.SQLStrToDataType(column.Type).DataType;
        const TStorageClass storage = TDLSQLiteRecData::DefaultStorageClass(type);
        const bool holdsMoments = DateTimeFieldTypes.Contains(type);
        if (!holdsMoments && storage != TStorageClass::Integer && storage != TStorageClass::Float)
            continue;
        // The least text begins with a digit where one does, and so says more than a remark among the numbers.
        const QString query = Format("select count(*), substr(min(old), 1, 40) from (select %s collate binary as old "
                                     "from %s) where typeof(old) = 'text' and trim(old) <> '' "
                                     "and old <> cast(old as numeric)%s",
                                     QuoteName(column.Name), QuoteName(source.Stored->Name),
                                     holdsMoments ? " and julianday(old) is null" : "");
        Objection([&] {
            database.ReadRow(query, {}, [&](const TSQLHandle& row) {
                if (const qint64 count = row.ColumnValue(0).toLongLong())
                    counts.append(Localize("%s: %d, for example %s", column.Name, count,
                                           DecodeText(TextToBytes(row.ColumnValue(1))).simplified()));
            });
        });
    }
    return counts;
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
