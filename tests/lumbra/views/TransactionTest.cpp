// What is typed into a row that is still open, and then a transaction begins or ends, or somebody reads the database.

#include "lumbra/shell/tools/properties/DbPropertiesViewModel.h"
#include "lumbra/ui/controls/Buttons.h"
#include "tests/lumbra/views/DataTabFixture.h"

#include <QLineEdit>

using testing::ElementsAre;

namespace {

struct OpenRow : TDataTabFixture {
    TDLSQLiteDatabase& Database() const { return *Program.Main().CurrentDatabase(); }

    void TypeInto(const QString& column, const QString& keys) const
    {
        Program.Trigger("acViewDataTab");
        Grid().GetView().setFocus();
        Grid().GetView().SetCurrentColumn(Column(column).Index);
        TypeKeys(Program.Form(), keys);
    }

    /// A command of the main window, or a script.
    void Do(const QString& step) const { step.startsWith("ac") ? Program.Trigger(step) : Program.RunSQL(step); }

    /// Leaves an open row open.
    QStringList InFile(const QString& query) const { return RunShell(File, query + ';'); }
};

} // namespace

TEST_F(OpenRow, BelongsToTheTransactionInWhichItWasTyped)
{
    const std::tuple<QStringList, QStringList, const char*> cases[] = {{{"acBeginTransaction"}, {"acRollback"}, "1"},
                                                                       {{"acBeginTransaction"}, {"acCommit"}, "7"},
                                                                       {{}, {"acBeginTransaction", "acRollback"}, "7"},
                                                                       {{"begin"}, {"rollback"}, "1"},
                                                                       {{"begin"}, {"commit"}, "7"},
                                                                       {{}, {"begin; rollback"}, "7"}};
    for (const auto& [before, after, stored] : cases) {
        SCOPED_TRACE((before + after).join(u' ').toStdString());
        Open("create table t(name, quantity int); insert into t values ('nail', 1)");
        for (const QString& step : before)
            Do(step);
        TypeInto("quantity", "7");
        for (const QString& step : after)
            Do(step);
        EXPECT_FALSE(Rows().IsEditing());
        EXPECT_THAT(Stored("select quantity from t"), ElementsAre(stored));
    }
}

TEST_F(OpenRow, IsTakenBackToASavepoint)
{
    Open("create table t(name, quantity int); insert into t values ('nail', 1)");
    const auto typing = [](QDialog& dialog) {
        TypeKeys(dialog, "s");
        PressButton(dialog, "OK");
    };
    const TDialogDriver user({typing, Pressing("Cancel"), Pressing("OK")});
    TypeInto("name", "nut");
    Program.Trigger("acSavepoint");
    TypeInto("quantity", "7");
    Program.Trigger("acRollbackToSavepoint");
    EXPECT_TRUE(Rows().IsEditing());
    Program.Trigger("acRollbackToSavepoint");
    Program.Trigger("acCommit");
    EXPECT_THAT(Stored("select * from t"), ElementsAre("nut|1"));
}

TEST_F(OpenRow, ANewOneIsGoneOnBehindOnceItIsStored)
{
    const std::tuple<const char*, QString, QStringList> cases[] = {
        // Nothing is typed into the record that has come into its place.
        {"acRollback", "bolt⇥3⇥tack⇥4⇥", {"nail|1"}},
        {"acCommit", "⇥bolt⇥3⇥tack⇥4⇥", {"nail|1", "nut|2", "bolt|3", "tack|4"}},
        {"acCommit", "↵bolt⇥3⇥tack⇥4⇥", {"nail|1", "nut|2", "bolt|3", "tack|4"}}};
    for (const auto& [command, keys, rows] : cases) {
        Open("create table t(name, quantity); insert into t values ('nail', 1)");
        Program.Trigger("acBeginTransaction");
        TypeInto("name", "↓nut⇥2");
        Program.Trigger(command);
        ProcessEvents();
        TypeKeys(Program.Form(), keys);
        EXPECT_EQ(Stored("select * from t"), rows) << command;
    }
}

TEST_F(OpenRow, HalfANewOneIsGoneOnWith)
{
    const QStringList cases[] = {{"acBeginTransaction", "acCommit"},
                                 {"acBeginTransaction", "acCommit", "acBeginTransaction"},
                                 {"select 1", "create table other(a)"}};
    for (const QStringList& steps : cases) {
        Open("create table t(name, quantity); insert into t values ('nail', 1)");
        Do(steps.first());
        TypeInto("name", "↓nut");
        for (const QString& step : steps.mid(1))
            Do(step);
        TypeInto("name", "⇥2⇥bolt⇥3⇥");
        Rows().CheckBrowseMode();
        if (Database().GetInTransaction())
            Program.Trigger("acCommit");
        EXPECT_THAT(Stored("select * from t"), ElementsAre("nail|1", "nut|2", "bolt|3")) << steps.join(u' ');
    }
}

TEST_F(OpenRow, OneThatHoldsNothingNewIsNothingToAskAbout)
{
    Open("create table t(name, quantity); insert into t values ('nail', 1)");
    Rows().Edit();
    const TDialogDriver nobodyIsAsked;
    EXPECT_TRUE(Program.Form().close());
}

TEST_F(OpenRow, OneThatIsRefusedHoldsBackTheCommitAndGoesWithARollback)
{
    Open("create table t(name unique, quantity int); insert into t values ('nail', 1), ('nut', 2)");
    Program.Trigger("acBeginTransaction");
    TypeInto("name", "nut");
    const THandledFailures failures;
    Program.Trigger("acCommit");
    EXPECT_TRUE(failures.Messages().value(0).contains("UNIQUE constraint failed"));
    EXPECT_TRUE(Rows().IsEditing() && Database().GetInTransaction());

    Program.Trigger("acRollback");
    EXPECT_FALSE(Rows().IsEditing() || Database().GetInTransaction());
    EXPECT_EQ(failures.Messages().size(), 1);
    EXPECT_EQ(Field("name").GetAsString(), "nail");
}

TEST_F(OpenRow, OutlivesTheRollbackThatItsUserWasAdvisedTo)
{
    for (const bool isTold : {true, false}) {
        Open("pragma journal_mode = wal; create table t(name, quantity int); insert into t values ('nail', 1)");
        Program.Trigger("acBeginTransaction");
        View().RefreshButton().click();
        InFile("insert into t values ('theirs', 5)");
        TypeInto("quantity", "7");
        const THandledFailures failures;
        if (isTold)
            Program.Trigger("acCommit");
        EXPECT_EQ(failures.Messages().value(0).contains("Roll back and begin again."), isTold);
        Program.Trigger("acRollback");
        EXPECT_EQ(Rows().IsEditing(), isTold);
        Program.Trigger("acBeginTransaction");
        EXPECT_THAT(InFile("select quantity from t"), ElementsAre(isTold ? "7" : "1", "5"));
    }
}

TEST_F(OpenRow, IsThereForAScript)
{
    Open("create table t(name not null, quantity int); insert into t values ('nail', 1)");
    TypeInto("quantity", "7");
    Program.RunSQL("select quantity from t");
    EXPECT_THAT(Program.Result(), ElementsAre("7"));

    // Half a record must not keep its user from looking up the other half.
    TypeInto("quantity", "↓8");
    Program.RunSQL("select max(quantity) from t");
    EXPECT_THAT(Program.Result(), ElementsAre("7"));
    EXPECT_TRUE(Rows().IsEditing());
    const THandledFailures failures;
    Program.RunSQL("delete from t");
    EXPECT_TRUE(failures.Messages().value(0).contains("NOT NULL constraint failed"));
    EXPECT_THAT(InFile("select quantity from t"), ElementsAre("7"));
}

TEST_F(OpenRow, IsInABackupAndInACopyOfItsTable)
{
    const QString other = Program.OpenNew("create table o(a)", "other.db");
    TDLSQLiteMetadata& target = *Program.Main().GetCurrentMetadata();
    Open("create table t(name, quantity int); insert into t values ('nail', 1)");
    const QString copy = Program.Folder().Path("copy.db");
    const TDialogDriver user({[&](QDialog& dialog) {
                                  dialog.findChild<QLineEdit*>()->setText(copy);
                                  PressButton(dialog, "Start");
                                  PressButton(dialog, "Close");
                              },
                              Pressing("Yes")});
    TypeInto("quantity", "7");
    Program.Tabs<TLumbraDbPropertiesViewModel>().at(0)->Backup(nullptr);
    EXPECT_THAT(RunShell(copy, "select * from t;"), ElementsAre("nail|7"));

    TypeInto("quantity", "8");
    TDLSQLiteMetadata* source = Program.Main().GetCurrentMetadata();
    Program.Main().CopyObjects(nullptr, {source->FindObject("t")}, source, &target);
    EXPECT_THAT(RunShell(other, "select * from t;"), ElementsAre("nail|8"));
}
