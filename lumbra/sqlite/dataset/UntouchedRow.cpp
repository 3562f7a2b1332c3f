#include "lumbra/sqlite/dataset/UntouchedRow.h"

#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "platform/rtl/Guard.h"

namespace {

void CheckIsReadable(const TDataSet& dataSet)
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(&dataSet);
    if (!rows)
        return;
    // An open statement could still read what no other can.
    rows->GetDatabase()->ResetHandles();
    rows->GetDatabase()->LockForReading(rows->GetTableInfoRecs().value(0).DatabaseName);
}

} // namespace

bool IsInEmptyRow(const TDataSet& dataSet)
{
    return dataSet.GetState() == dsInsert && !dataSet.GetModified();
}

bool IsInUntouchedRow(TDataSet& dataSet)
{
    if (dataSet.GetState() != dsInsert)
        return false;
    dataSet.UpdateRecord();
    return IsInEmptyRow(dataSet);
}

TInsertion GetInsertion(const TDataSet& dataSet)
{
    return dataSet.GetActiveRecord()->GetBookmarkFlag() == bfEOF ? &TDataSet::Append : &TDataSet::Insert;
}

TUntouchedRowPause::TUntouchedRowPause(TDataSet& dataSet)
{
    if (!IsInEmptyRow(dataSet))
        return;
    // The last row could not be looked for, and so no new one be opened behind it.
    CheckIsReadable(dataSet);
    FDataSet = &dataSet;
    FInsert = GetInsertion(dataSet);
    FDisabled.emplace(dataSet);
    dataSet.Cancel();
}

TUntouchedRowPause::~TUntouchedRowPause()
{
    if (FDataSet && FDataSet->GetState() == dsBrowse && FDataSet->GetCanModify())
        Guard([this] { (FDataSet->*FInsert)(); });
}
