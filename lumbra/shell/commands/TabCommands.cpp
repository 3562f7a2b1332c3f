#include "lumbra/shell/commands/TabCommands.h"

#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/commands/CommandState.h"
#include "lumbra/shell/sql/SQLViewModel.h"
#include "lumbra/shell/tabs/QueryBuilderViewModel.h"
#include "lumbra/shell/tabs/TabKinds.h"
#include "lumbra/shell/tabs/Tabs.h"
#include "lumbra/ui/settings/Settings.h"

#include <algorithm>

TTabCommands::TTabCommands(TLumbraMainViewModel& main) : TCommandGroup(main), FTabs(main.Tabs())
{
    Answer("acViewTreePanel", [&main] { main.OnViewTreePanel(&main); });
    for (const TTabKind& kind : TabKinds()) {
        if (FTabs.HasView(kind.Class))
            Answer(kind.ActionName, [this, &kind] { FTabs.ShowTab(kind.Class); });
    }
    Answer("acViewSQLResults", [this] { ShowSQLResults(); });

    AnswerWithScript("acFormatSQL", &TLumbraSQLViewModel::FormatSQL);
    AnswerWithScript("acExecuteSQL", &TLumbraSQLViewModel::ExecuteSQL);
    AnswerWithScript("acExecuteCurrentSQLLine", &TLumbraSQLViewModel::ExecuteSQLCurrentLine);
    AnswerWithScript("acExecuteCurrentSQLStatement", &TLumbraSQLViewModel::ExecuteSQLCurrentStatement);
    AnswerWithScript("acSaveSQLScript", &TLumbraSQLViewModel::Save);
    AnswerWithScript("acSaveSQLScriptAs", [](TLumbraSQLViewModel& tab) { tab.SaveAs(); });
    Answer("acOpenSQLScript", [this] { OpenSQLScript(); });
    AnswerWithBuiltSQL("acBuildSQL", [](TLumbraSQLViewModel&) {});
    AnswerWithBuiltSQL("acBuildAndExecuteSQL", &TLumbraSQLViewModel::ExecuteSQL);

    Answer("acNewSQLTab", [this] { FTabs.NewSQLTab(); });
    AnswerWithScript("acCloseSQLTab", [this](TLumbraSQLViewModel& tab) { CloseLater({&tab}); });
    Answer("acCloseSQLTabFromTab", [this] { CloseLater({FTabs.SQLTabOfPage(FMain.GetLastPopupTab())}); });
    Answer("acCloseOtherSQLTabsFromTab", [this] { CloseOtherSQLTabs(); });
}

void TTabCommands::AnswerWithScript(const QString& actionName, std::function<void(TLumbraSQLViewModel&)> handler)
{
    Answer(actionName, [this, handler = std::move(handler)] {
        if (TLumbraSQLViewModel* tab = FTabs.SQLTabOnShow()) {
            // The focus may be in the tree. A tab that got it only afterwards would wipe the status of its run.
            tab->SetSelected(true);
            handler(*tab);
        }
    });
}

void TTabCommands::AnswerWithBuiltSQL(const QString& actionName, std::function<void(TLumbraSQLViewModel&)> handler)
{
    const auto build = [this, handler = std::move(handler)] {
        TLumbraSQLViewModel& tab = FTabs.GetEmptySQLTab();
        tab.SetSQL(BuiltSQL());
        handler(tab);
    };
    Answer(actionName, build, [this](const TCommandState& state) { return state.NoDesign && !BuiltSQL().isEmpty(); });
}

QString TTabCommands::BuiltSQL() const
{
    for (const TViewModel* tab : FTabs.List()) {
        if (const auto* builder = qobject_cast<const TLumbraQueryBuilderViewModel*>(tab))
            return builder->GetSQL();
    }
    return {};
}

void TTabCommands::ShowSQLResults()
{
    // The command stands in the popup of every editor, and there it means that editor's results.
    TLumbraSQLViewModel* onShow = FTabs.SQLTabOnShow();
    TLumbraSQLViewModel& tab = onShow ? *onShow : FTabs.FindOrAddViewModel<TLumbraSQLViewModel>();
    FTabs.Show(tab);
    tab.ShowSQLResults();
}

void TTabCommands::OpenSQLScript()
{
    if (const std::optional<QString> fileName = ShowSQLFileDialog(FMain.Settings(), TFileDialogMode::Open))
        FTabs.OpenSQLScriptFile(*fileName);
}

void TTabCommands::CloseOtherSQLTabs()
{
    QList<TLumbraSQLViewModel*> others = FTabs.SQLTabs();
    if (!others.removeOne(FTabs.SQLTabOfPage(FMain.GetLastPopupTab())))
        return;
    std::ranges::reverse(others);
    CloseLater(others);
}

void TTabCommands::CloseLater(const QList<TLumbraSQLViewModel*>& tabs)
{
    // The command comes from a menu of the very tab that goes.
    FAsync->DoLater([this, doomed = QList<QPointer<TLumbraSQLViewModel>>(tabs.begin(), tabs.end())] {
        for (TLumbraSQLViewModel* tab : doomed) {
            if (tab)
                FTabs.CloseSQLTab(*tab);
        }
        FMain.EnableActions();
    });
}
