#pragma once

#include "platform/data/RecordBuffer.h"

#include <QList>

class TZentGridDBDataController;

/// Where the rows end for a user who types new ones, and leaves the last of them to mend a row above. He goes on from
/// row to row as they stood then: what other programs have added meanwhile would be typed over. The data controller
/// owns it.
class TTypedEnd {
public:
    explicit TTypedEnd(TZentGridDBDataController& data) : FData(data) {}

    /// The user is about to leave the row that he edits.
    void Leave();
    /// The new row that was left is in the list now, or is gone because it was empty.
    void RowEnded();
    void Moved();
    void Clear();
    void EditBegun() { FIsMending = true; }

    /// Behind the current row the user means the new one, which was empty when he left it.
    bool IsBeforeNewRow() const;
    /// The new row that was typed before the current one was mended; empty for any other row.
    TBookmark GetNextTyped() const;

private:
    qsizetype GetPlace() const;

    TZentGridDBDataController& FData;
    /// The one above the new row, and that itself if it was stored.
    QList<TBookmark> FRows;
    /// Where the first of them stood.
    qint64 FFirstRow = 0;
    bool FIsTyped = false;
    bool FIsMending = false;
};
