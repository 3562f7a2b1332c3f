#pragma once

#include "lumbra/core/dataset/BufferedData.h"

/// The buffered store of a result that can be edited. A bookmark holds the row's position and the values
/// of the dataset's key fields. The position only says where to look first, so a bookmark never leads to
/// another row: not after posts, deletes or sorting, and not in the store of a later opening.
class TDLBufferedEditableData : public TDLBufferedData {
public:
    explicit TDLBufferedEditableData(TDLDataSet& dataSet);

    /// Differs from every earlier one in the process whenever rows may have moved.
    quint32 GetUpdateCount() const { return FUpdateCount; }
    void RecordUpdated() override;
    std::optional<qint64> GetBookmarkIndex(const TBookmark& bookmark) override;
    int CompareBookmarks(const TBookmark& first, const TBookmark& second) const override;
    /// A record that has nothing but the key of a bookmark; null for bytes that are none.
    std::unique_ptr<TDLRecData> ReadKey(const TBookmark& bookmark) const;

protected:
    std::unique_ptr<TBookmarkData> CreateBookmarkData() const override;

private:
    bool KeyMatchesAt(qint64 position, const QByteArray& key);
    std::optional<qint64> FindKeyNear(qint64 formerPosition, const QByteArray& key);
    std::optional<qint64> FindKeyInWindow(const QByteArray& key);
    std::optional<qint64> FindKeyAnywhere(const QByteArray& key);

    quint32 FUpdateCount;
    qint64 FLastBookmarkIndex = -1;
};
