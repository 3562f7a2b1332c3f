#pragma once

#include "lumbra/sqlite/dataset/KeyList.h"
#include "lumbra/sqlite/dataset/KeyedRows.h"

/// Some columns of a query, in its order. SQLite then does not even read the others.
QString SelectColumns(const QString& sql, qsizetype columnCount, const QList<int>& wanted);

/// An order for the rows of a TKeyedQuery.
struct TSortOrder {
    bool operator==(const TSortOrder&) const = default;

    /// A whole ORDER BY clause. It may name the query's columns by their positions.
    QString Clause;
    qsizetype ColumnCount = 0;
    /// Where the query has the key.
    QList<int> KeyColumns;
};

/// The rows of one table in an order other than its own. SQLite sorts their keys once, and the rows are then fetched
/// by key, with the values that they have at that moment. Until the next sort a row keeps its place however it
/// changes, one that is gone drops out when it is met, and one that others have added is not among them.
/// Where an index gives the order, keys are read only as far as they are needed. A dataset owns it; main thread.
class TSortedRows {
public:
    TSortedRows(TDLSQLiteDatabase& database, TKeyedQuery query, TSortOrder order);
    ~TSortedRows();

    const TKeyedQuery& GetQuery() const { return FTable.GetQuery(); }
    const TSortOrder& GetOrder() const { return FOrder; }
    /// Known once all keys have been read.
    std::optional<qint64> GetCount() const;

    /// Makes sure that the order is known up to that position. False when the user has stopped the sort; the order
    /// that there was before it stays in force.
    bool Reach(qint64 end = std::numeric_limits<qint64>::max());
    /// Whoever needs the order next has it sorted anew.
    void Invalidate() { FUpToDate = false; }
    /// Whether rows have changed their positions since this was last asked, other than by the dataset's own changes.
    bool TakeRenumbered() { return std::exchange(FRenumbered, false); }

    /// Shows the rows of the range to `visit`, for as long as that answers true.
    TReadResult Read(TRowRange range, const TRowReader& visit);
    /// The ascending positions of the rows that `accepts` takes; it sees these columns. Raises EAbort when stopped.
    std::vector<qint64> FindAll(const QStringList& columns, const TRowReader& accepts);
    /// The key as it is stored, if the table has that row and it meets the query's condition.
    std::optional<QVariantList> Lookup(const QVariantList& key) { return FTable.Lookup(key); }
    /// Of a key as it is stored. Raises EAbort when stopped.
    std::optional<qint64> PositionOf(const QVariantList& key);

    // The dataset's own changes. Rows stay where they were put until PlaceChangedRows.
    void RowEdited(const QVariantList& key);
    void RowAdded(const QVariantList& key, qint64 position);
    void RowRemoved(const QVariantList& key, qint64 position);
    /// As TKeyedRows does, until the rows are sorted again or the changed ones placed.
    std::optional<QVariantList> KeepRow(const QVariantList& key) { return FTable.KeepRow(key); }
    /// Finds the true places of the rows that were added or edited; of a few without sorting the others.
    void PlaceChangedRows();
    /// The last statement changed one row and nothing else.
    void AcceptOwnChange() { ++FSortedAt.TotalChanges; }

private:
    TKeyList::TKind GetKeyKind() const;
    QString SelectSortedKeys(const QString& sql) const;
    bool NeedsSorter();
    bool Sort(qint64 limit);
    void ReachEnd();
    void AppendKey(TKeyList& keys, const TSQLHandle& row, int firstColumn) const;
    bool Fetch(qint64 position);
    qint64 FindPlace(const QVariantList& key);

    TDLSQLiteDatabase& FDatabase;
    TKeyedRows FTable;
    TSortOrder FOrder;
    std::optional<TKeyList> FKeys;
    /// The keys of the rows that may stand in the wrong place; no longer complete once they are too many.
    QList<QVariantList> FChanged;
    TFileState FSortedAt;
    bool FComplete = false;
    bool FUpToDate = false;
    bool FRenumbered = false;
    /// Selects one row by its key.
    std::unique_ptr<TSQLHandle> FRow;
};
