#include "bench/lumbra/core/Benchmarks.h"

#include "bench/support/Comparison.h"
#include "lumbra/core/dataset/MemDataSet.h"
#include "tests/support/dataset/WindowedDataSet.h"

namespace {

constexpr qint64 RowCount = 1'000'000;
constexpr qint64 ChangeCount = 100'000;

void BenchmarkFilter()
{
    const std::vector<TPerson> people = MakePeople(ScaledSize(RowCount));
    TDLMemDataSet data;
    data.AddField("Id", ftLargeint);
    data.AddField("Name", ftWideString);
    data.Open();
    for (const TPerson& person : people)
        data.AppendRecord({person.Id, *person.Name});
    data.SetFilter("([Id] > 1000) AND ([Name] LIKE '%77%')");

    const auto passes = [](const TPerson& person) { return person.Id > 1000 && person.Name->contains(u"77"); };
    Compare({.Name = "dataset: filter 1,000,000 rows",
             .Ours = [&] { data.SetFiltered(true); },
             .Reference = [&] { KeepResult(std::ranges::count_if(people, passes)); },
             .Prepare = [&] { data.SetFiltered(false); }});
}

/// The reference makes the same changes to the vector that stands behind the dataset.
void BenchmarkChanges()
{
    const qint64 rowCount = ScaledSize(RowCount);
    const qint64 changeCount = ScaledSize(ChangeCount);
    TWindowedDataSet data(rowCount);
    const auto standAtEnd = [&] {
        data.Close();
        data.Table.resize(rowCount);
        data.Open();
        data.Last();
    };

    const auto appendRecords = [&] {
        for (qint64 i = 0; i < changeCount; ++i)
            data.AppendRecord({QVariant(), QString::number(i)});
    };
    const auto appendRows = [&] {
        for (qint64 i = 0; i < changeCount; ++i)
            data.Table.push_back({rowCount + i, QString::number(i)});
    };
    Compare({"dataset: append 100,000 rows to 1,000,000", appendRecords, appendRows, standAtEnd});

    const auto editRecords = [&] {
        for (qint64 i = 0; i < changeCount; ++i, data.Prior()) {
            data.Edit();
            data.Name().SetAsString(QString::number(i));
        }
    };
    const auto editRows = [&] {
        for (qint64 i = 0; i < changeCount; ++i)
            data.Table[rowCount - 1 - i].Name = QString::number(i);
    };
    Compare({"dataset: edit the last 100,000 of 1,000,000 rows", editRecords, editRows, standAtEnd});
}

} // namespace

void BenchmarkDataSets()
{
    BenchmarkFilter();
    BenchmarkChanges();
}
