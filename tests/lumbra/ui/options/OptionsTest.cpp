#include "lumbra/ui/options/SettingsViewModels.h"

#include "lumbra/core/AppFolders.h"
#include "lumbra/core/Startup.h"
#include "lumbra/core/objects/ObjectProperties.h"
#include "lumbra/schema/Startup.h"
#include "lumbra/sqlite/Startup.h"
#include "lumbra/ui/controls/Lists.h"
#include "lumbra/ui/objecteditor/ObjectEditor.h"
#include "lumbra/ui/objecteditor/Startup.h"
#include "lumbra/ui/settings/Settings.h"
#include "lumbra/ui/settings/SettingsStartup.h"
#include "tests/support/Testing.h"
#include "tests/support/dialogs/DialogDriver.h"

#include <QDir>
#include <QSpinBox>
#include <QSplitter>
#include <QTest>

using testing::ElementsAre;

namespace {

TLumbraSettings& StartRooms(TStartup& startup)
{
    StartCore(startup);
    StartSQLite(startup);
    StartSchema(startup);
    TLumbraSettings& settings = StartSettings(startup);
    SetupLanguage(startup);
    StartObjectEditor(startup);
    StartOptions(startup);
    return settings;
}

/// One run of the program; the next one reads the settings file that it leaves.
struct TProgram {
    bool EditOptions(std::initializer_list<TDialogDriver::TStep> steps)
    {
        const TDialogDriver user(steps);
        return ObjectEditorClass().EditObject(&Settings);
    }

    TStartup Startup;
    TLumbraSettings& Settings = StartRooms(Startup);
    std::vector<TServiceRegistration> Services = RegisterUIServices();
};

class Options : public testing::Test {
protected:
    ~Options() override { QDir(FSettingsFolder).removeRecursively(); }

private:
    QString FSettingsFolder = (TProgram(), GetUserDataFolder() + "/Settings");
};

TZentTreeList& PageList(const QDialog& form)
{
    return *form.findChild<TZentTreeList*>();
}

void TypeNumber(QDialog& form, const QString& page, const QString& setting, const QString& number)
{
    PageList(form).setCurrentItem(PageList(form).findItems(page, Qt::MatchExactly).value(0));
    ProcessEvents();
    auto* edit = form.findChild<QSpinBox*>(setting);
    edit->setFocus();
    edit->selectAll();
    QTest::keyClicks(edit, number);
}

} // namespace

TEST_F(Options, EverySettingHasItsRowAndLookingAtAllPagesChangesNothing)
{
    TProgram program;
    program.Settings.SetSQLiteLibrary("libgone.so");
    const auto before = CloneObject(&program.Settings);
    QStringList pages;
    EXPECT_TRUE(program.EditOptions({[&](QDialog& form) {
        for (int page = 0; page < PageList(form).topLevelItemCount(); ++page) {
            PageList(form).SetItemIndex(page);
            ProcessEvents();
            pages.append(PageList(form).currentItem()->text(0));
        }
        const TLumbraSettingsViewModel described;
        for (const auto& descriptor : described.Properties())
            EXPECT_NE(form.findChild<QWidget*>(descriptor->Name), nullptr) << descriptor->Name;
        PressButton(form, "OK");
    }}));
    EXPECT_THAT(pages,
                ElementsAre("General", "Editors", "Designer", "Fonts", "Data", "Grids", "Code generation",
                            "Code completion", "SQLite library", "Type mappings", "File associations", "Updates"));
    EXPECT_THAT(GetChangedProperties(before.get(), &program.Settings), ElementsAre("Placements"));
}

TEST_F(Options, OkStoresTheEditsAndWhatChangedMeanwhileAndCancelNothing)
{
    {
        TProgram program;
        program.EditOptions({[&](QDialog& form) {
            TypeNumber(form, "Grids", "MaxBlobSize", "50000");
            program.Settings.GetRecentDatabases()->Add("/data/shop.db");
            PressButton(form, "OK");
        }});
        program.EditOptions({[](QDialog& form) {
            TypeNumber(form, "Grids", "MaxBlobSize", "7000");
            PressKey(form, Qt::Key_Tab);
            PressKey(form, Qt::Key_Escape);
        }});
    }
    const TProgram next;
    EXPECT_EQ(next.Settings.GetMaxBlobSize(), 50000);
    EXPECT_THAT(next.Settings.GetRecentDatabases()->Lines(), ElementsAre("/data/shop.db"));
}

TEST_F(Options, ResetBringsBackTheDefaultsAndKeepsRecentFiles)
{
    TProgram program;
    program.Settings.SetTabWidth(8);
    program.Settings.GetTypeMappings()->Clear();
    program.Settings.GetRecentDatabases()->Add("/data/shop.db");
    program.EditOptions({[&](QDialog& form) {
                             PressButton(form, "Reset");
                             EXPECT_EQ(form.findChild<QSpinBox*>("TabWidth")->value(), 2);
                             EXPECT_EQ(program.Settings.GetTabWidth(), 8);
                             PressButton(form, "OK");
                         },
                         Pressing("Yes")});
    EXPECT_EQ(program.Settings.GetTabWidth(), 2);
    EXPECT_GT(program.Settings.GetTypeMappings()->Count(), 0);
    EXPECT_THAT(program.Settings.GetRecentDatabases()->Lines(), ElementsAre("/data/shop.db"));
}

TEST_F(Options, ThePageListKeepsItsWidthForTheNextStart)
{
    int dragged = 0;
    TProgram().EditOptions({[&](QDialog& form) {
        const int before = PageList(form).width();
        QWidget* handle = form.findChild<QSplitter*>()->handle(1);
        QTest::mousePress(handle, Qt::LeftButton, {}, {1, 50});
        QTest::mouseMove(handle, {61, 50});
        QTest::mouseRelease(handle, Qt::LeftButton, {}, {1, 50});
        dragged = PageList(form).width();
        EXPECT_EQ(dragged, before + 60);
        PressButton(form, "OK");
    }});
    for (int start = 0; start < 2; ++start) {
        TProgram().EditOptions({[&](QDialog& form) {
            EXPECT_EQ(PageList(form).width(), dragged);
            form.close();
        }});
    }
}
