#pragma once

#include "platform/data/RecordBuffer.h"

#include <functional>

/// The neighbouring rows that a dataset holds as record buffers, one of them the active one.
/// Owned by its dataset. When the row to be made active cannot be read, the window stays as it was.
class TRecordWindow {
public:
    struct TSource {
        std::function<std::unique_ptr<TRecordBuffer>()> Create;
        /// Fills the buffer with the row of that index; false when there is none.
        std::function<bool(TRecordBuffer&, qint64)> Read;
    };

    explicit TRecordWindow(TSource source) : FSource(std::move(source)) {}

    int GetCount() const { return int(FBuffers.size()); }
    int GetCapacity() const { return FCapacity; }
    /// Drops what is too much; Fill reads what is missing.
    void SetCapacity(int capacity);

    /// Null while the window is empty.
    TRecordBuffer* GetActive() const { return FBuffers.empty() ? nullptr : FBuffers[FActiveSlot].get(); }
    /// The active row's index in the dataset, -1 while the window is empty.
    qint64 GetActiveIndex() const { return FBuffers.empty() ? -1 : FFirstIndex + FActiveSlot; }
    int GetActiveSlot() const { return FActiveSlot; }
    void SetActiveSlot(int slot);

    /// Scrolls as little as possible. False, and nothing changes, when there is no such row.
    bool MoveTo(qint64 index);
    /// Reads every row anew, that of `index` into `slot` if there are enough rows before it. False as above.
    bool Reload(qint64 index, int slot);
    /// Reads the rows that are missing after and before those held.
    void Fill();
    /// Makes a record that the source does not hold yet the active row. Only Reload may follow.
    void Insert(qint64 index, std::unique_ptr<TRecordBuffer> record);
    void Clear();
    /// The same rows have got other indexes, the active one this.
    void Renumber(qint64 activeIndex) { FFirstIndex = activeIndex - FActiveSlot; }

private:
    std::unique_ptr<TRecordBuffer> Read(qint64 index);
    void Restart(qint64 index, std::unique_ptr<TRecordBuffer> record);
    void FillBefore();
    bool ReadBefore();
    bool ReadAfter();
    void Trim();

    TSource FSource;
    std::vector<std::unique_ptr<TRecordBuffer>> FBuffers;
    std::unique_ptr<TRecordBuffer> FSpare; // lets a walk through all rows go without allocating
    qint64 FFirstIndex = 0;
    int FActiveSlot = 0;
    int FCapacity = 1;
};
