#include "platform/data/DataSource.h"

#include "platform/data/DataLink.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

TDataSource::TDataSource(QObject* owner) : TComponent(owner) {}

TDataSource::~TDataSource()
{
    OnStateChange = nullptr;
    Guard([this] { SetDataSet(nullptr); });
    for (TDataLink* link : std::as_const(FLinks))
        link->FDataSource = nullptr;
}

void TDataSource::SetDataSet(TDataSet* dataSet)
{
    if (dataSet == FDataSet)
        return;
    for (const TDataSet* detail = dataSet; detail && detail->GetDataSource();
         detail = detail->GetDataSource()->GetDataSet())
        if (detail->GetDataSource() == this)
            throw EDatabaseError(Localize("Circular reference"));

    if (FDataSet) {
        FDataSet->FDataSources.removeOne(this);
        FDataSet->UpdateBufferCount();
        DetachDataSet();
    }
    if (dataSet) {
        FDataSet = dataSet;
        FDataSet->FDataSources.append(this);
        FDataSet->UpdateBufferCount();
        UpdateState();
    }
}

void TDataSource::DetachDataSet()
{
    FDataSet = nullptr;
    UpdateState();
}

void TDataSource::SetEnabled(bool enabled)
{
    FEnabled = enabled;
    UpdateState();
}

void TDataSource::Edit()
{
    if (FAutoEdit && FState == dsBrowse)
        FDataSet->Edit();
}

bool TDataSource::IsLinkedTo(const TDataSet* dataSet) const
{
    if (!FDataSet)
        return false;
    const TDataSource* master = FDataSet->GetDataSource();
    return FDataSet == dataSet || (master && master->IsLinkedTo(dataSet));
}

int TDataSource::GetBufferCount() const
{
    int count = 1;
    for (const TDataLink* link : FLinks)
        count = std::max(count, link->GetBufferCount());
    return count;
}

/// A link may destroy itself, other links or this source while it is notified.
void TDataSource::ForEachLink(const std::function<void(TDataLink&)>& notify)
{
    const QPointer<TDataSource> self(this);
    const QList<TDataLink*> links = FLinks;
    for (TDataLink* link : links)
        if (self && FLinks.contains(link))
            notify(*link);
}

void TDataSource::UpdateState()
{
    const TDataSetState state = FEnabled && FDataSet ? FDataSet->FState : dsInactive;
    const TDataSetState former = std::exchange(FState, state);
    if (state == former)
        return;
    const QPointer<TDataSource> self(this);
    ForEachLink([](TDataLink& link) { link.UpdateActive(); });
    if (self)
        ForEachLink([](TDataLink& link) { link.UpdateEditing(); });
    if (self)
        OnStateChange(this);
    if (self && former == dsInactive)
        OnDataChange(this, nullptr);
}

void TDataSource::DataEvent(TDataEvent event, TField* field)
{
    if (event == deUpdateState)
        return UpdateState();
    if (FState == dsInactive)
        return;
    const QPointer<TDataSource> self(this);
    ForEachLink([event, field](TDataLink& link) {
        link.UpdateFirstRecord();
        link.DataEvent(event, field);
    });
    const bool showsOtherData =
        event == deRecordChange || event == deDataSetChange || event == deDataSetScroll || event == deLayoutChange;
    if (self && showsOtherData)
        OnDataChange(this, field);
}
