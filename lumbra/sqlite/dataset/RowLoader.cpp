#include "lumbra/sqlite/dataset/RowLoader.h"

#include "lumbra/core/values/DataConversion.h"
#include "lumbra/sqlite/Storage.h"
#include "lumbra/sqlite/dataset/SQLiteRecData.h"
#include "lumbra/sqlite/statements/SQLHandle.h"

void TRowLoader::Add(int column, const TField& field, TBlobLoading blobs)
{
    qsizetype largest = TDLSQLiteRecData::LargestSmallBlob;
    if (blobs == TBlobLoading::Whole || field.GetDataType() == ftGuid)
        largest = std::numeric_limits<qsizetype>::max();
    else if (BinaryFieldTypes.Contains(field.GetDataType()))
        largest = std::max<qsizetype>(largest, StorageOptions().MaxBlobSize);
    FColumns.append({column, &field, largest});
}

void TRowLoader::Load(const TSQLHandle& row, TDLSQLiteRecData& record) const
{
    for (const TColumn& column : FColumns)
        LoadColumn(row, column, record);
}

void TRowLoader::LoadColumn(const TSQLHandle& row, const TColumn& column, TDLSQLiteRecData& record)
{
    const TField& field = *column.Field;
    const TStorageClass storage = row.StorageClass(column.Index);
    const auto load = [&](QByteArrayView bytes) { record.LoadValue(field, bytes, quint8(storage)); };
    switch (storage) {
    case TStorageClass::Integer: return load(RawBytesOf(row.ColumnInteger(column.Index)));
    case TStorageClass::Float: return load(RawBytesOf(row.ColumnFloat(column.Index)));
    case TStorageClass::Text:
        return row.InUtf16File() ? load(row.ColumnUtf16(column.Index))
                                 : record.LoadText(field, row.ColumnUtf8(column.Index));
    case TStorageClass::Blob: {
        const QByteArrayView blob = row.ColumnBlob(column.Index);
        if (blob.size() <= column.LargestBlob)
            return load(blob);
        load({});
        return record.SetFullData(field, false);
    }
    case TStorageClass::Null:
        if (record.GetHasData(field))
            record.LoadActualValue(field, {});
    }
}

bool TRowLoader::Matches(const TSQLHandle& row, const TDLSQLiteRecData& record) const
{
    return std::all_of(FColumns.begin(), FColumns.end(), [&](const TColumn& column) {
        const TField& field = *column.Field;
        return row.StorageClass(column.Index) == record.GetStorageClass(field) &&
               (!record.GetFullData(field) || row.ColumnValue(column.Index) == record.GetActualValue(field));
    });
}

int TRowLoader::ColumnOf(const TField& field) const
{
    for (const TColumn& column : FColumns) {
        if (column.Field == &field)
            return column.Index;
    }
    return -1;
}
