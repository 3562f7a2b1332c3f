#include "lumbra/dataio/migration/ObjectOption.h"

#include "lumbra/schema/items/SQLiteObjects.h"

void TObjectOption::SetSource(TMetadataBaseItem* value)
{
    if (value == FSource)
        return;
    FSource = value;
    FDest = value ? CloneObject(value) : nullptr;
}

TZentObjectListBase* IndexesOf(const TMetadataBaseItem& object)
{
    const auto* table = qobject_cast<const TBaseTableInfo*>(&object);
    return table ? table->GetIndexes() : nullptr;
}

TZentObjectListBase* TriggersOf(const TMetadataBaseItem& object)
{
    if (const auto* table = qobject_cast<const TBaseTableInfo*>(&object))
        return table->GetTriggers();
    const auto* view = qobject_cast<const TSQLiteViewInfo*>(&object);
    return view ? view->GetTriggers() : nullptr;
}
