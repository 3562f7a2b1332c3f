// The Design and DDL tabs, worked as a user does; the sqlite3 shell is the witness.

#include "tests/support/program/TestProgram.h"

#include "lumbra/schema/viewmodels/DDLViewModel.h"
#include "lumbra/schema/viewmodels/DataViewModel.h"
#include "lumbra/schema/viewmodels/DesignViewModel.h"
#include "lumbra/ui/objecteditor/ObjectEditor.h"
#include "lumbra/ui/objecteditor/lists/ListGrid.h"
#include "lumbra/views/design/DesignView.h"
#include "lumbra/views/design/EditorContexts.h"
#include "lumbra/views/text/TextViews.h"

#include <QCheckBox>
#include <QComboBox>
#include <QCoreApplication>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTest>
#include <QTimer>
#include <QWindow>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using TValues = QList<std::pair<QString, QString>>;

/// The control of a row. Lists on other pages may have the same name, so the first one counts.
QWidget& Control(const QWidget& view, const QString& name)
{
    auto* control = view.findChild<QWidget*>(name);
    Assert(control != nullptr, "No control for " + name);
    return *control;
}

void Enter(const QWidget& view, const TValues& values)
{
    for (const auto& [name, value] : values) {
        QWidget* control = &Control(view, name);
        if (auto* edit = qobject_cast<QLineEdit*>(control)) {
            edit->setText(value);
        } else if (auto* box = qobject_cast<QComboBox*>(control)) {
            EXPECT_GE(box->findText(value), 0) << qPrintable(name + " does not offer " + value);
            box->setCurrentText(value);
        } else {
            CheckedCast<TZentSynMemo>(control)->SelectAll();
            CheckedCast<TZentSynMemo>(control)->SetSelText(value);
        }
    }
    ProcessEvents();
}

TDialogDriver::TStep Entering(const TValues& values)
{
    return [=](QDialog& form) {
        Enter(form, values);
        PressButton(form, "OK");
    };
}

void PressBeside(const QWidget& view, const QString& row, const QString& caption)
{
    ProcessEvents();
    PressButton(*Control(view, row).parentWidget(), caption);
    ProcessEvents();
}

class DesignTab : public testing::Test {
protected:
    TLumbraDesignViewModel& Tab() const { return *Program.Tabs<TLumbraDesignViewModel>().first(); }

    TLumbraObjectDesignView& Designer() const
    {
        ProcessEvents();
        for (auto* view : Tab().GetViewContainer()->findChildren<TLumbraObjectDesignView*>()) {
            if (view->GetVisible())
                return *view;
        }
        throw Exception("No designer is shown");
    }

    TSQLiteTableInfo& Table() const { return *CheckedCast<TSQLiteTableInfo>(Designer().GetTarget()); }

    void Open(const QString& name) const
    {
        Program.Select(name);
        Program.Trigger("acViewDesignTab");
    }

    void ShowPage(const QString& page) const
    {
        Designer().EditorHelper().SetTabIndex(Designer().EditorHelper().Pages().IndexOf(page));
        ProcessEvents();
    }

    void Add(const QString& page, const QString& list, std::initializer_list<TDialogDriver::TStep> steps) const
    {
        ShowPage(page);
        const TDialogDriver user(steps);
        PressBeside(Designer(), list, "Add");
    }

    void Press(const QString& button) const
    {
        PressButton(Designer(), button);
        ProcessEvents();
    }

    bool IsModified() const
    {
        ProcessEvents();
        return Program.Main().GetDesignModified();
    }

    QStringList Choices(QObject& item, const QString& property) const
    {
        TStringList items;
        const auto viewModel = Designer().EditorHelper().GetContext()->CreateViewModel(ClassOf(&item));
        viewModel->PropertyByName(property)->OnGetItems(nullptr, &item, items);
        return items.Lines();
    }

    TTestProgram Program;
};

/// The prefix of the designed names: in the open file, or in an attached one.
class DesignedObjects : public DesignTab, public testing::WithParamInterface<const char*> {
protected:
    DesignedObjects()
    {
        const QString parent = "create table parent(id integer primary key);";
        File = Program.OpenNew(parent);
        if (Schema.isEmpty())
            return;
        File = Program.Folder().Path("aux.db");
        RunShell(File, parent);
        Program.RunSQL("attach '" + File + "' as aux");
    }

    QStringList Names() const { return RunShell(File, "select name from sqlite_master order by 1"); }

    QString Schema = GetParam();
    QString File;
};

INSTANTIATE_TEST_SUITE_P(Files, DesignedObjects, testing::Values("", "aux."));

} // namespace

TEST_P(DesignedObjects, ATableIsCreatedChangedAndRenamed)
{
    Program.Trigger("acNewTable");
    Enter(Designer(), {{"TableName", Schema + "child"}});
    Add("Columns", "Fields", {Entering({{"FieldName", "id"}, {"SQLType", "INTEGER"}})});
    Add("Columns", "Fields", {Entering({{"FieldName", "owner"}, {"CollateValue", "NOCASE"}})});
    Add("Primary Key", "PrimaryKeyColumns", {Entering({{"FieldName", "id"}})});
    const auto addIndexColumnsAndSwapThem = [](QDialog& form) {
        Enter(form, {{"IndexName", "by_owner"}});
        PressBeside(form, "IndexFields", "Add");
        PressBeside(form, "IndexFields", "Add");
        PressBeside(form, "IndexFields", "Move Up");
        PressButton(form, "OK");
    };
    Add("Indexes", "Indexes",
        {addIndexColumnsAndSwapThem, Entering({{"FieldName", "id"}}), Entering({{"FieldName", "owner"}})});
    Add("Triggers", "Triggers",
        {Entering({{"TriggerName", "logged"}, {"DatabaseEvent", "INSERT"}, {"TriggerBody", "select 1;"}})});
    const auto describeKey = [](QDialog& form) {
        QTest::mouseClick(&Control(form, "ChildKey"), Qt::LeftButton);
        Entering({{"ParentTableName", "parent"}, {"OnDeleteAction", "CASCADE"}})(form);
    };
    const auto chooseSecondColumn = [](QDialog& form) {
        PressKey(form, Qt::Key_Down);
        PressButton(form, "Add->");
        PressButton(form, "OK");
    };
    Add("Foreign Keys", "ForeignKeys", {describeKey, chooseSecondColumn});
    Press("Apply");

    EXPECT_FALSE(IsModified());
    EXPECT_THAT(RunShell(File, "select name, pk from pragma_table_info('child');"
                               "select name from pragma_index_info('by_owner');"
                               "select \"from\", \"table\", on_delete from pragma_foreign_key_list('child')"),
                ElementsAre("id|1", "owner|0", "owner", "id", "owner|parent|CASCADE"));

    Program.RunSQL("insert into " + Schema + "child(id) values (7)");
    Open(Schema + "child");
    Add("Columns", "Fields", {Entering({{"FieldName", "note"}, {"DefaultValue", "5"}})});
    Press("Apply");
    Enter(Designer(), {{"TableName", Schema + "kid"}});
    Press("Apply");

    EXPECT_FALSE(IsModified());
    EXPECT_EQ(Table().GetTableName(), Schema + "kid");
    EXPECT_THAT(Names(), ElementsAre("by_owner", "kid", "logged", "parent"));
    EXPECT_THAT(RunShell(File, "select * from kid"), ElementsAre("7||5"));
}

TEST_P(DesignedObjects, AViewIsCreatedChangedAndRenamed)
{
    Program.Trigger("acNewView");
    Enter(Designer(), {{"ViewName", Schema + "v"}, {"AsClause", "select 1+1"}});
    Press("Apply");
    EXPECT_THAT(RunShell(File, ".headers on\nselect * from v;"), ElementsAre("1+1", "2"));
    Enter(Designer(), {{"AsClause", "select 3"}});
    Press("Apply");
    Enter(Designer(), {{"ViewName", Schema + "w"}});
    Press("Apply");

    EXPECT_FALSE(IsModified());
    EXPECT_THAT(Names(), ElementsAre("parent", "w"));
    EXPECT_THAT(RunShell(File, "select * from w"), ElementsAre("3"));
}

TEST_P(DesignedObjects, AVirtualTableIsCreatedChangedAndRenamed)
{
    Program.Trigger("acNewVirtualTable");
    Enter(Designer(), {{"TableName", Schema + "docs"}, {"ModuleName", "FTS5"}, {"ModuleArguments", "title"}});
    Press("Apply");
    Program.RunSQL("insert into " + Schema + "docs values ('kept')");
    Open(Schema + "docs");
    Enter(Designer(), {{"ModuleArguments", "title\nbody"}});
    Press("Apply");
    Enter(Designer(), {{"TableName", Schema + "texts"}});
    Press("Apply");

    EXPECT_FALSE(IsModified());
    EXPECT_THAT(RunShell(File, "select title, body from texts"), ElementsAre("kept|"));
}

TEST_F(DesignTab, ARefusedDesignStaysInTheEditorWhileItsDDLCanBeLookedAt)
{
    const QString file = Program.OpenNew("create table t(a,b); insert into t values (null, 1);");
    const QStringList before = RunShell(file, ".dump");
    Open("t");
    Table().SQLiteFields().first()->SetNotNull(true);
    const THandledFailures failures;
    Press("Apply");

    ASSERT_EQ(failures.Messages().size(), 1);
    EXPECT_TRUE(failures.Messages().first().contains("NULL"));
    EXPECT_EQ(RunShell(file, ".dump"), before);
    EXPECT_TRUE(IsModified());

    Program.Trigger("acViewDDLTab");
    auto& ddl = Program.ViewOf<TLumbraDDLView>(*Program.Tabs<TLumbraDDLViewModel>().first());
    EXPECT_TRUE(ddl.isVisible());
    EXPECT_TRUE(ddl.GetText().startsWith("CREATE TABLE t(a,b)"));
    ddl.findChild<QCheckBox*>()->click();
    EXPECT_TRUE(ddl.GetText().startsWith("CREATE TABLE [t]("));

    Program.Trigger("acViewDesignTab");
    Press("Cancel");
    EXPECT_FALSE(IsModified());
    ShowPage("Indexes");
    Program.Restart();
    Open("t");
    EXPECT_EQ(Designer().EditorHelper().GetTabIndex(), 3);
    EXPECT_TRUE(Program.Tabs<TLumbraDDLViewModel>().first()->GetShowFormatted());
}

TEST_F(DesignTab, ATypeThatWouldChangeOrNotReadStoredValuesIsAppliedOnlyAfterAQuestion)
{
    const QString file = Program.OpenNew("create table t(phone text); insert into t values ('06704059205'), ('12,5');");
    Open("t");
    Table().SQLiteFields().first()->SetSQLType("NUMBER");
    {
        const TDialogDriver user({Pressing(Qt::Key_Return)});
        Press("Apply");
        EXPECT_TRUE(user.Texts().value(0).contains("phone: 06704059205 → 6704059205"));
        EXPECT_TRUE(user.Texts().value(0).contains("phone: 1, for example 12,5"));
    }
    EXPECT_TRUE(IsModified());
    EXPECT_THAT(RunShell(file, "select phone from t"), ElementsAre("06704059205", "12,5"));

    const TDialogDriver user({Pressing("Yes")});
    Press("Apply");
    EXPECT_FALSE(IsModified());
    EXPECT_THAT(RunShell(file, "select phone from t"), ElementsAre("6704059205", "12,5"));
}

TEST_F(DesignTab, ALongApplyHandlesEventsButNoInput)
{
    const QString file =
        Program.OpenNew("create table t(a); insert into t select value from generate_series(1, 500000)");
    Open("t");
    ShowPage("Columns");
    Table().SQLiteFields().first()->SetNotNull(true);
    TLumbraObjectDesignView& designer = Designer();
    bool hadWaitCursor = false;
    QTimer meanwhile;
    QObject::connect(&meanwhile, &QTimer::timeout, [&] {
        hadWaitCursor = QGuiApplication::overrideCursor() != nullptr;
        Program.Form().windowHandle()->close();
        meanwhile.stop();
    });
    meanwhile.start();
    // A close request that gets through would ask about the design, and wait for an answer.
    const TDialogDriver nobodyIsAsked;
    PressButton(designer, "Apply");
    EXPECT_TRUE(hadWaitCursor);
    EXPECT_TRUE(Program.Form().isVisible());
    EXPECT_FALSE(IsModified());
    EXPECT_THAT(RunShell(file, "select count(*), \"notnull\" from t, pragma_table_info('t')"), ElementsAre("500000|1"));
}

TEST_F(DesignTab, LookingAtForeignDesignsModifiesNone)
{
    Program.OpenNew(
        "create table \"a b\"(id integer primary key desc, Ä text collate nocase default 'x', ä numeric(10,2)"
        " not null on conflict ignore, constraint u unique (Ä), check (ä > 0));"
        "create table c(x references \"a b\" on delete set null, y, primary key (x, y)) without rowid;"
        "create unique index i on c(y + 1 desc) where y > 0;"
        "create trigger g after update of y on c for each row when new.y begin select 1;\r\n\tselect 2; end;"
        "create view v(n) as select  x+1 -- why\n from c;"
        "create virtual table f using fts5(a, b, tokenize = 'porter');");
    Program.Settings().SetShowSystemTables(true);
    // Not even for a moment: the lock would take the focus out of the tree.
    Program.Main().AddObserver(
        {&Tab(), [this](QObject*, const QString&) { EXPECT_FALSE(Program.Main().GetDesignModified()); }});
    for (const char* name : {"[a b]", "c", "v", "f", "sqlite_master"}) {
        SCOPED_TRACE(name);
        Open(name);
        for (const QString& page : Designer().EditorHelper().Pages().Lines()) {
            ShowPage(page);
            EXPECT_FALSE(IsModified()) << qPrintable(page);
        }
        EXPECT_TRUE(Designer().EditorHelper().GetContext()->IsValid(Designer().GetTarget()));
    }
}

TEST_F(DesignTab, EveryDescribedRowHasItsControl)
{
    Program.Settings().SetShowConstraintNames(true);
    const TClass described[] = {TClass::Of<TSQLiteTableInfo>(),           TClass::Of<TSQLiteViewInfo>(),
                                TClass::Of<TSQLiteVirtualTableInfo>(),    TClass::Of<TSQLiteFieldInfo>(),
                                TClass::Of<TSQLiteCheckConstraintInfo>(), TClass::Of<TSQLiteColumnForeignKeyInfo>(),
                                TClass::Of<TSQLiteForeignKeyInfo>(),      TClass::Of<TSQLiteIndexInfo>(),
                                TClass::Of<TSQLiteIndexFieldInfo>(),      TClass::Of<TSQLitePrimaryKeyFieldInfo>(),
                                TClass::Of<TSQLiteTriggerInfo>(),         TClass::Of<TSQLiteUniqueConstraintInfo>()};
    const auto context = std::make_shared<TSQLiteTableEditorContext>(*Program.Main().GetMetadataList());
    for (const TClass itemClass : described) {
        QWidget panel;
        ObjectEditorClass().MakeObjectView(itemClass, &panel, context);
        const auto viewModel = context->CreateViewModel(itemClass);
        for (const auto& row : viewModel->Properties()) {
            const bool found = row->IsFalse("ShowInEditor") ? itemClass.FindProperty(row->Name) != nullptr
                                                            : panel.findChild<QWidget*>(row->Name) != nullptr;
            EXPECT_TRUE(found || row->Name == "RecNo") << qPrintable(itemClass.Name() + "." + row->Name);
        }
    }
}

TEST_F(DesignTab, FollowsAChangedTableUnlessItIsBeingEdited)
{
    Program.OpenNew("create table t(a, b)");
    Open("t");
    Program.RunSQL("create index i on t(a)");
    EXPECT_EQ(Table().GetIndexes()->Count(), 1);
    EXPECT_FALSE(IsModified());

    Table().SetTableName("edited");
    Program.Main().CurrentDatabase()->Execute("create index j on t(b)");
    Program.Main().GetCurrentMetadata()->Refresh();
    EXPECT_EQ(Table().GetTableName(), "edited");
}

TEST_F(DesignTab, ACancelledNewDesignIsGone)
{
    Program.OpenNew("create table t(a)");
    Program.Trigger("acNewTable");
    EXPECT_EQ(CheckedCast<QPlainTextEdit>(&Control(Designer(), "mmoValidator"))->toPlainText(), "No declared columns.");
    for (const char* name : {"Id", "name", "ID", "id"})
        Add("Columns", "Fields", {Entering({{"FieldName", name}})});
    EXPECT_EQ(CheckedCast<QPlainTextEdit>(&Control(Designer(), "mmoValidator"))->toPlainText(),
              "Duplicate column names: Id");
    Press("Cancel");
    EXPECT_FALSE(IsModified());
    Program.Trigger("acNewTable");
    EXPECT_THAT(Table().GetFieldNames(), IsEmpty());
}

TEST_F(DesignTab, TheDialogOfAnItemAsksBeforeItsChangesGo)
{
    Program.OpenNew("create table t(a)");
    Open("t");
    for (const TDialogDriver::TStep& leave : {Pressing(Qt::Key_Escape), Pressing("Cancel"), Closing()}) {
        Add("Triggers", "Triggers", {leave});
        const auto typeAndLeaveTwice = [&](QDialog& form) {
            Enter(form, {{"TriggerBody", "select 1;"}});
            leave(form);
            EXPECT_TRUE(form.isVisible());
            EXPECT_EQ(CheckedCast<TZentSynMemo>(&Control(form, "TriggerBody"))->GetText(), "select 1;");
            leave(form);
        };
        Add("Triggers", "Triggers", {typeAndLeaveTwice, Pressing("No"), Pressing("Yes")});
        EXPECT_EQ(Table().GetTriggers()->Count(), 0);
    }
    EXPECT_FALSE(IsModified());
}

TEST_F(DesignTab, ListsOfferWhatTheDesignsOwnSchemaHolds)
{
    Program.OpenNew("create table p(in_main); create table only_main(a); create view v as select 1 as one;"
                    "create trigger g instead of delete on v begin select 1; end;");
    Program.RunSQL("attach ':memory:' as aux; create table aux.p(in_aux); create table aux.[c d](x references p)");
    Open("aux.[c d]");
    TSQLiteForeignKeyInfo& key = *Table().GetForeignKeys()->GetItems(0);
    EXPECT_THAT(Choices(key, "ParentTableName"), testing::UnorderedElementsAre("p", "c d"));
    EXPECT_THAT(Choices(key, "ParentKey"), ElementsAre("in_aux"));
    EXPECT_THAT(Choices(*Table().SQLiteFields().first(), "CollateValue"), testing::Contains("RTRIM"));
    Open("v");
    EXPECT_THAT(Choices(*CheckedCast<TSQLiteViewInfo>(Designer().GetTarget())->GetTriggers()->GetItems(0), "Columns"),
                ElementsAre("one"));
}

TEST_F(DesignTab, ANewTableCanReferToItself)
{
    Program.OpenNew("create table other(a)");
    Program.Trigger("acNewTable");
    Enter(Designer(), {{"TableName", "staff"}});
    Add("Columns", "Fields", {Entering({{"FieldName", "id"}})});
    Add("Foreign Keys", "ForeignKeys", {Entering({{"ParentTableName", "staff"}})});
    EXPECT_THAT(Choices(*Table().GetForeignKeys()->GetItems(0), "ParentKey"), ElementsAre("id"));
    Press("Cancel");
}

TEST_F(DesignTab, AColumnOfAKeyIsChosenByTypingItsName)
{
    Program.OpenNew("create table t(id, [the city], customer)");
    Open("t");
    const THandledFailures failures;
    const auto typeNames = [&](QDialog& form) {
        auto* edit = CheckedCast<QLineEdit>(&Control(form, "ChildKey"));
        edit->setFocus();
        TypeKeys(form, "costumer, id");
        PressButton(form, "OK");
        EXPECT_THAT(failures.Messages(), ElementsAre("There is no column costumer."));
        edit->setFocus();
        edit->selectAll();
        TypeKeys(form, "customer, the city,");
        PressButton(form, "OK");
    };
    Add("Foreign Keys", "ForeignKeys", {typeNames});
    EXPECT_THAT(Table().GetForeignKeys()->GetItems(0)->GetChildKey()->Lines(), ElementsAre("customer", "the city"));
    Press("Cancel");
}

TEST_F(DesignTab, ACellThatIsBeingTypedLocksTheTree)
{
    Program.OpenNew("create table t(a)");
    Open("t");
    ShowPage("Columns");
    TGridView& cells = CheckedCast<TZentListGrid>(&Control(Designer(), "Fields"))->GetView();
    cells.setFocus();
    cells.SetCurrentColumn(1);
    QTest::keyClick(&cells, 'b');
    EXPECT_TRUE(IsModified());
    EXPECT_FALSE(Program.Tree().isEnabled());
    Press("Cancel");
    EXPECT_FALSE(IsModified());
    EXPECT_THAT(Table().GetFieldNames(), ElementsAre("a"));
}

TEST_F(DesignTab, CtrlTabTurnsThePageAlsoFromAChoice)
{
    Program.OpenNew("create table t(a)");
    Open("t");
    ShowPage("Primary Key");
    const int page = Designer().EditorHelper().GetTabIndex();
    QTest::sendKeyEvent(QTest::Click, &Control(Designer(), "PrimaryKeyConflictClause"), Qt::Key_Tab, '\t',
                        Qt::ControlModifier);
    EXPECT_EQ(Designer().EditorHelper().GetTabIndex(), page + 1);
}

TEST_F(DesignTab, NamesOfConstraintsAppearWithoutCostingAnEdit)
{
    const auto showsNames = [this] {
        ProcessEvents();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        return Designer().findChild<QWidget*>("PrimaryKeyConstraintName") != nullptr;
    };
    Program.Settings().SetShowConstraintNames(false);
    Program.Settings().SetShowConstraintNames(true);
    Program.OpenNew("create table t(a)");
    Program.Trigger("acNewTable");
    EXPECT_TRUE(showsNames());
    Press("Cancel");

    Open("t");
    Table().SetTableName("edited");
    Program.Settings().SetShowConstraintNames(false);
    EXPECT_EQ(Table().GetTableName(), "edited");
    Press("Cancel");
    EXPECT_FALSE(showsNames());
    EXPECT_EQ(Table().GetTableName(), "t");
}

TEST_F(DesignTab, ARowThatIsStillEditedIsStoredBeforeItsTableChanges)
{
    const QString file = Program.OpenNew("create table t(a text); insert into t values ('old')");
    TDLTable& rows = *Program.Tabs<TLumbraDataViewModel>().first()->GetDataSet();
    Program.Select("t");
    Program.Trigger("acViewDataTab");
    ASSERT_TRUE(WaitUntil([&] { return rows.GetActive(); }));
    Open("t");
    rows.Edit();
    rows.FieldByName("a").SetAsString("edited");
    Table().FieldByName("a")->SetFieldName("b");
    ASSERT_TRUE(IsModified());

    const TDialogDriver user({Pressing("Cancel"), Pressing("Apply")});
    Press("Apply");
    EXPECT_TRUE(IsModified() && rows.IsEditing());
    Press("Apply");
    EXPECT_THAT(RunShell(file, "select b from t;"), ElementsAre("edited"));
}
