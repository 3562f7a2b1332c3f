#pragma once

#include "lumbra/sqlite/statements/RecordSet.h"

class TDataSet;
class TField;

/// What a column of texts holds, for which its editor has the room and the keys.
enum class TTextKind {
    /// By its size, or because it holds codes.
    OneLine,
    Any,
    Note
};

/// Knows the kinds by the columns' sizes, and by the starts of some of their texts, which it reads once. Those come
/// from the whole table, also where a filter hides them: the same keys are to do the same in a field wherever it is
/// seen.
class TTextKinds {
public:
    explicit TTextKinds(const TDataSet& dataSet);

    TTextKind Of(const TField& field) const;

private:
    const TDataSet& FDataSet;
    TRecordSet FTexts;
};
