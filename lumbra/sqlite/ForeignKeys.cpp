#include "lumbra/sqlite/ForeignKeys.h"

#include "lumbra/sqlite/Database.h"
#include "lumbra/sqlite/dataset/FieldParams.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"
#include "platform/rtl/Variants.h"

namespace {

/// The foreign keys of one column, with the key of the parent where they name none.
constexpr const char* ForeignKeysSQL =
    R"(select m.name, k."from", k."table", coalesce(k."to", (select name from pragma_table_info(k."table", %s) where pk))
       from %s m, pragma_foreign_key_list(m.name, %s) k
       where m.type = 'table' and (%d or k.on_delete in ('NO ACTION', 'RESTRICT'))
       group by m.name, k.id having count(*) = 1)";

/// What foreign keys do to the other tables when records of one are deleted, also further down.
constexpr const char* CascadeSQL =
    R"(with recursive link(child, parent, action) as (
       select m.name, k."table", k.on_delete from %s m, pragma_foreign_key_list(m.name, %s) k, pragma_foreign_keys
       where m.type = 'table' and foreign_keys),
       gone(name) as (select %s union select child from gone join link on parent = name collate nocase
       where action = 'CASCADE')
       select name, 'CASCADE' from gone union
       select child, action from gone join link on parent = name collate nocase where action = 'SET NULL')";

/// Table and action. None where an old library cannot tell, or a lock is in the way.
QList<QStringList> GetCascade(TDLSQLiteDatabase& database, const TQualifiedName& table)
try {
    const TDLSQLiteDatabase::TNoWaiting noWaiting(database);
    const QString objects = QuoteName(table.Schema, "sqlite_master");
    const QString schema = QuotedStr(SchemaOrMain(table.Schema));
    return database.GetRecordSet(Format(CascadeSQL, objects, schema, QuotedStr(table.Name))).GetRecs();
} catch (const ESQLiteException&) {
    return {};
}

} // namespace

TBrokenKey FindBrokenKey(TDLSQLiteDatabase& database, const TDLDataSet& rows, const QString& tableName)
try {
    const bool isDeletion = !rows.IsEditing();
    const TQualifiedName table = SplitQualifiedName(tableName);
    const QString schema = QuotedStr(SchemaOrMain(table.Schema));
    const TRecordSet keys = database.GetRecordSet(
        Format(ForeignKeysSQL, schema, QuoteName(table.Schema, "sqlite_master"), schema, int(!isDeletion)));
    // A key of the row's own may find no parent, and one that is changed or deleted may be a parent itself.
    for (const bool isParent : isDeletion ? QList<bool>{true} : QList<bool>{false, true}) {
        for (QStringList key : keys.GetRecs()) {
            // The columns of the row's own table come first.
            if (isParent)
                key = key.mid(2) + key.mid(0, 2);
            const auto holdsKey = [&](const TField* field) { return SameText(FieldOriginName(*field), key[1]); };
            const auto field = std::ranges::find_if(rows.GetFields(), holdsKey);
            const bool isOwn = SameText(key[0], table.Name) && field != rows.GetFields().end();
            QVariant value = isOwn ? FieldToParam(**field) : QVariant();
            if (isOwn && isParent && !isDeletion)
                value = value == OldFieldToParam(**field) ? QVariant() : OldFieldToParam(**field);
            const QString others =
                Format("select 1 from %s where %s = ?", QuoteName(table.Schema, key[2]), QuoteName(key[3]));
            if (!VarIsNull(value) && database.ReadRow(others, {value}) == isParent)
                return {isParent ? Localize("%s refers to this record.", key[2])
                                 : Localize("%s has no record with %s %s.", key[2], key[3], VarToStr(value)),
                        key[1]};
        }
    }
    return {};
} catch (const ESQLiteException&) {
    // An old library cannot list them. The refusal itself is told all the same.
    return {};
}

QString DescribeCascade(TDLSQLiteDatabase& database, const QList<TQualifiedName>& tables)
{
    QStringList deleted;
    QStringList cleared;
    for (const TQualifiedName& table : tables) {
        for (const QStringList& change : GetCascade(database, table))
            (change[1] == "CASCADE" ? deleted : cleared).append(change[0]);
    }
    QString text;
    const auto describe = [&](QStringList& names, const char* effect) {
        names.removeDuplicates();
        for (const TQualifiedName& table : tables)
            names.removeIf([&](const QString& name) { return SameText(name, table.Name); });
        if (!names.isEmpty())
            text += "\n\n" + Localize(effect, names.join(", "));
    };
    describe(deleted, "What belongs to it in %s will be deleted too.");
    describe(cleared, "What belongs to it in %s will lose the reference.");
    return text;
}
