#include "lumbra/sqlite/Database.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/sql/Parser.h"
#include "lumbra/sqlite/UniqueNames.h"
#include "platform/data/DataSet.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

#include <QSet>

namespace {

TFieldRecord DescribeColumn(const TDLTypeMappings& mappings, const QString& name, const QString& declaredType)
{
    TFieldRecord field;
    field.FieldName = field.OriginalFieldName = name;
    field.FullSQLType = declaredType;
    if (declaredType.isEmpty())
        return field;
    const TMappedType type = mappings.SQLStrToDataType(declaredType);
    field.SQLType = type.TypeName;
    field.DataType = type.DataType == ftUnknown ? ftWideString : type.DataType;
    field.Size = type.Size;
    field.Precision = type.Precision;
    return field;
}

/// Replaces each "*" by the columns that it stands for, and finds the table of each named column.
TFieldInfoRecs ResolveColumns(const TFieldInfoRecs& parsed, const QList<TTableShape>& shapes)
{
    TFieldInfoRecs fields;
    for (TFieldInfoRec field : parsed) {
        const int given = std::exchange(field.TableIndex, -1);
        for (int table = 0; table < shapes.size() && field.TableIndex < 0; ++table) {
            if (given >= 0 && given != table)
                continue;
            const TTableShape& shape = shapes[table];
            for (qsizetype column = 0; field.IsStar && column < shape.Columns.size(); ++column) {
                fields.append(TFieldInfoRec());
                fields.back().TableIndex = table;
                fields.back().FieldName = shape.Columns[column].Name;
            }
            if (!field.IsStar && (shape.FindColumn(field.FieldName) || shape.IsRowIDName(field.FieldName)))
                field.TableIndex = table;
        }
        if (!field.IsStar)
            fields.append(field);
    }
    return fields;
}

void FindRowIDField(TSelectInfo& info, int tableIndex, const TTableShape& shape)
{
    TTableInfoRec& table = info.Tables[tableIndex];
    table.RowIDField = shape.RowIDNames.value(0);
    for (int index = 0; index < info.Fields.size() && table.RowIDIndex < 0; ++index) {
        const TFieldInfoRec& field = info.Fields[index];
        if (field.TableIndex == tableIndex && shape.IsRowIDName(field.FieldName)) {
            table.RowIDIndex = index;
            table.RowIDField = field.FieldName;
        }
    }
}

/// A key needs all its columns, and a result in which no column is renamed or there twice.
void UpdateKeyInfo(TSelectInfo& info, const TTableShape& shape)
{
    QHash<QString, QString> fieldOfColumn;
    for (const TFieldInfoRec& field : std::as_const(info.Fields)) {
        const bool isRenamed = !field.FieldAlias.isEmpty() && !SameText(field.FieldAlias, field.FieldName);
        const bool isRepeated = fieldOfColumn.contains(LowerCase(field.FieldName));
        if (isRenamed || (isRepeated && !shape.IsRowIDName(field.FieldName)))
            return;
        fieldOfColumn.insert(LowerCase(field.FieldName), field.FinalName);
    }
    QStringList keyFields;
    for (const QString& column : shape.PrimaryKeyNames()) {
        if (!fieldOfColumn.contains(LowerCase(column)))
            return;
        keyFields.append(fieldOfColumn.value(LowerCase(column)));
    }
    info.Tables.front().KeyFieldNames = JoinQuotedNames(keyFields, u';');
    info.Tables.front().OriginKeyFieldNames = JoinQuotedNames(shape.PrimaryKeyNames(), u';');
}

/// For lists that are read back with SplitIdentifierList.
QString JoinNames(QStringList names)
{
    for (QString& name : names)
        name = QuoteNameIfNeeded(name);
    return names.join(u';');
}

} // namespace

bool TDLSQLiteDatabase::IsRowIDField(const QString& tableName, const QString& fieldName)
{
    return GetTableShape(tableName).IsRowIDName(fieldName);
}

QString TDLSQLiteDatabase::GetKeyFieldNames(const QString& tableName)
{
    const TTableShape shape = GetTableShape(tableName);
    return shape.RowIDNames.isEmpty() ? JoinNames(shape.PrimaryKeyNames()) : shape.RowIDNames.front();
}

QList<TIndexRecord> TDLSQLiteDatabase::GetIndexes(const QString& tableName)
{
    const TQualifiedName table = SplitQualifiedName(tableName);
    const TTableShape shape = GetTableShape(tableName);
    const TRecordSet rows = GetRecordSet(SchemaPragmaSQL(SchemaOrMain(table.Schema), "index_list", table.Name));
    QList<TIndexRecord> indexes;
    for (qsizetype row = 0; row < rows.GetRecordCount(); ++row) {
        const QString name = rows.GetValueByName(row, "name");
        if (name != shape.PrimaryIndexName)
            indexes.append({name, rows.GetValueByName(row, "unique") == u"1" ? ixUnique : TIndexOptions()});
    }
    std::sort(indexes.begin(), indexes.end(),
              [](const TIndexRecord& a, const TIndexRecord& b) { return CompareText(a.IndexName, b.IndexName) < 0; });
    if (!shape.PrimaryKey.isEmpty())
        indexes.prepend({shape.PrimaryIndexName, ixPrimary | ixUnique});
    return indexes;
}

QStringList TDLSQLiteDatabase::GetIndexFields(const QString& tableName, const QString& indexName)
{
    if (indexName.isEmpty())
        return GetTableShape(tableName).PrimaryKeyNames();
    const QString schema = SchemaOrMain(SplitQualifiedName(tableName).Schema);
    return GetRecordSet(SchemaPragmaSQL(schema, "index_info", indexName)).GetColumn("name");
}

void TDLSQLiteDatabase::UpdateIndexDefs(const QString& tableName, TIndexDefs& indexDefs)
{
    TIndexDefs read;
    for (const TIndexRecord& index : GetIndexes(tableName)) {
        QStringList fields = GetIndexFields(tableName, index.IndexName);
        // An expression has no name.
        fields.removeAll(QString());
        read.Add({index.IndexName, JoinNames(fields), index.Options});
    }
    read.SetUpdated(true);
    indexDefs = read;
}

QString TDLSQLiteDatabase::GetSelectSQL(const QString& tableName, const QStringList& fields)
{
    const QString table = QuoteTableName(tableName);
    QString columns = fields.isEmpty() ? "*" : JoinQuotedNames(fields);
    if (const QString rowID = GetRowIDFieldName(tableName); !rowID.isEmpty())
        columns.prepend(Format("%s as %s, ", rowID, rowID));
    const QString sql = Format("select %s from %s", columns, table);
    if (!IsFtsVirtualTable(tableName))
        return sql;

    // A full-text table that keeps no content refuses its columns, but only once it runs.
    const auto runs = [this](const QString& query) {
        try {
            ReadRow(query, {});
            return true;
        } catch (const ESQLiteException& failure) {
            if (failure.ErrorCode() != SQLITE_ERROR)
                throw;
            return false;
        }
    };
    const QString docIDs =
        Format("select docid from %s where %s match '%%'", table, QuoteName(SplitQualifiedName(tableName).Name));
    return !runs(sql) && runs(docIDs) ? docIDs : sql;
}

TFieldRecordArray TDLSQLiteDatabase::GetFields(const QString& tableName)
{
    TFieldRecordArray fields;
    for (const TTableShape::TColumn& column : GetTableShape(tableName).Columns) {
        if (column.Generated)
            continue;
        fields.append(DescribeColumn(FTypeMappings, column.Name, column.DeclaredType));
        fields.back().Required = column.NotNull;
        fields.back().DefaultValue = column.DefaultValue;
    }
    return fields;
}

TFieldRecordArray TDLSQLiteDatabase::GetFieldRecs(const TDataSet* dataSet, const TSQLHandle& handle)
{
    const QStringList names = handle.ColumnNames();
    const QStringList uniqueNames = UniqueNames(names);
    TFieldRecordArray fields;
    for (int column = 0; column < names.size(); ++column) {
        TFieldRecord& field =
            fields.emplace_back(DescribeColumn(FTypeMappings, names[column], handle.DeclaredType(column)));
        field.FieldName = uniqueNames[column];
        if (const TField* existing = dataSet ? dataSet->FindField(field.FieldName) : nullptr) {
            field.DataType = existing->GetDataType();
            field.Size = existing->GetSize();
        }
    }
    return fields;
}

TSelectInfo TDLSQLiteDatabase::GetFieldInfoFromSQL(const QString& sql)
{
    const auto trace = TLogging::BeginProc("TDLSQLiteDatabase.GetFieldInfoFromSQL");
    return ResolveSelectInfo(TSQLiteParser::GetParser(sql)->GetFieldInfo(), sql,
                             IsSimpleSelect(sql) ? TSelectKind::OneTable : TSelectKind::Other);
}

TSelectInfo TDLSQLiteDatabase::GetFieldInfoFromTable(const QString& tableName, const QStringList& fields)
{
    const TQualifiedName name = SplitQualifiedName(QuoteTableName(tableName));
    TSelectInfo info;
    TTableInfoRec& table = info.Tables.emplace_back();
    table.DatabaseName = name.Schema.isEmpty() ? QString() : QuoteName(name.Schema);
    table.TableName = QuoteName(name.Name);
    for (const QString& column : GetRowIDFields(tableName).mid(0, 1) + fields)
        info.Fields.emplace_back().FieldName = column;
    if (fields.isEmpty())
        info.Fields.emplace_back().IsStar = true;
    return ResolveSelectInfo(info, GetSelectSQL(tableName, fields), TSelectKind::OneTable);
}

/// Completes the tables and columns that a SELECT names by what the catalog and the prepared statement say.
TSelectInfo TDLSQLiteDatabase::ResolveSelectInfo(TSelectInfo info, const QString& sql, TSelectKind kind)
{
    QList<TTableShape> shapes;
    for (TTableInfoRec& table : info.Tables) {
        // To a statement a bare name means the first schema that has it; to the catalog it means "main".
        const QString schema = table.DatabaseName.isEmpty() ? FindSchemaOf(UnquoteIdentifier(table.TableName)) : "main";
        if (schema != u"main")
            table.DatabaseName = QuoteNameIfNeeded(schema);
        shapes.append(GetTableShape(QuoteQualifiedName(table.DatabaseName, table.TableName)));
    }
    info.Fields = ResolveColumns(info.Fields, shapes);

    const TFieldRecordArray columns = GetFieldsFromSQL(sql);
    // Where the two disagree (USING, a table-valued function), no column's source is certain.
    if (info.Fields.size() != columns.size())
        info.Fields = TFieldInfoRecs(columns.size());
    for (qsizetype index = 0; index < columns.size(); ++index) {
        TFieldInfoRec& field = info.Fields[index];
        field.OriginalFieldName = columns[index].OriginalFieldName;
        field.FinalName = columns[index].FieldName;
        field.DeclaredType = columns[index].FullSQLType;
        field.DataType = columns[index].DataType;
    }
    for (int table = 0; table < shapes.size(); ++table)
        FindRowIDField(info, table, shapes[table]);
    if (shapes.size() == 1 && kind == TSelectKind::OneTable)
        UpdateKeyInfo(info, shapes.front());
    return info;
}

QString TDLSQLiteDatabase::FixFilterExpression(const QString& filter, const TDataSet& dataSet, const QString& selectSQL)
{
    // SQLite would compare the stored form of these, or another column of the same name, or none at all.
    constexpr TFieldTypes ConvertedTypes = DateTimeFieldTypes + TFieldTypes{ftGuid};
    QStringList excluded;
    for (const TFieldInfoRec& column : GetFieldInfoFromSQL(selectSQL).Fields) {
        const TField* field = dataSet.FindField(column.FinalName);
        if (ConvertedTypes.Contains(field ? field->GetDataType() : column.DataType) ||
            (column.TableIndex >= 0 && !SameText(column.FinalName, column.FieldName)))
            excluded.append(QuoteName(column.FinalName));
    }
    for (const TField* field : dataSet.GetFields()) {
        if (field->GetFieldKind() != fkData)
            excluded.append(QuoteName(field->GetFieldName()));
    }
    return ConvertFilterToSQL(filter, excluded);
}

TMappedType TDLSQLiteDatabase::SQLStrToDataType(const QString& declaredType) const
{
    return FTypeMappings.SQLStrToDataType(declaredType);
}

QString TDLSQLiteDatabase::DataTypeToSQLStr(TFieldType dataType, int size, int precision) const
{
    return FTypeMappings.DataTypeToSQLStr(dataType, size, precision);
}
