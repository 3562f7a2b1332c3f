#pragma once

#include "lumbra/core/dataset/DataSetData.h"

#include <deque>

/// A store that keeps its rows in one list, which owns them. A descendant adds the bookmarks.
class TDLListData : public TDLDataSetData {
public:
    using TDLDataSetData::TDLDataSetData;

    qint64 GetCount() const override { return GetListCount(); }
    TDLRecData* GetItems(qint64 position) override;
    bool AllRecordsLoaded() const override { return true; }

    qint64 Append(std::unique_ptr<TDLRecData> item) override;
    void Insert(qint64 position, std::unique_ptr<TDLRecData> item) override;
    void Update(qint64 position, const TDLRecData& edited) override;
    void Delete(qint64 position) override;
    void Clear() override { FList.clear(); }

    bool Sortable() const override { return false; }
    /// By TDLRecData::CompareTo; equal rows keep their order.
    void Sort(const TField& field, Qt::SortOrder order) override;

protected:
    using TRecordList = std::deque<std::unique_ptr<TDLRecData>>;

    qint64 GetListCount() const { return qint64(FList.size()); }
    TRecordList& GetList() { return FList; }

private:
    TRecordList FList;
};
