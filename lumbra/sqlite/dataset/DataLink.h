#pragma once

#include "platform/data/DataLink.h"

/// A query's link to its master: an open query is opened again whenever the master moves to another row.
/// The query owns it.
class TDLDataLink : public TDetailDataLink {
public:
    using TDetailDataLink::TDetailDataLink;

protected:
    void ActiveChanged() override { RefreshDetail(); }
    void RecordChanged(TField* field) override
    {
        if (!field)
            RefreshDetail();
    }

private:
    void RefreshDetail()
    {
        TDataSet& detail = GetDetailDataSet();
        const TDataSet* master = GetDataSet();
        if (!detail.GetActive() || !master || !master->GetActive() || master->GetState() == dsSetKey)
            return;
        const TControlsDisabled disabled(detail);
        detail.Close();
        detail.Open();
    }
};
