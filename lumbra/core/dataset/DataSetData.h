#pragma once

#include "lumbra/core/dataset/RecData.h"

#include <functional>
#include <optional>
#include <span>

class TDLDataSet;

/// The types that records can hold.
inline constexpr TFieldTypes RecordFieldTypes =
    TextFieldTypes + BinaryFieldTypes + DateTimeFieldTypes +
    TFieldTypes{ftInteger, ftLargeint, ftBoolean, ftFloat, ftCurrency, ftGuid};

/// `dataType` when it is among `supported`, else the nearest type that records can hold, or ftUnknown.
TFieldType DataTypeToSupportedDataType(TFieldType dataType, TFieldTypes supported = RecordFieldTypes);

/// The rows of one open TDLDataSet, which owns this store. Positions count from 0 and know nothing of
/// the dataset's filter. Main thread.
class TDLDataSetData : public std::enable_shared_from_this<TDLDataSetData> {
public:
    /// The dataset's fields are bound by now.
    explicit TDLDataSetData(TDLDataSet& dataSet);
    virtual ~TDLDataSetData() = default;
    Q_DISABLE_COPY_MOVE(TDLDataSetData)

    TDLDataSet& GetDataSet() const { return FDataSet; }
    /// Null when the dataset has no field named RowIndexFieldName.
    const TField* GetRowIndexField() const { return FRowIndexField; }
    virtual TFieldTypes SupportedTypes() const { return RecordFieldTypes; }
    std::unique_ptr<TDLRecData> CreateRecData(TDLRecDataClass recDataClass);

    virtual qint64 GetCount() const = 0;
    /// Null when there is no such row. It may load rows, and is valid until the store is used again.
    virtual TDLRecData* GetItems(qint64 position) = 0;
    /// Shows the rows of ascending positions to `visit`, as far as they exist; what the store holds stays.
    virtual void Peek(std::span<const qint64> positions, const std::function<void(const TDLRecData&)>& visit);
    virtual bool AllRecordsLoaded() const = 0;

    /// Adds a row that was read from the source; answers its position counted from 1.
    virtual qint64 Append(std::unique_ptr<TDLRecData> item) = 0;
    /// A new row before the one at `position`, or after the last.
    virtual void Insert(qint64 position, std::unique_ptr<TDLRecData> item) = 0;
    /// The row takes the values of `edited`.
    virtual void Update(qint64 position, const TDLRecData& edited) = 0;
    virtual void Delete(qint64 position) = 0;
    virtual void Clear() = 0;
    /// Frees a value of the row if it can be loaded again, and answers whether it can.
    virtual bool DiscardData(qint64 /*position*/, const TField&) { return false; }
    /// Rows may have changed their positions; the dataset calls this after every post and delete.
    virtual void RecordUpdated() {}

    virtual bool Sortable() const = 0;
    virtual void Sort(const TField& field, Qt::SortOrder order) = 0;

    /// The position of the row that a bookmark names; none also for bytes that are no bookmark.
    virtual std::optional<qint64> GetBookmarkIndex(const TBookmark& bookmark) = 0;
    /// An empty bookmark is less than every other.
    virtual int CompareBookmarks(const TBookmark& first, const TBookmark& second) const = 0;

protected:
    virtual std::unique_ptr<TBookmarkData> CreateBookmarkData() const = 0;

private:
    TDLDataSet& FDataSet;
    const TField* FRowIndexField;
};
