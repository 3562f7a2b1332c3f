#include "lumbra/schema/design/VirtualTableCopy.h"

#include "lumbra/schema/design/DesignChecks.h"
#include "lumbra/schema/items/SQLText.h"
#include "lumbra/sql/Parser.h"
#include "lumbra/sql/model/Tables.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Localize.h"

namespace {

/// The unquoted value of a full-text table's `option = value`. None without that option, and for other modules.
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

/// Asks its shadow tables, because a table without content may refuse to be scanned.
bool FtsHoldsRows(TDLSQLiteDatabase& database, const TQualifiedName& table)
{
    for (const char* suffix : {"_docsize", "_segdir", "_idx"}) {
        const QString shadow = QuoteName(table.Schema, table.Name + suffix);
        if (database.TableExists(shadow))
            return !database.GetValues("select 1 from " + shadow + " limit 1").isEmpty();
    }
    return true;
}

/// What an FTS5 table has been told after its creation, such as how to rank, stands in none of its arguments.
void CopyFts5Settings(TDLSQLiteDatabase& database, const TPendingCopy& copy)
{
    const auto isFts5 = [&](const TQualifiedName& table) {
        return SameText(VirtualTableModule(database.GetObjectDDL({}, QuoteName(table))), u"fts5");
    };
    if (isFts5(copy.Source) && isFts5(copy.Dest))
        database.Execute(Format("INSERT INTO %s(%s, rank) SELECT k, v FROM %s WHERE k <> 'version'",
                                QuoteName(copy.Dest), QuoteName(copy.Dest.Name),
                                QuoteName(copy.Source.Schema, copy.Source.Name + "_config")));
}

QStringList ColumnsOf(TDLSQLiteDatabase& database, const TQualifiedName& table)
{
    return database.GetFieldNamesFromTable(QuoteName(table));
}

/// Empty for a module without row ids.
QString RowIDAlias(TDLSQLiteDatabase& database, const TQualifiedName& table)
{
    const QStringList columns = ColumnsOf(database, table);
    for (const char* alias : {"rowid", "_rowid_", "oid"}) {
        if (!ContainsIdentifier(columns, alias))
            return database.IsValidSQL(Format("select %s from %s", alias, QuoteName(table))) ? alias : "";
    }
    return {};
}

bool IsWritable(TDLSQLiteDatabase& database, const TQualifiedName& table)
{
    return database.IsValidSQL("explain delete from " + QuoteName(table));
}

TColumnMappings MapColumns(TDLSQLiteDatabase& database, const TPendingCopy& copy)
{
    TColumnMappings mapping = PairColumns(ColumnsOf(database, copy.Source), ColumnsOf(database, copy.Dest));
    const TColumnMapping rowID{RowIDAlias(database, copy.Source), RowIDAlias(database, copy.Dest), true};
    if (!rowID.SourceField.isEmpty() && !rowID.DestField.isEmpty())
        mapping.prepend(rowID);
    // FTS4 keeps each row's language in a hidden column.
    const std::optional<QString> sourceLanguage = FtsOption(database, copy.Source, u"languageid");
    const std::optional<QString> destLanguage = FtsOption(database, copy.Dest, u"languageid");
    if (sourceLanguage && destLanguage)
        mapping.append({*sourceLanguage, *destLanguage});
    return mapping;
}

} // namespace

TColumnMappings PairColumns(const QStringList& sourceColumns, const QStringList& destColumns)
{
    const auto indexIn = [](const QStringList& columns, const QString& name) {
        const auto found =
            std::find_if(columns.begin(), columns.end(), [&](const QString& other) { return SameText(other, name); });
        return found == columns.end() ? -1 : found - columns.begin();
    };
    QList<qsizetype> partners;
    for (const QString& name : sourceColumns)
        partners.append(indexIn(destColumns, name));
    const auto offer = [&](qsizetype source, qsizetype dest) {
        if (partners[source] < 0 && dest < destColumns.size() && !partners.contains(dest))
            partners[source] = dest;
    };
    for (qsizetype index = 0; index < partners.size(); ++index)
        offer(index, index);
    // A renamed column has moved if one before it came or went, but it still follows its neighbour.
    for (qsizetype index = 1; index < partners.size(); ++index) {
        if (partners[index - 1] >= 0)
            offer(index, partners[index - 1] + 1);
    }

    TColumnMappings mapping;
    for (qsizetype index = 0; index < partners.size(); ++index) {
        if (partners[index] >= 0)
            mapping.append({sourceColumns[index], destColumns[partners[index]]});
    }
    return mapping;
}

void CopyVirtualTable(TDLSQLiteDatabase& database, const TPendingCopy& copy)
{
    CopyFts5Settings(database, copy);
    const std::optional<QString> sourceContent = FtsOption(database, copy.Source, u"content");
    if (sourceContent && sourceContent->isEmpty()) {
        if (FtsHoldsRows(database, copy.Source))
            throw EDesignRefused(Localize("%s is a full-text table without content: its text cannot be read back, so "
                                          "it cannot be changed while it holds rows.",
                                          DisplayName(copy.Dest)));
        return;
    }
    // Both only index the rows of an ordinary table, and a new column has its values there.
    if (sourceContent && !FtsOption(database, copy.Dest, u"content").value_or("").isEmpty())
        return database.Execute(
            Format("INSERT INTO %s(%s) VALUES ('rebuild')", QuoteName(copy.Dest), QuoteName(copy.Dest.Name)));
    // A module that only shows what is kept elsewhere has no rows of its own.
    if (!IsWritable(database, copy.Source) && !IsWritable(database, copy.Dest))
        return;
    const TColumnMappings mapping = MapColumns(database, copy);
    const TNoQuotedStrings strict(database, TNoQuotedStrings::TWhere::Queries);
    database.Execute(GenerateCopyDataSQL(QuoteName(copy.Source), QuoteName(copy.Dest), mapping));
}
