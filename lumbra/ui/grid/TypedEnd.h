#pragma once

#include "platform/data/RecordBuffer.h"

#include <QList>

class TZentGridDBDataController;

/// Where the rows end for a user who types new ones and leaves them upwards to mend something. He goes on from row to
/// row as they stood then: what other programs have added meanwhile would be typed over. The data controller owns it.
class TTypedEnd {
public:
    explicit TTypedEnd(TZentGridDBDataController& data) : FData(data) {}

    /// The user is about to leave the row that he edits.
    void Leave();
    void RowEnded();
    void RowBegun();
    void Moved();
    void Clear();

    /// Behind the current row the user means a new one.
    bool IsBeforeNewRow() const;
    /// The current row is the last one that the user has typed, wherever it stands now.
    bool IsAtTyped() const;
    /// The new row that the user had typed below the current one; empty for any other row.
    TBookmark GetNextTyped() const;

private:
    std::optional<qsizetype> GetPlace() const;

    TZentGridDBDataController& FData;
    /// The last row that was typed.
    TBookmark FTyped;
    /// Behind the last of them a new row was left.
    QList<TBookmark> FRows;
    /// Where the first of them stood.
    qint64 FFirstRow = 0;
    bool FIsTyped = false;
};
