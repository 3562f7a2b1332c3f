#include "lumbra/sqlite/dataset/KeyedRows.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sqlite/Database.h"
#include "platform/data/BriefReading.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Localize.h"

namespace {

constexpr qint64 RowsPerMark = 512;
/// Rows this close to the window are read from its marks, so that they fit together with it.
constexpr qint64 Neighbourhood = 8 * RowsPerMark;
/// Stepping over that many keys takes a few milliseconds, and is never put off.
constexpr qint64 ShortWalk = 128 * RowsPerMark;
constexpr qsizetype RememberedReads = 4;
constexpr qint64 NoLimit = -1;

QString Collated(const QString& value, const TTableShape::TKeyColumn& column)
{
    return column.Collation.isEmpty() ? value : value + " collate " + QuoteName(column.Collation);
}

/// Where two marks lie as many rows apart as their row ids do, no id between them is missing.
bool HaveNoGap(const auto& first, const auto& last)
{
    return !first.Key.isEmpty() && !last.Key.isEmpty() &&
           quint64(last.Key.front().toLongLong()) - quint64(first.Key.front().toLongLong()) ==
               quint64(last.Position - first.Position);
}

} // namespace

TFileState TFileState::Of(TDLSQLiteDatabase& database, const QString& schema)
{
    return {database.GetVersionsOf(schema), database.GetTotalChanges()};
}

TKeyedRows::TKeyedRows(TDLSQLiteDatabase& database, TKeyedQuery query) : FDatabase(database), FQuery(std::move(query))
{}

TKeyedRows::~TKeyedRows() = default;

void TKeyedRows::CloseStatement()
{
    FRows.reset();
}

QString TKeyedRows::KeyColumns() const
{
    QStringList columns;
    for (const TTableShape::TKeyColumn& column : FQuery.Key)
        columns.append(FQuery.Table + '.' + QuoteName(column.Name));
    return columns.join(u", ");
}

QString TKeyedRows::KeyParameters(qsizetype first) const
{
    QStringList parameters;
    for (const TTableShape::TKeyColumn& column : FQuery.Key)
        parameters.append(Collated('?' + QString::number(first + parameters.size()), column));
    return parameters.join(u", ");
}

const char* TKeyedRows::OperatorOf(TRelation relation) const
{
    const bool descending = FQuery.Key.front().Descending;
    switch (relation) {
    case TRelation::Before: return descending ? ">" : "<";
    case TRelation::UpTo: return descending ? ">=" : "<=";
    case TRelation::After: return descending ? "<" : ">";
    case TRelation::At: break;
    }
    return "=";
}

QString TKeyedRows::OrderBy(TDirection direction) const
{
    QStringList terms;
    for (const TTableShape::TKeyColumn& column : FQuery.Key) {
        const bool descending = column.Descending != (direction == TDirection::Backward);
        terms.append(Collated(FQuery.Table + '.' + QuoteName(column.Name), column) + (descending ? " desc" : ""));
    }
    return " order by " + terms.join(u", ");
}

/// The kept keys are added to the values.
QString TKeyedRows::ConditionOrKept(QVariantList& values) const
{
    const QString condition = '(' + FQuery.Condition + "\n)";
    if (FKeptRows.isEmpty())
        return condition;
    QStringList columns;
    for (const TTableShape::TKeyColumn& column : FQuery.Key)
        columns.append(Collated(FQuery.Table + '.' + QuoteName(column.Name), column));
    QStringList keys;
    for (const QVariantList& key : FKeptRows) {
        keys.append('(' + KeyParameters(values.size() + 1) + ')');
        values += key;
    }
    return Format("(%s or (%s) in (values %s))", condition, columns.join(u", "), keys.join(u", "));
}

/// A bound without a key is an end of the table, and restricts nothing.
TKeyedRows::TSelect TKeyedRows::Restrict(const QString& select, std::initializer_list<TBound> bounds) const
{
    QStringList conditions;
    QVariantList values = FQuery.ConditionValues;
    if (!FQuery.Condition.isEmpty())
        conditions.append(ConditionOrKept(values));
    for (const TBound& bound : bounds) {
        if (bound.Key.isEmpty())
            continue;
        conditions.append(
            Format("(%s) %s (%s)", KeyColumns(), OperatorOf(bound.Relation), KeyParameters(values.size() + 1)));
        values += bound.Key;
    }
    return {conditions.isEmpty() ? select : select + " where " + conditions.join(u" and "), values};
}

TKeyedRows::TSelect TKeyedRows::SelectKeys(std::initializer_list<TBound> bounds) const
{
    return Restrict("select " + KeyColumns() + " from " + FQuery.Table, bounds);
}

QString TKeyedRows::GetOrderedSQL() const
{
    return GetSQL() + OrderBy(TDirection::Forward);
}

QString TKeyedRows::GetTwoRowsSQL() const
{
    return Format("%s where (%s) = (%s) or (%s) = (%s)", FQuery.Select, KeyColumns(), KeyParameters(1), KeyColumns(),
                  KeyParameters(FQuery.Key.size() + 1));
}

QString TKeyedRows::GetRowByKeySQL() const
{
    return Format("%s where (%s) = (%s)", FQuery.Select, KeyColumns(), KeyParameters(1));
}

std::unique_ptr<TSQLHandle> TKeyedRows::Open(const TSelect& select, TDirection direction)
{
    std::unique_ptr<TSQLHandle> handle = FDatabase.PrepareSQL(select.SQL + OrderBy(direction));
    handle->BindValues(select.Values);
    return handle;
}

qint64 TKeyedRows::CountRows(std::initializer_list<TBound> bounds, qint64 limit)
{
    const TSelect rows = Restrict("select 1 from " + FQuery.Table, bounds);
    const QString limited = limit == NoLimit ? rows.SQL : Format("%s limit %d", rows.SQL, limit);
    return FDatabase.ReadValue("select count(*) from (" + limited + ')', rows.Values).toLongLong();
}

bool TKeyedRows::IsBefore(const QVariantList& a, const QVariantList& b)
{
    if (FQuery.HasRowIDKey())
        return a.front().toLongLong() < b.front().toLongLong();
    // Only SQLite knows the collations, and how values of different kinds compare.
    const QString comparison =
        Format("select (%s) %s (%s)", KeyParameters(1), OperatorOf(TRelation::Before), KeyParameters(a.size() + 1));
    return FDatabase.ReadValue(comparison, a + b).toBool();
}

TKeyedRows::TMarks::iterator TKeyedRows::FirstMarkAfter(qint64 position)
{
    return std::partition_point(FMarks.begin(), FMarks.end(),
                                [&](const TMark& mark) { return mark.Position <= position; });
}

TKeyedRows::TMarks::iterator TKeyedRows::FirstMarkFrom(const QVariantList& key)
{
    return std::partition_point(FMarks.begin(), FMarks.end(),
                                [&](const TMark& mark) { return IsBefore(mark.Key, key); });
}

TKeyedRows::TMark TKeyedRows::MarkBefore(TMarks::iterator next) const
{
    return next == FMarks.begin() ? TMark() : *std::prev(next);
}

qint64 TKeyedRows::GetHighestPosition() const
{
    return FCount.value_or(FMarks.empty() ? 0 : FMarks.back().Position);
}

void TKeyedRows::SetCount(qint64 count)
{
    ForgetGuessesBefore(std::numeric_limits<qint64>::max());
    FCount = count;
}

void TKeyedRows::EndFound(qint64 count)
{
    FMarks.erase(FirstMarkAfter(count), FMarks.end());
    FCount = count;
}

void TKeyedRows::ForgetGuessesBefore(qint64 position)
{
    if (!FApproximate)
        return;
    FMarks.erase(FMarks.begin(), FirstMarkAfter(position));
    FApproximate = !FMarks.empty();
    FCount.reset();
    CloseStatement();
}

void TKeyedRows::Remember(qint64 position)
{
    FRecentPositions.removeOne(position);
    FRecentPositions.prepend(position);
    FRecentPositions.resize(std::min(FRecentPositions.size(), RememberedReads));
}

void TKeyedRows::Revalidate(TRowRange window)
{
    // An open statement of ours would go on showing the file as it was.
    CloseStatement();
    const TFileState state = TFileState::Of(FDatabase, FQuery.Schema);
    if (std::exchange(FState, state) == state)
        return;
    QList<qint64> kept = FRecentPositions;
    kept.removeIf([&](qint64 position) { return std::abs(position - window.First) < Neighbourhood; });
    kept << window.First << window.End;
    std::sort(kept.begin(), kept.end());

    TMarks marks;
    for (const qint64 position : kept) {
        const TMark mark = MarkBefore(FirstMarkAfter(position));
        if (mark.Position > (marks.empty() ? 0 : marks.back().Position))
            marks.push_back(mark);
    }
    FMarks = std::move(marks);
    FApproximate = !FMarks.empty();
    FCount.reset();
}

/// Takes ascending marks that were just read. They replace those in their range, and any that contradict them.
void TKeyedRows::Record(TMarks marks)
{
    auto first = FirstMarkAfter(marks.front().Position - 1);
    auto last = FirstMarkAfter(marks.back().Position);
    std::erase_if(marks, [](const TMark& mark) { return mark.Key.isEmpty(); });
    if (FApproximate && !marks.empty()) {
        while (first != FMarks.begin() && !IsBefore(std::prev(first)->Key, marks.front().Key))
            --first;
        while (last != FMarks.end() && !IsBefore(marks.back().Key, last->Key))
            ++last;
    }
    FMarks.insert(FMarks.erase(first, last), marks.begin(), marks.end());
}

/// Steps over keys, in either direction, and leaves marks behind. Once it has arrived, FNext is at the position.
TReadResult TKeyedRows::Walk(const TMark& from, qint64 position)
{
    const bool backward = position < from.Position;
    const std::unique_ptr<TSQLHandle> keys =
        backward ? Open(SelectKeys({{TRelation::UpTo, from.Key}}), TDirection::Backward)
                 : Open(SelectKeys({{TRelation::After, from.Key}}), TDirection::Forward);
    // The position of the row that follows the one just read.
    qint64 reached = backward ? from.Position + 1 : from.Position;
    TMarks marks;
    const TReadResult result = FDatabase.ReadRows(*keys, [&] {
        reached += backward ? -1 : 1;
        if (reached % RowsPerMark != 0 && reached != position)
            return true;
        marks.push_back({reached, keys->RowValues()});
        return reached != position && (std::abs(reached - from.Position) < ShortWalk || !TBriefReading::IsTimeUp());
    });
    if (result == TReadResult::Paused)
        FNext = marks.back();
    if (backward)
        std::reverse(marks.begin(), marks.end());
    if (!marks.empty())
        Record(std::move(marks));
    if (result == TReadResult::AtEnd && !backward)
        EndFound(reached);
    if (result == TReadResult::Paused && reached != position) {
        // Beside a steady writer, the way would otherwise begin anew each time.
        Remember(position);
        throw EReadPostponed(Localize("Rows are still being loaded"));
    }
    return result;
}

TReadResult TKeyedRows::Seek(qint64 position)
{
    if (FCount && position > *FCount)
        return TReadResult::AtEnd;
    const auto next = FirstMarkAfter(position);
    TMark before = position == 0 ? TMark() : MarkBefore(next);
    std::optional<TMark> after;
    if (next != FMarks.end())
        after = *next;
    else if (FCount > position)
        after = TMark{*FCount};

    if (after && FQuery.HasRowIDKey() && !FApproximate && HaveNoGap(before, *after))
        before = {position, {before.Key.front().toLongLong() + (position - before.Position)}};
    if (after && after->Position - position < position - before.Position) {
        if (const TReadResult result = Walk(*after, position); result != TReadResult::AtEnd)
            return result;
        // There are fewer rows than the marks say.
        FMarks.clear();
        FApproximate = false;
        FCount.reset();
        before = {};
    }
    // A count that came from guessed numbers could end a walk from the start too early.
    if (before.Position == 0 && FApproximate)
        FCount.reset();
    if (before.Position != position)
        return Walk(before, position);
    FNext = before;
    return TReadResult::Paused;
}

TReadResult TKeyedRows::Read(TRowRange range, TRowRange window, const QList<int>& keyColumns, const TRowReader& visit)
{
    if (!FRows || !FRows->IsActive() || FNext.Position != range.First) {
        Revalidate(window);
        if (const TReadResult result = Seek(range.First); result != TReadResult::Paused)
            return result;
        FRows = Open(Restrict(FQuery.Select, {{TRelation::After, FNext.Key}}), TDirection::Forward);
    }
    Remember(range.First);
    const TMark start = FNext;
    qint64 reached = range.First;
    const TReadResult result = FDatabase.ReadRows(*FRows, [&] {
        const bool wantsMore = visit(*FRows);
        if (++reached < range.End && wantsMore)
            return true;
        FNext = {reached};
        for (const int column : keyColumns)
            FNext.Key.append(FRows->ColumnValue(column));
        return false;
    });
    if (result == TReadResult::Paused)
        Record({start, FNext});
    else if (result == TReadResult::AtEnd)
        EndFound(reached);
    return result;
}

void TKeyedRows::Scan(const QStringList& columns, const TRowVisitor& visit)
{
    CloseStatement();
    QStringList selected;
    for (const QString& column : columns)
        selected.append(FQuery.Table + '.' + QuoteName(column));
    selected.append(KeyColumns());
    const TFileState state = TFileState::Of(FDatabase, FQuery.Schema);
    const std::unique_ptr<TSQLHandle> rows =
        Open(Restrict("select " + selected.join(u", ") + " from " + FQuery.Table, {}), TDirection::Forward);

    TMarks marks;
    qint64 count = 0;
    const TReadResult result = FDatabase.ReadRows(*rows, [&] {
        visit(*rows);
        if (++count % RowsPerMark == 0)
            marks.push_back({count, rows->RowValues(int(columns.size()))});
        return true;
    });
    if (result == TReadResult::Aborted)
        throw EAbort();
    FMarks = std::move(marks);
    FCount = count;
    FState = state;
    FApproximate = false;
}

std::optional<QVariantList> TKeyedRows::Lookup(const QVariantList& key)
{
    const TSelect select = SelectKeys({{TRelation::At, key}});
    std::optional<QVariantList> stored;
    FDatabase.ReadRow(select.SQL, select.Values, [&](const TSQLHandle& row) { stored = row.RowValues(); });
    return stored;
}

qint64 TKeyedRows::PositionOf(const QVariantList& key)
{
    const auto next = FirstMarkFrom(key);
    const TMark before = MarkBefore(next);
    // New rows mostly go to the end, however far that is from the last mark.
    if (FCount && next == FMarks.end()) {
        if (const qint64 later = CountRows({{TRelation::After, key}}, RowsPerMark); later < RowsPerMark)
            return std::max<qint64>(*FCount - 1 - later, 0);
    }
    const qint64 between = CountRows({{TRelation::After, before.Key}, {TRelation::Before, key}}, NoLimit);
    const qint64 position = before.Position + between;
    if (between >= RowsPerMark || FApproximate) {
        Record({{position + 1, key}});
        Remember(position + 1);
    }
    return position;
}

void TKeyedRows::RowRemoved(const QVariantList& key)
{
    FKeptRows.removeOne(key);
    Shift(key, -1);
}

std::optional<QVariantList> TKeyedRows::KeepRow(const QVariantList& key)
{
    CloseStatement();
    FKeptRows.append(key);
    const std::optional<QVariantList> stored = Lookup(key);
    if (!stored)
        FKeptRows.removeLast();
    return stored;
}

void TKeyedRows::DropKeptRows()
{
    CloseStatement();
    // After a failure the numbers are taken for guesses.
    const TFileState state = std::exchange(FState, {});
    for (const QVariantList& key : std::exchange(FKeptRows, {})) {
        if (!Lookup(key))
            Shift(key, -1);
    }
    FState = state;
}

void TKeyedRows::Shift(const QVariantList& key, int rows)
{
    std::for_each(FirstMarkFrom(key), FMarks.end(), [&](TMark& mark) { mark.Position += rows; });
    if (FCount)
        *FCount += rows;
}
