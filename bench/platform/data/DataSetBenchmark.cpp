#include "bench/support/Comparison.h"
#include "tests/support/data/PeopleDataSet.h"

int main()
{
    TPeopleDataSet people(ScaledSize(1'000'000));
    people.Open();
    const TField& id = people.Id();
    const TField& name = people.Name();

    Compare({.Name = "dataset: read 1,000,000 rows",
             .Ours =
                 [&] {
                     for (people.First(); !people.Eof(); people.Next())
                         KeepResult(TPerson{id.GetAsLargeInt(), name.GetAsString()});
                 },
             .Reference =
                 [&] {
                     for (const TPerson& person : people.People)
                         KeepResult(TPerson(person));
                 }});
}
