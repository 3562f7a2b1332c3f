#pragma once

#include <QHash>

#include <list>

class TDLRecData;

/// Bounds the memory that the blobs of all open datasets take together: past the limit, the records that
/// came first lose the values they marked discardable. Stores add only rows that a database stands
/// behind, so nothing is lost for good. One for the process; main thread; it owns no record.
class TBlobCache {
public:
    static constexpr qint64 DefaultLimit = 128 * 1024 * 1024;

    static TBlobCache& Instance();

    /// Counts the record's blobs anew and makes it the newest, which keeps them whatever their size.
    void Add(TDLRecData& record);
    void Remove(TDLRecData& record);

    qint64 GetTotalSize() const { return FTotalSize; }
    void SetLimit(qint64 bytes) { FLimit = bytes; }

private:
    struct TEntry {
        TDLRecData* Record;
        qint64 Size;
    };

    void DiscardOldBlobs();

    std::list<TEntry> FEntries; // oldest first
    QHash<const TDLRecData*, std::list<TEntry>::iterator> FEntryOf;
    qint64 FTotalSize = 0;
    qint64 FLimit = DefaultLimit;
};
