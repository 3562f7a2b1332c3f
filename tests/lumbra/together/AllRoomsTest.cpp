// All of lumbra's rooms in one process, started and bound the way a main window does it.

#include "lumbra/binding/ActionBinding.h"
#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/core/Startup.h"
#include "lumbra/schema/Startup.h"
#include "lumbra/schema/model/MetadataList.h"
#include "lumbra/schema/viewmodels/DDLViewModel.h"
#include "lumbra/schema/viewmodels/DataViewModel.h"
#include "lumbra/sqlite/Startup.h"
#include "lumbra/ui/editor/SynMemo.h"
#include "lumbra/ui/forms/DialogServices.h"
#include "lumbra/ui/settings/Settings.h"
#include "lumbra/ui/settings/SettingsStartup.h"
#include "platform/data/DataSetTableModel.h"
#include "platform/data/DataSource.h"
#include "tests/support/sqlite/TestDatabase.h"

#include <QLineEdit>
#include <QTableView>
#include <QTest>

using testing::ElementsAre;

namespace {

TLumbraSettings& StartAllRooms(TStartup& startup)
{
    StartCore(startup);
    StartSQLite(startup);
    StartSchema(startup);
    TLumbraSettings& settings = StartSettings(startup);
    SetupLanguage(startup);
    SystemDriver();
    return settings;
}

struct TProgram : IMainWindow {
    TProgram()
    {
        PropertyBinding().Add(&Databases, "CurrentObject", &DataTab, "CurrentObject");
        ActionBinding().Add(&Databases, "OnChange", &DataTab, "MetadataChange");
        PropertyBinding().Add(&DataTab, "DataSet", &Source, "DataSet");
        Model.SetDataSource(&Source);
        Grid.setModel(&Model);
        Grid.show();

        PropertyBinding().Add(&Databases, "CurrentMetadata", &DDLTab, "CurrentMetadata");
        PropertyBinding().Add(&Databases, "CurrentObject", &DDLTab, "CurrentObject");
        PropertyBinding().Add(&DDLTab, "DDL", &Editor, "Text");
        PropertyBinding().Add(&Settings, "TabWidth", &Editor, "TabWidth");
        Editor.show();
    }

    bool IsActive() const override { return true; }
    bool IsEditingInGrid() const override { return false; }
    bool HasRecentInput() const override { return false; }

    QModelIndex Cell(int row, const QString& field) const
    {
        for (int column = 0; column < Model.columnCount(); ++column) {
            if (Model.GetField(column)->GetFieldName() == field)
                return Model.index(row, column);
        }
        return {};
    }

    void Type(const QModelIndex& cell, const QString& text)
    {
        Grid.setCurrentIndex(cell);
        Grid.edit(cell);
        auto* line = Grid.findChild<QLineEdit*>();
        ASSERT_NE(line, nullptr);
        line->setText(text);
        QTest::keyClick(line, Qt::Key_Return);
        ProcessEvents();
    }

    TStartup Startup;
    TLumbraSettings& Settings = StartAllRooms(Startup);
    std::vector<TServiceRegistration> Services = RegisterUIServices();
    TMetadataList Databases{Settings};
    TLumbraDataViewModel DataTab{Settings, *Settings.GetColumnsCache(), *this};
    TLumbraDDLViewModel DDLTab;
    TDataSource Source;
    TDataSetTableModel Model;
    QTableView Grid;
    TZentSynMemo Editor;
};

} // namespace

TEST(AllRooms, ATableIsShownEditedAndFollowsAnotherProgram)
{
    const TTempFolder folder;
    const QString file = folder.Path("shop.db");
    RunShell(file, "create table people(name text, age integer); insert into people values ('Ann', 30), ('Bob', 20);");
    {
        TProgram program;
        program.Databases.OpenDatabase(file, "shop");
        program.Databases.SelectItem("shop", "people");
        ASSERT_TRUE(WaitUntil([&] { return program.Cell(1, "name").data() == "Bob"; }));
        EXPECT_TRUE(program.Editor.GetText().contains("people(name text, age integer)")) << program.Editor.GetText();

        program.Type(program.Cell(1, "age"), "21");
        EXPECT_THAT(RunShell(file, "select age from people;"), ElementsAre("30", "21"));

        RunShell(file, "pragma busy_timeout = 10000; insert into people values ('Cy', 10);");
        EXPECT_TRUE(WaitUntil([&] { return program.Cell(2, "name").data() == "Cy"; }));
        program.Settings.SetTabWidth(7);
    }
    EXPECT_EQ(TProgram().Editor.GetTabWidth(), 7);
}
