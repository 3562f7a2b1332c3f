#include "lumbra/sqlite/SQLDataSet.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sqlite/FieldParams.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Variants.h"

void TDLSQLDataSet::SetRefreshAfterInsert(bool value)
{
    FRefreshAfterInsert = value;
    if (!value || IsEditing() || !std::exchange(FHasMisplacedRows, false))
        return;
    GetStore()->Clear();
    GetStore()->RecordUpdated();
    ApplyFilter();
    Resync();
}

std::optional<qint64> TDLSQLDataSet::WriteRecord(qint64 position)
{
    // The statement that walks along would be one row off from here on.
    FValueReader.reset();
    return GetState() == dsInsert ? InsertRecord(position) : UpdateStoredRecord(position);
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
    return GuardOr(std::optional(position), [&] {
        if (FRefreshAfterInsert)
            ReadBack(GetColumnFields(), KeyOf(*this), TBlobLoading::Deferred);
        return PlaceRecord(position, {});
    });
}

std::optional<qint64> TDLSQLDataSet::UpdateStoredRecord(qint64 position)
{
    const std::optional<TRowChange> change = FDatabase->PerformUpdate(*this, FInternalTableName);
    if (!change)
        return position;
    // The triggers of a view report no changes, whatever they have done.
    if (change->Changes == 0 && !FIsView)
        throw EDatabaseError(Localize("Record not found"));
    NoteOwnChange(*change);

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
        if (keyChanged || change->TotalChanges > 1 || FTableShape.HasGeneratedColumns())
            ReadBack(GetColumnFields(), key, TBlobLoading::Deferred);
        const bool staysInPlace = !keyChanged && (!FKeyedRows || FKeyedRows->GetQuery().Condition.isEmpty());
        return staysInPlace ? position : PlaceRecord(position, formerKey);
    });
}

/// Where the row that was just written stands among the rows; none when it does not pass their condition.
/// In any order but the table's own it stays where it was put, until its window is read again.
std::optional<qint64> TDLSQLDataSet::PlaceRecord(qint64 position, const QVariantList& formerKey)
{
    if (!FKeyedRows)
        return position;
    const bool inserted = formerKey.isEmpty();
    const bool isBulk = inserted && !FRefreshAfterInsert;
    const QVariantList typedKey = KeyOf(*this).Values;
    const bool surelyThere = isBulk && FKeyedRows->GetQuery().Condition.isEmpty() && !FTableShape.WithoutRowID;
    const std::optional<QVariantList> key = surelyThere ? typedKey : FKeyedRows->Lookup(typedKey);
    if (key == formerKey)
        return position;
    if (!inserted)
        FKeyedRows->RowRemoved(formerKey);
    if (!key)
        return std::nullopt;
    FKeyedRows->RowAdded(*key);
    FHasMisplacedRows |= isBulk;
    return isBulk ? position : FKeyedRows->PositionOf(*key);
}

void TDLSQLDataSet::EraseRecord(qint64)
{
    FValueReader.reset();
    const TRowChange change = FDatabase->PerformDelete(*this, FInternalTableName);
    NoteOwnChange(change);
    if (FKeyedRows)
        Guard([this] { FKeyedRows->RowRemoved(OldKeyOf(*this).Values); });
}

void TDLSQLDataSet::NoteOwnChange(const TRowChange& change)
{
    if (change.Changes != 1 || change.TotalChanges != 1 || FMayReplaceRows)
        return;
    ++FPostedChanges;
    if (FKeyedRows)
        FKeyedRows->AcceptOwnChange();
}

/// Into the hidden field, and into an INTEGER PRIMARY KEY, which is the same number.
void TDLSQLDataSet::SetRowID(const QVariant& rowID)
{
    for (const TField* field : GetColumnFields()) {
        if (FTableShape.HoldsRowID(field->GetOrigin()))
            GetActiveRow()->LoadActualValue(*field, rowID);
    }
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
