#include "lumbra/dataio/ado/ADOCatalog.h"

#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <map>

namespace {

// The columns of ODBC's catalog rowsets.
enum { CatalogColumn = 1, SchemaColumn = 2, TableColumn = 3 };
enum { TableTypeColumn = 4 };
enum { NameColumn = 4, TypeColumn = 5, SizeColumn = 7, ScaleColumn = 9, NullableColumn = 11, PositionColumn = 17 };
enum { NonUniqueColumn = 4, IndexColumn = 6, EntryColumn = 9, OrderColumn = 10, ConditionColumn = 13 };
enum { KeyNameColumn = 6 };

/// The drivers of these two report a partial index as a full one, which, when it is unique, refuses valid rows.
const std::map<QString, QString> PartialIndexQueries = {
    {"PostgreSQL", "select n.nspname, c.relname from pg_catalog.pg_index i join pg_catalog.pg_class c on c.oid = "
                   "i.indexrelid join pg_catalog.pg_namespace n on n.oid = c.relnamespace where i.indpred is not null"},
    {"SQLite", "select '', i.name from sqlite_master t, pragma_index_list(t.name) i where i.partial"},
};

QString TextOf(TOdbcRecordset& rows, int column)
{
    return rows.GetText(column).value_or(QString());
}

/// Every rowset has it in the same two columns.
TQualifiedName TableNameOf(TOdbcRecordset& rows)
{
    QString schema = TextOf(rows, SchemaColumn);
    return {std::move(schema), TextOf(rows, TableColumn)};
}

bool IsRowOf(TOdbcRecordset& rows, const TQualifiedName& table)
{
    const TQualifiedName name = TableNameOf(rows);
    return name.Name == table.Name && (table.Schema.isEmpty() || name.Schema == table.Schema);
}

TADOColumnShape ReadColumn(TOdbcRecordset& rows)
{
    TADOColumnShape column;
    column.Name = TextOf(rows, NameColumn);
    column.SQLType = int(rows.GetInteger(TypeColumn).value_or(0));
    column.Size = rows.GetInteger(SizeColumn).value_or(0);
    column.Scale = rows.GetInteger(ScaleColumn);
    column.NotNull = rows.GetInteger(NullableColumn) == 0;
    return column;
}

QList<TADOColumnShape> ReadColumns(const TOdbcConnectionRef& connection, const TQualifiedName& table)
{
    TOdbcRecordset rows(connection);
    rows.OpenColumns(table.Schema, table.Name);
    // Drivers for ODBC 2 give no positions.
    const bool hasPositions = rows.GetColumns().size() >= PositionColumn;
    std::multimap<qint64, TADOColumnShape> columns;
    while (rows.Fetch()) {
        if (!IsRowOf(rows, table))
            continue;
        TADOColumnShape column = ReadColumn(rows);
        const std::optional<qint64> position = hasPositions ? rows.GetInteger(PositionColumn) : std::nullopt;
        columns.emplace(position.value_or(columns.size() + 1), std::move(column));
    }
    QList<TADOColumnShape> sorted;
    for (auto& [position, column] : columns)
        sorted.append(std::move(column));
    return sorted;
}

QString ReadPrimaryKeyName(const TOdbcConnectionRef& connection, const TQualifiedName& table)
{
    TOdbcRecordset rows(connection);
    const bool hasKey = rows.OpenPrimaryKey(table.Schema, table.Name) && rows.Fetch();
    return hasKey ? TextOf(rows, KeyNameColumn) : QString();
}

QList<TADOIndexShape> ReadIndexes(const TOdbcConnectionRef& connection, const TQualifiedName& table)
{
    const QString primaryKeyName = ReadPrimaryKeyName(connection, table);
    TOdbcRecordset rows(connection);
    rows.OpenIndexes(table.Schema, table.Name);
    QList<TADOIndexShape> indexes;
    while (rows.Fetch()) {
        const bool isUnique = rows.GetInteger(NonUniqueColumn) == 0;
        const QString name = Trim(TextOf(rows, IndexColumn));
        // The row of the table's own statistics has no name.
        if (name.isEmpty())
            continue;
        auto index = std::ranges::find(indexes, name, &TADOIndexShape::Name);
        if (index == indexes.end())
            index = indexes.insert(index, {name, isUnique, name == primaryKeyName, false, {}});
        QString entry = TextOf(rows, EntryColumn);
        index->Entries.append({std::move(entry), TextOf(rows, OrderColumn) == u"D"});
        index->IsPartial = !TextOf(rows, ConditionColumn).isEmpty();
    }
    return indexes;
}

} // namespace

QList<TADOItem> ListADOTables(const TOdbcConnectionRef& connection)
{
    const QString database = connection->GetDatabaseName();
    TOdbcRecordset rows(connection);
    rows.OpenTables();
    std::map<QString, QList<TADOItem>> catalogs;
    while (rows.Fetch()) {
        QList<TADOItem>& tables = catalogs[TextOf(rows, CatalogColumn)];
        const TQualifiedName name = TableNameOf(rows);
        if (const QString type = TextOf(rows, TableTypeColumn); type == u"TABLE" || type == u"SYSTEM TABLE")
            tables.append({name, type != u"TABLE"});
    }
    // The server may have the name in other letter case than the connection, or two that differ only in that.
    const auto letterCase = catalogs.contains(database) ? Qt::CaseSensitive : Qt::CaseInsensitive;
    // The only catalog is the connection's, whatever a driver for files calls it.
    const bool hasOthers = catalogs.size() > 1 && !database.isEmpty();
    QList<TADOItem> own;
    for (const auto& [catalog, tables] : catalogs)
        if (!hasOthers || catalog.isEmpty() || catalog.compare(database, letterCase) == 0)
            own.append(tables);
    if (hasOthers && own.isEmpty())
        throw EADOError(Localize("The database \"%s\" has no tables. Choose another one in the connection.", database));
    return own;
}

QList<TQualifiedName> ListPartialIndexes(const TOdbcConnectionRef& connection)
{
    const auto query = PartialIndexQueries.find(connection->GetDBMSName());
    if (query == PartialIndexQueries.end())
        return {};
    TOdbcRecordset rows(connection);
    rows.Execute(query->second);
    QList<TQualifiedName> indexes;
    while (rows.Fetch()) {
        QString schema = TextOf(rows, 1);
        indexes.append({std::move(schema), TextOf(rows, 2)});
    }
    return indexes;
}

TADOTableShape ReadADOTable(const TOdbcConnectionRef& connection, const TQualifiedName& table)
{
    return {ReadColumns(connection, table), ReadIndexes(connection, table)};
}
