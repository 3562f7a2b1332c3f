#pragma once

#include <QVariant>

#include <deque>
#include <optional>
#include <vector>

/// The keys of up to many millions of rows, in an order. A row id takes 8 bytes, any other key that and its values.
/// Inserting and removing are quick near the place of the last such change. Keys are equal when their stored values
/// are, byte for byte. A plain value; the caller checks its positions.
class TKeyList {
public:
    enum class TKind { RowIDs, Values };

    explicit TKeyList(TKind kind) : FKind(kind) {}

    qint64 GetCount() const { return std::ssize(FFront) + std::ssize(FBack); }
    QVariantList GetKey(qint64 position) const;
    /// Looks at `guess` first, then at all.
    std::optional<qint64> Find(const QVariantList& key, qint64 guess = 0) const;
    /// The ascending positions of the keys that are in the other list too.
    std::vector<qint64> FindAll(const TKeyList& wanted) const;

    void AppendRowID(qint64 rowID) { InsertEntry(GetCount(), rowID); }
    void Insert(qint64 position, const QVariantList& key);
    void Remove(qint64 position);

private:
    qint64 EntryAt(qint64 position) const;
    QByteArrayView BytesAt(qint64 position) const;
    void InsertEntry(qint64 position, qint64 entry);
    void MoveGap(qint64 position);

    TKind FKind;
    /// The entries before the gap, and those behind it in reverse. An entry is a row id or an offset into FPool.
    /// A vector that grows would hold the window while it moves a hundred million of them.
    std::deque<qint64> FFront;
    std::deque<qint64> FBack;
    /// For each key its size and its encoded values.
    QByteArray FPool;
};
