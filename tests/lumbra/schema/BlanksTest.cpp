#include "tests/lumbra/schema/Workbench.h"

TEST(Blanks, WhatWasLeftEmptyIsRefused)
{
    struct TCase {
        std::function<void(TSQLiteTableInfo&)> Edit;
        const char* Reason;
    };
    const TCase cases[] = {
        {[](auto& design) { design.SetTableName({}); }, "The name is missing"},
        {[](auto& design) { AddColumn(design, {}); }, "A column has no name"},
        {[](auto& design) { design.SQLiteIndexes().first()->SetIndexName({}); }, "An index has no name"},
        {[](auto& design) { design.SQLiteTriggers().first()->SetTriggerName({}); }, "A trigger has no name"},
        {[](auto& design) { design.SQLiteTriggers().first()->SetTriggerBody(" "); }, "The trigger g has no body"},
        {[](auto& design) { design.GetForeignKeys()->GetItems(0)->SetParentTableName({}); }, "no parent table"},
        {[](auto& design) { design.GetForeignKeys()->GetItems(0)->GetChildKey()->Clear(); }, "no child key"},
    };
    for (const TCase& test : cases) {
        SCOPED_TRACE(test.Reason);
        TWorkbench bench("create table t(a primary key, b references t); create index i on t(b);"
                         "create trigger g after insert on t begin select 1; end");
        test.Edit(bench.Design("t"));
        bench.ExpectRefusal(test.Reason);
    }
}

TEST(Blanks, AViewKeepsItsTriggerAndNeedsAName)
{
    TWorkbench bench("create view v as select 1; create trigger g instead of insert on v begin select 1; end");
    bench.Design<TSQLiteViewInfo>("v").GetTriggers()->GetItems(0)->SetTriggerBody({});
    bench.ExpectRefusal("The trigger g has no body");
    bench.DesignNew<TSQLiteViewInfo>().SetAsClause("select 2");
    bench.ExpectRefusal("The name is missing");
}

TEST(Blanks, StoredOnesAndTheKeyOfADeletedColumnAreNoObstacle)
{
    TWorkbench bench("create table t(\"\" primary key, b references t)");
    DeleteColumn(bench.Design("t"), "b");
    bench.Apply();
    EXPECT_EQ(bench.Shell("select quote(name) from pragma_table_info('t');"), "''");
}
