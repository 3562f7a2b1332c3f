#include "tests/lumbra/sqlite/Fixtures.h"

TEST(Catalog, ListsTheObjectsOfEverySchema)
{
    TTestDatabase db(R"(create table b(id integer primary key autoincrement); create table "A a"(x unique);
                        create virtual table docs using FTS5(body); create table docs_segdir(x);
                        create view v as select 1; create index i on b(id);
                        create trigger b after insert on b begin select 1; end;
                        attach ':memory:' as aux; create table aux.b(y);
                        create temp trigger onMain after insert on main.b begin select 1; end;
                        create temp trigger onAux after insert on aux.b begin select 1; end;)");

    EXPECT_THAT(db->GetTableNames(), ElementsAre("[A a]", "b", "docs_segdir", "docs", "aux.b"));
    EXPECT_THAT(db->GetTableNames("main", {.System = true, .Shadow = true}),
                ElementsAre("sqlite_master", "sqlite_temp_master", "[A a]", "b", "docs_segdir", "sqlite_sequence",
                            "docs", "docs_config", "docs_content", "docs_data", "docs_docsize", "docs_idx"));
    EXPECT_THAT(db->GetTableNames("unknown"), IsEmpty());
    EXPECT_THAT(db->GetViewNames(), ElementsAre("v"));
    EXPECT_THAT(db->GetIndexNames(), ElementsAre("i"));
    EXPECT_THAT(db->GetTriggerNames(), ElementsAre("b", "temp.onAux", "temp.onMain"));
    EXPECT_THAT(db->GetTriggerNames("b"), ElementsAre("b"));
    EXPECT_THAT(db->GetTemporaryTriggerNames("aux.b"), ElementsAre("onAux"));
    EXPECT_TRUE(db->IsTempTrigger("onMain"));
    EXPECT_TRUE(db->GetObjectDDL({}, "b").startsWith("CREATE TABLE b"));
    EXPECT_TRUE(db->GetTriggerDDL("b", "b", false).startsWith("CREATE TRIGGER b"));
    EXPECT_EQ(db->GetModuleName("docs"), "fts5");
    EXPECT_FALSE(db->CanModifyTable("docs_data"));
    EXPECT_FALSE(db->CanModifyTable("[main].[sqlite_sequence]"));
    EXPECT_TRUE(db->CanModifyTable("docs_segdir"));
}

TEST(Catalog, ComparesNamesExactlyButForCase)
{
    TTestDatabase db("create table axb(x); create table Table1(x); create view Table2 as select 1; "
                     "pragma case_sensitive_like = on");
    EXPECT_TRUE(db->TableExists("[AXB]"));
    EXPECT_FALSE(db->TableExists("a_b"));
    EXPECT_EQ(db->GetObjectDDL({}, "a%"), "");
    EXPECT_FALSE(db->ObjectExists("AXB"));
    EXPECT_EQ(db->GetUniqueTableName("main", "Table"), "Table3");
}

TEST(Catalog, KnowsTheKeyOfAnyTableThatSQLiteKnows)
{
    const std::tuple<const char*, const char*, bool> cases[] = {
        {"t(a)", "rowid", false},
        {"t(ROWID, b)", "_rowid_", false},
        {"t(rowid, _rowid_, oid primary key)", "oid", false},
        {"t(u unique, b, a, primary key(a, b)) without rowid", "a;b", true},
        {"t(rowid primary key) without rowid", "rowid", true},
        {R"(t("a;b" int primary key, c int as (1)) strict, without rowid)", "[a;b]", true},
    };
    for (const auto& [definition, key, withoutRowID] : cases) {
        TTestDatabase db(QString("create table ") + definition);
        EXPECT_EQ(db->GetKeyFieldNames("t"), key) << definition;
        EXPECT_EQ(db->IsWithoutRowID("t"), withoutRowID) << definition;
    }
}

TEST(Catalog, ThePrimaryIndexIsNotSimplyTheFirstAutomaticOne)
{
    for (TSQLite3Driver* driver : {SystemDriver(), CipherDriver()}) {
        TTestDatabase db("create table t(u unique, b, a, primary key(a, b)); create index e on t(b, a + 1);"
                         "create table n(id integer primary key, u unique)",
                         driver);
        const auto describe = [&](const QString& table) {
            TIndexDefs defs;
            db->UpdateIndexDefs(table, defs);
            QStringList texts;
            for (const TIndexDef& def : defs)
                texts.append(Format("%s %s %d", def.Name, def.Fields, def.Options.toInt()));
            return texts;
        };
        EXPECT_THAT(describe("t"), ElementsAre("sqlite_autoindex_t_2 a;b 3", "e b 0", "sqlite_autoindex_t_1 u 2"));
        EXPECT_THAT(describe("n"), ElementsAre(" id 3", "sqlite_autoindex_n_1 u 2"));
    }
}

TEST(Catalog, ForgetsWhatARollbackHasUndone)
{
    TTestDatabase db;
    db->DisableChangeNotifications();
    db->Execute("begin; create table t(a)");
    EXPECT_EQ(db->GetKeyFieldNames("t"), "rowid");
    db->Execute("rollback");
    EXPECT_EQ(db->GetObjectDDL({}, "t"), "");
    db->Execute("create table t(b primary key) without rowid");
    EXPECT_EQ(db->GetKeyFieldNames("t"), "b");
}

TEST(Catalog, ABareNameMeansMainEvenWhereATemporaryTableHidesIt)
{
    TTestDatabase db("create table t(a); insert into t values ('main');"
                     "create temp table t(k primary key, a) without rowid; insert into temp.t values (1, 'temp')");
    TOpenQuery query(db, "select * from t");
    EditRow(query, {{"a", "temp edited"}});
    TOpenTable table(db, "t");
    EditRow(table, {{"a", "main edited"}});
    EXPECT_THAT(db.Rows("select a from main.t union all select a from temp.t"),
                ElementsAre("main edited", "temp edited"));

    db->DropTable("t");
    EXPECT_THAT(db->GetTableNames(), ElementsAre("temp.t"));
}

TEST(Catalog, ReadsANameThatIsStoredAsABlob)
{
    TTestDatabase db("create table t(a)");
    db->Close();
    db.Shell("pragma writable_schema = on; update sqlite_master set name = cast(name as blob)");
    db->Open();
    EXPECT_THAT(db->GetTableNames(), ElementsAre("t"));
}
