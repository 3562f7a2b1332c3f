#include "platform/data/UntouchedRow.h"

#include "platform/rtl/Guard.h"

bool IsInUntouchedRow(TDataSet& dataSet)
{
    if (dataSet.GetState() != dsInsert)
        return false;
    dataSet.UpdateRecord();
    return dataSet.GetState() == dsInsert && !dataSet.GetModified();
}

TUntouchedRowPause::TUntouchedRowPause(TDataSet& dataSet)
{
    if (dataSet.GetState() != dsInsert || dataSet.GetModified())
        return;
    FDataSet = &dataSet;
    FInsert = dataSet.GetActiveRecord()->GetBookmarkFlag() == bfEOF ? &TDataSet::Append : &TDataSet::Insert;
    FDisabled.emplace(dataSet);
    dataSet.Cancel();
}

TUntouchedRowPause::~TUntouchedRowPause()
{
    if (FDataSet && FDataSet->GetState() == dsBrowse && FDataSet->GetCanModify())
        Guard([this] { (FDataSet->*FInsert)(); });
}
