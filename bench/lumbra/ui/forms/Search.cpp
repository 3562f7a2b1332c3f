#include "bench/support/Comparison.h"
#include "lumbra/sqlite/dataset/Query.h"
#include "lumbra/sqlite/dataset/Table.h"
#include "lumbra/ui/forms/DataSearch.h"
#include "platform/rtl/Format.h"
#include "tests/support/sqlite/TestDatabase.h"

#include <QCoreApplication>

namespace {

/// Both sides see every value of every row: the text is nowhere.
void CompareWithWalking(const QString& name, TDataSet& rows, TSearchOptions options)
{
    TDataSearch search;
    search.SearchOptions = std::move(options);
    search.SearchOptions.gsSearchText = "needle";
    rows.Open();
    rows.Last();
    Compare({.Name = "search: 1,000,000 rows " + name,
             .Ours = [&] { Assert(search.Search(rows) == TSearchResult::NotFound); },
             .Reference =
                 [&] {
                     for (; !rows.Eof(); rows.Next()) {
                         for (const TField* field : rows.GetFields())
                             KeepResult(field->GetAsString());
                     }
                 },
             .Prepare = [&] { rows.First(); },
             .Rounds = 3});
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    TTestDatabase db(Format("create table t(id integer primary key, name text, city text);"
                            "with n(i) as (select 1 union all select i + 1 from n where i < %d)"
                            " insert into t select i, 'Customer number ' || i, 'City ' || (i / 1000) from n",
                            ScaledSize(1'000'000)));
    TDLTable table;
    table.SetDatabase(db.Get());
    table.SetTableName("t");
    TDLQuery query;
    query.SetDatabase(db.Get());
    query.SetSQLText("select * from t");

    TSearchOptions backwards;
    backwards.gbSearchBackwards = true;
    CompareWithWalking("of a table", table, {});
    CompareWithWalking("of a query", query, {});
    CompareWithWalking("of a query, backwards", query, backwards);
}
