#include "platform/rtl/Variants.h"
#include "tests/lumbra/sqlite/Fixtures.h"

namespace {

QStringList Savepoints(TTestDatabase& db)
{
    QStringList names;
    for (int index = 0; index < db->GetSavepointCount(); ++index)
        names.append(db->GetSavepoint(index));
    return names;
}

} // namespace

TEST(Statements, AScriptStopsAtItsFirstFailureAndNamesIt)
{
    TTestDatabase db("create table t(a)");
    try {
        db->Execute("insert into t values (1);select\n2,\n3,\n4,\n5,\n6 from nowhere; insert into t values (2)");
        FAIL();
    } catch (const ESQLiteException& failure) {
        EXPECT_EQ(failure.Message(),
                  "no such table: nowhere\r\n\r\nSQL Statement:\r\n\r\nselect\r\n2,\r\n3,\r\n4,\r\n5,...");
        EXPECT_EQ(failure.GetParam("SQL"), "select\n2,\n3,\n4,\n5,\n6 from nowhere;");
        EXPECT_EQ(failure.GetParam("Database Alias"), "test");
        EXPECT_EQ(failure.GetParam("File"), db.Path());
    }
    EXPECT_THAT(db.Shell("select a from t"), ElementsAre("1"));
}

TEST(Statements, WhatTheSplitterLeftInOnePieceIsRunToo)
{
    TTestDatabase db("create table t(a)");
    TSQLHandle piece(*db.Get(),
                     TStatementList("savepoint one; insert into t values (1); insert into t values (2); -- no more"));
    while (!piece.Complete()) {
        db->Prepare(piece);
        db->ExecuteNext(piece);
    }
    EXPECT_THAT(db.Rows("select a from t"), ElementsAre("1", "2"));
    EXPECT_THAT(Savepoints(db), ElementsAre("one"));
}

TEST(Statements, RunToTheirEndUnlessTheyOnlyRead)
{
    TTestDatabase db("pragma auto_vacuum = incremental;" + NumberedTable(5000) +
                     "delete from t; create table child(id references t deferrable initially deferred)");
    db->Execute("pragma incremental_vacuum");
    EXPECT_EQ(db->GetStringValue("pragma freelist_count"), "0");

    // Its commit fails only after it has given its row.
    EXPECT_EQ(RaisedCode([&] { db->Execute("insert into child values (1) returning id"); }), SQLITE_CONSTRAINT);
    db->Execute("with recursive n(i) as (select 1 union all select i + 1 from n) select i from n");
}

TEST(Statements, BindEachKindOfValue)
{
    TTestDatabase db("create table t(a)");
    const std::tuple<TFieldType, QVariant, const char*> cases[] = {
        {ftLargeint, qint64(1) << 62, "4611686018427387904"},
        {ftBoolean, true, "1"},
        {ftCurrency, VarFrom(Currency::FromScaled(25'000)), "2.5"},
        {ftWideString, QString(), "''"},
        {ftWideString, QString(QChar(0xFEFF)) + "é", "'\uFEFFé'"},
        {ftBlob, QByteArray(), "X''"},
        {ftBlob, QVariant(), "NULL"},
        {ftDateTime, VarFrom(EncodeDate(2020, 1, 1) + TDateTime(0.5)), "'2020-01-01 12:00:00.000'"},
        {ftGuid, "{00112233-4455-6677-8899-AABBCCDDEEFF}", "X'33221100554477668899AABBCCDDEEFF'"},
    };
    for (const auto& [type, value, literal] : cases) {
        TParams params;
        params.Add(":unused").SetValue(0);
        params.Add(":a").SetValue(value, type);
        db->Execute("delete from t; insert into t values (:a)", params);
        EXPECT_EQ(db->GetStringValue("select quote(a) from t"), literal);
    }

    TParams wrong;
    wrong.Add().SetValue("text", ftBlob);
    EXPECT_THROW(db->Execute("insert into t values (?)", wrong), EConvertError);
    wrong[0].SetValue(QByteArray("x"), ftBytes);
    EXPECT_RAISES(db->Execute("insert into t values (?)", wrong), ESQLiteException,
                  "Unsupported field type in BindParams: ftBytes");
    EXPECT_THAT(db->GetParamNames("select :a, ?, @b, :a"), ElementsAre(":a", "", "@b"));
}

TEST(Statements, SQLiteCountsAndValidatesWithoutHandingOutRows)
{
    QString prepared;
    TTestDatabase db(NumberedTable(20'000));
    db->BeforePrepare = [&](QObject*, const QString& sql) { prepared = sql; };
    for (const char* sql : {"select * from t;", "select * from t -- all", "select * from t; -- all"}) {
        EXPECT_EQ(db->GetRecordCount(sql), 20'000) << sql;
        EXPECT_TRUE(prepared.startsWith("select count(*)")) << prepared;
    }
    TWorkMeter work(db);
    EXPECT_TRUE(db->IsValidSQL("select * from t order by name"));
    EXPECT_LT(work.Take(), 5);
    EXPECT_FALSE(db->IsValidSQL("select * from nowhere"));
    EXPECT_EQ(db->GetRecordCount("pragma table_info(t)"), 2);
    EXPECT_EQ(db->GetRecordCount("delete from t"), 0);
    EXPECT_EQ(db->GetRecordCount("select * from t where id <= ?", [](TSQLHandle& handle) { handle.Bind(1, 7); }), 7);
}

TEST(Transactions, SavepointsAreMirroredHoweverTheyEnd)
{
    TTestDatabase db("create table t(a unique); insert into t values (1)");
    const std::pair<const char*, QStringList> cases[] = {
        {"savepoint a; savepoint b; savepoint A; release a", {"a", "b"}},
        {"savepoint a; savepoint [b c]; savepoint d; rollback transaction to savepoint \"B C\"", {"a", "b c"}},
        {"savepoint 'a'; savepoint b; release savepoint a", {}},
        {"savepoint a; end", {}},
        {"begin; savepoint a; rollback", {}},
    };
    for (const auto& [script, open] : cases) {
        db->Execute(script);
        EXPECT_EQ(Savepoints(db), open) << script;
        if (db->GetInTransaction())
            db->Commit();
    }
    EXPECT_THROW(db->Execute("savepoint a; insert or rollback into t values (1)"), ESQLiteException);
    EXPECT_THAT(Savepoints(db), IsEmpty());

    EXPECT_RAISES(db->Commit(), ESQLiteException, "No open transaction");
    db->BeginTransaction();
    EXPECT_RAISES(db->BeginTransaction(), ESQLiteException, "Transaction already open");
}

TEST(Transactions, ClearedSavepointsAreForgottenButStayOpen)
{
    TTestDatabase db("create table t(a); savepoint a; insert into t values (1)");
    db->ClearSavepoints();
    EXPECT_THAT(Savepoints(db), IsEmpty());
    db->Execute("savepoint b; rollback to a; release a");
    EXPECT_THAT(Savepoints(db), IsEmpty());
    EXPECT_THAT(db.Shell("select count(*) from t"), ElementsAre("0"));
}

TEST(Changes, EveryRollbackChangesTheDataVersion)
{
    TTestDatabase db("create table t(a unique)");
    for (const char* undo : {"rollback", "rollback to s", "insert or rollback into t values (1)"}) {
        db->Execute("savepoint s; insert into t values (1)");
        const QString before = db->GetDataVersion();
        int changes = 0;
        db->OnChange = [&](QObject*) { ++changes; };
        RaisedCode([&] { db->Execute(undo); });
        db->OnChange = nullptr;
        EXPECT_NE(db->GetDataVersion(), before) << undo;
        EXPECT_EQ(changes, 1) << undo;
        if (db->GetInTransaction())
            db->Rollback();
    }
}

TEST(Changes, HeldNotificationsComeOnceAtTheEnd)
{
    TTestDatabase db("create table t(a); begin; commit");
    int changes = 0;
    db->OnChange = [&](QObject*) { ++changes; };
    EXPECT_FALSE(db->HasPendingChanges());
    db->DisableChangeNotifications();
    db->DisableChangeNotifications();
    db->Execute("begin; insert into t values (1); create table u(b)");
    db->EnableChangeNotifications();
    EXPECT_EQ(changes, 0);
    db->EnableChangeNotifications();
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(db->GetCheckedTotalChanges(), 1);
    EXPECT_TRUE(db->HasPendingChanges());
    db->Commit();
    EXPECT_FALSE(db->HasPendingChanges());
}

TEST(Progress, MayStopAStatementOrFailButNotUseTheConnection)
{
    TTestDatabase db("create table t(a)");
    std::unique_ptr<TSQLHandle> other = db->PrepareSQL("select * from t");
    db->OnProgress = [&](QObject*, bool& goOn) {
        EXPECT_EQ(RaisedCode([&] { db->Execute("insert into t values (1)"); }), SQLITE_LOCKED);
        EXPECT_EQ(RaisedCode([&] { db->Close(); }), SQLITE_LOCKED);
        other.reset();
        goOn = false;
    };
    EXPECT_EQ(RaisedCode([&] { db->Execute(EndlessQuery); }), SQLITE_INTERRUPT);

    db->OnProgress = [](QObject*, bool&) { throw Exception("from the handler"); };
    EXPECT_RAISES(db->Execute(EndlessQuery), Exception, "from the handler");

    db->OnProgress = nullptr;
    EXPECT_THAT(db.Rows("select count(*) from t"), ElementsAre("0"));
}
