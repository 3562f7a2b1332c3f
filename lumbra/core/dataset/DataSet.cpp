// Opening, reading and writing rows. The filter is in DataSetFilter.cpp, access to values in DataSetValues.cpp.

#include "lumbra/core/dataset/DataSet.h"

#include "lumbra/core/Exceptions.h"
#include "lumbra/core/Identifiers.h"
#include "lumbra/core/dataset/Expr.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <limits>

namespace {

/// No result is that long, and a window can still be placed around it without overflow.
constexpr qint64 BeyondEveryRow = std::numeric_limits<qint64>::max() / 2;

} // namespace

TDLDataSet::TDLDataSet(QObject* owner) : TDataSet(owner), FExpr(CreateFilterEvaluator()) {}

TDLDataSet::~TDLDataSet()
{
    Shutdown();
}

void TDLDataSet::Initialize()
{
    FInitialized = true;
    SetKeyFieldNames({});
}

void TDLDataSet::CheckInitialized()
{
    if (!FInitialized)
        Initialize();
}

void TDLDataSet::InternalOpen()
{
    ReleaseStore();
    TDataSet::InternalOpen();
    FRecs = CreateDataSetData();
    Assert(FRecs != nullptr, "The dataset has created no store");
}

void TDLDataSet::InternalClose()
{
    ReleaseStore();
}

void TDLDataSet::ReleaseStore()
{
    FRecs.reset();
    FAccepted.reset();
    FKeptRecords.clear();
    FFilterFields.clear();
    FKeyFields.reset();
    FPostedKey.reset();
}

void TDLDataSet::DoBeforeClose()
{
    TDataSet::DoBeforeClose();
    if (!IsEditing())
        return;
    try {
        CheckBrowseMode();
    } catch (...) {
        HandleCurrentException();
        Guard([this] { Cancel(); });
    }
}

void TDLDataSet::Reload()
{
    Close();
    Open();
}

void TDLDataSet::InternalRefresh()
{
    const qint64 index = GetRecordIndex();
    const QString keyFieldNames = FKeyFieldNames;
    const QVariantList keyValues = IsEmpty() ? QVariantList() : GetFieldValues(keyFieldNames);
    const TBookmark bookmark = GetBookmark();

    const TControlsDisabled disabled(*this);
    Reload();
    if (keyValues.isEmpty() || keyFieldNames != FKeyFieldNames)
        return;
    // Mostly the row has not moved, and nothing needs to be searched.
    if (!MoveToRecord(index))
        MoveToRecord(InternalLast());
    if (!CanLookUpKey())
        LocateRecord(TRecordKey(GetKeyFields(), keyValues));
    else if (const std::optional<qint64> found = FindBookmark(bookmark))
        MoveToRecord(*found);
}

void TDLDataSet::InternalInitFieldDefs()
{
    if (GetFieldCount() == 0)
        return;
    GetFieldDefs().Clear();
    GetFieldDefs().AddFrom(GetFields());
}

TFieldClass TDLDataSet::GetFieldClass(TFieldType type) const
{
    const TFieldTypes supported = FRecs ? FRecs->SupportedTypes() : RecordFieldTypes;
    return supported.Contains(type) ? GetDefaultFieldClass(type) : nullptr;
}

TFieldType TDLDataSet::DataTypeToSupportedDataType(TFieldType dataType) const
{
    return ::DataTypeToSupportedDataType(dataType);
}

void TDLDataSet::AssignFields(const TFields& fields)
{
    constexpr TFieldTypes SizedTypes{ftString, ftWideString, ftGuid, ftWideMemo};
    Assert(&fields != &GetFields(), "A dataset cannot take its fields from itself");
    Close();
    GetFields().Clear();
    GetFieldDefs().Clear();
    for (const TField* field : fields) {
        const TFieldType type = DataTypeToSupportedDataType(field->GetDataType());
        if (field->GetVisible())
            GetFieldDefs().Add(field->GetFieldName(), type, SizedTypes.Contains(type) ? field->GetSize() : 0);
    }
}

QList<TField*> TDLDataSet::GetFieldList(const QString& fieldNames) const
{
    QList<TField*> fields;
    for (const QString& name : SplitIdentifierList(fieldNames, u';'))
        fields.append(&FieldByName(name));
    return fields;
}

void TDLDataSet::SetKeyFieldNames(const QString& names)
{
    FKeyFieldNames = names;
    FKeyFields.reset();
}

const QList<TField*>& TDLDataSet::GetKeyFields() const
{
    if (!FKeyFields || !FRecs)
        FKeyFields = GetFieldList(FKeyFieldNames);
    return *FKeyFields;
}

std::unique_ptr<TDLRecData> TDLDataSet::CreateRecData()
{
    Assert(FRecs != nullptr, "A closed dataset has no records");
    return FRecs->CreateRecData(GetRecDataClass());
}

void TDLDataSet::InternalAddRecData(std::unique_ptr<TDLRecData> record)
{
    Assert(FRecs != nullptr, "A closed dataset has no records");
    FRecs->Append(std::move(record));
}

qint64 TDLDataSet::GetUnfilteredCount() const
{
    return FRecs ? FRecs->GetCount() : 0;
}

qint64 TDLDataSet::GetUnfilteredRecNo() const
{
    const TDLRecData* record = GetActiveRecData();
    const TDataSetState state = GetState();
    return record && state != dsEdit && state != dsInsert ? ToPosition(record->GetIndex() - 1) + 1 : 0;
}

TDLRecData* TDLDataSet::GetStoredRecord(qint64 position)
{
    if (!FRecs || position >= (ValidRecordCount() ? GetUnfilteredCount() : BeyondEveryRow))
        return nullptr;
    return FRecs->GetItems(position);
}

void TDLDataSet::CopyStoredRecord(TDLRecData& buffer, const TDLRecData& stored, qint64 index) const
{
    buffer.Assign(stored);
    buffer.SetIndex(index + 1);
    buffer.GetBookmarkData().UpdateBookmark(stored, ToPosition(index));
}

bool TDLDataSet::ReadAccepted(TDLRecData& buffer, qint64 index)
{
    if (FAccepted && index >= std::ssize(*FAccepted))
        return false;
    const TDLRecData* stored = GetStoredRecord(ToPosition(index));
    if (stored)
        CopyStoredRecord(buffer, *stored, index);
    return stored != nullptr;
}

bool TDLDataSet::GetRecord(TRecordBuffer& buffer, qint64 index)
{
    auto& record = static_cast<TDLRecData&>(buffer);
    if (!ReadAccepted(record, index))
        return false;
    if (!FAccepted || IsOnShow(record))
        return true;
    // The rows have changed under the list: a window came back from the database in another order.
    ApplyFilter();
    FListRenewed = true;
    return ReadAccepted(record, index);
}

TRecordPage TDLDataSet::ReadPage(qint64 first, int count)
{
    CheckActive();
    const qint64 end = FAccepted || ValidRecordCount() ? std::min(first + count, GetRecordCount()) : first + count;
    std::vector<qint64> positions;
    for (qint64 index = first; index >= 0 && index < end; ++index)
        positions.push_back(ToPosition(index));

    TRecordPage page;
    FRecs->Peek(positions, [&](const TDLRecData& stored) {
        std::unique_ptr<TDLRecData> copy = CreateRecData();
        CopyStoredRecord(*copy, stored, first + std::ssize(page));
        page.push_back(std::move(copy));
    });
    for (const auto& record : page)
        CalculateFields(*record);
    return page;
}

qint64 TDLDataSet::InternalLast()
{
    if (!FAccepted && !ValidRecordCount())
        CalcRecordCount();
    if (FAccepted || ValidRecordCount())
        return GetRecordCount() - 1;
    FRecs->GetItems(BeyondEveryRow);
    return FRecs->GetCount() - 1;
}

std::optional<qint64> TDLDataSet::FindBookmark(const TBookmark& bookmark)
{
    const std::optional<qint64> position = FRecs->GetBookmarkIndex(bookmark);
    const TDLRecData* stored = position ? GetStoredRecord(*position) : nullptr;
    if (!stored)
        return std::nullopt;
    // The list may be older than the window. Reading the row would then renew it, and give another row this index.
    if (FAccepted) {
        const std::unique_ptr<TDLRecData> record = CreateRecData();
        record->Assign(*stored);
        if (!IsOnShow(*record))
            return std::nullopt;
    }
    const std::optional<qint64> index = ToIndex(*position);
    if (index || IsEditing())
        return index;
    // The row passes the filter, so it is the list that is out of date.
    const TBookmark current = GetBookmark();
    ApplyFilter();
    NumberCurrentRow(current);
    const std::optional<qint64> newPosition = FRecs->GetBookmarkIndex(bookmark);
    return newPosition ? ToIndex(*newPosition) : std::nullopt;
}

TBookmark TDLDataSet::GetBookmarkForRecNo(qint64 recNo)
{
    TDLRecData* stored = GetStoredRecord(recNo - 1);
    if (!stored)
        return {};
    stored->GetBookmarkData().UpdateBookmark(*stored, recNo - 1);
    return stored->GetBookmark();
}

int TDLDataSet::CompareBookmarks(const TBookmark& first, const TBookmark& second) const
{
    return FRecs ? FRecs->CompareBookmarks(first, second) : 0;
}

std::optional<qint64> TDLDataSet::FindRecord(const TRecordKey& key)
{
    const auto isStored = [](const TField* field) { return field->GetFieldKind() == fkData; };
    if (!FAccepted && std::ranges::all_of(key.GetFields(), isStored))
        return SearchStore(key);
    const TBookmark current = GetBookmark();
    FListRenewed = false;
    const std::optional<qint64> found = TDataSet::FindRecord(key);
    if (FListRenewed)
        NumberCurrentRow(current);
    return found;
}

std::optional<qint64> TDLDataSet::SearchStore(const TRecordKey& key)
{
    for (qint64 position = 0; const TDLRecData* record = GetStoredRecord(position); ++position)
        if (key.Matches(*record))
            return position;
    return std::nullopt;
}

void TDLDataSet::Sort(const TField& field, Qt::SortOrder order)
{
    CheckBrowseMode();
    FRecs->Sort(field, order);
    RecordsReordered();
}

void TDLDataSet::RecordsReordered()
{
    Assert(!IsEditing(), "The rows were reordered during an edit");
    RowsRearranged();
    const TControlsDisabled disabled(*this);
    FRecs->RecordUpdated();
    ApplyFilter();
    First();
}

void TDLDataSet::CheckEditState() const
{
    const TDataSetState state = GetState();
    if (state == dsInactive || state == dsBrowse || state == dsOldValue || state == dsCurValue)
        throw Exception(Localize("Not editing"));
    if (state == dsEdit && !GetCanModify())
        throw Exception(Localize("Can not edit"));
    if (state == dsInsert && !GetCanModify())
        throw Exception(Localize("Can not insert"));
}

void TDLDataSet::InternalEdit()
{
    ++FEditNumber;
    GetActiveRecData()->ClearModifiedFlag();
}

void TDLDataSet::InternalInsert()
{
    ++FEditNumber;
    GetActiveRecData()->SetIndex(GetRecordIndex() + 1);
}

qint64 TDLDataSet::InternalPost()
{
    CheckEditState();
    const bool inserts = GetState() == dsInsert;
    const QList<TField*> keyFields = GetKeyFields();
    const qint64 formerPosition = GetStorePosition();
    const std::optional<qint64> position = WriteRecord(formerPosition);

    // The database has the row now, so nothing below may make the post fail.
    TDLRecData& record = *GetActiveRecData();
    const bool passes = position && (!FAccepted || GuardOr(false, [&] { return IsOnShow(record); }));
    const bool isKept = position && !passes && !keyFields.isEmpty() && KeepRejectedRecord();
    if (isKept)
        FKeptRecords.push_back(TRecordKey::Of(record, keyFields));
    const bool accepted = passes || isKept;
    FPostedKey.reset();
    if (accepted && !keyFields.isEmpty() && (!inserts || LocatesInsertedRecord()))
        FPostedKey = TRecordKey::Of(record, keyFields);

    if (!inserts && position == formerPosition) {
        FRecs->Update(formerPosition, record);
        if (!accepted)
            EraseAccepted(formerPosition);
    } else {
        if (!inserts)
            DeleteFromStore(formerPosition);
        if (position)
            InsertIntoStore(*position, record, accepted);
    }
    FRecs->RecordUpdated();
    return CountAcceptedBefore(position.value_or(formerPosition));
}

void TDLDataSet::DoAfterPost()
{
    // A key with a Null in it would be searched in vain through the whole table.
    if (const std::optional<TRecordKey> key = std::exchange(FPostedKey, std::nullopt); key && !key->HasNull())
        Guard([&] { LocateRecord(*key); });
    TDataSet::DoAfterPost();
}

void TDLDataSet::InternalDelete()
{
    const qint64 position = GetStorePosition();
    EraseRecord(position);
    DeleteFromStore(position);
    FRecs->RecordUpdated();
}

void TDLDataSet::InsertIntoStore(qint64 position, const TDLRecData& record, bool accepted)
{
    std::unique_ptr<TDLRecData> row = CreateRecData();
    row->Assign(record);
    FRecs->Insert(position, std::move(row));
    if (!FAccepted)
        return;
    const auto place = std::ranges::lower_bound(*FAccepted, position);
    std::for_each(place, FAccepted->end(), [](qint64& later) { ++later; });
    if (accepted)
        FAccepted->insert(place, position);
}

void TDLDataSet::DeleteFromStore(qint64 position)
{
    FRecs->Delete(position);
    if (!FAccepted)
        return;
    std::for_each(EraseAccepted(position), FAccepted->end(), [](qint64& later) { --later; });
}
