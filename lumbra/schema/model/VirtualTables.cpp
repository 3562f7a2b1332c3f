#include "lumbra/schema/model/VirtualTables.h"

#include "lumbra/schema/items/Identifier.h"
#include "lumbra/schema/items/SQLText.h"
#include "lumbra/sql/Parser.h"
#include "lumbra/sql/model/Tables.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Format.h"

QStringList VirtualColumns(TDLSQLiteDatabase& database, const TQualifiedName& table)
{
    return database.GetFieldNamesFromTable(QuoteName(table));
}

QString VirtualRowIDAlias(TDLSQLiteDatabase& database, const TQualifiedName& table)
{
    const QStringList columns = VirtualColumns(database, table);
    for (const char* alias : {"rowid", "_rowid_", "oid"}) {
        if (!ContainsIdentifier(columns, alias))
            return database.IsValidSQL(Format("select %s from %s", alias, QuoteName(table))) ? alias : "";
    }
    return {};
}

bool IsWritableTable(TDLSQLiteDatabase& database, const TQualifiedName& table)
{
    return database.IsValidSQL("explain delete from " + QuoteName(table));
}

std::optional<QString> FtsOption(TDLSQLiteDatabase& database, const TQualifiedName& table, QStringView option)
{
    const auto statement = ParseSQL(database.GetObjectDDL({}, QuoteName(table)));
    const auto& create = *CheckedCast<TCreateVirtualTableStmt>(statement.get());
    // To FTS3 these would be columns.
    if (!ContainsIdentifier({"fts4", "fts5"}, create.ModuleName))
        return std::nullopt;
    const bool mayBeAbbreviated = SameIdentifier(create.ModuleName, "fts5") && option == u"content";
    // Of an option that is given twice, the last counts.
    std::optional<QString> value;
    for (const QString& argument : create.Arguments) {
        const qsizetype equals = argument.indexOf(u'=');
        const QString name = equals > 0 ? Trim(argument.first(equals)) : QString();
        if (!name.isEmpty() && (mayBeAbbreviated ? StartsText(name, option) : SameText(name, option)))
            value = UnquoteIdentifier(Trim(argument.sliced(equals + 1)));
    }
    return value;
}

QString FtsRebuildSQL(const TQualifiedName& table)
{
    return Format("INSERT INTO %s(%s) VALUES ('rebuild')", QuoteName(table), QuoteName(table.Name));
}

bool IsFts5Table(TDLSQLiteDatabase& database, const TQualifiedName& table)
{
    return SameText(VirtualTableModule(database.GetObjectDDL({}, QuoteName(table))), u"fts5");
}

QString Fts5SettingsQuery(const TQualifiedName& table)
{
    return Format("SELECT k, v FROM %s WHERE k <> 'version'", QuoteName(table.Schema, table.Name + "_config"));
}

QString Fts5SettingsInsert(const TQualifiedName& table)
{
    return Format("INSERT INTO %s(%s, rank)", QuoteName(table), QuoteName(table.Name));
}
