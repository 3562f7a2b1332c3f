#include "tests/lumbra/schema/Workbench.h"

namespace {

const QString Keys =
    "create table t(a, b, c, primary key (a, b), unique (b, c), foreign key (a, b) references p(x, y));"
    "create index i on t(b, a + 1); create trigger g after update of a, b on t begin select 1; end";

/// The columns that the primary key, the unique constraint, the foreign key, the index and the trigger name.
QString Entries(const TSQLiteTableInfo& table)
{
    return QStringList{
        GetEntriesDisplay(*table.GetPrimaryKeyColumns()), table.GetUniqueConstraints()->GetItems(0)->GetFieldsDisplay(),
        table.GetForeignKeys()->GetItems(0)->GetChildKeyDisplay(),
        table.SQLiteIndexes().front()->GetIndexFieldsDisplay(), table.SQLiteTriggers().front()->GetColumnsDisplay()}
        .join(u" / ");
}

TEST(SchemaItems, EntriesFollowTheirColumnEvenWhileTwoShareAName)
{
    TWorkbench bench(Keys);
    TSQLiteTableInfo& design = bench.Design("t");
    TSQLiteFieldInfo& a = Column(design, "a");
    TSQLiteFieldInfo& b = Column(design, "b");
    a.SetFieldName("b");
    EditInDialog(*design.GetForeignKeys()->GetItems(0), [](auto& key) { key.SetOnDeleteAction("CASCADE"); });
    EditInDialog(*design.SQLiteIndexes().front(), [](auto& index) { index.SetUnique(true); });
    b.SetFieldName("x");
    EXPECT_EQ(Entries(design), "b, x / x, c / b, x / x, [a] + 1 / b, x");

    design.GetFields()->Remove(&b);
    EXPECT_EQ(Entries(design), "b / c / b / [a] + 1 / b");
    design.SetFields(bench.Stored("t").GetFields());
    EXPECT_EQ(Entries(design), "a / c / a / [a] + 1 / a");
    EXPECT_EQ(Entries(bench.Stored("t")), "a, b / b, c / a, b / b, [a] + 1 / a, b");
}

TEST(SchemaItems, AnEntryThatTheUserPointsElsewhereLeavesItsColumn)
{
    TWorkbench bench(Keys);
    TSQLiteTableInfo& design = bench.Design("t");
    Column(design, "b").SetFieldName("x");
    design.GetPrimaryKeyColumns()->GetItems(1)->SetFieldName("c");
    design.GetUniqueConstraints()->GetItems(0)->GetFields()->GetItems(0)->SetExpression("1");
    design.GetForeignKeys()->GetItems(0)->GetChildKey()->Put(1, "c");
    design.SQLiteTriggers().front()->SetDatabaseEvent("INSERT");
    Column(design, "x").SetFieldName("y");
    EXPECT_EQ(Entries(design), "a, c / 1, c / a, c / y, [a] + 1 / ");
}

TEST(SchemaItems, GeneratedSQLFollowsEveryEditAndABatchOnce)
{
    TWorkbench bench("create table t(a, b)");
    TSQLiteTableInfo& design = bench.Design("t");
    QStringList texts{design.GetGeneratedSQL().simplified()};
    design.AddObserver([&](QObject*, const QString& name) {
        if (name == "GeneratedSQL")
            texts.append(design.GetGeneratedSQL().simplified());
    });
    DeleteColumn(design, "b");
    design.BeginUpdate();
    Column(design, "a").SetNotNull(true);
    AddCheck(design, "a > (");
    design.EndUpdate();
    EXPECT_EQ(texts, (QStringList{"CREATE TABLE [main].[t]( [a], [b]);", "CREATE TABLE [main].[t]([a]);",
                                  "CREATE TABLE [main].[t]([a] NOT NULL, CHECK(a > ());"}));
}

TEST(SQLGenerators, QuoteEveryNameExactlyOnce)
{
    TWorkbench bench(
        "create table \"[t]\"(\"*\" int not null primary key); create index \"a.b\" on \"[t]\"(\"*\" desc)");
    const TSQLiteTableInfo& table = bench.Stored("\"[t]\"");
    const TSQLiteIndexInfo& index = *table.SQLiteIndexes().front();
    const std::pair<QString, const char*> cases[] = {
        {GenerateCreateTableSQL(table, TNotNull::Keep, "x y"), "CREATE TABLE [x y]([*] int NOT NULL)"},
        {GenerateCreateTableSQL(table, TNotNull::Ignore), "CREATE TABLE \"[t]\"([*] int)"},
        {GenerateSQLiteCreateTableSQL(table, TConstraints::LeaveOut), "CREATE TABLE [main].\"[t]\"([*] int)"},
        {GenerateCreateIndexSQL(table, index, "u"), "CREATE INDEX [a.b] ON [u]([*] DESC)"},
        {GenerateDropIndexSQL(table, index), "DROP INDEX [main].[a.b]"},
        {GenerateDropTableSQL(table), "DROP TABLE IF EXISTS [main].\"[t]\""},
        {GenerateEmptyTableSQL(table), "DELETE FROM [main].\"[t]\""},
        {GenerateRenameTableByNameSQL("aux.t", "other.u"), "ALTER TABLE [aux].[t] RENAME TO [u]"},
        {GeneratePragmaIntSQL({}, "cache_size", 10), "PRAGMA cache_size = 10"},
        {GenerateCopyDataSQL("x", "t", {{"a", "a"}, {"b", "[c]"}}),
         "INSERT INTO [main].[t]([a], \"[c]\") SELECT [a], [b] FROM [main].[x]"},
    };
    for (const auto& [sql, expected] : cases)
        EXPECT_EQ(sql.simplified(), expected);
}

} // namespace
