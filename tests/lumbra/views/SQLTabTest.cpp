#include "lumbra/ui/grid/DBGrid.h"
#include "lumbra/views/completion/CompletionProposal.h"
#include "lumbra/views/sql/StopButton.h"
#include "platform/rtl/Format.h"
#include "tests/support/program/TestProgram.h"

#include <QTest>

using testing::ElementsAre;

namespace {

/// Answers the prompt for a parameter, which must propose `proposal`.
TDialogDriver::TStep Typing(const QString& text, const QString& proposal = {})
{
    return [=](QDialog& dialog) {
        auto* memo = dialog.findChild<TSynEdit*>();
        ASSERT_NE(memo, nullptr);
        EXPECT_EQ(memo->GetText(), proposal);
        memo->SelectAll();
        memo->SetSelText(text);
        PressButton(dialog, "OK");
    };
}

const QString Endless = "with recursive c(n) as (select 1 union all select n + 1 from c) ";

struct SQLTab : testing::Test {
    /// Runs the script, and clicks Stop when the window breathes and the time has come.
    void RunAndStop(const QString& script, const std::function<bool(TDLSQLiteDatabase&)>& isTime) const
    {
        TStopButton& button = Program.ScriptView().StopButton();
        button.Delay = {};
        const TDialogDriver user({Pressing("Yes")});
        QTimer timer;
        timer.callOnTimeout([&] {
            if (!button.isEnabled() || !isTime(*Program.Main().CurrentDatabase()))
                return;
            timer.stop();
            // Who goes on typing reaches the button too.
            QTest::keyClick(&button, Qt::Key_Space);
            EXPECT_TRUE(user.Texts().isEmpty());
            QTest::mouseClick(&button, Qt::LeftButton);
        });
        timer.start(1);
        Program.RunSQL(script);
        EXPECT_TRUE(Program.Main().GetQueryStatus().startsWith("Query aborted after "));
        EXPECT_FALSE(button.isEnabled());
    }

    TTestProgram Program;
    const QString File = Program.OpenNew("create table t(a integer, b text); insert into t values (1, 'x'), (2, 'y')");
};

} // namespace

TEST_F(SQLTab, ShowsTheLastStatementThatReturnsRows)
{
    const std::pair<QString, QStringList> cases[] = {
        {"select 1; select b from t; update t set a = a", {"x", "y"}},
        {"create table u(c); insert into u values (7); with v as (select c from u) select c from v", {"7"}},
        {".set param :a = 'y'\nselect a from t where b = :a", {"2"}},
        {".reset params", {"2"}},
        {"insert into t values (3, 'z') returning a", {"3"}}};
    for (const auto& [script, rows] : cases) {
        Program.RunSQL(script);
        EXPECT_EQ(Program.Result(), rows) << script;
    }
    EXPECT_TRUE(Program.Main().GetQueryStatus().startsWith("Query executed in "));
    EXPECT_EQ(Program.Main().GetRowsAffectedStatus(), "1 row affected, 4 total");
    EXPECT_THAT(RunShell(File, "select count(*) from t;"), ElementsAre("3"));
    PressKey(Program.Form(), Qt::Key_F6);
    EXPECT_EQ(Program.Main().GetCurrentGrid(), &Program.ScriptView().Grid());
}

TEST_F(SQLTab, TheScriptOnShowRunsInTheDatabaseThatWasJustPickedInTheTree)
{
    Program.Script().SetSQL("select b from t");
    Program.OpenNew("create table t(b); insert into t values ('other')", "other.db");
    Program.Trigger("acViewTreePanel");
    Program.Trigger("acExecuteSQL");
    EXPECT_TRUE(Program.Main().GetQueryStatus().startsWith("Query executed in "));
    EXPECT_THAT(Program.Result(), ElementsAre("other"));

    Program.Trigger("acViewDataTab");
    Program.Trigger("acViewTreePanel");
    EXPECT_FALSE(Program.Action("acExecuteSQL").isEnabled());
}

TEST_F(SQLTab, AFailingStatementEndsTheScriptAndKeepsWhatRanBefore)
{
    const THandledFailures failures;
    Program.RunSQL("create table u(c); selec 1; drop table t");
    EXPECT_THAT(failures.Messages(), ElementsAre(testing::Truly([](auto& text) { return text.contains("syntax"); })));
    EXPECT_THAT(RunShell(File, "select name from sqlite_master;"), ElementsAre("t", "u"));
    EXPECT_TRUE(WaitUntil([&] { return Program.Tree().topLevelItem(0)->childCount() == 2; }));
}

TEST_F(SQLTab, AFailureTellsHowMuchOfTheScriptWasCarriedOut)
{
    const std::pair<const char*, int> cases[] = {
        {"update t set a = a; select 1; update t set a = a; update nix set a = 1", 2},
        {"insert into t values (3, 'z') returning a; .nix", 1},
        {"select 1; select a from nix", 0},
        {"update nix set a = 1; update t set a = a", 0},
        {"create unique index i on t(a); begin; delete from t where a = 3; insert or rollback into t values (1, '')",
         1},
        {"begin; delete from t; insert into t values (1, ''), (1, '')", 2},
        {"insert into t values (4, ''); insert or rollback into t values (4, '')", 0},
    };
    for (const auto& [script, count] : cases) {
        const THandledFailures failures;
        Program.RunSQL(QString(script).replace("; .", ";\n."));
        const QString message = failures.Messages().value(0);
        EXPECT_EQ(message.contains(Format("%d statement(s) of the script were carried out", count)), count > 0)
            << script << message;
        EXPECT_EQ(message.contains("carried out"), count > 0) << script << message;
        EXPECT_NE(message, "") << script;
    }
}

TEST_F(SQLTab, AsksForEachMissingParameterAndCancelEndsTheRun)
{
    const TDialogDriver user({Typing("007\n"), Typing("8", "007"), Pressing("Cancel")});
    Program.RunSQL("explain select :e; insert into t values (3, :b); insert into t values (4, :b);"
                   "insert into t values (?, 'no'); delete from t");
    EXPECT_THAT(RunShell(File, "select a, b from t where a > 1;"), ElementsAre("2|y", "3|007", "4|8"));
    EXPECT_TRUE(user.Texts().last().contains("Please enter the value for ?1:"));
}

TEST_F(SQLTab, OnlyANewResultTakesTheFocusAndNeverFromTheEditor)
{
    const THandledFailures failures;
    const TDialogDriver user({Pressing("Cancel"), Pressing("Cancel")});
    const std::pair<QString, bool> cases[] = {{"select * from t", true},
                                              {"updte t set a = a", false},
                                              {"select :cancelled", false},
                                              {"update t set a = a", false},
                                              {"select * from t", true}};
    const TLumbraSQLView& view = Program.ScriptView();
    for (QWidget* start : std::initializer_list<QWidget*>{&view.SynMemo(), &view.ExecuteButton()}) {
        for (const auto& [script, isNew] : cases) {
            start->setFocus();
            Program.RunSQL(script);
            const bool goesToRows = isNew && start != &view.SynMemo();
            EXPECT_EQ(Program.Form().focusWidget(), goesToRows ? &view.Grid().GetView() : start) << script;
        }
    }
    EXPECT_EQ(failures.Messages().size(), 2);
}

TEST_F(SQLTab, NothingIsProposedForAScriptThatHasRun)
{
    TCompletionProposal& completion = GetCompletionProposal();
    completion.SetTimerInterval(20);
    Program.ScriptView().SynMemo().setFocus();
    QTest::keyClicks(&Program.ScriptView().SynMemo(), "select b from t");
    PressKey(Program.Form(), Qt::Key_F5);
    QTest::qWait(5 * completion.GetTimerInterval());
    EXPECT_FALSE(completion.Popup().IsOpen());
    EXPECT_THAT(Program.Result(), ElementsAre("x", "y"));
}

TEST_F(SQLTab, UndoTakesBackWhatWasTypedAfterARunButNotWhatHasRun)
{
    TZentSynMemo& editor = Program.ScriptView().SynMemo();
    editor.setFocus();
    QTest::keyClicks(&editor, "select b from t");
    PressKey(Program.Form(), Qt::Key_F5);
    QTest::keyClicks(&editor, " where a = 1");
    PressKey(Program.Form(), Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(editor.GetText(), "select b from t");
}

TEST_F(SQLTab, TheCurrentStatementIsTheOneJustTypedBehindTheLastSemicolon)
{
    // "|" marks the caret.
    const std::pair<QString, QString> cases[] = {{"select 1; select 2;|", " select 2;"},
                                                 {"select 1;\n ;\n\n|", "select 1;"},
                                                 {"select 1;|\nselect 2;\n", "\nselect 2;"},
                                                 {"create trigger g after insert on t begin delete from t; end;\n|",
                                                  "create trigger g after insert on t begin delete from t; end;"},
                                                 {"select 1;\n--delete from t;|", "\n--delete from t;"},
                                                 {"select 1; /* delete from t; */ |", " /* delete from t; */ "}};
    TZentSynMemo& editor = Program.ScriptView().SynMemo();
    for (const auto& [marked, expected] : cases) {
        Program.Script().SetSQL(QString(marked).remove(u'|'));
        editor.SetSelStart(marked.indexOf(u'|'));
        EXPECT_EQ(Program.Script().GetCurrentSQLStatement(), expected);
    }
}

TEST_F(SQLTab, RunsWhatIsSelectedHoweverItCameToBe)
{
    TZentSynMemo& editor = Program.ScriptView().SynMemo();
    Program.Script().SetSQL("select 1;\nselect\n'a;delete from t;';\nselect 3");
    editor.SetCaretAndSelection({9, 1}, {1, 1}, {9, 1});
    Program.Trigger("acExecuteSQL");
    EXPECT_THAT(Program.Result(), ElementsAre("1"));

    editor.SetCaretXY({4, 3});
    Program.Trigger("acExecuteCurrentSQLStatement");
    EXPECT_THAT(Program.Result(), ElementsAre("a;delete from t;"));

    editor.SetCaretXY({1, 4});
    Program.Trigger("acExecuteCurrentSQLLine");
    EXPECT_THAT(Program.Result(), ElementsAre("3"));
}

TEST_F(SQLTab, StopEndsALongQueryAndADumpOfShortStatements)
{
    RunAndStop(Endless + "select count(*) from c; drop table t", &TDLSQLiteDatabase::IsBusy);
    RunAndStop("begin;" + QString("insert into t values (0, '');").repeated(20'000) + "commit;",
               [](TDLSQLiteDatabase& database) { return database.GetTotalChanges() > 0; });
    EXPECT_THAT(RunShell(File, "select count(*) from t;"), ElementsAre("2"));
}

TEST_F(SQLTab, SaysSoWhenStoppingHasCostTheTransaction)
{
    const THandledFailures failures;
    RunAndStop("begin; " + Endless + "insert into t select n, '' from c where n < 0", &TDLSQLiteDatabase::IsBusy);
    EXPECT_THAT(failures.Messages(), ElementsAre("Stopping the statement has rolled back the open transaction."));
}

TEST_F(SQLTab, TheResultFollowsAnotherProgramInItsOrderAndPlace)
{
    Program.RunSQL("select a * 10 as n, b from t");
    TDLQuery& query = *Program.Script().GetDataSet();
    query.SetOrderClause("order by n desc");
    query.Next();
    RunShell(File, "update t set b = upper(b); create table other(c);");
    EXPECT_TRUE(WaitUntil([&] { return query.FieldByName("b").GetDisplayText() == "X"; }));
    EXPECT_THAT(Program.Result(), ElementsAre("20|Y", "10|X"));

    RunShell(File, "drop table t;");
    EXPECT_TRUE(WaitUntil([&] { return !query.GetActive(); }));
}

TEST_F(SQLTab, APragmaIsNeverRunAgain)
{
    Program.RunSQL("pragma user_version = 5");
    RunShell(File, "pragma user_version = 6; create table other(c);");
    ASSERT_TRUE(WaitUntil([&] { return Program.Main().GetCurrentMetadata()->FindTable("other"); }));
    Program.Settings().SetShowRecordNumbers(true);
    Program.Script().Refresh(nullptr);
    ProcessEvents();
    EXPECT_THAT(RunShell(File, "pragma user_version;"), ElementsAre("6"));
}

TEST_F(SQLTab, FormattingCanBeUndone)
{
    Program.Script().SetSQL("select a,b from t");
    Program.Trigger("acFormatSQL");
    EXPECT_TRUE(Program.Script().GetSQL().startsWith("SELECT"));
    Program.ScriptView().SynMemo().Undo();
    EXPECT_EQ(Program.Script().GetSQL(), "select a,b from t");
}

TEST_F(SQLTab, AnEditedRowIsSettledBeforeTheScriptRuns)
{
    Program.RunSQL("begin; select * from t");
    TDLQuery& rows = *Program.Script().GetDataSet();
    rows.Edit();
    rows.FieldByName("b").SetAsString("edited");

    const TDialogDriver user({Pressing("Cancel"), Pressing("Apply")});
    Program.RunSQL("rollback; select * from t");
    EXPECT_TRUE(rows.IsEditing() && Program.Main().CurrentDatabase()->GetInTransaction());
    Program.Trigger("acExecuteSQL");
    EXPECT_FALSE(Program.Main().CurrentDatabase()->GetInTransaction());
    EXPECT_THAT(RunShell(File, "select b from t;"), ElementsAre("x", "y"));
}

TEST_F(SQLTab, F5RightBehindTheTypingRunsIt)
{
    Program.ScriptView().SynMemo().setFocus();
    ASSERT_FALSE(Program.Action("acExecuteSQL").isEnabled());
    Program.Script().SetSQL("select 7");
    PressKey(Program.Form(), Qt::Key_F5);
    EXPECT_THAT(Program.Result(), ElementsAre("7"));
}

TEST_F(SQLTab, AfterARefusedEditEscLeadsToTheSameRecordOrLetsNothingBeTyped)
{
    const std::pair<const char*, const char*> cases[] = {
        {"update t set a = 9 where b = 'Bob'", "Ann0 Bob9 Cem0"},
        {"delete from t where b = 'Bob'", "Ann0 Cem0"},
        {"update t set a = a + 1 where b = 'Bob'", "Ann0 Bob5 Cem0"},
        {"update t set a = 9 where b = 'Ann'; update t set a = 1 where b = 'Bob'", "Ann9 Bob5 Cem0"},
        {"insert into t values (0, 'Al'); update t set a = 1 where b = 'Bob'", "Al0 Ann0 Bob5 Cem0"},
    };
    for (const auto& [theirs, stored] : cases) {
        SCOPED_TRACE(theirs);
        Program.Main().CurrentDatabase()->ResetHandles();
        RunShell(File, "delete from t; insert into t values (0, 'Ann'), (0, 'Bob'), (0, 'Cem');");
        Program.RunSQL("select * from t where a < 9 order by b");
        Program.ScriptView().Grid().GetView().setFocus();
        TypeKeys(Program.Form(), "↓4");
        RunShell(File, QString(theirs) + ';');
        {
            const THandledFailures failures;
            TypeKeys(Program.Form(), "↓");
            EXPECT_TRUE(failures.Messages().value(0).contains("nothing was written"));
        }
        const auto pressEsc = [this](const TDialogDriver&) { TypeKeys(Program.Form(), "⎋"); };
        // Of a record that is gone nothing could be stored.
        QString(theirs).startsWith("delete") ? pressEsc(TDialogDriver()) : pressEsc(TDialogDriver({Pressing("Yes")}));
        const THandledFailures failures;
        TypeKeys(Program.Form(), "5↓");
        EXPECT_TRUE(failures.Messages().isEmpty());
        EXPECT_THAT(RunShell(File, "select group_concat(b || a, ' ') from (select * from t order by b);"),
                    ElementsAre(stored));
    }
}
