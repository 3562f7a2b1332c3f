#include "lumbra/core/dataset/MemDataSet.h"

#include "lumbra/core/dataset/NumberBookmark.h"

namespace {

struct TMemBookmarkData final : TBookmarkData {
    static quint32& IdentityOf(const TDLRecData& record)
    {
        return static_cast<TMemBookmarkData&>(record.GetBookmarkData()).Identity;
    }

    TBookmark GetBookmark(const TDLRecData&) const override { return NumberToBookmark(Identity); }
    void UpdateBookmark(const TDLRecData& stored, qint64) override { Identity = IdentityOf(stored); }
    std::unique_ptr<TBookmarkData> Clone() const override { return std::make_unique<TMemBookmarkData>(*this); }

    quint32 Identity = 0;
};

} // namespace

qint64 TDLMemDataSetData::Append(std::unique_ptr<TDLRecData> item)
{
    Insert(GetCount(), std::move(item));
    return GetCount();
}

void TDLMemDataSetData::Insert(qint64 position, std::unique_ptr<TDLRecData> item)
{
    TMemBookmarkData::IdentityOf(*item) = ++FLastBookmark;
    TDLListData::Insert(position, std::move(item));
}

std::optional<qint64> TDLMemDataSetData::GetBookmarkIndex(const TBookmark& bookmark)
{
    // Bookmarks mostly come in the order of their rows or against it, so each search spreads from the last find.
    const std::optional<quint32> identity = BookmarkToNumber(bookmark);
    for (qint64 step = 0; identity && step < GetCount(); ++step) {
        const qint64 distance = step % 2 == 0 ? step / 2 : GetCount() - 1 - step / 2;
        const qint64 position = (FLastFound + distance) % GetCount();
        if (TMemBookmarkData::IdentityOf(*GetItems(position)) == *identity)
            return FLastFound = position;
    }
    return std::nullopt;
}

int TDLMemDataSetData::CompareBookmarks(const TBookmark& first, const TBookmark& second) const
{
    return CompareNumberBookmarks(first, second);
}

std::unique_ptr<TBookmarkData> TDLMemDataSetData::CreateBookmarkData() const
{
    return std::make_unique<TMemBookmarkData>();
}

std::unique_ptr<TDLDataSetData> TDLMemDataSet::CreateDataSetData()
{
    return std::make_unique<TDLMemDataSetData>(*this);
}

/// Closing would lose the rows, and there is nowhere else to read them from.
void TDLMemDataSet::Reload()
{
    ApplyFilter();
    Resync();
}
