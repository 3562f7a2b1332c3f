#include "tests/support/dataset/WindowedDataSet.h"

#include "lumbra/core/dataset/BufferedEditableData.h"

TWindowedDataSet::TWindowedDataSet(qint64 count, qint64 limit) : Table(MakePeople(count)), FLimit(limit), FLastId(count)
{
    AddField("Id", ftLargeint);
    AddField("Name", ftWideString);
    AddField("Photo", ftBlob);
    SetKeyFieldNames("[Id]");
}

void TWindowedDataSet::InternalOpen()
{
    FEndReached = false;
    TDLDataSet::InternalOpen();
    Store().LoadWindow(0);
}

std::unique_ptr<TDLDataSetData> TWindowedDataSet::CreateDataSetData()
{
    std::unique_ptr<TDLBufferedData> store;
    if (GetCanModify())
        store = std::make_unique<TDLBufferedEditableData>(*this);
    else
        store = std::make_unique<TDLBufferedReadOnlyData>(*this);
    store->SetLimit(FLimit);
    store->SetSmartBuffering(true);
    store->OnLoadRecords = [this](TDLBufferedData*, qint64 offset, qint64 limit) { LoadRecords(offset, limit); };
    return store;
}

void TWindowedDataSet::LoadRecords(qint64 offset, qint64 limit)
{
    if (BeforeLoad)
        BeforeLoad();
    Loads.push_back({offset, limit});
    for (qint64 position = offset; position < std::min<qint64>(offset + limit, std::ssize(Table)); ++position) {
        const TPerson& person = Table[position];
        std::unique_ptr<TDLRecData> record = CreateRecData();
        record->SetField(Id(), person.Id);
        if (person.Name)
            record->SetField(Name(), *person.Name);
        if (Photos.contains(person.Id)) {
            record->SetField(Photo(), Photos[person.Id]);
            if (DefersPhotos)
                record->DiscardData(Photo());
        }
        InternalAddRecData(std::move(record));
    }
    if (offset + limit > std::ssize(Table)) {
        FEndReached = true;
        Store().SetLastRecNo(std::ssize(Table));
    }
}

bool TWindowedDataSet::RequestFullData(const TField& field)
{
    if (!HasFullData(field) && &field == &Photo() && Photos.contains(Id().GetAsLargeInt()))
        GetActiveRecData()->SetRawData(field, Photos[Id().GetAsLargeInt()]);
    return HasFullData(field);
}

std::vector<TPerson>::iterator TWindowedDataSet::FindStoredRow(qint64 likelyPosition)
{
    if (!Refusal.isEmpty())
        throw EDatabaseError(Refusal);
    if (GetState() == dsInsert)
        return StoresAtEnd ? Table.end() : Table.begin() + likelyPosition;

    const qint64 id = Id().GetOldValue().toLongLong();
    if (likelyPosition < std::ssize(Table) && Table[likelyPosition].Id == id)
        return Table.begin() + likelyPosition;
    const auto row = std::ranges::find(Table, id, &TPerson::Id);
    if (row == Table.end())
        throw EDatabaseError("Record not found");
    return row;
}

std::optional<qint64> TWindowedDataSet::WriteRecord(qint64 position)
{
    auto row = FindStoredRow(position);
    TDLRecData& record = *GetActiveRecData();
    if (GetState() == dsInsert)
        row = Table.emplace(row);
    if (Id().IsNull())
        record.SetField(Id(), ++FLastId);

    *row = {Id().GetAsLargeInt(), Name().IsNull() ? std::nullopt : std::optional(Name().GetAsString())};
    if (record.GetModified(Photo()))
        Photos[row->Id] = record.GetRawData(Photo());
    return position;
}

void TWindowedDataSet::EraseRecord(qint64 position)
{
    Table.erase(FindStoredRow(position));
}
