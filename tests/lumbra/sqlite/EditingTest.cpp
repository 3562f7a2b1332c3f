#include "lumbra/core/Identifiers.h"
#include "platform/rtl/Text.h"
#include "tests/lumbra/sqlite/Fixtures.h"

const QString WayOut = "\r\n\r\nClose this message, then press Esc to drop what you have typed.";
const QString DeletedMeanwhile = "The record has been deleted meanwhile, so nothing was written." + WayOut;

TEST(Editing, IsOfferedOnlyWhereARowCanBeFoundAgain)
{
    TTestDatabase db(
        "create table t(a, b); create table w(k primary key, v) without rowid; create view v as select * from t;"
        "create virtual table f using fts5(x)");
    const std::pair<const char*, bool> cases[] = {
        {"select a from t", true},
        {"select x.a as c from main.t x where b > 1 order by 1 limit 5; -- done", true},
        {"select * from w", true},
        {"select * from v", true},
        {"select v from w", false},
        {"select a from v", false},
        {"select a + 1 from t", false},
        {"select a, current_time from t", false},
        {R"(select a, "no column" from t)", false},
        {"select * from t, w", false},
        {"select distinct a from t", false},
        {"select * from sqlite_master", false},
        {"select * from f_content", false},
        {"select * from pragma_table_info('t')", false},
    };
    for (const auto& [sql, editable] : cases)
        EXPECT_EQ(TOpenQuery(db, sql).GetCanModify(), editable) << sql;
}

TEST(Editing, TheRowIdTravelsHidden)
{
    TTestDatabase db(R"(create table "a [b]"(id); insert into "a [b]" values (1))");
    TOpenQuery query(db, R"(select id, id, id from "a [b]")");
    QStringList fields;
    for (const TField* field : query.GetFields())
        fields.append(field->GetFieldName() + (field->GetVisible() ? "" : " hidden"));
    EXPECT_THAT(fields, ElementsAre("id", "id_1", "id_2", "lumbra._ab_rowid_0 hidden"));
}

TEST(Editing, SetsOnlyWhatWasModifiedInItsSourceColumn)
{
    for (const char* quotes : {"[]", R"("")"}) {
        SetIdentifierQuoteChars(quotes);
        TTestDatabase db("create table t(a text, b text); insert into t values ('a1', 'b1'), ('a2', 'b2')");
        TTestQuery query(db, "select a as b, b as a from t");
        query.AddField("b", ftWideString);
        query.AddField("a", ftWideString);
        for (const char* value : {"first opening", "second opening"}) {
            query.Open();
            db->Execute("update t set b = 'theirs'");
            EditRow(query, {{"b", value}});
            query.Close();
        }
        EXPECT_THAT(db.Shell("select * from t"), ElementsAre("second opening|theirs", "a2|theirs"));
    }
    SetIdentifierQuoteChars("[]");
}

TEST(Editing, AChangedKeyIsFoundByItsOldValueAndKnownByItsNewOne)
{
    for (const char* table : {"t(k integer primary key, v)", "t(k integer, v, primary key(k)) without rowid",
                              "t(v unique, k integer, x default 0, primary key(k, x)) without rowid"}) {
        for (const bool asTable : {true, false}) {
            TTestDatabase db(Format("create table %s; insert into t(k) values (1), (2)", table));
            std::unique_ptr<TDLSQLDataSet> rows;
            if (asTable)
                rows = std::make_unique<TOpenTable>(db, "t");
            else
                rows = std::make_unique<TOpenQuery>(db, "select * from t order by k");
            EditRow(*rows, {{"k", 5}});
            db->Execute("insert into t(k) values (1)");
            EditRow(*rows, {{"v", "moved"}});
            EXPECT_THAT(db.Shell("select k, v from t order by k"), ElementsAre("1|", "2|", "5|moved")) << table;
            rows->Delete();
            EXPECT_THAT(db.Shell("select k from t order by k"), ElementsAre("1", "2")) << table;
        }
    }
}

TEST(Editing, MovingOnCountsTheRowsThatWereOnShowWhereverThePostPutsTheRecord)
{
    const struct {
        const char* Filter;
        int Start;
        const char* Column;
        int Value;
        int Distance;
        QString Reached;
    } cases[] = {
        {"", 6, "id", 1006, 1, "7"},
        {"", 6, "id", 1006, -1, "5"},
        {"", 6, "id", 0, 3, "9"},
        {"", 9, "id", 1009, 20, "12"},
        {"", 2, "id", 1002, -20, "1"},
        // There was nothing behind it to go on to.
        {"", 12, "id", 0, 1, "0"},
        {"v = 1", 4, "v", 5, 1, "7"},
        {"v = 1", 7, "v", 5, -1, "4"},
        {"v = 1", 10, "v", 5, 1, "10"},
    };
    for (const auto& [filter, start, column, value, distance, reached] : cases) {
        SCOPED_TRACE(Format("%s %d: %s = %d, %d", filter, start, column, value, distance));
        TTestDatabase db("create table t(id integer primary key, v int);" + Numbers(12) +
                         "insert into t select i, i % 3 from n");
        TOpenTable table(db, "t");
        table.SetFilter(filter);
        table.SetFiltered(true);
        ASSERT_TRUE(table.Locate("id", start));
        table.Edit();
        table.FieldByName(column).SetAsInteger(value);
        table.MoveBy(distance);
        EXPECT_EQ(Text(table, "id"), reached);
        EXPECT_THAT(db.Shell(Format("select count(*) from t where %s = %d", column, value)), ElementsAre("1"));
    }
}

TEST(Editing, ARowThatLeavesTheFilterKeepsItsPlaceUntilTheRowsAreLoadedAnew)
{
    const QStringList onShow = {"1", "2", "3", "4", "5"};
    for (const char* order : {"", "order by id"}) {
        TTestDatabase db("create table t(id integer primary key, done int default 0);" + Numbers(5) +
                         "insert into t(id) select i from n");
        TOpenTable table(db, "t");
        table.SetFilter("done = 0");
        table.SetFiltered(true);
        table.SetOrderClause(order);
        const TRowsOnShow grid(table);
        const auto tick = [&](int id) {
            ASSERT_TRUE(table.Locate("id", id));
            EditRow(table, {{"done", 1}});
        };

        tick(2);
        tick(3);
        EXPECT_EQ(Page(table, 0, 9, "id"), onShow) << order;
        EXPECT_EQ(table.GetPostedChanges(), 2) << "the list would be loaded anew, and move";
        EditRow(table, {{"done", 0}});
        EXPECT_EQ(grid.Cell(1, 0), "2") << order;
        table.First();
        EXPECT_EQ(grid.Cell(1, 0), "3") << order << ": the rows have moved up";
        EXPECT_EQ(Column(table, "id"), db.Shell("select id from t where done = 0")) << order;

        tick(4);
        table.Refresh();
        EXPECT_THAT(Page(table, 0, 9, "id"), ElementsAre("1", "3", "5")) << order;
        table.RunInSavepoint([&] { tick(3); });
        EXPECT_THAT(Page(table, 0, 9, "id"), ElementsAre("1", "5")) << order;
    }
}

TEST(Editing, WhoeverStoresARowThatTheFilterRejectsTypesOnInIt)
{
    // The filter of the query is none that SQLite could run with it.
    for (const char* source : {"", "order by name", "select * from t order by id"}) {
        SCOPED_TRACE(source);
        TTestDatabase db("create table t(id integer primary key, name text, n);"
                         "insert into t(name) values ('nail'), ('needle'), ('nut')");
        const bool isQuery = QString(source).startsWith("select");
        const std::unique_ptr<TDLSQLDataSet> rows =
            isQuery ? std::unique_ptr<TDLSQLDataSet>(std::make_unique<TOpenQuery>(db, source))
                    : std::make_unique<TOpenTable>(db, "t");
        rows->SetFilter("name like 'n%'");
        rows->SetFiltered(true);
        if (!isQuery)
            rows->SetOrderClause(source);

        const auto typeOn = [&] {
            rows->Post();
            EditRow(*rows, {{"n", 1}});
            EditRow(*rows, {{"n", 2}});
        };
        rows->Append();
        rows->FieldByName("name").SetAsString("bolt");
        typeOn();
        rows->First();
        EXPECT_THAT(Column(*rows, "name"), ElementsAre("nail", "needle", "nut"));
        rows->First();
        rows->Insert();
        rows->FieldByName("name").SetAsString("axe");
        typeOn();
        ASSERT_TRUE(rows->Locate("id", 2));
        rows->Edit();
        rows->FieldByName("name").SetAsString("pin");
        typeOn();
        EXPECT_THAT(db.Shell("select name, n from t"), ElementsAre("nail|", "pin|2", "nut|", "bolt|2", "axe|2"));
        rows->First();
        EXPECT_THAT(Column(*rows, "name"), ElementsAre("nail", "nut"));
    }
}

TEST(Editing, NewRowsThatTheFilterRejectsStayOnShowWhileTheNextOnesAreTyped)
{
    // SQLite runs the first filter, and the dataset the second.
    for (const char* filter : {"name like 'n%'", "day = '2020-01-01'"}) {
        for (const char* order : {"", "order by name"}) {
            SCOPED_TRACE(QString(filter) + ' ' + order);
            TTestDatabase db("create table t(id integer primary key, name text, day date);"
                             "insert into t(name, day) values ('nail', '2020-01-01'), ('nut', '2020-01-01')");
            TOpenTable rows(db, "t");
            rows.SetFilter(filter);
            rows.SetFiltered(true);
            rows.SetOrderClause(order);
            for (const char* name : {"axe", "bolt", "cog"})
                AppendRow(rows, {{"name", name}, {"day", "2021-01-01"}});
            rows.Append();
            EXPECT_THAT(Page(rows, 0, 5, "name"), ElementsAre("nail", "nut", "axe", "bolt", "cog"));
        }
    }
}

TEST(Editing, ARowThatNobodyHasSeenIsNeitherOverwrittenNorDeleted)
{
    const QString refusal = "The record has been changed meanwhile, so nothing was written.";
    for (const char* table : {"t(a, b, c)", "t(a, b, c, id integer primary key)"}) {
        TTestDatabase db(Format("create table %s; insert into t(a, b) values ('old1', 1), ('old2', 2)", table));
        TOpenTable rows(db, "t");
        rows.Last();
        rows.Edit();
        rows.FieldByName("a").SetAsString("typed");
        db.Shell("delete from t where b = 2; insert into t(a, b) values ('new', 3)");
        EXPECT_RAISES(rows.Post(), EDatabaseError, refusal + " Cancel the edit to see the record as it is now.");
        EXPECT_EQ(Text(rows, "a"), "typed");
        rows.Cancel();
        EXPECT_EQ(Text(rows, "a"), "new");

        // Two programs may go on with different columns of a row.
        db.Shell("update t set b = 4 where a = 'new'");
        EditRow(rows, {{"a", "ours"}});
        EXPECT_THAT(db.Shell("select a, b from t"), ElementsAre("old1|1", "ours|4"));

        db.Shell("update t set c = 'theirs' where a = 'ours'");
        EXPECT_RAISES(rows.Delete(), EDatabaseError, refusal);
        EXPECT_TRUE(WaitUntil([&] { return Text(rows, "c") == "theirs"; }));
        rows.Delete();
        EXPECT_THAT(db.Shell("select a from t"), ElementsAre("old1"));
    }
}

TEST(Editing, ARefusedWriteLeavesTheEditAndNoTrace)
{
    TTestDatabase db("create table t(a unique); insert into t values ('one'), ('two')");
    TOpenTable table(db, "t");
    EXPECT_EQ(RaisedCode([&] { EditRow(table, {{"a", "two"}}); }), SQLITE_CONSTRAINT);
    EXPECT_EQ(table.GetState(), dsEdit);
    table.Cancel();
    EXPECT_EQ(RaisedCode([&] { AppendRow(table, {{"a", "two"}}); }), SQLITE_CONSTRAINT);
    table.Cancel();
    EXPECT_RAISES(AppendRow(table, {}), Exception, "Could not insert empty record");
    table.Cancel();
    EXPECT_THAT(Column(table, "a"), ElementsAre("one", "two"));
}

TEST(Editing, ARefusedForeignKeyIsNamed)
{
    TTestDatabase db("create table \"pupils'\"(nr integer primary key, name text unique);"
                     "create table visits(p references \"pupils'\", n text references \"pupils'\"(name));"
                     "create table notes(p references \"pupils'\" on delete cascade);"
                     "insert into \"pupils'\" values (1, 'Ann'), (2, 'Bob');"
                     "insert into visits values (1, null); insert into notes values (2), (1)");
    db->Execute("pragma foreign_keys = on");
    TOpenTable visits(db, "visits");
    const std::tuple<const char*, QVariant, const char*> cases[] = {
        {"p", 13, "pupils' has no record with nr 13."}, {"n", "Cid", "pupils' has no record with name Cid."}};
    for (const auto& [column, value, reason] : cases) {
        for (void (TDataSet::*begin)() : {&TDataSet::Append, &TDataSet::Edit}) {
            (visits.*begin)();
            visits.FieldByName(column).SetAsVariant(value);
            const QString message = RaisedMessage([&] { visits.Post(); });
            EXPECT_TRUE(message.startsWith(QString("FOREIGN KEY constraint failed. ") + reason)) << message;
            visits.Cancel();
        }
    }
    TOpenTable pupils(db, QuoteName("pupils'"));
    pupils.Edit();
    pupils.FieldByName("nr").SetAsInteger(9);
    const QString refusal = RaisedMessage([&] { pupils.Post(); });
    EXPECT_TRUE(refusal.startsWith("FOREIGN KEY constraint failed. notes refers to this record.")) << refusal;
    pupils.Cancel();
    const QString message = RaisedMessage([&] { pupils.Delete(); });
    EXPECT_TRUE(message.startsWith("FOREIGN KEY constraint failed. visits refers to this record.")) << message;
    pupils.Next();
    pupils.Delete();
    EXPECT_THAT(db.Shell("select p from notes"), ElementsAre("1"));
}

TEST(Editing, AVanishedRowIsReportedButOnlyIfAStatementRan)
{
    TTestDatabase db("create table t(a); insert into t values (1)");
    TOpenTable table(db, "t");
    db->Execute("delete from t; delete from t");
    EditRow(table, {});
    EXPECT_RAISES(EditRow(table, {{"a", 2}}), EDatabaseError, DeletedMeanwhile);
    table.Cancel();
}

TEST(Editing, AViewIsWrittenThroughItsTriggersAndNullKeysMatch)
{
    TTestDatabase db(R"(create table t(a text, b text); insert into t values (null, 'x'), ('a', 'x');
        create view v as select a, b from t;
        create trigger u instead of update on v begin update t set b = new.b where a is old.a; end;
        create trigger i instead of insert on v begin insert into t values (new.a, new.b); end;)");
    TOpenQuery view(db, "select a as b, b as a from v");
    EditRow(view, {{"a", "changed"}});
    AppendRow(view, {{"b", "new"}});
    EXPECT_THAT(db.Shell("select * from t"), ElementsAre("|changed", "a|x", "new|"));
    EXPECT_EQ(view.GetRecordCount(), 3);
}

TEST(Editing, AViewsRowThatOthersHaveChangedIsSaidToBeUnwritten)
{
    TTestDatabase db(R"(create table t(a, b); insert into t values (1, 'x'); create view v as select a, b from t;
        create trigger u instead of update on v begin update t set b = new.b where a = old.a; end;
        create trigger d instead of delete on v begin delete from t where a = old.a; end;)");
    TOpenTable view(db, "v");
    db.Shell("update t set a = 2");
    const QString refusal = "The record has been changed or deleted meanwhile, so nothing was written.";
    EXPECT_RAISES(EditRow(view, {{"b", "typed"}}), EDatabaseError, refusal + WayOut);
    view.Cancel();
    EXPECT_RAISES(view.Delete(), EDatabaseError, refusal);
    view.Refresh();
    EditRow(view, {{"b", "typed"}});
    EXPECT_THAT(db.Shell("select * from t"), ElementsAre("2|typed"));
    view.Delete();
    EXPECT_THAT(db.Shell("select count(*) from t"), ElementsAre("0"));
}

TEST(Editing, ShowsWhatSQLiteHasMadeOfTheRow)
{
    TTestDatabase db(
        R"(create table t(id integer primary key, n int not null default 7, twice int as (2 * n), note text) strict;
        create trigger g after update of n on t begin update t set note = 'touched' where id = new.id; end;)");
    TOpenTable table(db, "t");
    EXPECT_TRUE(table.FieldByName("twice").GetReadOnly());
    AppendRow(table, {{"note", "new"}});
    EXPECT_THAT(table.GetFieldValues("id;n;twice"), ElementsAre(1, 7, 14));
    EditRow(table, {{"n", 4}});
    EXPECT_THAT(table.GetFieldValues("twice;note"), ElementsAre(8, "touched"));
    EXPECT_EQ(table.GetPostedChanges(), 1);
}

TEST(Editing, APasteKeepsTypedKeysAndEndsInOrder)
{
    TTestDatabase db(
        "create table t(id integer primary key, a default 'default', g as (id)); insert into t(id) values (5)");
    TOpenTable table(db, "t");
    table.SetInsertNulls(true);
    table.SetRefreshAfterInsert(false);
    AppendRow(table, {{"id", 50}, {"a", QVariant()}});
    AppendRow(table, {{"id", 2}});
    AppendRow(table, {{"a", "no key"}});
    EditRow(table, {{"a", "edited"}});
    table.SetRefreshAfterInsert(true);

    EXPECT_THAT(db.Shell("select id, a from t"), ElementsAre("2|default", "5|default", "50|", "51|edited"));
    EXPECT_THAT(Column(table, "g"), ElementsAre("2", "5", "50", "51"));
}

TEST(Editing, AnIgnoredInsertLeavesNoRowThatWouldStandForAnother)
{
    TTestDatabase db("create table t(a unique on conflict ignore); insert into t values ('x')");
    TOpenTable table(db, "t");
    AppendRow(table, {{"a", "x"}});
    EXPECT_EQ(table.GetRecordCount(), 1);
}

TEST(Editing, ARowWhoseKeyCameFromADefaultAsksForARefresh)
{
    TTestDatabase db("create table t(k text primary key default 'a', v) without rowid; insert into t values ('b', 1)");
    TOpenTable table(db, "t");
    AppendRow(table, {{"v", 2}});
    EXPECT_EQ(table.GetPostedChanges(), 0);
    table.Refresh();
    EXPECT_THAT(Column(table, "k"), ElementsAre("a", "b"));
}

TEST(Editing, AFailingListenerDoesNotMakeAWrittenRowLookUnwritten)
{
    TTestDatabase db("create table t(a)");
    TOpenTable table(db, "t");
    const THandledFailures failures;
    db->OnChange = [](QObject*) { throw Exception("listener"); };
    AppendRow(table, {{"a", 1}});
    EXPECT_EQ(table.GetState(), dsBrowse);
    EXPECT_THAT(failures.Messages(), ElementsAre("listener"));
}

TEST(Editing, NoNameCanChangeAStatement)
{
    for (const QString name : {"[keep]", "x]; drop table keep; --", R"(a"b;c)", "order", "*", "a.b"}) {
        const QString quoted = QuotedStr(name, u'"');
        TTestDatabase db(Format("create table keep(a); insert into keep values (1);"
                                "create table %s(%s text primary key, v) without rowid",
                                quoted, quoted));
        TOpenTable table(db, quoted);
        AppendRow(table, {{name, "key"}});
        EditRow(table, {{name, "other"}});
        EXPECT_THAT(db.Shell("select * from " + quoted), ElementsAre("other|")) << name;
        table.EmptyTable();
        EXPECT_TRUE(table.IsEmpty());
        EXPECT_THAT(db.Shell("select * from keep"), ElementsAre("1")) << name;
    }
}

TEST(Editing, AColumnMayBeCalledStar)
{
    TTestDatabase db("create table t(id integer primary key, [*], v); insert into t values (1, 'old', 'kept')");
    TOpenTable table(db, "t");
    EditRow(table, {{"*", "new"}});
    EXPECT_THAT(db.Shell("select * from t"), ElementsAre("1|new|kept"));
}

TEST(Editing, IsPostedBeforeTheConnectionClosesAndEndsWithIt)
{
    auto db = std::make_unique<TTestDatabase>("create table t(a); insert into t values ('old')");
    TOpenTable table(*db, "t");
    table.Edit();
    table.FieldByName("a").SetAsString("new");
    (*db)->Close();
    EXPECT_FALSE(table.GetActive());
    EXPECT_THAT(db->Shell("select a from t"), ElementsAre("new"));

    table.Open();
    db.reset();
    EXPECT_RAISES(table.Open(), Exception, "Database not assigned.");
}

TEST(Editing, HitsOneRowWhereTheColumnsCollationWouldFindTwo)
{
    TTestDatabase db(R"(create table t(k text collate nocase, v int, primary key(k collate binary)) without rowid;
        create view w as select * from t;
        create trigger d instead of delete on w begin delete from t where k = old.k collate binary; end;)");
    for (const char* name : {"t", "w"}) {
        db->Execute("replace into t values ('A', 1), ('a', 1)");
        TOpenTable(db, name).Delete();
        EXPECT_THAT(db.Shell("select k from t"), ElementsAre("a")) << name;
    }
}

TEST(Editing, AKeyThatIsNoValidTextNamesItsOwnRow)
{
    TTestDatabase db("create table t(k text primary key, v) without rowid;"
                     "insert into t values (cast(x'a335' as text), 1), ('£5', 2), (char(65533) || '5', 3)");
    TOpenTable table(db, "t");
    EditRow(table, {{"v", "edited"}});
    EXPECT_THAT(db.Shell("select hex(k) from t where v = 'edited'"), ElementsAre("A335"));
    table.Delete();
    EXPECT_THAT(db.Shell("select v from t"), ElementsAre("2", "3"));
}

TEST(Editing, ADeleteSucceedsOnlyIfTheRowIsGoneAfterwards)
{
    TTestDatabase db(R"(create table t(k text primary key default 'new', v) without rowid;
        insert into t(k) values ('kept'), ('taken');
        create trigger keep before delete on t when old.k = 'kept' begin select raise(ignore); end;)");
    TOpenTable table(db, "t");
    EXPECT_RAISES(table.Delete(), EDatabaseError, "The database has refused to delete the record.");

    table.Next();
    db->Execute("delete from t where k = 'taken'");
    table.Delete();
    EXPECT_THAT(Column(table, "k"), ElementsAre("kept"));

    AppendRow(table, {{"v", "its key is not known"}});
    EXPECT_RAISES(table.Delete(), EDatabaseError, "Record not found");
}

TEST(Editing, ARowIdThatAVacuumHasGivenToAnotherRowIsNotWrittenTo)
{
    TTestDatabase db("pragma journal_mode = wal; create table t(a int, b text);" + Numbers(1000) +
                     "insert into t(a) select i from n; delete from t where a = 1");
    TOpenTable table(db, "t");
    db->Execute("create table unrelated(a)");
    EditRow(table, {{"b", "before"}});

    table.Refresh();
    ASSERT_TRUE(db->HoldsReadLock());
    db.Shell("vacuum");
    EXPECT_RAISES(EditRow(table, {{"b", "after"}}), EDatabaseError, DeletedMeanwhile);
    EXPECT_RAISES(table.Delete(), EDatabaseError, "Record not found");
    EXPECT_THAT(db.Shell("select rowid, * from t limit 2"), ElementsAre("1|2|before", "2|3|"));
}

TEST(Editing, ShowsTheNumberThatAColumnsAffinityHasMadeOfAText)
{
    TTestDatabase db("create table t(code string); insert into t values ('x')");
    TOpenTable table(db, "t");
    EditRow(table, {{"code", "007"}});
    EXPECT_EQ(QStringList{Text(table, "code")}, db.Shell("select code from t"));
}

TEST(Editing, ShowsWhatATriggerHasSet)
{
    TTestDatabase db("create table t(n int, note text); insert into t values (1, 'old');"
                     "create trigger g after update of n on t begin update t set note = 'touched'; end");
    TOpenTable table(db, "t");
    EditRow(table, {{"n", 2}});
    EXPECT_EQ(Text(table, "note"), "touched");
}

TEST(Editing, IsRefusedWhereANullKeyMayStandForSeveralRows)
{
    TTestDatabase db("create table t(k text primary key, v, rowid, oid, _rowid_);"
                     "insert into t(k, v) values (null, 1), (null, 2), ('a', 3)");
    TOpenTable table(db, "t");
    EXPECT_THROW(table.Delete(), EDatabaseError);
    EXPECT_THROW(EditRow(table, {{"v", 9}}), EDatabaseError);
    table.Cancel();
    table.Last();
    table.Delete();
    EXPECT_THAT(db.Shell("select v from t"), ElementsAre("1", "2"));
}

TEST(Editing, ALineBreakInAColumnsNameIsNoObstacle)
{
    for (const char* options : {"", "without rowid"}) {
        TTestDatabase db(Format("create table t([a\nb] text primary key, v) %s; insert into t values (1, 1)", options));
        TDLTable table;
        table.SetDatabase(db.Get());
        table.SetTableName("t");
        table.AddField("a\nb", ftWideMemo);
        table.Open();
        EditRow(table, {{"a\nb", "new"}});
        EXPECT_THAT(db.Shell("select * from t"), ElementsAre("new|1")) << options;
    }
}

TEST(Savepoint, FailedWorkLeavesTheRowsAndAnOuterTransactionAsTheyWere)
{
    const std::tuple<const char*, const char*, QString, bool> cases[] = {
        {"unique", "", "UNIQUE constraint failed", false},
        {"unique", "begin", "UNIQUE constraint failed", true},
        {"unique on conflict rollback", "begin", "UNIQUE constraint failed", false},
        {"references p deferrable initially deferred", "", "FOREIGN KEY constraint failed", false},
    };
    for (const auto& [constraint, begin, message, staysOpen] : cases) {
        const THandledFailures failures;
        TTestDatabase db(Format("create table p(k int primary key); create table t(a int %s); %s", constraint, begin));
        TOpenTable table(db, "t");
        const auto paste = [&] {
            AppendRow(table, {{"a", 1}});
            AppendRow(table, {{"a", 1}});
        };
        EXPECT_TRUE(RaisedMessage([&] { table.RunInSavepoint(paste); }).startsWith(message)) << constraint;
        EXPECT_TRUE(table.IsEmpty());
        EXPECT_EQ(db->GetInTransaction(), staysOpen);
        EXPECT_EQ(db->GetSavepointCount(), 0);
        EXPECT_THAT(failures.Messages(), IsEmpty());
    }
}

TEST(Savepoint, KeepsAPendingEditAndOnRequestWhatWasDoneBeforeTheFailure)
{
    for (const auto& [onFailure, count] : {std::pair(TOnFailure::RollBack, "2"), {TOnFailure::KeepChanges, "1"}}) {
        TTestDatabase db(NumberedTable(2));
        TOpenTable table(db, "t");
        table.Edit();
        table.FieldByName("name").SetAsString("typed");
        const auto work = [&] {
            table.Last();
            table.Delete();
            throw EDatabaseError("refused");
        };
        EXPECT_THROW(table.RunInSavepoint(work, onFailure), EDatabaseError);
        EXPECT_THAT(db.Shell("select count(*), max(name) from t"), ElementsAre(count + QString("|typed")));
    }
}
