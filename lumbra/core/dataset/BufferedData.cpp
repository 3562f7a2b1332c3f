#include "lumbra/core/dataset/BufferedData.h"

#include "lumbra/core/dataset/BlobCache.h"
#include "lumbra/core/dataset/DataSet.h"
#include "lumbra/core/dataset/NumberBookmark.h"
#include "platform/rtl/Localize.h"

#include <QScopeGuard>

namespace {

/// That many backward moves in a row place a window wholly before the row asked for.
constexpr int MaxBackSteps = 2;
/// Up to this size a blob takes little more memory than its entry in the cache would.
constexpr qsizetype LargestKeptBlob = 255;

class TBufferedReadOnlyBookmarkData final : public TBookmarkData {
public:
    TBookmark GetBookmark(const TDLRecData&) const override { return NumberToBookmark(FRecNo); }
    void UpdateBookmark(const TDLRecData&, qint64 position) override { FRecNo = quint32(position + 1); }
    std::unique_ptr<TBookmarkData> Clone() const override
    {
        return std::make_unique<TBufferedReadOnlyBookmarkData>(*this);
    }

private:
    quint32 FRecNo = 1;
};

} // namespace

TDLBufferedData::TDLBufferedData(TDLDataSet& dataSet) : TDLListData(dataSet)
{
    for (const TField* field : dataSet.GetFields())
        if (BinaryFieldTypes.Contains(field->GetDataType()))
            FBlobFields.append(field);
}

void TDLBufferedData::SetOffset(qint64 offset)
{
    if (offset < 0)
        throw Exception(Localize("Invalid offset"));
    if (std::exchange(FOffset, offset) != offset)
        DropWindow();
}

void TDLBufferedData::SetLimit(qint64 limit)
{
    Assert(limit > 0, "A window holds at least one row");
    if (std::exchange(FLimit, limit) != limit)
        DropWindow();
}

void TDLBufferedData::DropWindow()
{
    TDLListData::Clear();
    FSorted = false;
}

void TDLBufferedData::Clear()
{
    if (FLoad)
        FLoad = TLoad{FLoad->Offset};
    else
        DropWindow();
}

TDLRecData* TDLBufferedData::FindInWindow(qint64 position)
{
    return TDLListData::GetItems(position - FOffset);
}

TDLRecData* TDLBufferedData::GetItems(qint64 position)
{
    if (TDLRecData* record = FindInWindow(position); record || position < 0)
        return record;
    LoadWindow(PlaceWindow(position));
    if (FWindowIsFull && !FindInWindow(position))
        LoadWindow(position);
    return FindInWindow(position);
}

/// The offset of a new window that holds the position.
qint64 TDLBufferedData::PlaceWindow(qint64 position)
{
    FLimit = std::max<qint64>(FLimit, 2 * GetDataSet().GetBufferCount());
    const qint64 rows = GetFittingRows();
    qint64 rowsBefore = rows / 2;
    if (FSmartBuffering) {
        FBackSteps = std::clamp(FBackSteps + (position > FOffset ? -1 : 1), 0, MaxBackSteps);
        rowsBefore = rows * FBackSteps / MaxBackSteps;
    }
    return std::max<qint64>(position - std::min(rowsBefore, rows - 1), 0);
}

void TDLBufferedData::LoadWindow(qint64 offset)
{
    TLoad load = Load(offset, FLimit);
    GetList() = std::move(load.Records);
    FWindowIsFull = load.IsFull();
    FOffset = offset;
    FSorted = false;
}

TDLBufferedData::TLoad TDLBufferedData::Load(qint64 offset, qint64 limit)
{
    if (FLoad)
        throw ELoadRefused(Localize("Rows are still being loaded"));
    const std::shared_ptr<TDLDataSetData> keptAlive = weak_from_this().lock();
    FLoad = TLoad{offset};
    const auto endLoad = qScopeGuard([this] { FLoad.reset(); });

    OnLoadRecords(this, offset, limit);
    if (keptAlive.use_count() == 1)
        throw EDatabaseError(Localize("The dataset was closed while its rows were being loaded"));
    if (!FLoad->Records.empty())
        FFittingRows = std::max<qint64>(BytesPerLoad / (FLoad->Bytes / std::ssize(FLoad->Records) + 1), 1);
    return std::move(*FLoad);
}

void TDLBufferedData::Peek(std::span<const qint64> positions, const std::function<void(const TDLRecData&)>& visit)
{
    TLoad aside;
    bool endReached = false;
    for (const qint64 position : positions) {
        if (const TDLRecData* record = FindInWindow(position)) {
            visit(*record);
            continue;
        }
        const auto isAside = [&] { return position - aside.Offset < std::ssize(aside.Records); };
        if (!isAside() && !endReached) {
            const qint64 lastInReach = *std::prev(std::ranges::lower_bound(positions, position + FLimit));
            const qint64 limit = lastInReach - position + 1;
            aside = Load(position, limit);
            endReached = std::ssize(aside.Records) < limit && !aside.IsFull();
        }
        if (!isAside())
            return;
        visit(*aside.Records[position - aside.Offset]);
    }
}

bool TDLBufferedData::AllRecordsLoaded() const
{
    return FOffset == 0 && GetDataSet().ValidRecordCount() && GetDataSet().GetUnfilteredCount() == GetWindowCount();
}

qint64 TDLBufferedData::Append(std::unique_ptr<TDLRecData> item)
{
    TRecordList& records = FLoad ? FLoad->Records : GetList();
    const qint64 recNo = (FLoad ? FLoad->Offset : FOffset) + std::ssize(records) + 1;
    if (FLoad)
        FLoad->Bytes += item->GetLargeValuesSize();
    CacheBlobs(*records.emplace_back(std::move(item)));
    FLastRecNo = std::max(FLastRecNo, recNo);
    if (!FLoad)
        TrimWindow(recNo - 1);
    return recNo;
}

void TDLBufferedData::Insert(qint64 position, std::unique_ptr<TDLRecData> item)
{
    ++FLastRecNo;
    if (position < FOffset || position > FOffset + GetWindowCount())
        return DropWindow();
    CacheBlobs(*item);
    TDLListData::Insert(position - FOffset, std::move(item));
    TrimWindow(position);
}

/// Halves a window that has outgrown twice the limit; the half with the given position stays.
void TDLBufferedData::TrimWindow(qint64 keptPosition)
{
    if (GetWindowCount() <= 2 * FLimit)
        return;
    if (FSorted)
        return DropWindow(); // half of its order would not fit the rows that the database sends next
    TRecordList& window = GetList();
    if (keptPosition - FOffset >= FLimit) {
        window.erase(window.begin(), window.begin() + FLimit);
        FOffset += FLimit;
    } else {
        window.resize(FLimit);
    }
}

void TDLBufferedData::Update(qint64 position, const TDLRecData& edited)
{
    if (TDLRecData* record = FindInWindow(position)) {
        record->Assign(edited);
        CacheBlobs(*record);
    }
}

void TDLBufferedData::Delete(qint64 position)
{
    --FLastRecNo;
    if (FindInWindow(position))
        TDLListData::Delete(position - FOffset);
    else
        DropWindow();
}

bool TDLBufferedData::DiscardData(qint64 position, const TField& field)
{
    if (!GetDataSet().CanReloadField(field))
        return false;
    if (TDLRecData* record = FindInWindow(position)) {
        record->DiscardData(field);
        CacheBlobs(*record);
    }
    return true;
}

void TDLBufferedData::CacheBlobs(TDLRecData& record)
{
    if (FBlobFields.isEmpty())
        return;
    for (const TField* field : std::as_const(FBlobFields))
        if (record.GetRawView(*field).size() > LargestKeptBlob && GetDataSet().CanReloadField(*field))
            record.MarkDiscardable(*field);
    TBlobCache::Instance().Add(record);
}

void TDLBufferedData::Sort(const TField& field, Qt::SortOrder order)
{
    Assert(Sortable(), "Only a window that holds the whole result can be sorted");
    TDLListData::Sort(field, order);
    FSorted = true;
    RecordUpdated();
}

void TDLBufferedReadOnlyData::Delete(qint64)
{
    throw EDatabaseError(Localize("Dataset is read-only"));
}

std::optional<qint64> TDLBufferedReadOnlyData::GetBookmarkIndex(const TBookmark& bookmark)
{
    const std::optional<quint32> recNo = BookmarkToNumber(bookmark);
    if (!recNo || (GetDataSet().ValidRecordCount() && *recNo > GetDataSet().GetUnfilteredCount()))
        return std::nullopt;
    return *recNo - 1;
}

int TDLBufferedReadOnlyData::CompareBookmarks(const TBookmark& first, const TBookmark& second) const
{
    return CompareNumberBookmarks(first, second);
}

std::unique_ptr<TBookmarkData> TDLBufferedReadOnlyData::CreateBookmarkData() const
{
    return std::make_unique<TBufferedReadOnlyBookmarkData>();
}
