#include "lumbra/dataio/ado/ADOMetadata.h"

#include "lumbra/core/dataset/DataSetData.h"
#include "lumbra/dataio/ado/ADOTypes.h"
#include "lumbra/sqlite/TypeMapping.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <map>

namespace {

// The columns of ODBC's catalog rowsets.
enum { SchemaColumn = 2, TableColumn = 3 };
enum { TableTypeColumn = 4 };
enum { NameColumn = 4, TypeColumn = 5, SizeColumn = 7, ScaleColumn = 9, NullableColumn = 11, PositionColumn = 17 };
enum { NonUniqueColumn = 4, IndexColumn = 6, EntryColumn = 9, OrderColumn = 10, ConditionColumn = 13 };
enum { KeyNameColumn = 6 };

QString TextOf(TOdbcRecordset& rows, int column)
{
    return rows.GetText(column).value_or(QString());
}

TQualifiedName TableNameOf(TOdbcRecordset& rows)
{
    QString schema = TextOf(rows, SchemaColumn);
    return {std::move(schema), TextOf(rows, TableColumn)};
}

std::unique_ptr<TBaseFieldInfo> ReadField(TOdbcRecordset& rows, const TDLTypeMappings& typeMappings)
{
    constexpr qint64 LongestSize = 8000;
    auto field = std::make_unique<TBaseFieldInfo>();
    field->SetFieldName(TextOf(rows, NameColumn));
    const TADOType adoType = SQLTypeToADOType(int(rows.GetInteger(TypeColumn).value_or(0)));
    const qint64 size = rows.GetInteger(SizeColumn).value_or(0);
    const std::optional<qint64> scale = rows.GetInteger(ScaleColumn);
    field->SetNotNull(rows.GetInteger(NullableColumn) == 0);

    const TFieldType sourceType = ADOTypeToFieldType(adoType, size, int(scale.value_or(0)));
    // As FLOAT, whole numbers would lose their last digits from 2^53 on.
    const bool isWhole = DecimalFieldTypes.Contains(sourceType) && scale == 0;
    const TFieldType type = isWhole ? ftLargeint : DataTypeToSupportedDataType(sourceType);
    field->SetSQLType(typeMappings.DataTypeToSQLStr(type));
    if ((TextFieldTypes + BinaryFieldTypes).Contains(type) && sourceType != ftUnknown && size > 0 &&
        size <= LongestSize)
        field->SetSize(QString::number(size));
    if (TFieldTypes{ftInteger, ftLargeint, ftFloat}.Contains(type) && size > 0)
        field->SetPrecision(QString::number(size));
    return field;
}

/// One table of the tables rowset.
struct TADOItem {
    TQualifiedName Name;
    bool IsSystem = false;
};

QList<TADOItem> ListTables(const TOdbcConnectionRef& connection)
{
    TOdbcRecordset rows(connection);
    rows.OpenTables();
    QList<TADOItem> tables;
    while (rows.Fetch()) {
        const TQualifiedName name = TableNameOf(rows);
        if (const QString type = TextOf(rows, TableTypeColumn); type == u"TABLE" || type == u"SYSTEM TABLE")
            tables.append({name, type != u"TABLE"});
    }
    return tables;
}

/// The drivers of these two report a partial index as a full one, which, when it is unique, refuses valid rows.
const std::map<QString, QString> PartialIndexQueries = {
    {"PostgreSQL", "select n.nspname, c.relname from pg_catalog.pg_index i join pg_catalog.pg_class c on c.oid = "
                   "i.indexrelid join pg_catalog.pg_namespace n on n.oid = c.relnamespace where i.indpred is not null"},
    {"SQLite", "select '', i.name from sqlite_master t, pragma_index_list(t.name) i where i.partial"},
};

QList<TQualifiedName> ListPartialIndexes(const TOdbcConnectionRef& connection, QStringList& errors)
{
    const auto query = PartialIndexQueries.find(connection->GetDBMSName());
    if (query == PartialIndexQueries.end())
        return {};
    QList<TQualifiedName> indexes;
    try {
        TOdbcRecordset rows(connection);
        rows.Execute(query->second);
        while (rows.Fetch())
            indexes.append({TextOf(rows, 1), TextOf(rows, 2)});
    } catch (const EADOError& failure) {
        errors.append(Localize("Could not tell which indexes have a condition: %s", failure.Message()));
    }
    return indexes;
}

void MarkPartialIndexes(const TADOTableInfo& table, const QList<TQualifiedName>& partialIndexes)
{
    for (TBaseIndexInfo* index : *table.GetIndexes()) {
        if (partialIndexes.contains(TQualifiedName{table.GetTableSchema(), UnquoteIdentifier(index->GetIndexName())}))
            CheckedCast<TADOIndexInfo>(index)->SetIsPartial(true);
    }
}

std::unique_ptr<TADOTableInfo> CreateTableInfo(const TADOItem& item)
{
    auto table = std::make_unique<TADOTableInfo>();
    table->SetTableSchema(item.Name.Schema);
    table->SetTableName(QuoteNameIfNeeded(item.Name.Name));
    table->SetIsSystemTable(item.IsSystem);
    return table;
}

} // namespace

void TADOIndexInfo::CopyProperties(const QObject* source)
{
    SetOptions(CheckedCast<const TADOIndexInfo>(source)->GetOptions());
    TBaseIndexInfo::CopyProperties(source);
}

QString TADOTableInfo::GetFullTableName() const
{
    return GetTableSchema().isEmpty() ? GetTableName() : QuoteNameIfNeeded(GetTableSchema()) + u'.' + GetTableName();
}

void TADOTableInfo::RefreshSchema(const TOdbcConnectionRef& connection, const TDLTypeMappings& typeMappings)
{
    GetIndexes()->Clear();
    GetFields()->Clear();
    RefreshFields(connection, typeMappings);
    RefreshIndexes(connection);
}

bool TADOTableInfo::IsOwnRow(TOdbcRecordset& rows) const
{
    const TQualifiedName name = TableNameOf(rows);
    return name.Name == UnquoteIdentifier(GetTableName()) &&
           (GetTableSchema().isEmpty() || name.Schema == GetTableSchema());
}

void TADOTableInfo::RefreshFields(const TOdbcConnectionRef& connection, const TDLTypeMappings& typeMappings)
{
    TOdbcRecordset rows(connection);
    rows.OpenColumns(GetTableSchema(), UnquoteIdentifier(GetTableName()));
    // Drivers for ODBC 2 give no positions.
    const bool hasPositions = rows.GetColumns().size() >= PositionColumn;
    std::multimap<qint64, std::unique_ptr<TBaseFieldInfo>> fields;
    while (rows.Fetch()) {
        if (!IsOwnRow(rows))
            continue;
        std::unique_ptr<TBaseFieldInfo> field = ReadField(rows, typeMappings);
        const std::optional<qint64> position = hasPositions ? rows.GetInteger(PositionColumn) : std::nullopt;
        fields.emplace(position.value_or(fields.size() + 1), std::move(field));
    }
    for (auto& [position, field] : fields)
        GetFields()->Add(std::move(field));
}

QString TADOTableInfo::ReadPrimaryKeyName(const TOdbcConnectionRef& connection) const
{
    TOdbcRecordset rows(connection);
    const bool hasKey = rows.OpenPrimaryKey(GetTableSchema(), UnquoteIdentifier(GetTableName())) && rows.Fetch();
    return hasKey ? TextOf(rows, KeyNameColumn) : QString();
}

void TADOTableInfo::RefreshIndexes(const TOdbcConnectionRef& connection)
{
    const QString primaryKeyName = ReadPrimaryKeyName(connection);
    TOdbcRecordset rows(connection);
    rows.OpenIndexes(GetTableSchema(), UnquoteIdentifier(GetTableName()));
    QHash<QString, TADOIndexInfo*> indexes;
    while (rows.Fetch()) {
        const bool isUnique = rows.GetInteger(NonUniqueColumn) == 0;
        const QString name = Trim(TextOf(rows, IndexColumn));
        // The row of the table's own statistics has no name.
        if (name.isEmpty())
            continue;
        TADOIndexInfo*& index = indexes[name];
        if (!index) {
            index = GetIndexes()->Add(std::make_unique<TADOIndexInfo>());
            index->SetIndexName(QuoteNameIfNeeded(name));
            index->SetOptions(TIndexOptions().setFlag(ixUnique, isUnique).setFlag(ixPrimary, name == primaryKeyName));
        }
        TBaseIndexFieldInfo* entry = index->GetIndexFields()->Add(std::make_unique<TBaseIndexFieldInfo>());
        entry->SetFieldName(TextOf(rows, EntryColumn));
        entry->SetSortOrder(TextOf(rows, OrderColumn) == u"D" ? "DESC" : "ASC");
        index->SetIsPartial(!TextOf(rows, ConditionColumn).isEmpty());
    }
}

void TADOMetadata::SetDatabase(TADODatabase* value)
{
    if (value == FDatabase)
        return;
    Disconnect();
    FDatabase = value;
}

void TADOMetadata::Disconnect()
{
    ClearTableLists();
    GetTables()->Clear();
    if (FDatabase)
        FDatabase->Close();
}

void TADOMetadata::RefreshTables(QStringList& errors)
{
    Assert(TypeMappings && FDatabase, "A data source's model needs a database and type mappings");
    const TOdbcConnectionRef& connection = GetConnection()->GetConnectionObject();
    // Not the list's own search: other databases tell "T" from "t".
    QHash<QString, TBaseTableInfo*> gone;
    for (TBaseTableInfo* table : *GetTables())
        gone.insert(table->GetName(), table);

    const QList<TQualifiedName> partialIndexes = ListPartialIndexes(connection, errors);
    for (const TADOItem& item : ListTables(connection)) {
        if (item.IsSystem && !GetIncludeSystemTables())
            continue;
        std::unique_ptr<TADOTableInfo> fresh = CreateTableInfo(item);
        TBaseTableInfo* known = gone.take(fresh->GetName());
        auto* table = known ? CheckedCast<TADOTableInfo>(known) : GetTables()->Add(std::move(fresh));
        try {
            table->RefreshSchema(connection, *TypeMappings);
            MarkPartialIndexes(*table, partialIndexes);
        } catch (const EADOError& failure) {
            errors.append(
                Localize("Error refreshing schema for table \"%s\": %s", table->GetName(), failure.Message()));
            GetTables()->Remove(table);
        }
    }
    for (TBaseTableInfo* table : std::as_const(gone))
        GetTables()->Remove(table);
}
