#pragma once

#include "lumbra/sqlite/DatabaseTypes.h"
#include "lumbra/sqlite/TableShape.h"

#include <QVariant>

#include <optional>
#include <vector>

class TDLSQLiteDatabase;

/// The rows of one table, and the key by which each is found.
struct TKeyedQuery {
    bool operator==(const TKeyedQuery&) const = default;
    bool HasRowIDKey() const { return Key.front().Collation.isEmpty(); }

    /// "select … from" the table, and no more.
    QString Select;
    /// The name with its quotes.
    QString Table;
    /// The name without quotes.
    QString Schema;
    /// Empty for all rows. It refers to its values as ?1, ?2 and so on.
    QString Condition;
    QVariantList ConditionValues;
    /// The row id, or the primary key of a table without one.
    QList<TTableShape::TKeyColumn> Key;
    /// The rows are wanted as the table stores them, and the key's columns are all ascending or all descending.
    bool InKeyOrder = false;
    /// The ORDER BY clause of the dataset's statement, where that asks for another order.
    QString OrderClause;
};

/// Changes whenever the rows of a schema may have changed, by whomever.
struct TFileState {
    static TFileState Of(TDLSQLiteDatabase& database, const QString& schema);
    bool operator==(const TFileState&) const = default;

    QString Versions;
    qint64 TotalChanges = 0;
};

/// Looks at the row that a statement stands on, and answers a question about it.
using TRowReader = std::function<bool(const TSQLHandle&)>;

/// Positions from First up to, but without, End.
struct TRowRange {
    qint64 First = 0;
    qint64 End = 0;
};

/// Reaches the rows of a table by key instead of counting them off. SQLite has no row numbers, so this keeps
/// marks, each saying "the rows after this key are numbered from here", and starts at the nearest one, in
/// either direction. The end of the table is a mark too once the count is known.
/// After changes by others only the marks of the rows on show stay. Their numbers may then be off, but moving on
/// from there skips no row and repeats none. A dataset owns it; main thread.
class TKeyedRows {
public:
    TKeyedRows(TDLSQLiteDatabase& database, TKeyedQuery query);
    ~TKeyedRows();

    const TKeyedQuery& GetQuery() const { return FQuery; }
    /// The statement whose rows are numbered.
    QString GetOrderedSQL() const;
    /// All rows, in no order.
    QString GetSQL() const { return Restrict(FQuery.Select, {}).SQL; }
    /// The rows of two keys, whatever the condition says of them. It takes the values of both.
    QString GetTwoRowsSQL() const;
    /// The row of a key, whatever the condition says of it.
    QString GetRowByKeySQL() const;
    std::optional<qint64> GetCount() const { return FCount; }
    /// Takes a count that is exact, and drops the marks that may not be.
    void SetCount(qint64 count);
    /// That many rows are known to exist.
    qint64 GetHighestPosition() const;
    /// Rows have changed that these marks were kept across.
    bool IsApproximate() const { return FApproximate; }

    /// Looks for changes by others. `window` is what the dataset holds in memory.
    void Revalidate(TRowRange window);
    /// Drops the marks before a position, unless they are exact.
    void ForgetGuessesBefore(qint64 position);
    /// Shows the rows of the range to `visit`, for as long as that answers true. `keyColumns` says where the
    /// statement has the key.
    TReadResult Read(TRowRange range, TRowRange window, const QList<int>& keyColumns, const TRowReader& visit);
    /// Shows these columns of all rows to `visit`, with the key behind them, and numbers the rows exactly on the way.
    /// Raises EAbort when it is stopped.
    void Scan(const QStringList& columns, const TRowVisitor& visit);
    void CloseStatement();

    /// The key as it is stored, if that row is among the rows.
    std::optional<QVariantList> Lookup(const QVariantList& key);
    /// Of a row that exists.
    qint64 PositionOf(const QVariantList& key);

    // The dataset's own changes, which keep all marks valid.
    void RowAdded(const QVariantList& key) { Shift(key, 1); }
    void RowRemoved(const QVariantList& key);
    /// Leaves a row that has just been edited among the rows though it no longer meets the condition. Its key as it is
    /// stored, or none if there is no such row.
    std::optional<QVariantList> KeepRow(const QVariantList& key);
    /// Takes those out again.
    void DropKeptRows();
    bool HasKeptRows() const { return !FKeptRows.isEmpty(); }
    /// The last statement changed one row and nothing else.
    void AcceptOwnChange() { ++FState.TotalChanges; }

private:
    struct TMark {
        qint64 Position = 0;
        /// Empty at either end of the table.
        QVariantList Key = {};
    };
    using TMarks = std::vector<TMark>;

    enum class TRelation { Before, UpTo, At, After };
    enum class TDirection { Forward, Backward };

    struct TBound {
        TRelation Relation;
        QVariantList Key;
    };

    struct TSelect {
        QString SQL;
        QVariantList Values;
    };

    QString KeyColumns() const;
    QString KeyParameters(qsizetype first) const;
    const char* OperatorOf(TRelation relation) const;
    QString OrderBy(TDirection direction) const;
    QString ConditionOrKept(QVariantList& values) const;
    TSelect Restrict(const QString& select, std::initializer_list<TBound> bounds) const;
    TSelect SelectKeys(std::initializer_list<TBound> bounds) const;
    std::unique_ptr<TSQLHandle> Open(const TSelect& select, TDirection direction);
    qint64 CountRows(std::initializer_list<TBound> bounds, qint64 limit);
    bool IsBefore(const QVariantList& a, const QVariantList& b);

    TMarks::iterator FirstMarkAfter(qint64 position);
    TMarks::iterator FirstMarkFrom(const QVariantList& key);
    TMark MarkBefore(TMarks::iterator next) const;
    TReadResult Seek(qint64 position);
    TReadResult Walk(const TMark& from, qint64 position);
    void Record(TMarks marks);
    void EndFound(qint64 count);
    void Remember(qint64 position);
    void Shift(const QVariantList& key, int rows);

    TDLSQLiteDatabase& FDatabase;
    TKeyedQuery FQuery;
    QList<QVariantList> FKeptRows;
    /// Ascending by position and by key.
    TMarks FMarks;
    std::optional<qint64> FCount;
    TFileState FState;
    bool FApproximate = false;
    /// Where the last few reads began: a grid may be showing rows far from the dataset's window.
    QList<qint64> FRecentPositions;

    std::unique_ptr<TSQLHandle> FRows;
    /// Where FRows goes on.
    TMark FNext;
};
