#include "lumbra/sqlite/dataset/SortedRows.h"

#include "lumbra/sqlite/Database.h"
#include "lumbra/sqlite/ReadableRows.h"
#include "platform/rtl/Format.h"

#include <QScopeGuard>

namespace {

constexpr qint64 AllKeys = std::numeric_limits<qint64>::max();
/// An index gives that many keys in a few milliseconds.
constexpr qint64 FirstKeys = 65'536;
/// Each further read starts from the first key again, so it goes this many times as far.
constexpr qint64 Growth = 8;
/// For more changed rows than these, sorting all may be quicker than placing each.
constexpr qsizetype MostPlacedRows = 100;

} // namespace

QString SelectColumns(const QString& sql, qsizetype columnCount, const QList<int>& wanted)
{
    const auto name = [](qsizetype column) { return 'c' + QString::number(column); };
    QStringList all;
    for (qsizetype column = 0; column < columnCount; ++column)
        all.append(name(column));
    QStringList selected;
    for (const int column : wanted)
        selected.append(name(column));
    return Format("with [lumbra.rows](%s) as (%s\n) select %s from [lumbra.rows]", all.join(u", "),
                  StripTerminators(sql), selected.join(u", "));
}

TSortedRows::TSortedRows(TDLSQLiteDatabase& database, TKeyedQuery query, TSortOrder order)
    : FDatabase(database), FTable(database, std::move(query)), FOrder(std::move(order))
{}

TSortedRows::~TSortedRows() = default;

TKeyList::TKind TSortedRows::GetKeyKind() const
{
    return GetQuery().HasRowIDKey() ? TKeyList::TKind::RowIDs : TKeyList::TKind::Values;
}

std::optional<qint64> TSortedRows::GetCount() const
{
    return FComplete ? std::optional(FKeys->GetCount()) : std::nullopt;
}

QString TSortedRows::SelectSortedKeys(const QString& sql) const
{
    return SelectColumns(sql + '\n' + FOrder.Clause, FOrder.ColumnCount, FOrder.KeyColumns);
}

/// If so, the first key costs nearly as much as all of them.
bool TSortedRows::NeedsSorter()
{
    const QStringList steps =
        FDatabase.GetRecordSet("explain query plan " + SelectSortedKeys(FTable.GetSQL())).GetColumn("detail");
    return !steps.filter("B-TREE FOR ORDER BY").isEmpty();
}

bool TSortedRows::Reach(qint64 end)
{
    if (FUpToDate && (FComplete || end <= FKeys->GetCount()))
        return true;
    FTable.DropKeptRows();
    const bool wantsAll = end > AllKeys / Growth || NeedsSorter();
    return Sort(wantsAll ? AllKeys : std::max(FirstKeys, Growth * end));
}

void TSortedRows::ReachEnd()
{
    if (!Reach())
        throw EAbort();
}

bool TSortedRows::Sort(qint64 limit)
{
    const TFileState state = TFileState::Of(FDatabase, GetQuery().Schema);
    const std::unique_ptr<TSQLHandle> rows = FDatabase.PrepareSQL(SelectSortedKeys(FTable.GetSQL()));
    rows->BindValues(GetQuery().ConditionValues);
    TKeyList keys(GetKeyKind());
    const TReadResult result = FDatabase.ReadRows(*rows, [&] {
        AppendKey(keys, *rows, 0);
        return keys.GetCount() < limit;
    });
    if (result == TReadResult::Aborted) {
        FUpToDate = FKeys.has_value();
        return false;
    }
    FRenumbered |= FUpToDate && state != FSortedAt;
    FKeys = std::move(keys);
    FChanged.clear();
    FSortedAt = state;
    FComplete = result == TReadResult::AtEnd;
    FUpToDate = true;
    return true;
}

void TSortedRows::AppendKey(TKeyList& keys, const TSQLHandle& row, int firstColumn) const
{
    if (GetQuery().HasRowIDKey())
        keys.AppendRowID(row.ColumnInteger(firstColumn));
    else
        keys.Insert(keys.GetCount(), row.RowValues(firstColumn));
}

/// Leaves FRow on the row of that position; false when that is gone or cannot be read.
bool TSortedRows::Fetch(qint64 position)
{
    FRow->Reset();
    FRow->BindValues(FKeys->GetKey(position));
    try {
        return FRow->Step();
    } catch (const ESQLiteException& failure) {
        if (!TReadableRows::EndAt(failure, FDatabase))
            throw;
        return false;
    }
}

TReadResult TSortedRows::Read(TRowRange range, const TRowReader& visit)
{
    if (!Reach(range.End) && !FKeys)
        return TReadResult::Aborted;
    if (!FRow)
        FRow = FDatabase.PrepareSQL(FTable.GetRowByKeySQL());
    const auto release = qScopeGuard([this] { FRow->Reset(); });
    try {
        // Otherwise each row would lock and unlock the file.
        const std::unique_ptr<TSQLHandle> lock = FDatabase.LockForReading(GetQuery().Schema);
        for (qint64 position = range.First; position < range.End;) {
            if (!Reach(position + 1))
                return TReadResult::Aborted;
            if (position >= FKeys->GetCount())
                return TReadResult::AtEnd;
            if (!Fetch(position)) {
                FKeys->Remove(position);
                FRenumbered = true;
            } else if (++position; !visit(*FRow)) {
                break;
            }
        }
    } catch (const ESQLiteException& failure) {
        if (failure.ErrorCode() != SQLITE_INTERRUPT)
            throw;
        return TReadResult::Aborted;
    }
    return TReadResult::Paused;
}

std::vector<qint64> TSortedRows::FindAll(const QStringList& columns, const TRowReader& accepts)
{
    ReachEnd();
    // In the table's own order, which takes a fraction of the time of fetching each row.
    TKeyList accepted(GetKeyKind());
    FTable.Scan(columns, [&](const TSQLHandle& row) {
        if (accepts(row))
            AppendKey(accepted, row, int(columns.size()));
    });
    return FKeys->FindAll(accepted);
}

std::optional<qint64> TSortedRows::PositionOf(const QVariantList& key)
{
    if (const std::optional<qint64> position = FUpToDate ? FKeys->Find(key) : std::nullopt)
        return position;
    ReachEnd();
    return FKeys->Find(key);
}

void TSortedRows::RowAdded(const QVariantList& key, qint64 position)
{
    if (!FKeys)
        return;
    // The key may still be there for a row that somebody else has deleted, and the new one would show twice.
    if (TFileState::Of(FDatabase, GetQuery().Schema) != FSortedAt) {
        if (const std::optional<qint64> former = FKeys->Find(key)) {
            FKeys->Remove(*former);
            FRenumbered = true;
        }
    }
    FKeys->Insert(std::min(position, FKeys->GetCount()), key);
    RowEdited(key);
}

void TSortedRows::RowEdited(const QVariantList& key)
{
    if (FChanged.size() <= MostPlacedRows && !FChanged.contains(key))
        FChanged.append(key);
}

void TSortedRows::PlaceChangedRows()
{
    FTable.DropKeptRows();
    const bool canPlace = std::exchange(FUpToDate, false) && FComplete && FChanged.size() <= MostPlacedRows;
    if (!canPlace)
        return;
    // All go out first: one in the wrong place would mislead the search for another's.
    QList<QVariantList> keys;
    for (const QVariantList& key : std::exchange(FChanged, {})) {
        if (const std::optional<qint64> position = FKeys->Find(key)) {
            FKeys->Remove(*position);
            keys.append(key);
        }
    }
    for (const QVariantList& key : std::as_const(keys)) {
        if (GetQuery().Condition.isEmpty() || Lookup(key))
            FKeys->Insert(FindPlace(key), key);
    }
    FUpToDate = true;
}

/// A binary search in which SQLite compares the rows, as only it knows how.
qint64 TSortedRows::FindPlace(const QVariantList& key)
{
    const QString firstOfTwo = SelectSortedKeys(FTable.GetTwoRowsSQL());
    qint64 low = 0;
    for (qint64 high = FKeys->GetCount(); low < high;) {
        const qint64 middle = (low + high) / 2;
        bool comesFirst = false;
        FDatabase.ReadRow(firstOfTwo, FKeys->GetKey(middle) + key,
                          [&](const TSQLHandle& row) { comesFirst = row.RowValues() == key; });
        if (comesFirst)
            high = middle;
        else
            low = middle + 1;
    }
    return low;
}

void TSortedRows::RowRemoved(const QVariantList& key, qint64 position)
{
    const std::optional<qint64> found = FKeys ? FKeys->Find(key, position) : std::nullopt;
    if (found)
        FKeys->Remove(*found);
}
