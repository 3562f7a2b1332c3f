#include "lumbra/sqlite/dataset/SQLDataSet.h"

#include "lumbra/sqlite/dataset/FieldParams.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Variants.h"

#include <QScopedValueRollback>

namespace {

QString WithOrder(const QString& sql, const QString& orderClause)
{
    // On a line of its own, or a comment would swallow it.
    return orderClause.isEmpty() ? sql : StripTerminators(sql) + '\n' + orderClause;
}

/// Some columns of a query, in its order. SQLite then does not even read the others.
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

} // namespace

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
    const QString former = std::exchange(FOrderClause, clause);
    try {
        ChooseRowSource();
        GetStore()->LoadWindow(0);
    } catch (...) {
        // The window still holds rows in the former order.
        if (GetActive()) {
            FOrderClause = former;
            FSingleSQLHandle.reset();
            Guard([this] { ChooseRowSource(); });
        }
        throw;
    }
    RecordsReordered();
}

void TDLSQLDataSet::ChooseRowSource()
{
    if (!IsValidOrder(FOrderClause))
        FOrderClause.clear();
    FValueReader.reset();
    if (FSingleSQLHandle && FSingleSQLHandle->CurrentStatement() != WithOrder(FCurrentSQL, FOrderClause))
        FSingleSQLHandle.reset();

    const bool inOwnOrder = FOrderClause.isEmpty() && !GetKeyFields().isEmpty();
    const std::optional<TKeyedQuery> query = inOwnOrder ? GetKeyedQuery() : std::nullopt;
    if (!query) {
        FKeyedRows.reset();
    } else if (FKeyedRows && FKeyedRows->GetQuery() == *query) {
        // Kept over a refresh, so that the rows on show are found again without counting.
        GetStore()->SetLastRecNo(FKeyedRows->GetHighestPosition());
    } else {
        FKeyedRows = std::make_unique<TKeyedRows>(*FDatabase, *query);
    }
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

void TDLSQLDataSet::RetryRefusedLoad()
{
    if (FDatabase->IsBusy() || IsEditing() || FDatabase->IsTransactionUntouched(GetSchema()))
        return;
    FRetryTimer.stop();
    try {
        const TDLSQLiteDatabase::TNoWaiting noWaiting(*FDatabase);
        WhileReading([this] { LockForReading(); });
        // The rows on show may be those of another order, or of the master's former row.
        if (FReloadRefused)
            Refresh();
        else
            Resync();
    } catch (const ELoadRefused&) {
        FRetryTimer.start();
    }
}

TRecordPage TDLSQLDataSet::ReadPage(qint64 first, int count)
{
    CheckActive();
    // Painting must not wait for another program; the page is asked for again when the file is free.
    const TDLSQLiteDatabase::TNoWaiting noWaiting(*FDatabase);
    return TDLDataSet::ReadPage(first, count);
}

void TDLSQLDataSet::LoadRecords(TDLBufferedData*, qint64 offset, qint64 limit)
{
    try {
        WhileReading([&] {
            FAborted = false;
            if (ReadRange({offset, offset + limit}) == TReadResult::Aborted)
                FAborted = true;
            if (FRecordCounting && !FEofReached && !FAborted && !FCounted)
                UpdateRecordCount();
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
    if (!FKeyedRows)
        return ReadInSequence(range);

    QList<int> keyColumns;
    for (const TField* field : GetKeyFields())
        keyColumns.append(FLoader.ColumnOf(*field));
    qint64 position = range.First;
    const TReadResult result = FKeyedRows->Read(
        range, GetWindow(), keyColumns, [&](const TSQLHandle& row) { InternalAddRecData(LoadRow(row, position++)); });
    FEofReached = false;
    if (const std::optional<qint64> count = FKeyedRows->GetCount())
        SetRecordCount(*count);
    return result;
}

TReadResult TDLSQLDataSet::ReadInSequence(TRowRange range)
{
    if (!FSingleSQLHandle)
        FSingleSQLHandle = OpenStatement(GetOrderedSQL());
    TSQLHandle& rows = *FSingleSQLHandle;
    if (rows.GetLastSteppedRecNo() > range.First)
        rows.Reset();
    const qint64 knownCount = GetLastRecNo();
    qint64 reached = rows.GetLastSteppedRecNo();
    const TReadResult result = FDatabase->ReadRows(rows, [&] {
        if (reached >= range.First)
            InternalAddRecData(LoadRow(rows, reached));
        else
            CheckColumns(rows);
        return ++reached < range.End;
    });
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
    CheckColumns(row);
    std::unique_ptr<TDLSQLiteRecData> record = CreateRow();
    FLoader.Load(row, *record);
    record->SetSourceRow(position);
    return record;
}

void TDLSQLDataSet::SetRecordCount(qint64 count)
{
    GetStore()->SetLastRecNo(count);
    FEofReached = true;
}

void TDLSQLDataSet::UpdateRecordCount()
{
    FCounted = true;
    try {
        if (FKeyedRows)
            FKeyedRows->Revalidate(GetWindow());
        const qint64 count =
            FDatabase->GetRecordCount(FCurrentSQL, [this](TSQLHandle& handle) { BindStatement(handle); });
        if (FKeyedRows)
            FKeyedRows->SetCount(count);
        SetRecordCount(count);
    } catch (const ESQLiteException& failure) {
        if (failure.ErrorCode() != SQLITE_INTERRUPT)
            throw;
        FAborted = true;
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
    WhileReading([this] {
        if (FKeyedRows)
            FKeyedRows->Revalidate(GetWindow());
        const bool renumbers = FKeyedRows && FKeyedRows->IsApproximate();
        UpdateRecordCount();
        if (renumbers && FEofReached) {
            GetStore()->Clear();
            GetStore()->RecordUpdated();
        }
    });
    // Whoever wanted the count would otherwise go on to read all rows for it.
    if (!FEofReached)
        throw EAbort();
}

/// The table's key that a search for these values amounts to, where SQLite can look that up.
std::optional<QVariantList> TDLSQLDataSet::ToStoredKey(const TRecordKey& key) const
{
    if (key.GetOptions() || key.HasNull())
        return std::nullopt;
    const QList<TField*>& fields = key.GetFields();
    const bool isRowID = fields.size() == 1 && FTableShape.HoldsRowID(fields.front()->GetOrigin());
    if (!isRowID && fields != GetKeyFields())
        return std::nullopt;
    for (qsizetype index = 0; index < fields.size(); ++index) {
        // Dates, GUIDs and the values of columns without a type may be stored in more ways than one.
        const TTableShape::TColumn* column = FTableShape.FindColumn(fields[index]->GetOrigin());
        const bool isTyped = isRowID || (column && !column->DeclaredType.isEmpty());
        const TFieldType type = fields[index]->GetDataType();
        const TVarType given = VarType(key.GetValues()[index]);
        const bool isPlain = (type == ftLargeint && given == TVarType::Integer) ||
                             (TextFieldTypes.Contains(type) && given == TVarType::String) ||
                             (BinaryFieldTypes.Contains(type) && given == TVarType::Bytes);
        if (!isTyped || !isPlain)
            return std::nullopt;
    }
    return key.GetValues();
}

std::optional<qint64> TDLSQLDataSet::SearchStore(const TRecordKey& key)
{
    const auto isColumn = [this](const TField* field) { return FLoader.ColumnOf(*field) >= 0; };
    if (FRunsOnce || GetStore()->AllRecordsLoaded() || !std::ranges::all_of(key.GetFields(), isColumn))
        return TDLDataSet::SearchStore(key);

    std::optional<qint64> position;
    WhileReading([&] {
        const std::optional<QVariantList> storedKey = FKeyedRows ? ToStoredKey(key) : std::nullopt;
        if (FKeyedRows)
            FKeyedRows->Revalidate(GetWindow());
        position = storedKey ? SearchByKey(key, *storedKey) : SearchByScan(key);
    });
    if (!position)
        return std::nullopt;
    if (*position >= GetLastRecNo()) {
        GetStore()->SetLastRecNo(*position + 1);
        FEofReached = false;
    }
    // The window may be older than the search; and SQLite may order equal rows otherwise for fewer columns.
    const auto isThere = [&] {
        const TDLRecData* record = GetStore()->GetItems(*position);
        const auto isWhole = [&](const TField* field) { return record->GetFullData(*field); };
        return record && (key.Matches(*record) || !std::ranges::all_of(key.GetFields(), isWhole));
    };
    if (isThere())
        return position;
    GetStore()->LoadWindow(*position);
    GetStore()->RecordUpdated();
    return isThere() ? position : TDLDataSet::SearchStore(key);
}

std::optional<qint64> TDLSQLDataSet::SearchByKey(const TRecordKey& key, const QVariantList& storedKey)
{
    const std::optional<QVariantList> found = FKeyedRows->Lookup(storedKey);
    if (!found)
        return std::nullopt;
    // To a collation, other texts may be the same; and no other row can have them.
    const std::unique_ptr<TDLSQLiteRecData> record = CreateRow();
    for (qsizetype index = 0; index < found->size(); ++index)
        record->LoadActualValue(*key.GetFields()[index], found->at(index));
    return key.Matches(*record) ? std::optional(FKeyedRows->PositionOf(*found)) : std::nullopt;
}

std::optional<qint64> TDLSQLDataSet::SearchByScan(const TRecordKey& key)
{
    // Without an ORDER BY, fewer columns could make SQLite read an index, in another order.
    const QString sql = GetOrderedSQL();
    const bool narrow = FDatabase->HasOrderBy(sql);
    QList<int> columns;
    TRowLoader loader;
    for (const TField* field : FKeyedRows ? key.GetFields() + GetKeyFields() : key.GetFields()) {
        loader.Add(narrow ? int(columns.size()) : FLoader.ColumnOf(*field), *field, TBlobLoading::Whole);
        columns.append(FLoader.ColumnOf(*field));
    }
    const std::unique_ptr<TSQLHandle> rows =
        OpenStatement(narrow ? SelectColumns(sql, FColumnNames.size(), columns) : sql);
    const std::unique_ptr<TDLSQLiteRecData> record = CreateRow();
    const TReadResult result = FDatabase->ReadRows(*rows, [&] {
        loader.Load(*rows, *record);
        return !key.Matches(*record);
    });
    if (result == TReadResult::Aborted)
        throw EAbort();
    if (result == TReadResult::AtEnd)
        return std::nullopt;
    if (!FKeyedRows)
        return rows->GetLastSteppedRecNo() - 1;
    QVariantList storedKey;
    for (const TField* field : GetKeyFields())
        storedKey.append(record->GetActualValue(*field));
    return FKeyedRows->PositionOf(storedKey);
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
        loaded = GetKeyFields().isEmpty() ? LoadFieldByPosition(field)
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
