#include "lumbra/core/dataset/BufferedEditableData.h"

#include "lumbra/core/dataset/DataSet.h"
#include "lumbra/core/values/DataCompare.h"
#include "lumbra/core/values/DataConversion.h"

namespace {

constexpr qint32 BookmarkTag = 0x083DA4E6;
constexpr qsizetype NumberSize = sizeof(qint32);

/// On the wire: the tag, the two numbers and the key's length, 32 bits each, then the key.
struct TBookmarkRec {
    static constexpr qsizetype HeaderSize = 4 * NumberSize;

    static std::optional<TBookmarkRec> Read(const TBookmark& bytes)
    {
        const auto number = [&](int n) {
            return BytesToInteger(QByteArrayView(bytes).sliced(n * NumberSize, NumberSize));
        };
        if (bytes.size() <= HeaderSize || number(0) != BookmarkTag || number(3) != bytes.size() - HeaderSize)
            return std::nullopt;
        return TBookmarkRec{quint32(number(1)), quint32(number(2)), bytes.sliced(HeaderSize)};
    }

    TBookmark ToBytes() const
    {
        return IntegerToBytes(BookmarkTag) + IntegerToBytes(qint32(UpdateCount)) + IntegerToBytes(qint32(RecNo)) +
               IntegerToBytes(qint32(Key.size())) + Key;
    }

    quint32 UpdateCount;
    quint32 RecNo;
    QByteArray Key;
};

/// The tag, then for each key field a 0 for Null, or 1 + the value's tag, its length and its bytes.
/// Without the lengths, different keys could run together into the same bytes.
QByteArray GetKeyValue(const TDLRecData& record)
{
    QByteArray key = IntegerToBytes(BookmarkTag);
    for (const TField* field : record.GetDataSetData().GetDataSet().GetKeyFields()) {
        if (!record.GetHasData(*field)) {
            key.append('\0');
            continue;
        }
        const QByteArrayView bytes = record.GetRawView(*field);
        key.append(char(1 + record.GetTag(*field))).append(IntegerToBytes(qint32(bytes.size()))).append(bytes);
    }
    return key;
}

/// A record that has nothing but this key; null when the bytes are no key of the dataset.
std::unique_ptr<TDLRecData> ReadKeyValue(TDLDataSet& dataSet, QByteArrayView key)
{
    std::unique_ptr<TDLRecData> record = dataSet.CreateRecData();
    qsizetype at = NumberSize;
    for (const TField* field : dataSet.GetKeyFields()) {
        if (at >= key.size())
            return nullptr;
        const auto mark = quint8(key[at++]);
        if (mark == 0)
            continue;
        const qint32 length = at + NumberSize <= key.size() ? BytesToInteger(key.sliced(at, NumberSize)) : -1;
        at += NumberSize;
        if (length < 0 || length > key.size() - at)
            return nullptr;
        record->LoadValue(*field, key.sliced(at, length), mark - 1);
        at += length;
    }
    return at == key.size() ? std::move(record) : nullptr;
}

quint32 NextUpdateCount()
{
    static quint32 last = 0;
    return ++last;
}

class TBufferedEditableBookmarkData final : public TBookmarkData {
public:
    TBookmark GetBookmark(const TDLRecData& record) const override
    {
        return TBookmarkRec{FUpdateCount, FRecNo, GetKeyValue(record)}.ToBytes();
    }

    void UpdateBookmark(const TDLRecData& stored, qint64 position) override
    {
        FUpdateCount = static_cast<const TDLBufferedEditableData&>(stored.GetDataSetData()).GetUpdateCount();
        FRecNo = quint32(position + 1);
    }

    std::unique_ptr<TBookmarkData> Clone() const override
    {
        return std::make_unique<TBufferedEditableBookmarkData>(*this);
    }

private:
    quint32 FUpdateCount = 0;
    quint32 FRecNo = 0;
};

} // namespace

TDLBufferedEditableData::TDLBufferedEditableData(TDLDataSet& dataSet)
    : TDLBufferedData(dataSet), FUpdateCount(NextUpdateCount())
{}

void TDLBufferedEditableData::RecordUpdated()
{
    FUpdateCount = NextUpdateCount();
}

std::unique_ptr<TBookmarkData> TDLBufferedEditableData::CreateBookmarkData() const
{
    return std::make_unique<TBufferedEditableBookmarkData>();
}

int TDLBufferedEditableData::CompareBookmarks(const TBookmark& first, const TBookmark& second) const
{
    const std::optional<TBookmarkRec> a = TBookmarkRec::Read(first);
    const std::optional<TBookmarkRec> b = TBookmarkRec::Read(second);
    if (!a || !b)
        return int{a.has_value()} - int{b.has_value()};
    return a->UpdateCount == b->UpdateCount ? CompareCardinal(a->RecNo, b->RecNo) : CompareThreeWay(a->Key, b->Key);
}

std::unique_ptr<TDLRecData> TDLBufferedEditableData::ReadKey(const TBookmark& bookmark) const
{
    const std::optional<TBookmarkRec> mark = TBookmarkRec::Read(bookmark);
    return mark ? ReadKeyValue(GetDataSet(), mark->Key) : nullptr;
}

std::optional<qint64> TDLBufferedEditableData::GetBookmarkIndex(const TBookmark& bookmark)
{
    const std::optional<TBookmarkRec> mark = TBookmarkRec::Read(bookmark);
    if (!mark)
        return std::nullopt;
    const qint64 former = qint64{mark->RecNo} - 1;

    // After changes, what is in memory comes first: deleting a long selection finds each row beside the last.
    std::optional<qint64> found;
    if (mark->UpdateCount != FUpdateCount)
        found = FindKeyNear(former, mark->Key);
    if (!found && KeyMatchesAt(former, mark->Key))
        found = former;
    if (!found)
        found = FindKeyInWindow(mark->Key);
    if (!found)
        found = FindKeyAnywhere(mark->Key);
    FLastBookmarkIndex = found.value_or(-1);
    return found;
}

bool TDLBufferedEditableData::KeyMatchesAt(qint64 position, const QByteArray& key)
{
    const TDLRecData* record = GetDataSet().GetStoredRecord(position);
    return record && GetKeyValue(*record) == key;
}

std::optional<qint64> TDLBufferedEditableData::FindKeyNear(qint64 formerPosition, const QByteArray& key)
{
    for (const qint64 position : {formerPosition, FLastBookmarkIndex, FLastBookmarkIndex + 1, FLastBookmarkIndex - 1})
        if (FindInWindow(position) && KeyMatchesAt(position, key))
            return position;
    return FindKeyInWindow(key);
}

std::optional<qint64> TDLBufferedEditableData::FindKeyInWindow(const QByteArray& key)
{
    for (qint64 position = GetOffset(); FindInWindow(position); ++position)
        if (KeyMatchesAt(position, key))
            return position;
    return std::nullopt;
}

std::optional<qint64> TDLBufferedEditableData::FindKeyAnywhere(const QByteArray& key)
{
    TDLDataSet& dataSet = GetDataSet();
    const std::unique_ptr<TDLRecData> keyRecord = ReadKeyValue(dataSet, key);
    if (!keyRecord)
        return std::nullopt;
    if (dataSet.CanLookUpKey())
        return dataSet.LookUpKey(*keyRecord);

    // The dataset may have a fast search, but one by values: a key that does not fit its type has none.
    const QList<TField*> fields = dataSet.GetKeyFields();
    if (std::ranges::none_of(fields, [&](const TField* field) { return keyRecord->IsSuspicious(*field); })) {
        const std::optional<qint64> found = dataSet.SearchStore(TRecordKey::Of(*keyRecord, fields));
        if (!found || KeyMatchesAt(*found, key))
            return found;
    }
    for (qint64 position = 0; dataSet.GetStoredRecord(position); ++position)
        if (KeyMatchesAt(position, key))
            return position;
    return std::nullopt;
}
