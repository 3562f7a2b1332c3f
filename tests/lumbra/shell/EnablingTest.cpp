#include "lumbra/shell/databases/DatabaseOpener.h"
#include "lumbra/ui/editor/SynMemo.h"
#include "tests/lumbra/shell/ShellFixture.h"

#include <QMenu>
#include <QTest>
#include <QTreeView>

using testing::IsEmpty;
using testing::UnorderedElementsAreArray;

namespace {

class Enabling : public TShellFixture {
protected:
    Enabling() { Start(); }

    QStringList Enabled()
    {
        ProcessEvents();
        QStringList names;
        for (const TZentAction* action : *Main->GetActions()) {
            if (action->GetEnabled())
                names.append(action->GetName().mid(2));
        }
        return names;
    }

    /// The commands that the step enables, with "+", and those that it disables, with "-".
    void ExpectChanges(const std::function<void()>& step, const QString& expected)
    {
        const QStringList before = Enabled();
        step();
        const QStringList after = Enabled();
        QStringList changes;
        for (const QString& name : after + before) {
            if (before.contains(name) != after.contains(name))
                changes.append((after.contains(name) ? "+" : "-") + name);
        }
        EXPECT_THAT(changes, UnorderedElementsAreArray(expected.split(u' ', Qt::SkipEmptyParts)));
    }

    /// As the tree does it; the last one becomes the current object.
    void Select(const QList<QObject*>& objects)
    {
        Main->SetSelection(&Selection);
        Selection.Clear();
        for (QObject* object : objects)
            Selection.Add(object);
        Databases().SetCurrentItem(objects.last());
    }

    QObject* Object(const QString& name, const QString& alias = "shop")
    {
        return Databases().FindAlias(alias)->FindObject(name);
    }

    void OpenShop()
    {
        Open(MakeFile("shop.db", "create table t(a); insert into t values (1), (2); create table \"R&D\"(b blob);"
                                 "create view v as select 1; create virtual table f using fts5(a)"));
    }

    TZentObjectListBase Selection{TOwnership::RefersOnly};
};

} // namespace

TEST_F(Enabling, EveryMenuItemNamesAnActionAndOnlyAnsweredOnesAreVisible)
{
    for (const TPropertyInfo& property : ClassOf(Main.get()).Properties()) {
        if (property.ObjectClass() != TClass::Of<TZentMenu>())
            continue;
        for (const TZentMenuItem* item : *CheckedCast<TZentMenu>(property.GetObject(Main.get()))) {
            if (!item->GetIsSeparator() && !item->GetIsSubItem()) {
                EXPECT_NE(Main->GetActions()->GetItemByName(item->GetActionName()), nullptr) << item->GetName();
            }
        }
    }
    for (const char* name : {"acViewDDLTab", "acRecordEditor", "acSendFeedback", "acVacuum"})
        EXPECT_FALSE(Action(name).GetVisible()) << name;
    Action("acVacuum").SetOnExecute([](QObject*) {});
    EXPECT_TRUE(Action("acVacuum").GetVisible());
}

TEST_F(Enabling, DatabaseCommandsFollowTheConnection)
{
    ExpectChanges([&] { OpenShop(); },
                  "+FileClose +FileCloseAll +FileRenameAlias +FileAttach +NewTable +NewView +NewVirtualTable "
                  "+Savepoint +IntegrityCheck +Vacuum +ReindexAllTables +DatabaseRefresh +BeginTransaction "
                  "+DataTransferWizard");
    ExpectChanges([&] { Database().Execute("attach ':memory:' as side"); }, "+FileDetach");
    ExpectChanges([&] { Database().Execute("begin"); }, "-BeginTransaction +Commit +Rollback");
    ExpectChanges([&] { Database().Execute("savepoint s"); }, "+ReleaseSavepoint +RollbackToSavepoint");
    ExpectChanges([&] { Tab().SetSelectedSQL(" \n"); }, "");
    ExpectChanges([&] { Tab().SetSelectedSQL("insert or rollback into t(rowid) values (1)"); },
                  "+FormatSQL +ExecuteSQL +ExecuteCurrentSQLStatement");
    ExpectChanges([&] { Tab().SetCurrentSQLLine("select 1"); }, "+ExecuteCurrentSQLLine");
    ExpectChanges([&] { EXPECT_THROW(Execute("acExecuteSQL"), ESQLiteException); },
                  "+BeginTransaction -Commit -Rollback -ReleaseSavepoint -RollbackToSavepoint");
}

TEST_F(Enabling, ObjectCommandsFollowSelectionAndFocus)
{
    Open(MakeFile("other.db"));
    OpenShop();
    QTreeView tree;
    TZentSynMemo editor;
    ExpectChanges([&] { Select({Object("v")}); }, "+DeleteItem_Menu +CopyItem");
    ExpectChanges([&] { Select({Object("f")}); }, "+RenameTable +EmptyTable");
    ExpectChanges([&] { Select({Object("t")}); }, "+ReindexTable");
    ExpectChanges([&] { Main->SetActiveControl(&tree); }, "+DeleteItem");
    ExpectChanges([&] { Selection.Add(Object("t", "other")); },
                  "-ReindexTable -EmptyTable -DeleteItem -DeleteItem_Menu -CopyItem");
    Select({Object("t")});
    ExpectChanges([&] { Main->SetActiveControl(&editor); },
                  "-DeleteItem -CopyItem +CutText +CopyText +PasteText +SelectAllText +DeleteText +Find +Replace");
    ExpectChanges(
        [&] {
            editor.SetReadOnly(true);
            Main->RequestEnableActions();
        },
        "-Replace");
}

TEST_F(Enabling, ASecondClickOnAMenuThatTheFirstHasClosedRunsNothing)
{
    int runs = 0;
    QMenu menu;
    QAction* entry = menu.addAction("Close Database", [&] { ++runs; });
    // Newer releases of Qt obey no click in a menu before they know where the mouse was.
    QWidget window;
    window.show();
    QTest::mouseMove(&window, {300, 300});
    menu.popup({});
    for (int click = 0; click < 2; ++click)
        QTest::mouseClick(&menu, Qt::LeftButton, {}, menu.actionGeometry(entry).center());
    EXPECT_EQ(runs, 1);
}

TEST_F(Enabling, CaptionsNameWhatIsSelected)
{
    OpenShop();
    const std::pair<QList<QObject*>, QString> cases[] = {
        {{Object("[R&D]")}, "Rename Table [R&&D]|Empty Table [R&&D]|Delete Table [R&&D]"},
        {{Object("v")}, "Rename Table|Empty Table|Delete View v"},
        {{Object("[R&D]"), Object("t")}, "Rename Table t|Empty Selected Tables|Delete Selected Objects"},
        {{Main->GetCurrentMetadata()}, "Rename Table|Empty Table|Delete"},
    };
    for (const auto& [objects, captions] : cases) {
        Select(objects);
        EXPECT_EQ(Action("acRenameTable").GetCaption() + "|" + Action("acEmptyTable").GetCaption() + "|" +
                      Action("acDeleteItem_Menu").GetCaption(),
                  captions);
    }
}

TEST_F(Enabling, RecordCommandsFollowTheRows)
{
    OpenShop();
    Main->SetCurrentDataSet(&Tab().Rows());
    Tab().SetSelectedSQL("select");
    ExpectChanges([&] { RunSQL("select b from \"R&D\""); }, "+SelectColumns +GenerateRandomData +PasteRecords");
    ExpectChanges([&] { Tab().Rows().Append(); }, "+RecordEditor +TextEditor +HexEditor");
    ExpectChanges([&] { Main->SetCurrentField(&Tab().Rows().FieldByName("b")); }, "+ImageEditor");
    Tab().Rows().FieldByName("b").SetAsBytes("x");
    ExpectChanges([&] { Tab().Rows().Post(); },
                  "+SetCellsToValue +SetCellsToNull +DeleteSelectedRows +CloneRecord +CopyRecords +Find");
    ExpectChanges([&] { Main->SetIsGridEditing(true); }, "-CopyRecords -PasteRecords");
    EXPECT_TRUE(Action("acDeleteSelectedRows").GetShortcut().isEmpty());
    Main->SetIsGridEditing(false);
    EXPECT_EQ(Action("acDeleteSelectedRows").GetShortcut(), QKeySequence(Qt::Key_Delete));
    ExpectChanges([&] { RunSQL("select a + 1 from t"); },
                  "-GenerateRandomData -PasteRecords -ImageEditor -SetCellsToValue -SetCellsToNull "
                  "-DeleteSelectedRows -CloneRecord");
}

TEST_F(Enabling, AnUnappliedDesignLeavesOnlyWhatCannotHarmIt)
{
    OpenShop();
    Select({Object("t")});
    RunSQL("begin; select * from t");
    Main->SetCurrentDataSet(&Tab().Rows());
    TZentSynMemo editor;
    Main->SetActiveControl(&editor);
    Main->SetDesignModified(true);

    const QRegularExpression harmless("^(View|Help|SQLite|.*Text$|.*FontSize$|.*DbProperties$|Find$|Replace$|FileExit|"
                                      "ToggleCell|StopQuery|ToolsOptions|LumbraHome|SendFeedback|CheckForNew)");
    QStringList harmful = Enabled();
    harmful.removeIf([&](const QString& name) { return name.contains(harmless); });
    EXPECT_THAT(harmful, IsEmpty());
    EXPECT_TRUE(Action("acPasteText").GetEnabled());
    EXPECT_EQ(Main->GetQueryStatus(), "Modified - click apply to save changes.");
}

TEST_F(Enabling, HeaderAndStatusBarDescribeDatabaseObjectAndRecord)
{
    const auto shows = [&](const QString& expected) {
        const auto texts = [&] {
            return QStringList{Main->GetDatabaseDescription(), Main->GetFileDescription(), Main->GetItemDescription(),
                               Main->GetRecordNumberStatus()}
                .join(u'|');
        };
        EXPECT_TRUE(WaitUntil([&] { return QRegularExpression(expected).match(texts()).hasMatch(); })) << texts();
    };
    shows(R"(^No database\|\|\|$)");
    Execute("acFileNewMemory");
    shows(R"(^Database: memory\|File: <none>\|\|$)");

    Main->Opener().Open({.File = {MakeFile("big.db", "create table t as select value from generate_series(1, 9000)")},
                         .ReadOnly = true});
    Databases().SelectItem("big", "t");
    Main->SetCurrentDataSet(&Tab().Rows());
    RunSQL("select value + 0 from t");
    shows(R"(^Database: big \(read-only\)\|File: /.*/big.db\|Table: t\|Record 1 of at least \d+$)");
    Tab().Rows().Last();
    shows(R"(\|Record 9000 of 9000$)");
}
