#pragma once

#include "lumbra/core/dataset/ListData.h"
#include "platform/rtl/Method.h"

class TDLBufferedData;

/// Store, offset, limit. The handler appends the rows from position `offset` on, `limit` of them unless
/// the result ends or the store answers IsLoadFull. When it raises, the store keeps the window it had; it may close the
/// dataset first.
using TLoadRecordsEvent = TMethodOf<TDLBufferedData*, qint64, qint64>;

/// A store that holds only a window of a much longer result, at most twice Limit rows, and asks its owner
/// for other rows when they are needed. Changes reach it after the database has taken them, so they never
/// load anything. Whoever needs rows outside the window while a load is running gets ELoadRefused.
class TDLBufferedData : public TDLListData {
public:
    static constexpr qint64 DefaultLimit = 512;
    /// Of the values that one load may bring; its first row comes whatever its size.
    static constexpr qint64 BytesPerLoad = 16 * 1024 * 1024;
    static constexpr TFieldTypes BufferedFieldTypes = RecordFieldTypes - TFieldTypes{ftInteger};

    explicit TDLBufferedData(TDLDataSet& dataSet);

    /// The position of the window's first row. Another offset or limit empties the window.
    qint64 GetOffset() const { return FOffset; }
    void SetOffset(qint64 offset);
    qint64 GetLimit() const { return FLimit; }
    void SetLimit(qint64 limit);
    qint64 GetWindowCount() const { return GetListCount(); }
    /// Places new windows ahead of a reader who keeps going one way, instead of around the row asked for.
    bool GetSmartBuffering() const { return FSmartBuffering; }
    void SetSmartBuffering(bool value) { FSmartBuffering = value; }
    /// How many rows are known to exist. Loads raise it; Insert and Delete keep it in step.
    qint64 GetLastRecNo() const { return FLastRecNo; }
    void SetLastRecNo(qint64 count) { FLastRecNo = count; }

    /// Replaces the window by the rows from `offset` on.
    void LoadWindow(qint64 offset);
    /// The load in progress has used up its bytes, and should end.
    bool IsLoadFull() const { return FLoad && FLoad->IsFull(); }
    /// How many rows of the size last seen one load would hold.
    qint64 GetFittingRows() const { return std::min(FLimit, FFittingRows); }

    TFieldTypes SupportedTypes() const override { return BufferedFieldTypes; }
    /// LastRecNo. The dataset's UnfilteredCount may guess higher while it does not know the end.
    qint64 GetCount() const override { return FLastRecNo; }
    TDLRecData* GetItems(qint64 position) override;
    void Peek(std::span<const qint64> positions, const std::function<void(const TDLRecData&)>& visit) override;
    bool AllRecordsLoaded() const override;

    qint64 Append(std::unique_ptr<TDLRecData> item) override;
    /// A window that does not reach the position is dropped: the next read brings the row.
    void Insert(qint64 position, std::unique_ptr<TDLRecData> item) override;
    void Update(qint64 position, const TDLRecData& edited) override;
    void Delete(qint64 position) override;
    /// Drops the window; during a load, what that load has appended so far.
    void Clear() override;
    bool DiscardData(qint64 position, const TField& field) override;

    bool Sortable() const override { return AllRecordsLoaded(); }
    void Sort(const TField& field, Qt::SortOrder order) override;

    TLoadRecordsEvent OnLoadRecords;

protected:
    /// Null for a position outside the window; loads nothing.
    TDLRecData* FindInWindow(qint64 position);

private:
    struct TLoad {
        bool IsFull() const { return Bytes >= BytesPerLoad; }

        qint64 Offset = 0;
        TRecordList Records = {};
        qint64 Bytes = 0;
    };

    TLoad Load(qint64 offset, qint64 limit);
    qint64 PlaceWindow(qint64 position);
    void DropWindow();
    void TrimWindow(qint64 keptPosition);
    void CacheBlobs(TDLRecData& record);

    QList<const TField*> FBlobFields;
    std::optional<TLoad> FLoad;
    qint64 FOffset = 0;
    qint64 FLimit = DefaultLimit;
    qint64 FFittingRows = BytesPerLoad;
    qint64 FLastRecNo = 0;
    int FBackSteps = 0;
    bool FSmartBuffering = false;
    bool FSorted = false;
    bool FWindowIsFull = false;
};

/// The buffered store of a result that cannot be edited: a bookmark is the row's position.
class TDLBufferedReadOnlyData : public TDLBufferedData {
public:
    using TDLBufferedData::TDLBufferedData;

    /// Raises "Dataset is read-only".
    void Delete(qint64 position) override;
    std::optional<qint64> GetBookmarkIndex(const TBookmark& bookmark) override;
    int CompareBookmarks(const TBookmark& first, const TBookmark& second) const override;

protected:
    std::unique_ptr<TBookmarkData> CreateBookmarkData() const override;
};
