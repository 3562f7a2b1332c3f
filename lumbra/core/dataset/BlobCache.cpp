#include "lumbra/core/dataset/BlobCache.h"

#include "lumbra/core/dataset/RecData.h"

TBlobCache& TBlobCache::Instance()
{
    static TBlobCache cache;
    return cache;
}

void TBlobCache::Add(TDLRecData& record)
{
    Remove(record);
    const qint64 size = record.TotalBlobSize();
    if (size == 0)
        return;
    FEntryOf.insert(&record, FEntries.insert(FEntries.end(), {&record, size}));
    FTotalSize += size;
    record.FInBlobCache = true;
    DiscardOldBlobs();
}

void TBlobCache::Remove(TDLRecData& record)
{
    if (!std::exchange(record.FInBlobCache, false))
        return;
    const auto entry = FEntryOf.take(&record);
    FTotalSize -= entry->Size;
    FEntries.erase(entry);
}

void TBlobCache::DiscardOldBlobs()
{
    while (FTotalSize > FLimit && FEntries.size() > 1) {
        TDLRecData& oldest = *FEntries.front().Record;
        oldest.DiscardBlobs();
        Remove(oldest);
    }
}
