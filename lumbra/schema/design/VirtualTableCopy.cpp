#include "lumbra/schema/design/VirtualTableCopy.h"

#include "lumbra/schema/design/DesignChecks.h"
#include "lumbra/schema/model/VirtualTables.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

namespace {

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

void CopyFts5Settings(TDLSQLiteDatabase& database, const TPendingCopy& copy)
{
    if (IsFts5Table(database, copy.Source) && IsFts5Table(database, copy.Dest))
        database.Execute(Fts5SettingsInsert(copy.Dest) + u' ' + Fts5SettingsQuery(copy.Source));
}

TColumnMappings MapColumns(TDLSQLiteDatabase& database, const TPendingCopy& copy)
{
    TColumnMappings mapping = PairColumns(VirtualColumns(database, copy.Source), VirtualColumns(database, copy.Dest));
    const TColumnMapping rowID{VirtualRowIDAlias(database, copy.Source), VirtualRowIDAlias(database, copy.Dest), true};
    if (!rowID.SourceField.isEmpty() && !rowID.DestField.isEmpty())
        mapping.prepend(rowID);
    // FTS4 keeps each row's language in a hidden column.
    const std::optional<QString> sourceLanguage = FtsOption(database, copy.Source, u"languageid");
    const std::optional<QString> destLanguage = FtsOption(database, copy.Dest, u"languageid");
    if (sourceLanguage && destLanguage)
        mapping.append({*sourceLanguage, *destLanguage});
    return mapping;
}

/// A table with external content takes only the words of a row. Its text must stand in the content table already.
void CheckContentHoldsRows(TDLSQLiteDatabase& database, const TPendingCopy& copy, const TColumnMappings& mapping)
{
    QStringList sourceFields;
    QStringList destFields;
    for (const TColumnMapping& pair : mapping) {
        sourceFields.append(pair.SourceField);
        destFields.append(pair.DestField);
    }
    const QString lost =
        Format("select 1 from (select %s from %s except select %s from %s) limit 1", JoinQuotedNames(sourceFields),
               QuoteName(copy.Source), JoinQuotedNames(destFields), QuoteName(copy.Dest));
    if (!database.GetValues(lost).isEmpty())
        throw EDesignRefused(
            Localize("%s would lose its texts, because its content table does not hold them.", DisplayName(copy.Dest)));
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
    const bool getsExternalContent = !FtsOption(database, copy.Dest, u"content").value_or("").isEmpty();
    // Both only index the rows of an ordinary table, and a new column has its values there.
    if (sourceContent && getsExternalContent)
        return database.Execute(FtsRebuildSQL(copy.Dest));
    // A module that only shows what is kept elsewhere has no rows of its own.
    if (!IsWritableTable(database, copy.Source) && !IsWritableTable(database, copy.Dest))
        return;
    const TColumnMappings mapping = MapColumns(database, copy);
    const TNoQuotedStrings strict(database, TNoQuotedStrings::TWhere::Queries);
    database.Execute(GenerateCopyDataSQL(QuoteName(copy.Source), QuoteName(copy.Dest), mapping));
    if (getsExternalContent)
        CheckContentHoldsRows(database, copy, mapping);
}
