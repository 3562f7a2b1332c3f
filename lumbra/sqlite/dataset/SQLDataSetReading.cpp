#include "lumbra/sqlite/dataset/SQLDataSet.h"

#include "lumbra/sqlite/ReadableRows.h"
#include "lumbra/sqlite/dataset/FieldParams.h"
#include "platform/data/BriefReading.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QScopedValueRollback>

namespace {

/// Fewer than otherwise, because each has to be looked up somewhere else in the file.
constexpr qint64 SortedWindowRows = 192;
/// On the way to distant rows of a statement, a read may pause after each that many.
constexpr qint64 RowsPerPause = 8192;

QString WithOrder(const QString& sql, const QString& orderClause)
{
    // On a line of its own, or a comment would swallow it.
    return orderClause.isEmpty() ? sql : StripTerminators(sql) + '\n' + orderClause;
}

/// For the progress event during a read that painting waits for. It breaks the read off when that finds no place to
/// pause, as behind a filter that few rows pass.
TProgressEvent GivingUpWhenOverdue()
{
    constexpr int MostOverdueReports = 10'000;
    return [overdue = 0](QObject*, bool&) mutable {
        if (TBriefReading::IsTimeUp() && ++overdue > MostOverdueReports)
            throw EReadTakesLong(Localize("Rows are still being loaded"));
    };
}

} // namespace

QList<int> TDLSQLDataSet::GetKeyColumns() const
{
    QList<int> columns;
    for (const TField* field : GetKeyFields())
        columns.append(FLoader.ColumnOf(*field));
    return columns;
}

void TDLSQLDataSet::SetLastRecNo(qint64 count)
{
    if (GetStore())
        GetStore()->SetLastRecNo(count);
}

qint64 TDLSQLDataSet::GetUnfilteredCount() const
{
    // While more rows may follow, the scroll bar must offer room to go on.
    return FEofReached ? GetLastRecNo() : 2 * GetLastRecNo();
}

bool TDLSQLDataSet::IsValidOrder(const QString& clause) const
{
    if (clause.isEmpty() || FRunsOnce)
        return clause.isEmpty();
    const std::unique_ptr<TSQLHandle> handle = FDatabase->TryPrepareSQL(WithOrder(FCurrentSQL, clause));
    return handle && handle->Complete();
}

bool TDLSQLDataSet::Sortable() const
{
    if (!GetActive())
        return false;
    return GetStore()->Sortable() ||
           (GetFieldCount() > 0 && !FDatabase->HasOrderBy(FCurrentSQL) && IsValidOrder("order by 1"));
}

void TDLSQLDataSet::SetOrderClause(const QString& clause)
{
    if (!GetActive()) {
        FOrderClause = clause;
        return;
    }
    CheckBrowseMode();
    if (!IsValidOrder(clause) || FRunsOnce)
        return;
    std::unique_ptr<TSortedRows> sorted = CreateSortedRows(clause);
    WhileReading([&] {
        if (sorted && !sorted->Reach(1))
            throw EAbort();
    });
    const QString former = std::exchange(FOrderClause, clause);
    std::unique_ptr<TSortedRows> formerSorted = std::move(FSortedRows);
    try {
        ChooseRowSource(std::move(sorted));
        GetStore()->LoadWindow(0);
    } catch (...) {
        // The window still holds rows in the former order.
        if (GetActive()) {
            FOrderClause = former;
            FSingleSQLHandle.reset();
            FSortedRows.reset();
            Guard([&] { ChooseRowSource(std::move(formerSorted)); });
        }
        throw;
    }
    const bool stopped = FAborted && !clause.isEmpty();
    if (stopped) {
        // Otherwise the next look at the rows would sort them again, this time with nobody to stop it.
        FOrderClause = former;
        ChooseRowSource(std::move(formerSorted));
        GetStore()->LoadWindow(0);
    }
    RecordsReordered();
    if (stopped)
        throw EAbort();
}

/// Null unless the rows are a table in an order other than its own. Nothing is sorted yet.
std::unique_ptr<TSortedRows> TDLSQLDataSet::CreateSortedRows(const QString& orderClause) const
{
    const TKeyedQuery* query = GetKeyFields().isEmpty() ? nullptr : GetKeyedQuery();
    const QString clause = query && orderClause.isEmpty() ? query->OrderClause : orderClause;
    if (!query || clause.isEmpty())
        return nullptr;
    return std::make_unique<TSortedRows>(*FDatabase, *query, TSortOrder{clause, FColumnNames.size(), GetKeyColumns()});
}

/// A source that serves the same rows is kept over a refresh, so that those on show are found again at once.
void TDLSQLDataSet::ChooseRowSource(std::unique_ptr<TSortedRows> sorted)
{
    FValueReader.reset();
    if (FSingleSQLHandle && FSingleSQLHandle->CurrentStatement() != WithOrder(FCurrentSQL, FOrderClause))
        FSingleSQLHandle.reset();

    if (!sorted || !FSortedRows || FSortedRows->GetQuery() != sorted->GetQuery() ||
        FSortedRows->GetOrder() != sorted->GetOrder())
        FSortedRows = std::move(sorted);
    GetStore()->SetLimit(FSortedRows ? SortedWindowRows : TDLBufferedData::DefaultLimit);

    const bool inOwnOrder = FOrderClause.isEmpty() && !GetKeyFields().isEmpty();
    const TKeyedQuery* query = inOwnOrder ? GetKeyedQuery() : nullptr;
    if (!query || !query->InKeyOrder)
        FKeyedRows.reset();
    else if (FKeyedRows && FKeyedRows->GetQuery() == *query)
        GetStore()->SetLastRecNo(FKeyedRows->GetHighestPosition());
    else
        FKeyedRows = std::make_unique<TKeyedRows>(*FDatabase, *query);
}

QString TDLSQLDataSet::GetOrderedSQL() const
{
    return FKeyedRows ? FKeyedRows->GetOrderedSQL() : WithOrder(FCurrentSQL, FOrderClause);
}

std::unique_ptr<TSQLHandle> TDLSQLDataSet::OpenStatement(const QString& sql)
{
    std::unique_ptr<TSQLHandle> handle = FDatabase->PrepareSQL(sql);
    BindStatement(*handle);
    return handle;
}

TRowRange TDLSQLDataSet::GetWindow() const
{
    return {GetStore()->GetOffset(), GetStore()->GetOffset() + GetStore()->GetWindowCount()};
}

/// Keeps the dataset from being closed by whoever OnProgress lets in, and turns a lock into a refusal.
void TDLSQLDataSet::WhileReading(const std::function<void()>& read)
{
    try {
        FDatabase->CheckReady();
        const QScopedValueRollback reading(FReading, true);
        read();
    } catch (const ESQLiteException& failure) {
        if (!IsLockedCode(failure.ErrorCode()) || !GetActive())
            throw;
        FRetryTimer.start();
        throw ELoadRefused(failure.Message(), std::current_exception());
    }
}

void TDLSQLDataSet::ReadUpToDamage(const std::function<void()>& read)
{
    TReadableRows readable(*FDatabase);
    read();
    if (!readable.Failure)
        return;
    if (GetLastRecNo() == 0)
        std::rethrow_exception(readable.Failure);
    FReadFailure = readable.Failure;
    if (!std::exchange(FDamageReported, true))
        HandleException(FReadFailure);
}

void TDLSQLDataSet::CheckReadable() const
{
    if (FReadFailure)
        std::rethrow_exception(FReadFailure);
}

void TDLSQLDataSet::RetryRefusedLoad()
{
    if (FDatabase->IsBusy() || IsEditing() || ControlsDisabled() || FDatabase->IsTransactionUntouched(GetSchema()))
        return;
    FRetryTimer.stop();
    try {
        const TDLSQLiteDatabase::TNoWaiting noWaiting(*FDatabase);
        WhileReading([this] { FDatabase->LockForReading(GetSchema()); });
        const auto load = [this] {
            // The rows on show may be those of another order, or of the master's former row.
            if (FReloadRefused)
                Refresh();
            else if (FRenumbered)
                RefreshInPlace();
            else
                Resync();
        };
        // A row that could not be read after its post is still the one that the user means.
        IsEmpty() ? load() : RefreshUnasked(load);
    } catch (const ELoadRefused&) {
        FRetryTimer.start();
    }
}

TRecordPage TDLSQLDataSet::ReadPage(qint64 first, int count)
{
    CheckActive();
    if (!TBriefReading::IsActive() || FDatabase->IsBusy())
        return TDLDataSet::ReadPage(first, count);

    // Painting must not wait for another program; the page is asked for again when the file is free.
    const TDLSQLiteDatabase::TNoWaiting noWaiting(*FDatabase);
    // Nor must it take up a search that the user has just stopped.
    const TRowRange window = GetWindow();
    const bool isCutShort = FAborted && !FiltersItself() && window.End - window.First < GetStore()->GetFittingRows();
    if (isCutShort && first >= window.First && first <= window.End)
        count = int(std::min<qint64>(count, window.End - first));
    const QScopedValueRollback progress(FDatabase->OnProgress,
                                        FDatabase->OnProgress ? FDatabase->OnProgress : GivingUpWhenOverdue());
    return TDLDataSet::ReadPage(first, count);
}

void TDLSQLDataSet::LoadRecords(TDLBufferedData*, qint64 offset, qint64 limit)
{
    try {
        WhileReading([&] {
            FAborted = false;
            ReadUpToDamage([&] {
                if (ReadRange({offset, offset + limit}) == TReadResult::Aborted)
                    FAborted = true;
                if (FRecordCounting && !FEofReached && !FAborted && !FCounted)
                    UpdateRecordCount();
            });
        });
    } catch (const ELoadRefused&) {
        throw;
    } catch (...) {
        Guard([this] { Close(); });
        throw;
    }
}

TReadResult TDLSQLDataSet::ReadRange(TRowRange range)
{
    if (FRunsOnce)
        return ReadKeptRows(range);
    return FKeyedRows || FSortedRows ? ReadTableRows(range) : ReadInSequence(range);
}

TReadResult TDLSQLDataSet::ReadTableRows(TRowRange range)
{
    qint64 position = range.First;
    const auto add = [&](const TSQLHandle& row) {
        if (position == range.First)
            CheckColumns(row);
        return AddRow(row, position++);
    };
    const TReadResult result =
        FKeyedRows ? FKeyedRows->Read(range, GetWindow(), GetKeyColumns(), add) : FSortedRows->Read(range, add);
    FEofReached = false;
    if (const std::optional<qint64> count = FKeyedRows ? FKeyedRows->GetCount() : FSortedRows->GetCount())
        SetRecordCount(*count);
    FollowSortedRows();
    return result;
}

/// As soon as the event loop is free, because a view may be painting or a post be under way. What is typed before that
/// still goes by the key on show.
void TDLSQLDataSet::FollowSortedRows()
{
    if (!FSortedRows || !FSortedRows->TakeRenumbered())
        return;
    FRenumbered = true;
    FRetryTimer.start(0);
}

TReadResult TDLSQLDataSet::ReadInSequence(TRowRange range)
{
    if (!FSingleSQLHandle)
        FSingleSQLHandle = OpenStatement(GetOrderedSQL());
    TSQLHandle& rows = *FSingleSQLHandle;
    if (rows.GetLastSteppedRecNo() > range.First)
        rows.Reset();
    const qint64 knownCount = GetLastRecNo();
    const qint64 start = rows.GetLastSteppedRecNo();
    // Behind a filter of our own a page takes many reads, and asked again it would begin with the first of them.
    const auto pauses = [&](qint64 skipped) {
        return skipped % RowsPerPause == 0 && TBriefReading::IsTimeUp() && !FiltersItself();
    };
    qint64 reached = start;
    bool postponed = false;
    const TReadResult result = FDatabase->ReadRows(rows, [&] {
        CheckColumns(rows);
        if (reached < range.First)
            return !(postponed = pauses(++reached - start));
        return AddRow(rows, reached++) && reached < range.End;
    });
    if (postponed)
        throw EReadPostponed(Localize("Rows are still being loaded"));
    if (result == TReadResult::AtEnd)
        SetRecordCount(reached);
    else if (reached > knownCount)
        FEofReached = false;
    return result;
}

TReadResult TDLSQLDataSet::ReadKeptRows(TRowRange range)
{
    TReadResult result = TReadResult::AtEnd;
    if (!FKeptRows) {
        FKeptRows.emplace();
        result = FDatabase->ReadRows(*FSingleSQLHandle, [&] {
            // A statement without columns may take many steps all the same.
            CheckColumns(*FSingleSQLHandle);
            if (!FColumnNames.isEmpty())
                FKeptRows->push_back(LoadRow(*FSingleSQLHandle, std::ssize(*FKeptRows)));
            return true;
        });
    }
    for (qint64 position = range.First; position < std::min<qint64>(range.End, std::ssize(*FKeptRows)); ++position) {
        std::unique_ptr<TDLRecData> copy = CreateRecData();
        copy->Assign(*(*FKeptRows)[size_t(position)]);
        InternalAddRecData(std::move(copy));
    }
    SetRecordCount(std::ssize(*FKeptRows));
    return result;
}

/// SQLite silently prepares a statement anew after a change of the schema; "*" may then mean other columns.
void TDLSQLDataSet::CheckColumns(const TSQLHandle& row) const
{
    if (row.GetLastSteppedRecNo() == 1 && row.ColumnNames().mid(0, FColumnNames.size()) != FColumnNames)
        throw EDatabaseError(Localize("The columns have changed since the dataset was opened."));
}

std::unique_ptr<TDLSQLiteRecData> TDLSQLDataSet::LoadRow(const TSQLHandle& row, qint64 position)
{
    std::unique_ptr<TDLSQLiteRecData> record = CreateRow();
    FLoader.Load(row, *record);
    record->SetSourceRow(position);
    return record;
}

/// Hands the row to the store, and answers whether that has room for more.
bool TDLSQLDataSet::AddRow(const TSQLHandle& row, qint64 position)
{
    InternalAddRecData(LoadRow(row, position));
    return !GetStore()->IsLoadFull();
}

void TDLSQLDataSet::SetRecordCount(qint64 count)
{
    GetStore()->SetLastRecNo(count);
    FEofReached = true;
}

void TDLSQLDataSet::UpdateRecordCount()
{
    FCounted = true;
    if (FSortedRows) {
        if (FSortedRows->Reach())
            SetRecordCount(*FSortedRows->GetCount());
        else
            FAborted = true;
        return FollowSortedRows();
    }
    try {
        if (FKeyedRows)
            FKeyedRows->Revalidate(GetWindow());
        const qint64 count =
            FDatabase->GetRecordCount(FCurrentSQL, [this](TSQLHandle& handle) { BindStatement(handle); });
        if (FKeyedRows)
            FKeyedRows->SetCount(count);
        SetRecordCount(count);
    } catch (const ESQLiteException& failure) {
        if (failure.ErrorCode() == SQLITE_INTERRUPT)
            FAborted = true;
        else if (!TReadableRows::EndAt(failure, *FDatabase))
            throw;
    }
}

void TDLSQLDataSet::CalcRecordCount()
{
    if (FEofReached)
        return;
    // The first window may hold all rows, and a statement that may run only once must not be counted.
    if (GetLastRecNo() == 0) {
        GetStore()->LoadWindow(0);
        if (FAborted)
            throw EAbort();
        if (FEofReached)
            return;
    }
    if (FKeyedRows && FKeyedRows->HasKeptRows())
        DropMisplacedRows();
    WhileReading([this] {
        if (FKeyedRows)
            FKeyedRows->Revalidate(GetWindow());
        const bool renumbers = FKeyedRows && FKeyedRows->IsApproximate();
        ReadUpToDamage([this] { UpdateRecordCount(); });
        if (renumbers && FEofReached) {
            GetStore()->Clear();
            GetStore()->RecordUpdated();
            RowsRenumbered();
        }
    });
    // Whoever wanted the count would otherwise go on to read all rows for it. To the last readable row of a damaged
    // table there is no other way.
    if (!FEofReached && !FReadFailure)
        throw EAbort();
}

bool TDLSQLDataSet::CanReloadField(const TField& field) const
{
    // Without a key, a row can be told from its neighbours only by the values that it still has.
    return !GetKeyFields().isEmpty() && !GetKeyFields().contains(&field) && FLoader.ColumnOf(field) >= 0;
}

bool TDLSQLDataSet::RequestFullData(const TField& field)
{
    if (HasFullData(field))
        return true;
    if (!GetActiveRow() || FLoader.ColumnOf(field) < 0)
        return false;
    bool loaded = false;
    WhileReading([&] {
        loaded = GetKeyFields().isEmpty() || HasAmbiguousKey()
                     ? LoadFieldByPosition(field)
                     : ReadBack({&field}, OldKeyOf(*this), TBlobLoading::Whole);
    });
    return loaded;
}

/// A second statement walks along with the rows, so that copying them all reads each only twice.
bool TDLSQLDataSet::LoadFieldByPosition(const TField& field)
{
    TDLSQLiteRecData& record = *GetActiveRow();
    const qint64 steps = record.GetSourceRow() + 1;
    if (!FValueReader) {
        FValueReader = OpenStatement(GetOrderedSQL());
        FValueReader->KeepAcrossRowChanges();
    }
    TSQLHandle& rows = *FValueReader;
    if (rows.GetLastSteppedRecNo() > steps)
        rows.Reset();
    if (rows.GetLastSteppedRecNo() < steps)
        FDatabase->ReadRows(rows, [&] { return rows.GetLastSteppedRecNo() < steps; });
    if (!rows.IsActive() || !FLoader.Matches(rows, record))
        return false;
    record.LoadActualValue(field, rows.ColumnValue(FLoader.ColumnOf(field)));
    return true;
}
