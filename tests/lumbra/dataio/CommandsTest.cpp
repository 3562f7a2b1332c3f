#include "lumbra/core/AppFolders.h"
#include "lumbra/dataio/rows/FieldMapping.h"
#include "lumbra/dataio/rows/RandomRows.h"
#include "lumbra/dataio/wizard/DataTransferWizard.h"
#include "lumbra/schema/viewmodels/DataViewModel.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/sqlite/dataset/Table.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/editor/SynEdit.h"
#include "lumbra/views/tree/DraggedObjects.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Streams.h"
#include "tests/support/program/TestProgram.h"

#include <QAbstractButton>
#include <QClipboard>
#include <QComboBox>
#include <QDropEvent>
#include <QGuiApplication>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTest>
#include <QTimer>
#include <QWindow>

using testing::HasSubstr;

namespace {

using enum TWizardPage;

/// A user in the wizard.
struct TWalk {
    void Choose(const QString& name) { Form.findChild<QAbstractButton*>(name)->setChecked(true); }
    void Enter(const QString& name, const QString& text) { Form.findChild<QLineEdit*>(name)->setText(text); }
    QString Log() const { return Form.findChild<QPlainTextEdit*>()->toPlainText(); }

    void GoTo(TWizardPage page)
    {
        for (int step = 0; step < int(Finish) && Form.GetPage() != page; ++step) {
            PressButton(Form, "Next");
            Pages.append(Form.GetPage());
        }
        ASSERT_EQ(Form.GetPage(), page);
    }

    TDataTransferWizardForm& Form;
    QList<TWizardPage> Pages = {};
};

class Transfer : public testing::Test {
protected:
    /// Answers the log. The buttons are pressed in the questions that come up on the way.
    QString Walk(const std::function<void(TWalk&)>& choose, auto... buttons)
    {
        QString log;
        const auto walkThrough = [&](QDialog& dialog) {
            TWalk walk{*CheckedCast<TDataTransferWizardForm>(&dialog)};
            choose(walk);
            walk.GoTo(Finish);
            log = walk.Log();
            PressButton(dialog, "Finish");
        };
        const TDialogDriver user({walkThrough, Pressing(buttons)...});
        Program.Trigger("acDataTransferWizard");
        return log;
    }

    TZentDBGrid& ShowRowsOf(const QString& table)
    {
        Program.Select(table);
        TLumbraDataViewModel& tab = *Program.Tabs<TLumbraDataViewModel>().first();
        Program.Trigger("acViewDataTab");
        auto& grid = TTestProgram::ViewOf<TZentDBGrid>(tab);
        grid.setFocus();
        EXPECT_TRUE(WaitUntil([&] { return grid.GetDataSet() && grid.GetDataSet()->GetActive(); }));
        ProcessEvents();
        return grid;
    }

    void GoToColumn(const TZentDBGrid& grid, const QString& name)
    {
        for (TField* field; (field = grid.GetSelectedField()) && field->GetFieldName() != name;)
            PressKey(Program.Form(), Qt::Key_Right);
    }

    TTestProgram Program;
};

TEST_F(Transfer, TheWizardsFiveWays)
{
    EXPECT_FALSE(Program.Action("acDataTransferWizard").GetEnabled());
    const QString other = Program.OpenNew("create table theirs(a); insert into theirs values (2)", "other.db");
    const QString current = Program.OpenNew("create table ours(a); insert into ours values ('é')");
    const QString script = Program.Folder().Path("out.sql");

    EXPECT_THAT(Walk([](TWalk&) {}).toStdString(),
                testing::StartsWith("Drop table: ours\nCreate table: ours\nCopy data\n\nData transfer complete\n"
                                    "Total time: 00:00:"));
    EXPECT_EQ(RunShell(other, "select * from ours"), QStringList{"é"});

    Walk([&](TWalk& walk) {
        walk.Choose("TargetSQLScriptRadioButton");
        walk.Enter("TargetSQLScriptFileNameEdit", script);
        walk.Choose("TargetSQLScriptEncodingUTF16beRadioButton");
    });
    EXPECT_TRUE(ReadFileBytes(script).startsWith("\xFE\xFF"));

    Walk([](TWalk& walk) { walk.Choose("ImportRadioButton"); });
    EXPECT_EQ(RunShell(current, "select * from theirs; delete from ours"), QStringList{"2"});

    Walk([&](TWalk& walk) {
        walk.Choose("SourceSQLScriptRadioButton");
        walk.Enter("SourceSQLScriptFileNameEdit", script);
        walk.GoTo(ReadyToStart);
        EXPECT_EQ(walk.Pages, (QList{Action, Source, SourceScriptFileName, SourceScriptEncoding, ReadyToStart}));
    });
    EXPECT_EQ(RunShell(current, "select * from ours"), QStringList{"é"});
    EXPECT_TRUE(Program.Settings().GetDataTransferWizardState()->Lines().contains("OptionsUseTransactionCheckBox=-1"));

    RunShell(Program.Folder().Path("closed.db"), "create table far(a integer); insert into far values (3)");
    const QString connection = "Driver=SQLite3;PWD=sesame;Database=" + Program.Folder().Path("closed.db");
    Walk([&](TWalk& walk) {
        walk.Choose("SourceADODataSourceRadioButton");
        walk.Enter("SourceADOConnectionEdit", connection);
    });
    EXPECT_EQ(RunShell(current, "select * from far"), QStringList{"3"});
    EXPECT_TRUE(Program.Main().GetMetadataList()->GetCurrentMetadata()->FindTable("far"));

    Program.Restart(
        [] { EXPECT_FALSE(ReadFileBytes(GetUserDataFolder() + "Settings/Settings.json").contains("sesame")); });
    EXPECT_TRUE(
        Program.Settings().GetDataTransferWizardState()->Lines().contains("SourceADOConnectionEdit=" + connection));
}

TEST_F(Transfer, TheWizardNamesWhatItReplacesAndLeavesAttachedFilesAlone)
{
    const QString other =
        Program.OpenNew("create table T0(mine); create view v as select 1; create table stays(mine)", "other.db");
    QString script = "create table fresh(a); create view V as select 2;";
    for (int number = 0; number < 10; ++number)
        script += Format("create table t%d(a);", number);
    Program.OpenNew(script);
    const QString attached = Program.Folder().Path("attached.db");
    RunShell(attached, "create table stays(theirs)");
    Program.RunSQL(Format("attach %s as more", QuotedStr(attached)));
    const auto shownNote = [](TWalk& walk) {
        walk.GoTo(ReadyToStart);
        const auto* note = walk.Form.findChild<QLabel*>("ReplacedNote");
        return note->isVisible() ? note->text() : QString();
    };
    Walk([&](TWalk& walk) {
        EXPECT_EQ(shownNote(walk), "These will be replaced in other, with all that they hold: t0, V");
    });
    EXPECT_EQ(RunShell(other, "select name from pragma_table_info('stays') union select count(*) from sqlite_master"),
              (QStringList{"13", "mine"}));
    Walk([&](TWalk& walk) {
        EXPECT_TRUE(shownNote(walk).endsWith(": fresh, t0, t1, t2, t3, t4, t5, t6 and 4 more")) << shownNote(walk);
    });
    Walk([&](TWalk& walk) {
        walk.Choose("ImportRadioButton");
        EXPECT_TRUE(shownNote(walk).startsWith("These will be replaced in test,")) << shownNote(walk);
    });
}

TEST_F(Transfer, TheWizardRefusesADatabaseThatIsNotOpenAndAScriptOverOneThatIs)
{
    const QString current = Program.OpenNew("create table t(a)");
    const THandledFailures failures;
    EXPECT_THAT(Walk([](TWalk& walk) {
                    walk.GoTo(TargetDatabase);
                    PressButton(walk.Form, "Next");
                    EXPECT_EQ(walk.Form.GetPage(), TargetDatabase);
                    walk.Form.findChild<QComboBox*>("TargetSQLiteDatabaseComboBox")->setEditText("typo");
                }).toStdString(),
                HasSubstr("Data transfer error: The database typo is not open."));
    const auto exportTo = [](const QString& fileName) {
        return [fileName](TWalk& walk) {
            walk.Choose("TargetSQLScriptRadioButton");
            walk.Enter("TargetSQLScriptFileNameEdit", fileName);
        };
    };
    Walk(exportTo(current), "Yes");
    Walk(exportTo(current + "-journal"));
    EXPECT_EQ(failures.Messages().filter("would replace the open database").size(), 2);
    EXPECT_EQ(RunShell(current, "select name from sqlite_master"), QStringList{"t"});
}

TEST_F(Transfer, TheWizardAsksBeforeATypedNameReplacesAFile)
{
    Program.OpenNew("create table t(a)");
    const QString script = Program.Folder().Write("kept.sql", "former");
    const auto declineThenAgree = [&](TWalk& walk) {
        walk.Choose("TargetSQLScriptRadioButton");
        walk.Enter("TargetSQLScriptFileNameEdit", script);
        walk.GoTo(TargetScriptFileName);
        PressButton(walk.Form, "Next");
        EXPECT_EQ(walk.Form.GetPage(), TargetScriptFileName);
        walk.GoTo(TargetScriptEncoding);
        PressButton(walk.Form, "Back");
    };
    Walk(declineThenAgree, "No", "Yes");
    EXPECT_TRUE(ReadFileBytes(script).contains("CREATE TABLE"));
}

TEST_F(Transfer, TheWizardRefusesADataSourceThatIsAnOpenDatabase)
{
    const QString current = Program.OpenNew("create table t(a); insert into t values (1)");
    const QString source = Program.Folder().Write("source.dsn", "[ODBC]\nDriver=SQLite3\nDatabase=" + current.toUtf8());
    const THandledFailures failures;
    for (const QString& connection : {"Driver=SQLite3;Database=" + current, "FILEDSN=" + source}) {
        const TDialogDriver user({[&](QDialog& dialog) {
            TWalk walk{*CheckedCast<TDataTransferWizardForm>(&dialog)};
            walk.Choose("ImportRadioButton");
            walk.Choose("SourceADODataSourceRadioButton");
            walk.Enter("SourceADOConnectionEdit", connection);
            walk.GoTo(Objects);
            PressButton(dialog, "Next");
            EXPECT_EQ(walk.Form.GetPage(), Objects);
            PressButton(dialog, "Cancel");
        }});
        Program.Trigger("acDataTransferWizard");
    }
    EXPECT_EQ(failures.Messages().filter("is open in this program").size(), 2) << failures.Messages().join(u'\n');
}

TEST_F(Transfer, ClosingTheWizardDuringATransferCancelsItAndTheWindowStays)
{
    const QString other = Program.OpenNew("create table kept(a)", "other.db");
    Program.OpenNew("create table t(a); insert into t values (1)");
    const QString log = Walk([](TWalk& walk) {
        walk.GoTo(ReadyToStart);
        QTimer::singleShot(0, &walk.Form, [&form = walk.Form] { form.windowHandle()->close(); });
        walk.GoTo(InProgress);
        EXPECT_TRUE(walk.Form.isVisible());
    });
    EXPECT_TRUE(log.endsWith("Data transfer aborted")) << log;
    EXPECT_EQ(RunShell(other, "select name from sqlite_master"), QStringList{"kept"});
}

TEST_F(Transfer, ADroppedTableIsCopiedButReplacesNothing)
{
    const QString other = Program.OpenNew("create table taken(mine)", "other.db");
    Program.OpenNew("create table t(a); insert into t(rowid, a) values (7, 1); create table taken(a)");
    TObjectTree& tree = Program.Tree();
    const auto isAccepted = [&](const QString& name, const QTreeWidgetItem* node) {
        const auto objects = TDraggedObjects::Of({Program.Main().GetCurrentMetadata()->FindTable(name)});
        const QPoint place = tree.visualItemRect(node).center();
        QDragEnterEvent enter(place, Qt::CopyAction, objects.get(), Qt::LeftButton, {});
        QDropEvent drop(place, Qt::CopyAction, objects.get(), Qt::LeftButton, {});
        QCoreApplication::sendEvent(tree.viewport(), &enter);
        QCoreApplication::sendEvent(tree.viewport(), &drop);
        return drop.isAccepted();
    };
    const THandledFailures failures;
    const TDialogDriver user({Pressing("Yes"), Pressing("Yes")});
    EXPECT_FALSE(isAccepted("t", tree.topLevelItem(1)));
    EXPECT_TRUE(isAccepted("t", tree.topLevelItem(0)));
    EXPECT_TRUE(isAccepted("taken", tree.topLevelItem(0)->child(0)));
    EXPECT_TRUE(WaitUntil([&] { return failures.Messages().size() == 1; }));
    EXPECT_EQ(RunShell(other, "select rowid, a from t; select name from pragma_table_info('taken')"),
              (QStringList{"7|1", "mine"}));
}

TEST_F(Transfer, PastedRowsFollowTheChosenMapping)
{
    const QString file = Program.OpenNew("create table t(id, name, created)");
    ShowRowsOf("t");
    QGuiApplication::clipboard()->setText("ID\tName\tExtra\n1\tAda\tx\n");
    const TDialogDriver user({Pressing("Cancel"), [](QDialog& dialog) {
                                  TDataSet& rows = *dialog.findChild<TZentMappingsGrid*>()->GetDataSet();
                                  EXPECT_TRUE(rows.Locate("DestinationField", "id"));
                                  EXPECT_EQ(rows.FieldByName("SourceField").GetAsString(), "ID");
                                  rows.Last();
                                  rows.Edit();
                                  rows.FieldByName("SourceField").SetAsString("Name");
                                  PressButton(dialog, "OK");
                              }});
    Program.Trigger("acPasteRecords");
    EXPECT_EQ(RunShell(file, "select * from t"), QStringList());
    Program.Trigger("acPasteRecords");
    EXPECT_EQ(RunShell(file, "select * from t"), QStringList{"1|Ada|Ada"});
}

TEST_F(Transfer, ColumnsWithoutAHeadingAreOfferedByNumberAndFirstValue)
{
    const QString file = Program.OpenNew("create table t(knitter integer, day date, pieces integer)");
    ShowRowsOf("t");
    const QString row = "%1\t2026-12-21\tHue\t1\t\t\"two\nlines\"\thue\t8\t9\t10\n";
    QGuiApplication::clipboard()->setText(row.arg(1) + row.arg(14));
    const auto choose = [](QDialog& dialog) {
        auto& grid = *dialog.findChild<TZentMappingsGrid*>();
        EXPECT_EQ(grid.PickList, (QStringList{"", "01: 1", "02: 2026-12-21", "03: Hue", "04: 1", "05:", "06: two lines",
                                              "07: hue", "08: 8", "09: 9", "10: 10"}));
        TDataSet& rows = *grid.GetDataSet();
        for (const auto& [name, source] : {std::pair("knitter", 1), {"day", 2}, {"pieces", 4}}) {
            EXPECT_TRUE(rows.Locate("DestinationField", name));
            rows.Edit();
            rows.FieldByName("SourceField").SetAsString(grid.PickList.value(source));
        }
        PressButton(dialog, "OK");
    };
    const TDialogDriver user({choose});
    Program.Trigger("acPasteRecords");
    EXPECT_EQ(RunShell(file, "select * from t"), (QStringList{"1|2026-12-21|1", "14|2026-12-21|1"}));
}

TEST_F(Transfer, ACopiedRecordGetsANewNumberOnlyWhereItsOwnIsTaken)
{
    const QString file = Program.OpenNew(
        "create table firms(ID integer primary key, name); insert into firms values (7, 'Ada'), (9, 'Bo')");
    ShowRowsOf("firms").CopySelection();
    const TDialogDriver user({Pressing("OK"), Pressing("OK")});
    Program.Trigger("acPasteRecords");
    EXPECT_EQ(RunShell(file, "select * from firms"), (QStringList{"7|Ada", "9|Bo", "10|Ada"}));
    RunShell(file, "delete from firms where ID = 7");
    Program.Trigger("acPasteRecords");
    EXPECT_EQ(RunShell(file, "select * from firms"), (QStringList{"7|Ada", "9|Bo", "10|Ada"}));
}

TEST_F(Transfer, SetCellsChangesAllSelectedRowsOrNone)
{
    const QString file = Program.OpenNew("create table t(a integer check (a is not null or b < 3), b);"
                                         "insert into t values ('text', 1), (2, 2), (3, 3)");
    TZentDBGrid& grid = ShowRowsOf("t");
    GoToColumn(grid, "a");
    grid.SelectRows({0, 1, 2});
    const THandledFailures failures;
    Program.Trigger("acSetCellsToNull");
    EXPECT_EQ(failures.Messages().filter("CHECK constraint failed").size(), 1);
    grid.GetDataSet()->First();
    EXPECT_EQ(grid.GetDataSet()->FieldByName("a").GetDisplayText(), "text");

    grid.SelectRows({0, 1});
    Program.Trigger("acSetCellsToNull");
    EXPECT_EQ(RunShell(file, "select quote(a) from t"), (QStringList{"NULL", "NULL", "3"}));
}

TEST_F(Transfer, SetCellsLeavesRowsAloneThatNobodyHasSeen)
{
    const QString file = Program.OpenNew("create table t(a, b); insert into t values ('old1', 1), ('old2', 2)");
    TZentDBGrid& grid = ShowRowsOf("t");
    GoToColumn(grid, "a");
    const auto typing = [&](const char* change) {
        return [&grid, file, change](QDialog& dialog) {
            RunShell(file, change);
            grid.GetDataSet()->Refresh();
            dialog.findChild<TCustomSynEdit*>()->SetSelText("typed");
            PressButton(dialog, "OK");
        };
    };
    const TDialogDriver user({typing("delete from t where rowid = 2; insert into t values ('new', 2)"),
                              typing("update t set b = 'theirs'")});
    const THandledFailures failures;
    for (const QList<int>& rows : {QList{0, 1}, QList{1}}) {
        grid.SelectRows(rows);
        Program.Trigger("acSetCellsToValue");
    }
    ASSERT_EQ(failures.Messages().size(), 1);
    EXPECT_TRUE(failures.Messages().front().startsWith("The record has been changed meanwhile"));
    EXPECT_EQ(RunShell(file, "select a, b from t"), (QStringList{"old1|theirs", "typed|theirs"}));
}

TEST_F(Transfer, RandomRowsFillEveryKindOfColumn)
{
    const QString file = Program.OpenNew("create table \"order\"(n integer, s varchar(7), huge varchar(1000000000), "
                                         "f float, b boolean, d date, x blob, g guid, m text)");
    TZentDBGrid& grid = ShowRowsOf("order");
    const TDialogDriver user({[](QDialog& dialog) {
        for (const char* count : {"0", "many", "250"}) {
            dialog.findChild<QLineEdit*>()->setText(count);
            PressButton(dialog, "Start");
        }
        PressButton(dialog, "Close");
    }});
    Program.Trigger("acGenerateRandomData");
    EXPECT_EQ(
        RunShell(file,
                 "select count(*), count(distinct g), typeof(n), length(s), length(huge) <= 10000, max(f) < 10000, "
                 "max(b), date(d) = d, length(x), length(m) from \"order\""),
        QStringList{"250|250|integer|7|1|1|1|1|10000|100"});
    EXPECT_FALSE(grid.GetDataSet()->IsEmpty());
}

TEST(FieldMapping, ARowIDHasNoSourceAtFirstUnlessItIsAColumn)
{
    for (const QStringList& columns : {QStringList{"x"}, {"id", "x"}, {"rowid", "x"}}) {
        TTestDatabase db(Format("create table t(%s)", columns.join(" integer primary key, ")));
        TDLTable rows;
        rows.SetDatabase(db.Get());
        rows.SetTableName("t");
        rows.SetShowRowID(true);
        rows.Open();
        QStringList source, dest;
        TfrmFieldMapping(rows, rows, {}).CollectResult(source, dest);
        EXPECT_EQ(source, columns);
        EXPECT_EQ(dest, columns);
    }
}

TEST(FieldMapping, FieldsPairByOrderWhereNoNameMatches)
{
    TTestDatabase db("create table t(name, id integer primary key, price, twice as (price * 2))");
    TDLTable rows;
    rows.SetDatabase(db.Get());
    rows.SetTableName("t");
    rows.SetShowRowID(true);
    rows.Open();
    const std::tuple<QStringList, QString, QString> cases[] = {
        {{"1"}, "name=1", ""},
        {{"1", "2"}, "name=1 price=2", ""},
        {{"1", "2", "3"}, "name=1 id=2 price=3", ""},
        {{"1", "2", "3", "4"}, "name=1 price=2", "No field was found for: 3, 4\n"},
        {{"1", "Name"}, "name=Name", "No field was found for: 1\n"}};
    for (const auto& [names, expected, left] : cases) {
        TDLMemDataSet pasted;
        for (const QString& name : names)
            pasted.GetFieldDefs().Add(name, ftWideMemo);
        pasted.Open();
        QStringList source, dest, pairs;
        TfrmFieldMapping form(pasted, rows, "Choose.");
        form.CollectResult(source, dest);
        for (qsizetype index = 0; index < dest.size(); ++index)
            pairs.append(dest[index] + '=' + source[index]);
        EXPECT_EQ(pairs.join(u' '), expected);
        EXPECT_EQ(form.findChild<TZentLabel*>()->text(), left + "Choose.");
    }
}

TEST(RandomRows, EndsInTimeAndSaysWhenItsRowsAreGone)
{
    TTestDatabase db(
        "pragma foreign_keys = on; create table never(a integer check (a < 0)); create table free(a integer);"
        "create table twice(a boolean unique on conflict rollback); create table parent(id integer primary key);"
        "create table child(p integer references parent deferrable initially deferred)");
    const auto insert = [&](const QString& table) {
        return InsertRandomRows(*db.Get(), table, 1000, [](qint64 inserted) { return inserted < 250; }).Count;
    };
    EXPECT_EQ(insert("never"), 0);
    EXPECT_EQ(insert("free"), 300);
    for (const auto& [table, cause] : {std::pair("twice", "UNIQUE"), {"child", "FOREIGN KEY"}}) {
        EXPECT_THAT(RaisedMessage([&, table = table] { insert(table); }).toStdString(),
                    HasSubstr(std::string("have been rolled back: ") + cause));
        EXPECT_FALSE(db->GetInTransaction());
    }
    EXPECT_EQ(db.Shell("select count(*) from free; select * from twice; select * from child"), QStringList{"300"});
}

} // namespace
