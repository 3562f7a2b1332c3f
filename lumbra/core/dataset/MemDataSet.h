#pragma once

#include "lumbra/core/dataset/DataSet.h"
#include "lumbra/core/dataset/ListData.h"

/// The store of rows that live only in memory. A bookmark is the row's identity, a number that grows
/// from 1 and is never used again, so it survives sorting and the removal of other rows.
class TDLMemDataSetData : public TDLListData {
public:
    using TDLListData::TDLListData;

    qint64 Append(std::unique_ptr<TDLRecData> item) override;
    void Insert(qint64 position, std::unique_ptr<TDLRecData> item) override;
    bool Sortable() const override { return true; }
    std::optional<qint64> GetBookmarkIndex(const TBookmark& bookmark) override;
    int CompareBookmarks(const TBookmark& first, const TBookmark& second) const override;

protected:
    std::unique_ptr<TBookmarkData> CreateBookmarkData() const override;

private:
    quint32 FLastBookmark = 0;
    qint64 FLastFound = 0;
};

/// A dataset whose rows live only in memory, from opening to closing; filters and Refresh keep them.
/// Give it fields or field definitions, then open it.
class TDLMemDataSet : public TDLDataSet {
    Q_OBJECT
public:
    Q_INVOKABLE explicit TDLMemDataSet(QObject* owner = nullptr) : TDLDataSet(owner) {}

    /// Describes the existing fields in the field definitions.
    void CreateDataSet() { UpdateFieldDefs(); }
    bool Sortable() const override { return true; }

protected:
    std::unique_ptr<TDLDataSetData> CreateDataSetData() override;
    void Reload() override;
};
