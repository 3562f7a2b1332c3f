#include "lumbra/schema/model/BaseMetadata.h"

#include "lumbra/core/logging/Logging.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

int TBaseMetadata::GetIndexCount() const
{
    int count = 0;
    for (const TBaseTableInfo* table : FTables)
        count += table->GetIndexes()->Count();
    return count;
}

int TBaseMetadata::GetTriggerCount() const
{
    int count = 0;
    for (const TBaseTableInfo* table : FTables)
        count += table->GetTriggers()->Count();
    return count;
}

TMetadataBaseItem* TBaseMetadata::FindObject(const QString& objectName) const
{
    if (TBaseTableInfo* table = FindTable(objectName))
        return table;
    return FindView(objectName);
}

void TBaseMetadata::RemoveTable(TBaseTableInfo* table)
{
    ListFor(*table).Remove(table);
    FTables.Remove(table);
}

void TBaseMetadata::Clear()
{
    ClearTableLists();
    FViews.Clear();
    FTables.Clear();
    FIgnoreRefreshErrors = true;
    FIncludeSystemTables = false;
}

void TBaseMetadata::RefreshSchema()
{
    const auto trace = TLogging::BeginProc("TBaseMetadata.RefreshSchema");
    QStringList errors;
    InternalRefreshSchema(errors);
    if (!errors.isEmpty())
        throw ESchemaReport(Localize("The following errors were encountered while refreshing schema: ") + CrLf + CrLf +
                            errors.join(CrLf) + CrLf);
}

void TBaseMetadata::InternalRefreshSchema(QStringList& errors)
{
    const auto trace = TLogging::BeginProc("TBaseMetadata.InternalRefreshSchema");
    // Emptied first, so that they never hold a table that has been freed.
    ClearTableLists();
    RefreshTables(errors);
    RefreshTableLists();
    RefreshViews(errors);
}

void TBaseMetadata::RefreshTableLists()
{
    ClearTableLists();
    for (TBaseTableInfo* table : FTables)
        ListFor(*table).Add(table);
}

void TBaseMetadata::ClearTableLists()
{
    FUserTables.Clear();
    FSystemTables.Clear();
}

TZentObjectList<TBaseTableInfo>& TBaseMetadata::ListFor(const TBaseTableInfo& table)
{
    return table.GetIsSystemTable() ? FSystemTables : FUserTables;
}
