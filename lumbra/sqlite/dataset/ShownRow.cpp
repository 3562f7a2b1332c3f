#include "lumbra/sqlite/dataset/ShownRow.h"

#include "lumbra/sqlite/dataset/SQLDataSet.h"

TShownRow RememberRow(const TDataSet& dataSet, const TRecordBuffer& record)
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(&dataSet);
    return {record.GetBookmark(), rows ? rows->GetDigests(record) : QList<size_t>()};
}
