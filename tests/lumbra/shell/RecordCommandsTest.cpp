#include "lumbra/schema/viewmodels/DataSetFields.h"
#include "lumbra/shell/ShellServices.h"
#include "lumbra/shell/databases/DatabaseOpener.h"
#include "lumbra/sqlite/dataset/Table.h"
#include "lumbra/ui/editor/SynEdit.h"
#include "lumbra/ui/grid/clipboard/ClipObjects.h"
#include "tests/lumbra/shell/ShellFixture.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QLineEdit>
#include <QListWidget>

using testing::ElementsAre;

/// Stands in for the later rooms, and writes to whatever connection and table it is given.
class TLaterRooms : public TObject, public IRandomData, public ICellValues, public IMapFields {
    Q_OBJECT
    Q_INTERFACES(IRandomData ICellValues IMapFields)
public:
    bool GenerateRandomData(TDLSQLiteDatabase& database, const QString& tableName, qint64& recordCount) override
    {
        database.Execute("insert into " + tableName + " values (?)", QVariantList{recordCount++});
        return true;
    }

    void SetSelectedCellsValue(TZentDBGrid&, TDLSQLiteDatabase& database, const QVariant& value) override
    {
        database.Execute("update t set a = ?", QVariantList{value});
    }

    bool DataMapFields(TDataSet&, TDataSet&, QStringList& sourceFields, QStringList& destFields,
                       const QString&) override
    {
        sourceFields = Mapping.mid(0, 1);
        destFields = Mapping.mid(1);
        return !Mapping.isEmpty();
    }

    QStringList Mapping;
};

namespace {

class RecordCommands : public TShellFixture {
protected:
    RecordCommands()
    {
        Services.push_back(RegisterService<TLaterRooms, IRandomData, ICellValues, IMapFields>(&LaterRooms));
        Start();
        Grid.SetDataSource(&Source);
        Main->SetCurrentGrid(&Grid);
        Show(Tab().Rows());
    }

    void Show(TDataSet& rows)
    {
        Source.SetDataSet(&rows);
        Main->SetCurrentDataSet(&rows);
        Grid.ProcessMessageLoop();
    }

    QStringList Columns()
    {
        QStringList names;
        for (const TField* field : Source.GetDataSet()->GetFields()) {
            if (field->GetVisible())
                names.append(field->GetDisplayLabel());
        }
        return names;
    }

    TLaterRooms LaterRooms;
    TDataSource Source;
    TZentDBGrid Grid;
};

/// In the field chooser.
TDialogDriver::TStep Keeping(const QStringList& columns)
{
    return [columns](QDialog& dialog) {
        PressButton(dialog, "<- Remove All");
        auto* available = dialog.findChild<QListWidget*>();
        for (const QString& column : columns) {
            available->setCurrentItem(available->findItems(column, Qt::MatchExactly).value(0));
            PressButton(dialog, "Add->");
        }
        PressButton(dialog, "OK");
    };
}

} // namespace

TEST_F(RecordCommands, ACloneHasTheStoredValuesAndAKeyOfItsOwn)
{
    const QString file = MakeFile("shop.db", "create table t(id integer primary key, n integer, raw text, big blob, "
                                             "empty default 'filled', twice as (id * 2)); insert into t values "
                                             "(5, 'abc', cast(x'e9' as text), randomblob(300000), null)");
    Open(file);
    RunSQL("select id, n as renamed, raw, big, empty, twice from t");
    Execute("acCloneRecord");
    EXPECT_THAT(RunShell(file, "select count(*) from t;"), ElementsAre("1"));
    Tab().Rows().Post();
    Tab().Rows().AppendFilled([&] { Tab().Rows().FieldByName("renamed").SetAsInteger(1); });

    EXPECT_THAT(RunShell(file, "select id, n, hex(raw), big = (select big from t), empty, twice from t;"),
                ElementsAre("5|abc|E9|1||10", "6|abc|E9|1||12", "7|1|||filled|14"));
}

TEST_F(RecordCommands, ChangesGoToTheRowsOwnConnectionAndSchema)
{
    const QString own = MakeFile("own.db"), side = MakeFile("side.db"), current = MakeFile("current.db");
    Open(own);
    Main->Opener().AttachDatabaseFile(Database(), side);
    RunSQL("select * from side.t");
    Open(current);
    Execute("acGenerateRandomData");
    Execute("acGenerateRandomData");
    EXPECT_EQ(Tab().Rows().GetRecordCount(), 2);
    EXPECT_THAT(RunShell(side, "select a from t;"), ElementsAre("100", "101"));

    Open(own);
    RunSQL("insert into t values (1); select * from t");
    Open(current);
    TDialogDriver user({[](QDialog& dialog) {
        dialog.findChild<TCustomSynEdit*>()->SetSelText("007");
        PressButton(dialog, "OK");
    }});
    Execute("acSetCellsToValue");
    EXPECT_TRUE(user.Texts().value(0).contains("\"a\" in one record"));
    EXPECT_THAT(RunShell(own, "select quote(a) from t;"), ElementsAre("'007'"));
    EXPECT_THAT(RunShell(current, "select count(*) from t;"), ElementsAre("0"));
    EXPECT_EQ(Settings.GetValues("LastSetCellValue"), "007");
}

TEST_F(RecordCommands, PastedRowsFollowTheMappingOrStayOut)
{
    const QString file = MakeFile("shop.db", "create table t(a, b); insert into t values ('x', 'y')");
    Open(file);
    RunSQL("select * from t");
    Execute("acCopyRecords");
    EXPECT_THROW(Execute("acPasteRecords"), EAbort);
    LaterRooms.Mapping = QStringList{"a", "b"};
    Execute("acPasteRecords");
    EXPECT_THAT(RunShell(file, "select * from t;"), ElementsAre("x|y", "|x"));
}

TEST_F(RecordCommands, ChosenColumnsOfATableAreRememberedAndItsFilterStays)
{
    Settings.SetShowRecordNumbers(true);
    Open(MakeFile("shop.db", "create table t(a, b, c); insert into t values ('x', 1, 1), ('y', 2, 2)"));
    TDLTable table;
    table.SetDatabase(&Database());
    table.SetTableName("t");
    RebuildDataSetFields(table, {}, TRecordNumbers::Show);
    Show(table);
    TZentFilterCriteria filter;
    filter.Texts.insert("a", "y");
    Grid.LoadFilter(filter);
    TDialogDriver user({Keeping({"c", "a"}), Keeping({"RecNo", "b"})});

    Execute("acSelectColumns");
    EXPECT_THAT(Columns(), ElementsAre("c", "a"));
    EXPECT_EQ(table.FieldByName("c").GetAsString(), "2");
    Execute("acSelectColumns");
    EXPECT_THAT(Columns(), ElementsAre("RecNo", "b"));
    EXPECT_THAT(Settings.GetColumnsCache()->GetColumns("shop", "t"), ElementsAre(RowIndexFieldName, "b"));
}

TEST_F(RecordCommands, WhoeverChoosesColumnsStaysInHisRecord)
{
    Open(MakeFile("shop.db", "create table t(a, b); insert into t values ('x', 1), ('y', 2), ('z', 3);"
                             "create view v as select * from t;"
                             "create trigger tv instead of update on v begin select 1; end"));
    TDLTable rows;
    rows.SetDatabase(&Database());
    const auto choose = [&](const QString& table, const std::function<void()>& go) {
        rows.Close();
        rows.SetTableName(table);
        RebuildDataSetFields(rows, {}, TRecordNumbers::Hide);
        Show(rows);
        go();
        TDialogDriver user({Keeping({"b"})});
        Execute("acSelectColumns");
    };
    choose("t", [&] { rows.SetRecNo(2); });
    EXPECT_EQ(rows.FieldByName("b").GetAsString(), "2");
    EXPECT_TRUE(rows.IsRowChosen());
    choose("t", [&] { rows.Append(); });
    EXPECT_EQ(rows.GetState(), dsInsert);
    // Without all of its columns, a view's records can't be told apart.
    choose("v", [&] { rows.SetRecNo(2); });
    EXPECT_FALSE(rows.IsRowChosen());
}

TEST_F(RecordCommands, ChoosingTheColumnsOfAWriteDoesNotRepeatIt)
{
    const QString file = MakeFile("shop.db", "create table t(a, b)");
    Open(file);
    RunSQL("insert into t values (1, 2) returning a, b");
    TDialogDriver user({Keeping({"b"})});
    Execute("acSelectColumns");
    EXPECT_THAT(Columns(), ElementsAre("b"));
    EXPECT_THAT(RunShell(file, "select count(*) from t;"), ElementsAre("1"));
}

TEST_F(RecordCommands, TheFilterRowHidesThemAndGetsTheirKeys)
{
    Open(MakeFile("shop.db", "create table t(a); insert into t values (1)"));
    RunSQL("select * from t");
    Grid.SetShowFilter(true);
    Grid.ProcessMessageLoop();
    ShowActive(Grid);
    Grid.findChild<QLineEdit*>()->setFocus();
    Main->SetActiveControl(Grid.focusWidget());

    EXPECT_FALSE(Action("acCloneRecord").GetVisible());
    EXPECT_FALSE(Action("acFind").GetEnabled());
    for (const char* name : {"acDeleteSelectedRows", "acCopyRecords", "acPasteText", "acDeleteItem"})
        EXPECT_TRUE(Action(name).GetShortcut().isEmpty()) << name;
}

TEST_F(RecordCommands, ObjectsCanBePastedWhileTheClipboardHoldsSome)
{
    Execute("acFileNewMemory");
    CopyComponentToClipboard(ObjectClipboardFormat, TClipObjects());
    EXPECT_TRUE(Action("acPasteItem").GetEnabled());
    QGuiApplication::clipboard()->setText("words");
    EXPECT_FALSE(Action("acPasteItem").GetEnabled());
}

#include "RecordCommandsTest.moc"
