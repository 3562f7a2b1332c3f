#include "platform/data/DataSet.h"

#include "platform/rtl/Localize.h"

#include <algorithm>
#include <limits>

bool TDataSet::ReadRecord(TRecordBuffer& buffer, qint64 index)
{
    if (!GetRecord(buffer, index))
        return false;
    buffer.SetBookmarkFlag(bfCurrent);
    CalculateFields(buffer);
    return true;
}

TRecordPage TDataSet::ReadPage(qint64 first, int count)
{
    CheckActive();
    TRecordPage page;
    for (qint64 index = first; index >= 0 && index - first < count; ++index) {
        std::unique_ptr<TRecordBuffer> record = AllocRecordBuffer();
        if (!ReadRecord(*record, index))
            break;
        page.push_back(std::move(record));
    }
    return page;
}

/// Where the row is gone, the last one takes its place; the first, if even the count is out of date.
void TDataSet::ReloadWindow(qint64 index, int slot)
{
    if (!FWindow.Reload(std::max<qint64>(index, 0), slot) && !FWindow.Reload(InternalLast(), slot) &&
        !FWindow.Reload(0, 0))
        FWindow.Clear();
    FUnreadIndex = 0;
    ResetEnds();
}

void TDataSet::ResetEnds()
{
    FBof = FEof = IsEmpty();
}

void TDataSet::Resync(TResyncMode mode)
{
    CheckActive();
    const qint64 index = IsEmpty() ? FUnreadIndex : GetRecordIndex();
    if (!IsEditing())
        ReloadWindow(index, mode == rmCenter ? (GetBufferCount() - 1) / 2 : FWindow.GetActiveSlot());
    DataEvent(deDataSetChange);
}

void TDataSet::BeginScroll()
{
    CheckBrowseMode();
    FUnchosenReason.clear();
    FireBefore(BeforeScroll);
}

void TDataSet::EndScroll()
{
    if (std::exchange(FRowsRenumbered, false))
        DataEvent(deDataSetChange);
    DataEvent(deDataSetScroll);
    Fire(AfterScroll);
}

void TDataSet::First()
{
    BeginScroll();
    InternalFirst();
    ReloadWindow(0, 0);
    FBof = true;
    EndScroll();
}

void TDataSet::Last()
{
    BeginScroll();
    ReloadWindow(InternalLast(), GetBufferCount() - 1);
    FEof = true;
    EndScroll();
}

/// The records that a move passes, in its order and as they are on show. Nothing for a way too long to remember.
std::optional<TRecordPage> TDataSet::ReadWay(qint64 distance)
{
    constexpr qint64 LongestWay = 1024;
    if (std::abs(distance) > LongestWay)
        return std::nullopt;
    // A row that is being inserted stands before the stored one of the same index.
    const qint64 next = GetRecordIndex() + (FState == dsInsert ? 0 : 1);
    const qint64 first = distance > 0 ? next : std::max<qint64>(GetRecordIndex() + distance, 0);
    TRecordPage way = ReadPage(first, int(distance > 0 ? distance : GetRecordIndex() - first));
    if (distance < 0)
        std::ranges::reverse(way);
    return way;
}

qint64 TDataSet::MoveBy(qint64 distance)
{
    if (IsEditing())
        UpdateRecord();
    // The post may put the record elsewhere, or take it out of the rows, but the user means the way on show. So he does
    // above an untouched new row, which is dropped and may leave the cursor on the very row that he means.
    const bool endsElsewhere = GetModified() || (FState == dsInsert && distance < 0);
    const std::optional<TRecordPage> way = endsElsewhere ? ReadWay(distance) : std::nullopt;
    CheckBrowseMode();
    ChooseRow();
    if (distance == 0 || (distance > 0 ? FEof : FBof))
        return 0;
    FireBefore(BeforeScroll);
    const qint64 gone = way ? GoAlong(*way, distance) : MoveFromHere(distance);
    EndScroll();
    return gone;
}

qint64 TDataSet::GoAlong(const TRecordPage& way, qint64 distance)
{
    if (way.empty()) {
        FBof = distance < 0;
        FEof = distance > 0;
        return 0;
    }
    const std::optional<qint64> target = FindBookmark(way.back()->GetBookmark());
    if (!target || !FWindow.MoveTo(*target))
        return MoveFromHere(distance);
    ResetEnds();
    return distance > 0 ? std::ssize(way) : -std::ssize(way);
}

qint64 TDataSet::MoveFromHere(qint64 distance)
{
    const qint64 start = GetRecordIndex();
    const bool arrived = FWindow.MoveTo(start + std::min(distance, std::numeric_limits<qint64>::max() - start));
    if (!arrived && distance != 1)
        FWindow.MoveTo(distance < 0 ? 0 : InternalLast());
    FBof = !arrived && distance < 0;
    FEof = !arrived && distance > 0;
    return GetRecordIndex() - start;
}

bool TDataSet::MoveToRecord(qint64 index)
{
    if (!FWindow.Reload(index, (GetBufferCount() - 1) / 2))
        return false;
    ResetEnds();
    DataEvent(deDataSetScroll);
    return true;
}

void TDataSet::SetRecNo(qint64 recNo)
{
    CheckActive();
    if (recNo <= 0 || recNo == GetRecordIndex() + 1)
        return;
    BeginScroll();
    if (MoveToRecord(recNo - 1))
        Fire(AfterScroll);
}

TBookmark TDataSet::GetBookmark() const
{
    const TRecordBuffer* record = FWindow.GetActive();
    if (!record || record->GetBookmarkFlag() != bfCurrent)
        return {};
    // An edit may be changing the very values that the bookmark is made of.
    return (FOldBuffer ? *FOldBuffer : *record).GetBookmark();
}

bool TDataSet::IsAt(const TBookmark& bookmark) const
{
    const TBookmark current = GetBookmark();
    return !current.isEmpty() && CompareBookmarks(current, bookmark) == 0;
}

bool TDataSet::TryGotoBookmark(const TBookmark& bookmark)
{
    if (bookmark.isEmpty())
        return false;
    BeginScroll();
    const std::optional<qint64> index = FindBookmark(bookmark);
    const bool found = index && MoveToRecord(*index);
    Fire(AfterScroll);
    return found;
}

void TDataSet::GotoBookmark(const TBookmark& bookmark)
{
    if (!bookmark.isEmpty() && !TryGotoBookmark(bookmark))
        throw EBookmarkError(Localize("Bookmark not found"));
}

std::optional<qint64> TDataSet::IndexOf(const TBookmark& bookmark)
{
    return GetActive() && !bookmark.isEmpty() ? FindBookmark(bookmark) : std::nullopt;
}

std::optional<qint64> TDataSet::FindRecord(const TRecordKey& key)
{
    const std::unique_ptr<TRecordBuffer> record = AllocRecordBuffer();
    for (qint64 index = 0; ReadRecord(*record, index); ++index)
        if (key.Matches(*record))
            return index;
    return std::nullopt;
}

bool TDataSet::LocateRecord(const TRecordKey& key)
{
    if (IsEmpty())
        return false;
    if (key.Matches(*FWindow.GetActive())) {
        ResetEnds();
        return true;
    }
    const std::optional<qint64> index = FindRecord(key);
    return index && MoveToRecord(*index);
}

bool TDataSet::LocateValues(const QString& keyFields, const QVariant& keyValues, TLocateOptions options)
{
    const QList<TField*> fields = GetFieldList(keyFields);
    const QVariantList values = KeyValuesToArray(keyValues);
    return fields.size() == values.size() && LocateRecord(TRecordKey(fields, values, options));
}

bool TDataSet::Locate(const QString& keyFields, const QVariant& keyValues, TLocateOptions options)
{
    BeginScroll();
    if (!LocateValues(keyFields, keyValues, options))
        return false;
    Fire(AfterScroll);
    return true;
}

QVariant TDataSet::Lookup(const QString& keyFields, const QVariant& keyValues, const QString& resultFields)
{
    CheckBrowseMode();
    return LocateValues(keyFields, keyValues, {}) ? FieldValues(resultFields) : QVariant();
}
