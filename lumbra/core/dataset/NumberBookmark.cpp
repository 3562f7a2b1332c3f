#include "lumbra/core/dataset/NumberBookmark.h"

#include "lumbra/core/values/DataCompare.h"
#include "lumbra/core/values/DataConversion.h"

TBookmark NumberToBookmark(quint32 number)
{
    return IntegerToBytes(qint32(number));
}

std::optional<quint32> BookmarkToNumber(const TBookmark& bookmark)
{
    const auto number = quint32(BytesToInteger(bookmark));
    return bookmark.size() == sizeof number && number != 0 ? std::optional(number) : std::nullopt;
}

int CompareNumberBookmarks(const TBookmark& first, const TBookmark& second)
{
    return CompareThreeWay(BookmarkToNumber(first), BookmarkToNumber(second));
}
