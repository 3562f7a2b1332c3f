#pragma once

#include "lumbra/schema/items/Items.h"

#include <memory>
#include <vector>

/// One table, view or virtual table that is chosen for a transfer, and which parts of it.
/// Indexes and triggers are left out by deleting them from the copy; the source's model never changes.
class TObjectOption {
public:
    explicit TObjectOption(TMetadataBaseItem* source) { SetSource(source); }

    bool IncludeStructure = true;
    bool IncludeData = true;
    /// Without them a table of SQLite gets bare columns, and row ids even if it had none.
    bool IncludeConstraints = true;

    /// Not owned: null once its model has dropped it.
    TMetadataBaseItem* GetSource() const { return FSource; }
    void SetSource(TMetadataBaseItem* value);
    TMetadataBaseItem* GetDest() const { return FDest.get(); }

private:
    QPointer<TMetadataBaseItem> FSource;
    std::unique_ptr<TMetadataBaseItem> FDest;
};

using TObjectOptions = std::vector<TObjectOption>;

/// Null for an object that has none of the kind.
TZentObjectListBase* IndexesOf(const TMetadataBaseItem& object);
TZentObjectListBase* TriggersOf(const TMetadataBaseItem& object);
