#include "lumbra/sqlite/dataset/KeyList.h"

#include "lumbra/core/values/DataConversion.h"
#include "lumbra/sqlite/Storage.h"

#include <QSet>

namespace {

constexpr qsizetype SizeOfSize = sizeof(qint32);

enum TValueMark : char { NullMark, IntegerMark, FloatMark, TextMark, RawTextMark, BlobMark };

void AppendSized(QByteArray& target, QByteArrayView bytes)
{
    target.append(RawBytesOf(qint32(bytes.size()))).append(bytes);
}

QByteArrayView ReadSized(QByteArrayView source)
{
    return source.sliced(SizeOfSize, BytesToInteger(source.first(SizeOfSize)));
}

QByteArray Encode(const QVariantList& key)
{
    QByteArray bytes;
    const auto add = [&](TValueMark mark, QByteArrayView value) { AppendSized(bytes.append(mark), value); };
    for (const QVariant& value : key) {
        switch (StorageClassOf(value)) {
        case TStorageClass::Null: add(NullMark, {}); break;
        case TStorageClass::Integer: add(IntegerMark, RawBytesOf(value.toLongLong())); break;
        case TStorageClass::Float: add(FloatMark, RawBytesOf(value.toDouble())); break;
        case TStorageClass::Blob: add(BlobMark, value.toByteArray()); break;
        case TStorageClass::Text:
            IsRawText(value) ? add(RawTextMark, TextToBytes(value)) : add(TextMark, RawBytesOf(value.toString()));
        }
    }
    return bytes;
}

QVariant DecodeValue(char mark, QByteArrayView bytes)
{
    switch (mark) {
    case IntegerMark: return BytesToInt64(bytes);
    case FloatMark: return BytesToDouble(bytes);
    case TextMark: return BytesToString(bytes);
    case RawTextMark: return TextFromBytes(bytes);
    case BlobMark: return bytes.toByteArray();
    default: return {};
    }
}

/// The ascending positions at which `list` has a value that `wanted` has too.
template <class TValueAt>
std::vector<qint64> Intersect(const TKeyList& list, const TKeyList& wanted, TValueAt valueAt)
{
    QSet<decltype(valueAt(list, 0))> values;
    values.reserve(wanted.GetCount());
    for (qint64 position = 0; position < wanted.GetCount(); ++position)
        values.insert(valueAt(wanted, position));
    std::vector<qint64> positions;
    for (qint64 position = 0; position < list.GetCount(); ++position) {
        if (values.contains(valueAt(list, position)))
            positions.push_back(position);
    }
    return positions;
}

} // namespace

qint64 TKeyList::EntryAt(qint64 position) const
{
    return position < std::ssize(FFront) ? FFront[size_t(position)] : FBack[size_t(GetCount() - 1 - position)];
}

QByteArrayView TKeyList::BytesAt(qint64 position) const
{
    return ReadSized(QByteArrayView(FPool).sliced(EntryAt(position)));
}

QVariantList TKeyList::GetKey(qint64 position) const
{
    if (FKind == TKind::RowIDs)
        return {EntryAt(position)};
    QVariantList key;
    for (QByteArrayView rest = BytesAt(position); !rest.isEmpty();) {
        const QByteArrayView value = ReadSized(rest.sliced(1));
        key.append(DecodeValue(rest.front(), value));
        rest = QByteArrayView(value.end(), rest.end());
    }
    return key;
}

std::optional<qint64> TKeyList::Find(const QVariantList& key, qint64 guess) const
{
    const qint64 rowID = key.front().toLongLong();
    const QByteArray bytes = Encode(key);
    const auto isAt = [&](qint64 position) {
        return FKind == TKind::RowIDs ? EntryAt(position) == rowID : BytesAt(position) == bytes;
    };
    if (guess >= 0 && guess < GetCount() && isAt(guess))
        return guess;
    for (qint64 position = 0; position < GetCount(); ++position) {
        if (isAt(position))
            return position;
    }
    return std::nullopt;
}

std::vector<qint64> TKeyList::FindAll(const TKeyList& wanted) const
{
    if (FKind == TKind::RowIDs)
        return Intersect(*this, wanted, [](const TKeyList& list, qint64 position) { return list.EntryAt(position); });
    return Intersect(*this, wanted, [](const TKeyList& list, qint64 position) { return list.BytesAt(position); });
}

void TKeyList::Insert(qint64 position, const QVariantList& key)
{
    if (FKind == TKind::RowIDs)
        return InsertEntry(position, key.front().toLongLong());
    InsertEntry(position, FPool.size());
    AppendSized(FPool, Encode(key));
}

void TKeyList::InsertEntry(qint64 position, qint64 entry)
{
    MoveGap(position);
    FFront.push_back(entry);
}

void TKeyList::Remove(qint64 position)
{
    MoveGap(position + 1);
    FFront.pop_back();
}

void TKeyList::MoveGap(qint64 position)
{
    const auto move = [](std::deque<qint64>& from, std::deque<qint64>& to, qint64 count) {
        to.insert(to.end(), from.rbegin(), from.rbegin() + count);
        from.resize(from.size() - size_t(count));
    };
    if (position < std::ssize(FFront))
        move(FFront, FBack, std::ssize(FFront) - position);
    else if (position > std::ssize(FFront))
        move(FBack, FFront, position - std::ssize(FFront));
}
