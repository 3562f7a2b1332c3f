#pragma once

// Bookmarks that are nothing but a 32-bit number above 0, written as 4 little-endian bytes.

#include "platform/data/RecordBuffer.h"

#include <optional>

TBookmark NumberToBookmark(quint32 number);
/// None for bytes that are no such bookmark.
std::optional<quint32> BookmarkToNumber(const TBookmark& bookmark);
/// -1, 0 or 1; what is no bookmark comes first.
int CompareNumberBookmarks(const TBookmark& first, const TBookmark& second);
