#pragma once

#include "platform/data/RecordBuffer.h"

#include <QList>

class TDataSet;

/// A row as it was on show when the user chose it. SQLite gives row ids out again, so while a question stands the
/// bookmark alone may come to name a row that nobody has seen.
struct TShownRow {
    TBookmark Bookmark;
    /// A number for the value of each column, which tells other values apart; none where they do not matter.
    QList<size_t> Values = {};
};

/// Of a page's record or the current one, as it is in memory.
TShownRow RememberRow(const TDataSet& dataSet, const TRecordBuffer& record);
