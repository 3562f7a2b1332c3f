#include "lumbra/dataio/ado/ADOMetadata.h"

#include "lumbra/core/dataset/DataSetData.h"
#include "lumbra/dataio/ado/ADOCatalog.h"
#include "lumbra/dataio/ado/ADOTypes.h"
#include "lumbra/sqlite/TypeMapping.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

namespace {

std::unique_ptr<TBaseFieldInfo> CreateField(const TADOColumnShape& column, const TDLTypeMappings& typeMappings)
{
    constexpr qint64 LongestSize = 8000;
    auto field = std::make_unique<TBaseFieldInfo>();
    field->SetFieldName(column.Name);
    field->SetNotNull(column.NotNull);

    const TFieldType sourceType =
        ADOTypeToFieldType(SQLTypeToADOType(column.SQLType), column.Size, int(column.Scale.value_or(0)));
    // As FLOAT, whole numbers would lose their last digits from 2^53 on.
    const bool isWhole = DecimalFieldTypes.Contains(sourceType) && column.Scale == 0;
    const TFieldType type = isWhole ? ftLargeint : DataTypeToSupportedDataType(sourceType);
    field->SetSQLType(typeMappings.DataTypeToSQLStr(type));
    if ((TextFieldTypes + BinaryFieldTypes).Contains(type) && sourceType != ftUnknown && column.Size > 0 &&
        column.Size <= LongestSize)
        field->SetSize(QString::number(column.Size));
    if (TFieldTypes{ftInteger, ftLargeint, ftFloat}.Contains(type) && column.Size > 0)
        field->SetPrecision(QString::number(column.Size));
    return field;
}

std::unique_ptr<TADOIndexInfo> CreateIndex(const TADOIndexShape& shape)
{
    auto index = std::make_unique<TADOIndexInfo>();
    index->SetIndexName(QuoteNameIfNeeded(shape.Name));
    index->SetOptions(TIndexOptions().setFlag(ixUnique, shape.IsUnique).setFlag(ixPrimary, shape.IsPrimary));
    index->SetIsPartial(shape.IsPartial);
    for (const auto& [name, descending] : shape.Entries) {
        TBaseIndexFieldInfo* entry = index->GetIndexFields()->Add(std::make_unique<TBaseIndexFieldInfo>());
        entry->SetFieldName(name);
        entry->SetSortOrder(descending ? "DESC" : "ASC");
    }
    return index;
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

void TADOTableInfo::RefreshSchema(TOdbcThread& connection, const TDLTypeMappings& typeMappings)
{
    GetIndexes()->Clear();
    GetFields()->Clear();
    const TADOTableShape shape =
        connection.Run([name = TQualifiedName{GetTableSchema(), UnquoteIdentifier(GetTableName())}](
                           const TOdbcConnectionRef& source) { return ReadADOTable(source, name); });
    for (const TADOColumnShape& column : shape.Columns)
        GetFields()->Add(CreateField(column, typeMappings));
    for (const TADOIndexShape& index : shape.Indexes)
        GetIndexes()->Add(CreateIndex(index));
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
    const TOdbcThreadRef connection = GetConnection()->GetConnectionObject();
    // Not the list's own search: other databases tell "T" from "t".
    QHash<QString, TBaseTableInfo*> gone;
    for (TBaseTableInfo* table : *GetTables())
        gone.insert(table->GetName(), table);

    QList<TQualifiedName> partialIndexes;
    try {
        partialIndexes = connection->Run(ListPartialIndexes);
    } catch (const EADOError& failure) {
        errors.append(Localize("Could not tell which indexes have a condition: %s", failure.Message()));
    }
    for (const TADOItem& item : connection->Run(ListADOTables)) {
        if (item.IsSystem && !GetIncludeSystemTables())
            continue;
        std::unique_ptr<TADOTableInfo> fresh = CreateTableInfo(item);
        TBaseTableInfo* known = gone.take(fresh->GetName());
        auto* table = known ? CheckedCast<TADOTableInfo>(known) : GetTables()->Add(std::move(fresh));
        try {
            table->RefreshSchema(*connection, *TypeMappings);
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
