#include "tests/lumbra/shell/ShellFixture.h"

using testing::ElementsAre;
using Tabs = TShellFixture;

TEST_F(Tabs, AScriptThatIsOpenIsOnlyShownAndKeepsItsChanges)
{
    Start();
    Main->OpenRecentSQLScript(nullptr, Folder.Write("job.sql", "as saved"));
    TLumbraSQLViewModel& job = Tab();
    job.SetSQL("as edited");
    Main->OpenRecentSQLScript(nullptr, Folder.Write("Job.sql", "a namesake"));
    QObject* shown = nullptr;
    Main->OnShowTab = [&](QObject* tab) { shown = tab; };
    Main->OpenRecentSQLScript(nullptr, Folder.Path("./job.sql"));

    EXPECT_THAT(Scripts(), ElementsAre("as edited", "a namesake"));
    EXPECT_EQ(shown, &job);
    EXPECT_EQ(Main->GetSQL(), "as edited");
}

TEST_F(Tabs, ClosingTheOthersSparesATextThatTheUserWantsToKeep)
{
    Start();
    Tab().SetSQL("precious");
    for (const char* text : {"", "clicked", "scrap"})
        Main->Tabs().NewSQLTab().SetSQL(text);
    Main->SetLastPopupTab(Main->Tabs().SQLTabs()[2]->GetViewContainer());
    EXPECT_TRUE(Main->ActionStates().Action("acCloseOtherSQLTabsFromTab").GetEnabled());

    TDialogDriver user({Pressing("No"), Pressing("Cancel")});
    Execute("acCloseOtherSQLTabsFromTab");
    EXPECT_THAT(Scripts(), ElementsAre("precious", "clicked"));
}
