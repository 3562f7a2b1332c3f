#pragma once

#include "lumbra/sqlite/dataset/ShownRow.h"
#include "platform/ui/grid/GridSelection.h"

#include <map>

class TZentGridDBDataController;

/// Keeps the selected rows of a grid selected when its dataset reads the rows anew. After another program has written,
/// their numbers say nothing, so they are remembered as they were on show when the user selected them, up to a number
/// of them. An edit or a deletion, another order or another filter ends the selection. The data controller owns it.
class TSelectionKeeper {
public:
    explicit TSelectionKeeper(TZentGridDBDataController& data) : FData(data) {}

    /// The selected rows, in their order; none unless rows are selected that could be remembered.
    QList<TShownRow> GetRows() const;
    /// Somebody has written since rows were selected that are not remembered, so their numbers may mean others now.
    bool MayHaveMoved() const;
    /// Other rows are selected.
    void SelectionChanged();
    /// The dataset's rows have come, gone or changed.
    void RowsChanged();

private:
    using TRowsByNumber = std::map<int, TShownRow>;

    bool IsByNumber() const;
    QString ReadFileState() const;
    bool CanRemember(const TGridSelection& selection) const;
    TRowsByNumber ReadRows(const TGridSelection& selection) const;
    QList<int> FindRows() const;
    void SelectAgain();

    TZentGridDBDataController& FData;
    TRowsByNumber FRows;
    /// Of the moment at which rows were selected that are not remembered.
    QString FFileState;
    qint64 FArrangement = 0;
    bool FSelectingAgain = false;
};
