#include "tests/support/program/TestProgram.h"

#include "lumbra/shell/databases/DatabaseOpener.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/forms/Prompts.h"
#include "lumbra/views/database/DbPropertiesViewFactory.h"
#include "tests/support/files/TestFiles.h"

#include <QElapsedTimer>

namespace {

class DatabaseTab : public testing::Test {
protected:
    DatabaseTab()
    {
        RunShell(Other, "create table o(a); insert into o values (2); pragma user_version = 5;");
        Program.RunSQL("attach '" + Other + "' as other");
        Program.Trigger("acViewDatabaseTab");
        ProcessEvents();
    }

    QString Pragma(const QString& name)
    {
        ProcessEvents();
        EXPECT_TRUE(Pragmas.Locate("Name", name));
        return Pragmas.FieldByName("Value").GetAsString();
    }

    void EditPragma(const QString& name, const QString& value)
    {
        Pragma(name);
        TDialogDriver user({[&](QDialog& dialog) {
            dialog.findChild<QLineEdit*>()->setText(value);
            PressButton(dialog, "OK");
        }});
        View.OnEditDbProperties(&View);
    }

    TTestProgram Program;
    QString File = Program.OpenNew("create table t(a); insert into t values (1)");
    QString Other = Program.Folder().Write("other.db", {});
    TLumbraDbPropertiesViewModel& Tab = *Program.Tabs<TLumbraDbPropertiesViewModel>().front();
    TLumbraDbPropertiesView& View = TTestProgram::ViewOf<TLumbraDbPropertiesView>(Tab);
    TDataSet& Schemas = *Tab.GetDbDataSet();
    TDataSet& Pragmas = *Tab.GetDbPropertiesDataSet();
};

TEST_F(DatabaseTab, AnEditIsAppliedOnlyToTheSchemaThatItWasMadeFor)
{
    EditPragma("user_version", "11");
    EXPECT_TRUE(Program.Action("acApplyDbProperties").isEnabled());
    ASSERT_TRUE(Schemas.Locate("Database", "other"));
    EXPECT_EQ(Pragma("user_version"), "5");
    EXPECT_FALSE(Program.Action("acApplyDbProperties").isEnabled());

    EditPragma("user_version", "12");
    Program.Trigger("acApplyDbProperties");

    EXPECT_EQ(RunShell(Other, "pragma user_version;"), QStringList{"12"});
    EXPECT_EQ(RunShell(File, "pragma user_version;"), QStringList{"0"});
    EXPECT_FALSE(Tab.GetModified());
}

TEST_F(DatabaseTab, InANarrowWindowNoButtonIsCutOrCovered)
{
    Program.Form().resize(700, 500);
    ShowActive(Program.Form());
    ProcessEvents();
    QRegion free(View.rect());
    for (const TZentButton* button : View.findChildren<TZentButton*>(Qt::FindDirectChildrenOnly)) {
        EXPECT_TRUE((QRegion(button->geometry()) - free).isEmpty()) << button->text();
        free -= button->geometry();
    }
}

TEST_F(DatabaseTab, ANumberIsStoredAsItWasMeantOrRefused)
{
    for (const auto& [typed, stored] : {std::pair(" 6", "6"), {"0x1F", "31"}, {"-010", "-10"}}) {
        EditPragma("user_version", typed);
        Program.Trigger("acApplyDbProperties");
        EXPECT_EQ(RunShell(File, "pragma user_version;"), QStringList{stored});
    }
    for (const char* typed : {"", "v7", "7.1", "20261226120000"}) {
        EXPECT_THROW(EditPragma("user_version", typed), EConvertError) << typed;
        EXPECT_FALSE(Tab.GetModified());
    }
    EditPragma("journal_size_limit", "5000000000");
    Program.Trigger("acApplyDbProperties");
    EXPECT_EQ(Pragma("journal_size_limit"), "5000000000");
}

TEST_F(DatabaseTab, ALockedFileIsReportedOnceAndWithoutWaiting)
{
    const THandledFailures failures;
    const TOtherProgram lock(File, "begin exclusive;");
    QElapsedTimer watch;
    watch.start();

    Tab.Cancel(nullptr);

    EXPECT_LT(watch.elapsed(), 9000);
    EXPECT_EQ(failures.Messages().size(), 1);
    EXPECT_EQ(Pragma("user_version"), "");
    EXPECT_EQ(Pragma("foreign_keys"), "on");
    ASSERT_TRUE(Tab.GetLibPropertiesDataSet()->Locate("Name", "busy_timeout"));
    EXPECT_EQ(Tab.GetLibPropertiesDataSet()->FieldByName("Value").GetAsString(), "3000");
}

TEST_F(DatabaseTab, ALockInTheWayOfWhatNobodyAskedForOnlyDelaysIt)
{
    const THandledFailures failures;
    const auto tableCount = [&] { return Schemas.Lookup("Database", "main", "Tables").toString(); };
    {
        const TOtherProgram lock(File, "begin exclusive;");
        TDLSQLiteMetadata* metadata = Tab.GetMetadata();
        Tab.SetMetadata(nullptr);
        Tab.SetMetadata(metadata);
        ProcessEvents();
        EXPECT_EQ(tableCount(), "");
        ASSERT_TRUE(Schemas.Locate("Database", "other"));
        EXPECT_EQ(Pragma("user_version"), "5");
    }
    EXPECT_TRUE(WaitUntil([&] { return tableCount() == "1"; }));
    EXPECT_EQ(failures.Messages(), QStringList());

    ASSERT_TRUE(Schemas.Locate("Database", "other"));
    Program.RunSQL("create table another(a)");
    EXPECT_EQ(Pragma("user_version"), "5");
    EXPECT_EQ(tableCount(), "2");
}

TEST_F(DatabaseTab, CheckVacuumAndReindexReport)
{
    TDialogDriver user({Pressing("OK"), Pressing("OK"), Pressing("OK")});
    for (const char* action : {"acIntegrityCheck", "acVacuum", "acReindexAllTables"})
        Program.Trigger(action);
    EXPECT_EQ(user.Texts().join(u' ').simplified(),
              "Integrity check result: ok Vacuum completed OK Reindex completed OK");
}

TEST_F(DatabaseTab, ARepairInPlaceAsksAboutTheTransactionAndBringsTheConnectionBack)
{
    Program.RunSQL("begin; insert into t values (3)");
    const auto repair = [](QDialog& dialog) {
        dialog.findChild<QRadioButton*>("rbSameDatabase")->setChecked(true);
        PressButton(dialog, "Start");
        EXPECT_TRUE(dialog.findChild<TZentMemo*>()->GetText().contains("Repair successful!"))
            << dialog.findChild<TZentMemo*>()->GetText();
        PressButton(dialog, "Close");
    };
    {
        TDialogDriver user({repair, Pressing("Commit")});
        View.RepairButton->click();
    }
    Program.RunSQL("insert into t select a from other.o");
    EXPECT_EQ(RunShell(File, "select a from t;"), QStringList({"1", "3", "2"}));

    Program.Main().Opener().OpenDatabaseFile(":memory:");
    ProcessEvents();
    EXPECT_FALSE(View.RepairButton->isEnabled());
}

TEST_F(DatabaseTab, ARepairNeverOverwritesAFileThatIsOpen)
{
    const THandledFailures failures;
    QFile::link(File, Program.Folder().Path("link.db"));
    TDialogDriver user({[&](QDialog& dialog) {
        for (const QString& name : {Program.Folder().Path("link.db"), QString("other.db"), File + "-wal"}) {
            dialog.findChild<QLineEdit*>()->setText(name);
            PressButton(dialog, "Start");
        }
        PressButton(dialog, "Close");
    }});

    View.RepairButton->click();

    EXPECT_EQ(failures.Messages().filter("belongs to an open database").size(), 3);
    EXPECT_EQ(FilesBelow(Program.Folder().Path()), QStringList({"link.db", "other.db", "test.db"}));
}

} // namespace
