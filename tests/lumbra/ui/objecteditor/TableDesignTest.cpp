// The list editor, on a table of a real file and bound to its designer as the design tab is.

#include "tests/lumbra/ui/objecteditor/Samples.h"

#include "lumbra/binding/ActionBinding.h"
#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/schema/Startup.h"
#include "lumbra/schema/items/SQLiteObjects.h"
#include "lumbra/schema/model/MetadataList.h"
#include "lumbra/schema/viewmodels/DesignViewModel.h"
#include "lumbra/sqlite/Startup.h"
#include "lumbra/ui/grid/clipboard/Clipboard.h"
#include "lumbra/ui/objecteditor/ObjectDataSet.h"
#include "lumbra/ui/objecteditor/layout/VclHelper.h"
#include "lumbra/ui/objecteditor/lists/ItemClipboard.h"
#include "lumbra/ui/objecteditor/lists/ListGrid.h"
#include "lumbra/ui/settings/Settings.h"
#include "tests/support/sqlite/TestDatabase.h"

#include <QClipboard>
#include <QComboBox>
#include <QGuiApplication>
#include <QLineEdit>
#include <QTest>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

void ColumnsOfOwningTable(QObject*, QObject* source, TStringList& items)
{
    while (source && !qobject_cast<TSQLiteTableInfo*>(source))
        source = static_cast<TCloneableItem*>(source)->GetOwner();
    items.SetLines(source ? static_cast<TSQLiteTableInfo*>(source)->GetFieldNames() : QStringList());
}

void Describe(TObjectViewModel& model)
{
    const QString list = "Sortable=True,AllowCopyPaste=True,AlignToClient=True,ColumnVisible=False";
    const QString script = "MultiLine=True,Syntax=SQL";
    const auto addChoice = [&](const QString& name) -> TPickListProperty& {
        auto& choice = model.Add<TPickListProperty>(name);
        choice.EditorType = plDropDownList;
        return choice;
    };

    const TClass described = model.SourceClassType();
    if (described == TClass::Of<TSQLiteTableInfo>()) {
        model.ShowOkButton = model.ShowList = false;
        for (const char* name : {"Fields", "Indexes", "Triggers"})
            model.Add(name, list, {{"Page", name}});
        model.Add<TStringProperty>("ChangeScript", script + ",Page=Script,ReadOnly=True");
    } else if (described == TClass::Of<TSQLiteFieldInfo>()) {
        model.Add("FieldName");
        model.Add("PKDisplay", "ShowInEditor=False,ReadOnly=True");
        model.Add("NotNull");
        addChoice("CollateValue").Items = {"", "BINARY", "NOCASE"};
    } else if (described == TClass::Of<TSQLiteIndexInfo>()) {
        model.Add("IndexName");
        model.Add("IndexFields", list);
    } else if (described == TClass::Of<TSQLiteIndexFieldInfo>()) {
        addChoice("FieldName").OnGetItems = ColumnsOfOwningTable;
    } else {
        model.Add("TriggerName");
        model.Add<TStringProperty>("TriggerBody", script);
    }
}

TZentListGrid& GridOf(const QWidget& view, const QString& name)
{
    auto& grid = RowControl<TZentListGrid>(view, name);
    ProcessEvents();
    return grid;
}

/// Selects the rows and presses a button beside the grid.
void Press(TZentListGrid& grid, const QString& caption, const QList<int>& rows = {})
{
    if (!rows.isEmpty())
        grid.SelectRows(rows);
    ProcessEvents();
    PressButton(*grid.parentWidget(), caption);
    ProcessEvents();
}

void GoToCell(TZentListGrid& grid, int row, const QString& field)
{
    grid.SelectRows({row});
    for (const TGridColumn& column : grid.GetColumns()) {
        if (column.Field->GetFieldName() == field)
            grid.GetView().SetCurrentColumn(column.Index);
    }
    grid.setFocus();
}

TDialogDriver::TStep Naming(const QString& name, const QString& button)
{
    return [=](QDialog& form) {
        TypeInto(*form.focusWidget(), name);
        PressButton(form, button);
    };
}

class TableDesign : public TObjectEditorTest {
protected:
    TableDesign()
    {
        StartSQLite(Startup);
        StartSchema(Startup);
        SystemDriver();
        RunShell(File, "create table t(id integer primary key, name text collate nocase, age, note);"
                       "insert into t values (1, 'Ann', 30, 'first');"
                       "create index by_name on t(name); create index by_sum on t(age + 1);");
        Databases.OpenDatabase(File, "shop");
        Databases.GetCurrentMetadata()->GetDatabase()->Execute(
            "create trigger logged after insert on t begin\r\nselect 1;\nselect 2;\rend");
        Databases.GetCurrentMetadata()->Refresh();
        Databases.SelectItem("shop", "t");

        Helper = static_cast<TVclHelper*>(ObjectEditorClass().MakeObjectView(TClass::Of<TSQLiteTableInfo>(), &Panel,
                                                                             std::make_shared<TTestContext>(Describe)));
        Helper->CustomApplyChanges = true;
        PropertyBinding().Add(Helper, "Buffer", &Designer, "Target", "OnBufferChange");
        PropertyBinding().Add(&Databases, "CurrentObject", &Designer, "CurrentObject");
        PropertyBinding().Add(&Designer, "Source", Helper, "Source");
        ActionBinding().Add(Helper, "BeforeApplyChanges", &Databases, "EditorBeforeApplyChanges");
        ActionBinding().Add(Helper, "OnApplyChanges", &Designer, "EditorApply");
        ActionBinding().Add(Helper, "AfterApplyChanges", &Databases, "EditorAfterApplyChanges");
        ShowActive(Panel);
    }

    ~TableDesign() override { delete Helper; }

    TZentListGrid& Page(const QString& name) const
    {
        Helper->SetTabIndex(Helper->Pages().IndexOf(name));
        return GridOf(Panel, name);
    }

    TSQLiteTableInfo& Design() const { return *static_cast<TSQLiteTableInfo*>(Helper->GetBuffer()); }

    TTempFolder Folder;
    QString File = Folder.Path("shop.db");
    TLumbraSettings Settings;
    TMetadataList Databases{Settings};
    TLumbraTableDesignViewModel Designer;
    TVclHelper* Helper = nullptr;
};

} // namespace

TEST_F(TableDesign, LookingAtEverythingLeavesNothingToApply)
{
    const auto look = [](QDialog& form) {
        for (QComboBox* box : form.findChildren<QComboBox*>()) {
            box->showPopup();
            box->hidePopup();
        }
        EXPECT_FALSE(CanPress(form, "OK"));
        PressButton(form, "Cancel");
    };
    for (const char* page : {"Fields", "Indexes", "Triggers"}) {
        for (int row = 0; row < Page(page).GetDataSet()->GetRecordCount(); ++row) {
            const TDialogDriver user({look});
            Press(Page(page), "Modify", {row});
        }
        const TDialogDriver user({Naming("given up", "Cancel")});
        Press(Page(page), "Add");
    }

    GoToCell(Page("Fields"), 1, "CollateValue");
    PressKey(Panel, Qt::Key_Down, Qt::AltModifier);
    auto* list = Page("Fields").findChild<QComboBox*>();
    ASSERT_NE(list, nullptr);
    EXPECT_EQ(list->currentIndex(), 2);
    QTest::keyClick(list->view(), Qt::Key_Return);
    Helper->SetTabIndex(3);
    ProcessEvents();
    EXPECT_FALSE(CanPress(Panel, "Apply"));
}

TEST_F(TableDesign, ColumnsAreAddedRenamedMovedCopiedAndDeleted)
{
    TZentListGrid& columns = Page("Fields");
    const TDialogDriver user({Naming("city", "OK"), Naming("years", "OK"), Pressing("No"), Pressing("Yes")});
    Press(columns, "Insert", {1});
    GoToCell(columns, 3, "FieldName");
    PressKey(Panel, Qt::Key_Return);
    Press(columns, "Move Up", {2, 3});
    EXPECT_THAT(columns.GetSelectedRows(), ElementsAre(1, 2));
    Press(columns, "Delete", {0});
    Press(columns, "Delete", {4});
    Press(columns, "Copy", {0});
    Press(columns, "Paste");
    EXPECT_FALSE(Design().SQLiteFields().last()->GetPKDisplay());
    EXPECT_FALSE(CanPress(Panel, "Move Down"));
    GoToCell(columns, 4, "FieldName");
    QTest::keyClicks(Panel.focusWidget(), "n");
    QTest::keyClicks(Panel.focusWidget(), "umber");
    PressButton(Panel, "Apply");

    EXPECT_THAT(RunShell(File, ".headers on\nselect * from t;"),
                ElementsAre("id|name|years|city|number", "1|Ann|30||"));
    EXPECT_THAT(RunShell(File, "select count(*) from t where name = 'ANN'; select count(*) from sqlite_master;"),
                ElementsAre("1", "4"));
    ASSERT_TRUE(WaitUntil([&] { return Helper->GetSource() && !CanPress(Panel, "Apply"); }));
    EXPECT_EQ(Design().GetFields()->Count(), 5);
}

TEST_F(TableDesign, IndexesAreCopiedWithTheirColumnsAndEditedInNestedLists)
{
    TZentListGrid& indexes = Page("Indexes");
    const auto nameTheExpression = [](QDialog& form) {
        TZentListGrid& entries = GridOf(form, "IndexFields");
        GoToCell(entries, 0, "FieldName");
        // The choices are those of the table also while the row is being edited.
        entries.GetDataSet()->Edit();
        PressKey(form, Qt::Key_Down, Qt::AltModifier);
        auto* list = entries.findChild<QComboBox*>();
        ASSERT_GE(list->findText("note"), 0);
        list->view()->setCurrentIndex(list->model()->index(list->findText("note"), 0));
        QTest::keyClick(list->view(), Qt::Key_Return);
        PressButton(form, "OK");
    };
    const TDialogDriver user({Naming("copied", "OK"), nameTheExpression, Pressing("Yes")});
    Press(indexes, "Copy", {0});
    Press(indexes, "Paste");
    Press(indexes, "Modify");
    Press(indexes, "Modify", {1});
    Press(indexes, "Delete", {0});
    PressButton(Panel, "Apply");

    EXPECT_THAT(RunShell(File, "select i.name, c.name from pragma_index_list('t') i, pragma_index_info(i.name) c"
                               " order by 1"),
                ElementsAre("by_sum|note", "copied|name"));
}

TEST_F(TableDesign, AFailedApplyKeepsTheEditsAndEscInACellOnlyLeavesItAndThenAsks)
{
    const THandledFailures failures;
    TZentListGrid& columns = Page("Fields");
    GoToCell(columns, 3, "FieldName");
    QTest::keyClicks(Panel.focusWidget(), "A");
    QTest::keyClicks(Panel.focusWidget(), "GE");
    PressButton(Panel, "Apply");
    EXPECT_THAT(failures.Messages(), testing::SizeIs(1));

    GoToCell(columns, 0, "FieldName");
    QTest::keyClicks(Panel.focusWidget(), "x");
    PressKey(Panel, Qt::Key_Escape);
    PressKey(Panel, Qt::Key_Escape);
    const TDialogDriver user({Pressing(Qt::Key_Return), Pressing("Yes")});
    PressKey(Panel, Qt::Key_Escape);
    EXPECT_THAT(Design().GetFieldNames(), ElementsAre("id", "name", "age", "AGE"));
    PressKey(Panel, Qt::Key_Escape);
    EXPECT_THAT(Design().GetFieldNames(), ElementsAre("id", "name", "age", "note"));
}

TEST_F(TableDesign, TheTableMayEndUnderTheDialogsOfItsItems)
{
    const TDialogDriver user({[](QDialog& form) { Press(GridOf(form, "IndexFields"), "Add"); },
                              [&](QDialog&) { Databases.CloseAllDatabases(); }});
    Press(Page("Indexes"), "Add");
    EXPECT_EQ(Helper->GetSource(), nullptr);
    EXPECT_EQ(Design().GetIndexes()->Count(), 0);
}

TEST_F(TableDesign, ForeignOrDamagedClipboardDataAddsNoItem)
{
    const THandledFailures failures;
    Press(Page("Fields"), "Copy");
    TZentListGrid& indexes = Page("Indexes");
    EXPECT_FALSE(CanPress(Panel, "Paste"));
    indexes.setFocus();
    PressKey(Panel, Qt::Key_V, Qt::ControlModifier);
    EXPECT_THAT(failures.Messages(), IsEmpty());

    Press(indexes, "Copy", {0, 1});
    const QString format = ItemClipboardFormat(*static_cast<TDLObjectDataSet*>(indexes.GetDataSet()));
    const QByteArray good = GetClipboardBytes(format).value();
    const QByteArray damaged[] = {good.chopped(5), "{}", good.chopped(1) + ",7]",
                                  QByteArray(good).replace("TSQLiteIndexFieldInfo", "TFont")};
    for (const QByteArray& bytes : damaged) {
        SetClipboardBytes(format, bytes);
        Press(indexes, "Paste");
    }
    EXPECT_EQ(failures.Messages().size(), std::ssize(damaged));
    EXPECT_FALSE(CanPress(Panel, "Apply"));
}

using ObjectList = TObjectEditorTest;

TEST_F(ObjectList, AValueThatTheItemRefusesIsReportedAndItsRowRestored)
{
    TZentObjectList<TPerson> people;
    people.Add(std::make_unique<TPerson>("locked"));
    TDLObjectDataSet dataSet;
    dataSet.SetItems(&people);
    dataSet.Open();
    TDataSource source;
    source.SetDataSet(&dataSet);
    TZentListGrid grid(nullptr);
    grid.SetDataSource(&source);
    ShowActive(grid);

    const THandledFailures failures;
    GoToCell(grid, 0, "Active");
    PressKey(grid, Qt::Key_Space);
    EXPECT_THAT(failures.Messages(), ElementsAre("Locked"));
    EXPECT_FALSE(dataSet.IsEditing());
    EXPECT_FALSE(dataSet.FieldByName("Active").GetAsBoolean());
}
