#pragma once

#include "platform/data/DataSet.h"

/// Whether a new row is open that holds nothing yet. A text may still be in an editor.
bool IsInEmptyRow(const TDataSet& dataSet);
/// Whether a new row is open and nobody has typed into it. Editors write their texts first; raises when one is refused.
bool IsInUntouchedRow(TDataSet& dataSet);

using TInsertion = void (TDataSet::*)();
/// What would open the new row once more in its place.
TInsertion GetInsertion(const TDataSet& dataSet);

/// Takes an untouched new row away while the rows are read anew, and opens it again at its end, also after a failure.
/// Whoever types on without looking would otherwise replace a stored row. Raises while the file is locked, and leaves
/// the new row where it is. Lives on the stack; controls see nothing of it.
class TUntouchedRowPause {
public:
    explicit TUntouchedRowPause(TDataSet& dataSet);
    ~TUntouchedRowPause();
    Q_DISABLE_COPY_MOVE(TUntouchedRowPause)

private:
    QPointer<TDataSet> FDataSet;
    TInsertion FInsert = nullptr;
    std::optional<TControlsDisabled> FDisabled;
};
