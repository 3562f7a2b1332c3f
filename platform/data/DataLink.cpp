#include "platform/data/DataLink.h"

#include "platform/rtl/Localize.h"

TDataLink::~TDataLink()
{
    Detach();
}

void TDataLink::Detach()
{
    if (!FDataSource)
        return;
    TDataSet* dataSet = GetDataSet();
    std::exchange(FDataSource, nullptr)->FLinks.removeOne(this);
    if (dataSet)
        dataSet->UpdateBufferCount();
}

void TDataLink::SetDataSource(TDataSource* dataSource)
{
    if (dataSource == FDataSource)
        return;
    Detach();
    UpdateActive();
    if (dataSource) {
        FDataSource = dataSource;
        FDataSource->FLinks.append(this);
        if (TDataSet* dataSet = GetDataSet())
            dataSet->UpdateBufferCount();
        UpdateActive();
    }
    UpdateEditing();
}

void TDataLink::UpdateActive()
{
    const bool active = FDataSource && FDataSource->GetState() != dsInactive;
    if (std::exchange(FActive, active) == active)
        return;
    UpdateFirstRecord();
    ActiveChanged();
}

void TDataLink::UpdateEditing()
{
    const bool editing = FActive && !FReadOnly && GetDataSet() && GetDataSet()->IsEditing();
    if (std::exchange(FEditing, editing) != editing)
        EditingChanged();
}

void TDataLink::SetReadOnly(bool readOnly)
{
    FReadOnly = readOnly;
    UpdateEditing();
}

bool TDataLink::Edit()
{
    if (!FReadOnly && FDataSource)
        FDataSource->Edit();
    return FEditing;
}

void TDataLink::SetBufferCount(int count)
{
    FBufferCount = std::max(count, 1);
    if (TDataSet* dataSet = GetDataSet())
        dataSet->UpdateBufferCount();
    UpdateFirstRecord();
}

int TDataLink::GetRecordCount() const
{
    return GetDataSet() ? std::min(GetDataSet()->FWindow.GetCount(), FBufferCount) : 0;
}

int TDataLink::GetActiveRecord() const
{
    return GetDataSet() ? GetDataSet()->FWindow.GetActiveSlot() - FFirstRecord : 0;
}

void TDataLink::SetActiveRecord(int record)
{
    CheckIndex(record, GetRecordCount());
    GetDataSet()->FWindow.SetActiveSlot(FFirstRecord + record);
}

/// Another link may have asked for more rows: this one's share of them follows the active row.
void TDataLink::UpdateFirstRecord()
{
    if (GetRecordCount() == 0) {
        FFirstRecord = 0;
        return;
    }
    const TRecordWindow& window = GetDataSet()->FWindow;
    const int active = window.GetActiveSlot();
    FFirstRecord = std::clamp(FFirstRecord, std::max(active - FBufferCount + 1, 0),
                              std::min(active, window.GetCount() - GetRecordCount()));
}

void TDataLink::DataEvent(TDataEvent event, TField* field)
{
    switch (event) {
    case deRecordChange: return RecordChanged(field);
    case deDataSetChange: return DataSetChanged();
    case deDataSetScroll: return DataSetScrolled();
    case deLayoutChange: return LayoutChanged();
    case deUpdateRecord: return UpdateData();
    case deCheckBrowseMode: return CheckBrowseMode();
    default: return;
    }
}

void TDetailDataLink::SetDataSource(TDataSource* dataSource)
{
    if (dataSource && dataSource->IsLinkedTo(&FDetail))
        throw EDatabaseError(Localize("Circular reference"));
    TDataLink::SetDataSource(dataSource);
}

void TDetailDataLink::CheckBrowseMode()
{
    if (FDetail.GetActive())
        FDetail.CheckBrowseMode();
}

void TMasterDataLink::SetFieldNames(const QString& fieldNames)
{
    if (std::exchange(FFieldNames, fieldNames) != fieldNames)
        ActiveChanged();
}

QList<TField*> TMasterDataLink::GetFields() const
{
    const TDataSet* master = GetDataSet();
    return GetActive() && master && master->GetActive() ? master->GetFieldList(FFieldNames) : QList<TField*>();
}

void TMasterDataLink::ActiveChanged()
{
    Fire(GetFields().isEmpty() ? OnMasterDisable : OnMasterChange);
}

void TMasterDataLink::RecordChanged(TField* field)
{
    const QList<TField*> fields = GetFields();
    if (!fields.isEmpty() && GetDataSource()->GetState() != dsSetKey && (!field || fields.contains(field)))
        Fire(OnMasterChange);
}

void TMasterDataLink::Fire(const TNotifyEvent& event)
{
    TDataSet& detail = GetDetailDataSet();
    if (detail.GetActive() && !detail.IsDestroying())
        event(&detail);
}
