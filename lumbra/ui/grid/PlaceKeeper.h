#pragma once

#include "platform/data/RecordBuffer.h"

#include <optional>

class TZentGridDBDataController;

/// Keeps the rows of a grid under the mouse while refreshes that nobody has asked for bring and take others: the row
/// at which the mouse points stays where it is, or else the first one on show that is still there. The data controller
/// owns it.
class TPlaceKeeper {
public:
    explicit TPlaceKeeper(TZentGridDBDataController& data) : FData(data) {}

    /// Before the rows change.
    void Remember();
    /// When the view has the new rows. Nothing unless the former ones were remembered.
    void Restore();

private:
    std::optional<int> RowOf(const TBookmark& record) const;
    std::optional<int> FindTopRow() const;
    bool HaveRowsMoved() const;

    TZentGridDBDataController& FData;
    /// Of the rows on show, from the top; none while nothing is remembered.
    QList<TBookmark> FRows;
    /// The same before the last refresh.
    QList<TBookmark> FFormerRows;
    int FTopRow = 0;
    /// The one under the mouse among them, or -1.
    int FPointed = -1;
    TBookmark FCurrent;
    bool FShowsCurrent = false;
};
