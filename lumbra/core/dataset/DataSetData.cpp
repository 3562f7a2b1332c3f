#include "lumbra/core/dataset/DataSetData.h"

#include "lumbra/core/dataset/DataSet.h"

TFieldType DataTypeToSupportedDataType(TFieldType dataType, TFieldTypes supported)
{
    static constexpr std::pair<TFieldTypes, TFieldType> Substitutes[] = {
        {{ftSmallint, ftInteger, ftWord, ftAutoInc}, ftLargeint},
        {{ftBCD, ftFMTBcd}, ftFloat},
        {{ftBytes, ftVarBytes, ftFmtMemo, ftParadoxOle, ftDBaseOle, ftTypedBinary, ftOraBlob, ftVariant}, ftBlob},
        {{ftOraClob}, ftMemo},
        {{ftDataSet, ftInterface, ftIDispatch}, ftUnknown},
    };
    if (supported.Contains(dataType))
        return dataType;
    for (const auto& [types, substitute] : Substitutes)
        if (types.Contains(dataType))
            return substitute;
    return ftWideString;
}

TDLDataSetData::TDLDataSetData(TDLDataSet& dataSet)
    : FDataSet(dataSet), FRowIndexField(dataSet.FindField(RowIndexFieldName))
{}

std::unique_ptr<TDLRecData> TDLDataSetData::CreateRecData(TDLRecDataClass recDataClass)
{
    std::unique_ptr<TDLRecData> record = recDataClass(*this);
    record->SetBookmarkData(CreateBookmarkData());
    return record;
}

void TDLDataSetData::Peek(std::span<const qint64> positions, const std::function<void(const TDLRecData&)>& visit)
{
    for (const qint64 position : positions)
        if (const TDLRecData* record = GetItems(position))
            visit(*record);
}
