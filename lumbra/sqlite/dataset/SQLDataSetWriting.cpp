#include "lumbra/sqlite/dataset/SQLDataSet.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/core/dataset/BufferedEditableData.h"
#include "lumbra/sqlite/dataset/FieldParams.h"
#include "lumbra/sqlite/dataset/ShownRow.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"
#include "platform/rtl/Variants.h"

#include <QScopedValueRollback>

#include <algorithm>

namespace {

/// Until the edit is cancelled, every move and click ends in the same refusal. The way out is a paragraph of its own:
/// a question that offers another one shows only the first.
EDatabaseError RecordGone(const TDataSet& dataSet, const QString& reason)
{
    const QString wayOut = Localize("Close this message, then press Esc to drop what you have typed.");
    return EDatabaseError(reason + (dataSet.IsEditing() ? CrLf + CrLf + wayOut : QString()));
}

EDatabaseError RecordNotFound(const TDataSet& dataSet)
{
    return RecordGone(dataSet, dataSet.IsEditing()
                                   ? Localize("The record has been deleted meanwhile, so nothing was written.")
                                   : Localize("Record not found"));
}

EDatabaseError RecordChanged(const TDataSet& dataSet)
{
    const QString wayOn = Localize("Cancel the edit to see the record as it is now.");
    return EDatabaseError(Localize("The record has been changed meanwhile, so nothing was written.") +
                          (dataSet.IsEditing() ? u' ' + wayOn : QString()));
}

EDatabaseError ViewRowChanged(const TDataSet& dataSet)
{
    return RecordGone(dataSet, Localize("The record has been changed or deleted meanwhile, so nothing was written."));
}

/// Whoever reads that a value is missing or refused types it next, and would replace the one that he has just typed.
void GoToRefusedValue(TDataSet& dataSet, const ESQLiteException& refusal)
{
    // SQLite ends with the name, as in "UNIQUE constraint failed: orders.No.".
    const QString column = refusal.GetParam("Column");
    const QString named = column.isEmpty() ? refusal.Message().section(CrLf, 0, 0) : u'.' + column;
    TField* refused = nullptr;
    for (TField* field : dataSet.GetFields()) {
        const QString name = FieldOriginName(*field);
        const bool isLonger = !refused || name.size() > FieldOriginName(*refused).size();
        if (isLonger && named.endsWith(u'.' + name, Qt::CaseInsensitive))
            refused = field;
    }
    if (refused)
        dataSet.DataEvent(deFocusField, refused);
}

} // namespace

void TDLSQLDataSet::RunInSavepoint(const std::function<void()>& work, TOnFailure onFailure)
{
    CheckBrowseMode();
    try {
        const QScopedValueRollback inSavepoint(FInSavepoint, true);
        FDatabase->RunInSavepoint(work, onFailure);
    } catch (...) {
        Guard([this] {
            Cancel();
            if (GetActive())
                RefreshUnasked([this] { Refresh(); });
        });
        throw;
    }
}

bool TDLSQLDataSet::RecordStillExists()
{
    // An open statement would show the file as it was.
    if (!FDatabase->GetInTransaction())
        FDatabase->ResetHandles();
    return GetKeyFields().isEmpty() || GetState() == dsInsert || RowExists(OldKeyOf(*this));
}

void TDLSQLDataSet::SetRefreshAfterInsert(bool value)
{
    FRefreshAfterInsert = value;
    if (!value || IsEditing() || !FHasMisplacedRows)
        return;
    DropMisplacedRows();
    Resync();
}

void TDLSQLDataSet::InternalFirst()
{
    // A walk over all rows, an export for one, would skip some and repeat others where it leaves the window.
    if (FHasMisplacedRows)
        DropMisplacedRows();
}

void TDLSQLDataSet::DropMisplacedRows()
{
    WhileReading([this] {
        if (FSortedRows)
            FSortedRows->PlaceChangedRows();
        if (FKeyedRows && FKeyedRows->HasKeptRows())
            FKeyedRows->DropKeptRows();
    });
    DropWindow();
    RowsRenumbered();
    FHasMisplacedRows = false;
}

std::optional<qint64> TDLSQLDataSet::WriteRecord(qint64 position)
{
    // The statement that walks along would be one row off from here on.
    FValueReader.reset();
    std::optional<qint64> placed;
    try {
        placed = GetState() == dsInsert ? InsertRecord(position) : UpdateStoredRecord(position);
    } catch (const ESQLiteException& refusal) {
        GoToRefusedValue(*this, refusal);
        throw;
    }
    FHasMisplacedRows |= !FKeyedRows && !GetStore()->AllRecordsLoaded();
    FollowSortedRows();
    return placed;
}

void TDLSQLDataSet::AppendKeepingNulls()
{
    Append();
    FKeepsNulls = true;
}

void TDLSQLDataSet::InternalInsert()
{
    FKeepsNulls = false;
    TDLDataSet::InternalInsert();
}

std::optional<qint64> TDLSQLDataSet::InsertRecord(qint64 position)
{
    const TRowChange change = FDatabase->PerformInsert(*this, FInternalTableName);
    // ON CONFLICT IGNORE; the last row id is then that of some other row.
    if (change.Changes == 0 && !FIsView)
        return std::nullopt;
    SetRowID(change.LastInsertRowID);
    // Its key came from a default, so the row cannot be found again. It counts as somebody else's change.
    if (FTableShape.WithoutRowID && KeyOf(*this).Values.contains(QVariant()))
        return position;
    NoteOwnChange(change);

    // The row is in the database: nothing that fails from here on may make the post fail.
    return GuardOr(std::optional(position), [&]() -> std::optional<qint64> {
        if (FRefreshAfterInsert)
            ReadBack(GetColumnFields(), KeyOf(*this), TBlobLoading::Deferred);
        if (!CanLookUpKey())
            return position;
        if (FKeyedRows && FRefreshAfterInsert)
            DropOutdatedRows();
        const QVariantList key = KeyOf(*this).Values;
        const bool surelyThere =
            !FRefreshAfterInsert && GetKeyedQuery()->Condition.isEmpty() && !FTableShape.WithoutRowID;
        std::optional<QVariantList> storedKey = surelyThere ? key : FindStoredKey(key);
        if (!storedKey && KeepRejectedRecord())
            storedKey = KeepRow(key);
        return PlaceRecord(position, storedKey, {});
    });
}

/// Without it the next rows would move up, under the mouse of a user who ticks one after the other, and under the keys
/// of one who has stored the row half-way and types on.
bool TDLSQLDataSet::KeepRejectedRecord()
{
    const bool keeps = !FInSavepoint && (GetState() != dsInsert || FRefreshAfterInsert);
    FHasMisplacedRows |= keeps;
    return keeps;
}

/// The key as it is stored, or none if there is no such row.
std::optional<QVariantList> TDLSQLDataSet::KeepRow(const QVariantList& key)
{
    return FKeyedRows ? FKeyedRows->KeepRow(key) : FSortedRows->KeepRow(key);
}

std::optional<qint64> TDLSQLDataSet::UpdateStoredRecord(qint64 position)
{
    if (GetModified()) {
        CheckRowCanBeNamed();
        CheckViewHasRow();
    }
    const std::optional<TRowChange> change = FDatabase->PerformUpdate(*this, FInternalTableName);
    if (!change)
        return position;
    // The triggers of a view report no changes, whatever they have done.
    if (change->Changes == 0 && !FIsView)
        FailUnwritten(GetModifiedFields(), Localize("The database has refused to change the record."));

    return GuardOr(std::optional(position), [&]() -> std::optional<qint64> {
        for (const TField* field : GetColumnFields()) {
            // SQLite has accepted the value, so it is a whole number, in whatever form it was given.
            if (GetActiveRow()->GetModified(*field) && FTableShape.HoldsRowID(field->GetOrigin())) {
                SetRowID(VarToInt64(GetActualValue(*field)));
                break;
            }
        }
        const TRowKey key = KeyOf(*this);
        const QVariantList formerKey = OldKeyOf(*this).Values;
        const bool keyChanged = key.Values != formerKey;
        if (keyChanged || NeedsReadBack(*change))
            ReadBack(GetColumnFields(), key, TBlobLoading::Deferred);
        const bool mayHaveMoved = CanLookUpKey() && (keyChanged || !GetKeyedQuery()->Condition.isEmpty());
        const std::optional<QVariantList> storedKey = mayHaveMoved ? FindStoredKey(key.Values) : formerKey;
        if (FSortedRows)
            FSortedRows->RowEdited(formerKey);
        NoteOwnChange(*change);
        // As in a spreadsheet, a row that the filter rejects now stays until the rows are loaded for another reason:
        // the list must not move under the mouse of whoever works his way through it.
        const bool isKept = !storedKey && KeepRejectedRecord();
        return PlaceRecord(position, isKept ? KeepRow(key.Values) : storedKey, formerKey);
    });
}

/// Whether SQLite may have stored other values than the record holds.
bool TDLSQLDataSet::NeedsReadBack(const TRowChange& change) const
{
    const TDLSQLiteRecData& row = *GetActiveRow();
    const auto mayHaveBeenConverted = [&](const TField* field) {
        const TStorageClass storage = row.GetStorageClass(*field);
        if (!row.GetModified(*field) || storage == TStorageClass::Null || storage == TStorageClass::Blob)
            return false;
        // Many a type that is text to us, JSON for one, has numeric affinity.
        if (storage == TStorageClass::Text)
            return TryStrToFloat(Trim(row.GetActualValue(*field).toString())).has_value();
        return storage != TDLSQLiteRecData::DefaultStorageClass(field->GetDataType());
    };
    return change.TotalChanges > 1 || FTableShape.HasGeneratedColumns() ||
           std::any_of(GetFields().begin(), GetFields().end(), mayHaveBeenConverted);
}

/// Where the row that was just written stands among the rows; none when it is not there under its key, because it does
/// not pass their condition. In any order but the table's own it stays where it was put, until the rows are sorted
/// again or walked from the first.
std::optional<qint64> TDLSQLDataSet::PlaceRecord(qint64 position, const std::optional<QVariantList>& key,
                                                 const QVariantList& formerKey)
{
    if (key == formerKey)
        return position;
    const bool inserted = formerKey.isEmpty();
    const bool isBulk = inserted && !FRefreshAfterInsert;
    if (!inserted)
        NoteRowRemoved(formerKey, position);
    if (!key)
        return std::nullopt;
    if (FSortedRows) {
        FSortedRows->RowAdded(*key, position);
        return position;
    }
    FKeyedRows->RowAdded(*key);
    FHasMisplacedRows |= isBulk;
    return isBulk ? position : FKeyedRows->PositionOf(*key);
}

void TDLSQLDataSet::NoteRowRemoved(const QVariantList& key, qint64 position)
{
    if (FKeyedRows)
        FKeyedRows->RowRemoved(key);
    if (FSortedRows)
        FSortedRows->RowRemoved(key, position);
}

void TDLSQLDataSet::EraseRecord(qint64 position)
{
    FValueReader.reset();
    CheckRowCanBeNamed();
    CheckViewHasRow();
    const TRowChange change = FDatabase->PerformDelete(*this, FInternalTableName);
    // A row that was gone already, with its parent perhaps, is as good as deleted.
    if (change.Changes == 0 && !FIsView) {
        const TRowKey key = OldKeyOf(*this);
        // A default that the database filled in is not in the record.
        if (FTableShape.WithoutRowID && key.Values.contains(QVariant()))
            throw RecordNotFound(*this);
        if (RowExists(key))
            FailUnwritten(GetColumnFields(), Localize("The database has refused to delete the record."));
    }
    NoteOwnChange(change);
    Guard([&] { NoteRowRemoved(OldKeyOf(*this).Values, position); });
}

/// The primary key of a table with row ids may be NULL, and then in any number of rows.
bool TDLSQLDataSet::HasAmbiguousKey() const
{
    return !FIsView && !FTableShape.WithoutRowID && FSelectInfo.Tables.value(0).RowIDIndex < 0 &&
           OldKeyOf(*this).Values.contains(QVariant());
}

void TDLSQLDataSet::CheckRowCanBeNamed()
{
    if (HasAmbiguousKey())
        throw EDatabaseError(Localize("The record cannot be changed: its key is NULL, and it has no row id to go by."));
    CheckRowIDStillHolds();
}

/// VACUUM and a rebuild of the table number its rows anew, unless a column holds the row id. So after a change
/// of the schema the row id counts only together with the values that were read with it.
void TDLSQLDataSet::CheckRowIDStillHolds()
{
    if (FTableShape.HasIntegerKey() || FSelectInfo.Tables.value(0).RowIDIndex < 0)
        return;
    // An open statement would show the file as it was, which is not how the write will find it.
    if (!FDatabase->GetInTransaction())
        FDatabase->ResetHandles();
    // A transaction that has read cannot wait for another writer any more, so this one begins with a write.
    if (FDatabase->IsTransactionUntouched(GetSchema()))
        FDatabase->Execute("delete from " + FDatabase->QuoteTableName(FInternalTableName) + " where 0");
    if (FDatabase->GetSchemaVersionOf(GetSchema()) == FSchemaVersion)
        return;
    TRowKey values;
    RequireShownValues(values, GetColumnFields());
    if (!RowExists(values))
        throw RecordNotFound(*this);
}

/// The key of a view's row is all that it shows, so a statement would pass over a row that others have changed, and
/// the triggers that do its work could not tell.
void TDLSQLDataSet::CheckViewHasRow()
{
    if (FIsView && !FInSavepoint && !RecordStillExists())
        throw ViewRowChanged(*this);
}

/// Says why a statement has found no row to write. What is held in memory is older than that.
void TDLSQLDataSet::FailUnwritten(const QList<const TField*>& fields, const QString& refusal)
{
    GetStore()->Clear();
    GetStore()->RecordUpdated();
    FRetryTimer.start();
    if (!RowExists(OldKeyOf(*this)))
        throw RecordNotFound(*this);
    throw RowExists(GetRowAsShown(fields)) ? EDatabaseError(refusal) : RecordChanged(*this);
}

void TDLSQLDataSet::RequireShownValues(TRowKey& row, const QList<const TField*>& fields) const
{
    // SQLite takes no condition of more terms.
    constexpr qsizetype MostColumns = 900;
    const auto& old = static_cast<const TDLSQLiteRecData&>(*GetOldRecData());
    for (const TField* field : fields) {
        const bool isColumn = field->GetFieldKind() == fkData && !field->GetOrigin().isNull();
        if (isColumn && old.GetFullData(*field) && row.Columns.size() < MostColumns)
            row.Require(FieldOriginName(*field), old.GetActualValue(*field));
    }
}

TRowKey TDLSQLDataSet::GetRowAsShown(const QList<const TField*>& fields) const
{
    TRowKey row = OldKeyOf(*this);
    if (!FInSavepoint && !FIsView && !row.Columns.isEmpty())
        RequireShownValues(row, fields);
    return row;
}

QList<size_t> TDLSQLDataSet::GetDigests(const TRecordBuffer& record) const
{
    QList<size_t> digests;
    for (const TField* field : GetColumnFields())
        digests.append(static_cast<const TDLSQLiteRecData&>(record).GetDigest(*field));
    return digests;
}

std::optional<TShownRow> TDLSQLDataSet::ReadAsStored(const TBookmark& bookmark)
{
    Assert(!GetKeyFieldNames().isEmpty(), "Only rows with a key are found again");
    const std::unique_ptr<TDLRecData> record = static_cast<TDLBufferedEditableData*>(GetStore())->ReadKey(bookmark);
    if (!record)
        return std::nullopt;
    const TTempState reading(*this, dsCurValue, *record);
    if (ReadBack(GetColumnFields(), KeyOf(*this), TBlobLoading::Deferred))
        return TShownRow{bookmark, GetDigests(*record)};
    if (FIsView)
        throw ViewRowChanged(*this);
    return std::nullopt;
}

void TDLSQLDataSet::CheckUnchanged(const TShownRow& row, const QList<TField*>& fields)
{
    if (row.Values.isEmpty())
        return;
    const std::optional<TShownRow> stored = ReadAsStored(row.Bookmark);
    if (!stored)
        throw RecordNotFound(*this);
    const QList<const TField*> columns = GetColumnFields();
    for (const TField* field : fields) {
        const qsizetype column = columns.indexOf(field);
        if (column >= 0 && row.Values.value(column) != stored->Values[column])
            throw RecordChanged(*this);
    }
}

bool TDLSQLDataSet::RowExists(const TRowKey& key)
{
    return FDatabase->ReadRow(
        Format("select 1 from %s %s", FDatabase->QuoteTableName(FInternalTableName), key.WhereClause()), key.Values);
}

void TDLSQLDataSet::NoteOwnChange(const TRowChange& change)
{
    const bool isAll = change.Changes == 1 && change.TotalChanges == 1 && !FMayReplaceRows;
    if (!isAll)
        return;
    ++FPostedChanges;
    if (FKeyedRows)
        FKeyedRows->AcceptOwnChange();
    if (FSortedRows)
        FSortedRows->AcceptOwnChange();
}

/// Into the hidden field, and into an INTEGER PRIMARY KEY, which is the same number.
void TDLSQLDataSet::SetRowID(const QVariant& rowID)
{
    for (const TField* field : GetColumnFields()) {
        if (FTableShape.HoldsRowID(field->GetOrigin()))
            GetActiveRow()->LoadActualValue(*field, rowID);
    }
}

QList<const TField*> TDLSQLDataSet::GetModifiedFields() const
{
    QList<const TField*> fields = GetColumnFields();
    fields.removeIf([this](const TField* field) { return !GetActiveRow()->GetModified(*field); });
    return fields;
}

QList<const TField*> TDLSQLDataSet::GetColumnFields() const
{
    QList<const TField*> fields;
    for (const TField* field : GetFields()) {
        if (field->GetFieldKind() == fkData && !field->GetOrigin().isNull())
            fields.append(field);
    }
    return fields;
}

/// Loads these fields of the active record from its table; false when the key finds no row.
bool TDLSQLDataSet::ReadBack(const QList<const TField*>& fields, const TRowKey& key, TBlobLoading blobs)
{
    const QString table = FDatabase->QuoteTableName(FInternalTableName);
    QStringList columns;
    TRowLoader loader;
    for (const TField* field : fields) {
        loader.Add(int(columns.size()), *field, GetKeyFields().contains(field) ? TBlobLoading::Whole : blobs);
        // With its table: alone, a name in double quotes that is no column any more would be taken for a text.
        columns.append(table + '.' + QuoteName(FieldOriginName(*field)));
    }
    return FDatabase->ReadRow(Format("select %s from %s %s", columns.join(u", "), table, key.WhereClause()), key.Values,
                              [&](const TSQLHandle& row) { loader.Load(row, *GetActiveRow()); });
}
