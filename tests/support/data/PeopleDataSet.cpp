#include "tests/support/data/PeopleDataSet.h"

namespace {

enum TColumn { IdColumn, NameColumn };

struct TValuesBuffer final : TRecordBuffer {
    explicit TValuesBuffer(std::vector<QVariant> values) : Values(std::move(values)) {}

    QVariant GetField(const TField& field) const override { return Values.at(field.GetValueIndex()); }
    void SetField(const TField& field, const QVariant& value) override { Values.at(field.GetValueIndex()) = value; }
    bool GetHasData(const TField& field) const override { return GetField(field).isValid(); }
    TBookmark GetBookmark() const override { return Values[IdColumn].toByteArray(); }
    std::unique_ptr<TRecordBuffer> Clone() const override { return std::make_unique<TValuesBuffer>(Values); }

    std::vector<QVariant> Values;
};

} // namespace

std::vector<TPerson> MakePeople(qint64 count)
{
    std::vector<TPerson> people;
    for (qint64 id = 1; id <= count; ++id)
        people.push_back({id, "P" + QString::number(id)});
    return people;
}

int TPeopleDataSet::CompareBookmarks(const TBookmark& first, const TBookmark& second) const
{
    return int(std::clamp(first.toLongLong() - second.toLongLong(), -1LL, 1LL));
}

void TPeopleDataSet::InternalInitFieldDefs()
{
    GetFieldDefs().Clear();
    GetFieldDefs().Add("Id", ftLargeint);
    GetFieldDefs().Add("Name", ftWideString);
}

std::unique_ptr<TRecordBuffer> TPeopleDataSet::AllocRecordBuffer()
{
    return std::make_unique<TValuesBuffer>(std::vector<QVariant>(GetFieldCount()));
}

void TPeopleDataSet::Fill(TRecordBuffer& buffer, const TPerson& person)
{
    std::vector<QVariant>& values = static_cast<TValuesBuffer&>(buffer).Values;
    values[IdColumn] = person.Id;
    values[NameColumn] = person.Name ? QVariant(*person.Name) : QVariant();
}

bool TPeopleDataSet::GetRecord(TRecordBuffer& buffer, qint64 index)
{
    if (index >= std::ssize(People))
        return false;
    Fill(buffer, People[index]);
    return true;
}

std::optional<qint64> TPeopleDataSet::FindBookmark(const TBookmark& bookmark)
{
    const auto found = std::ranges::find(People, bookmark.toLongLong(), &TPerson::Id);
    return found == People.end() ? std::nullopt : std::optional<qint64>(found - People.begin());
}

void TPeopleDataSet::CheckWritable() const
{
    if (!Refusal.isEmpty())
        throw EDatabaseError(Refusal);
}

qint64 TPeopleDataSet::InternalPost()
{
    CheckWritable();
    const qint64 index = GetRecordIndex();
    if (GetState() == dsInsert)
        People.emplace(People.begin() + index);
    People[index] = {Id().GetAsLargeInt(), Name().IsNull() ? std::nullopt : std::optional(Name().GetAsString())};
    return index;
}

void TPeopleDataSet::InternalDelete()
{
    CheckWritable();
    People.erase(People.begin() + GetRecordIndex());
}

QStringList ColumnOf(TDataSet& dataSet, const QString& fieldName)
{
    QStringList texts;
    for (dataSet.First(); !dataSet.Eof(); dataSet.Next())
        texts.append(dataSet.FieldByName(fieldName).GetAsString());
    return texts;
}
