#include "lumbra/views/sql/SQLViewFactory.h"

#include "lumbra/shell/common/Files.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/settings/HighlighterList.h"
#include "lumbra/ui/settings/Settings.h"
#include "lumbra/views/common/MenuBuilder.h"
#include "lumbra/views/common/RecentFiles.h"
#include "platform/ui/Form.h"

#include <QFileInfo>

namespace {

void BindScript(TLumbraSQLViewModel& viewModel, TLumbraSQLView& view)
{
    BindProperties(&viewModel, &view, {"SQL", "FileNameCaption", "FileNameHint"});
    BindProperties(&view, &viewModel, {"SQL", "SelectedSQL", "CurrentSQLLine"}, "OnChange");
    BindProperties(&viewModel, view.GetDataSource(), {"DataSet"});
    BindEvents(&viewModel, &view,
               {{"OnGetCurrentSQLStatement", "GetCurrentSQLStatement"},
                {"OnReplaceSQL", "ReplaceSQL"},
                {"OnShowSQLResults", "ShowSQLResults"},
                {"OnQueryStarted", "QueryStarted"},
                {"OnQueryStopped", "QueryStopped"}});
    BindEvents(&view, &viewModel, {{"OnQueryAborted", "QueryAborted"}});
    // Directly, because it fires for each statement of a dump.
    viewModel.OnQueryProgress = {&view, &TLumbraSQLView::QueryProgress};
}

void BindCommands(TLumbraSQLView& view, TLumbraMainViewModel& main)
{
    const TForm& form = *TForm::Of(&view);
    view.ExecuteButton().SetAction(FindAction(form, "acExecuteSQL"));
    InitPopupMenu(*main.GetSQLPopupMenu(), view.SQLPopupMenu(), form);
    BindProperties(&main.Settings(), &view.SQLPopupMenu(), {{"MenuFont", "Font"}});
    RegisterRecentFileList(view.SQLPopupMenu(), "miOpenRecentSQLScript",
                           {&main.Settings(),
                            "RecentSQLScripts",
                            &FindAction(form, "acOpenSQLScript"),
                            {&main, &TLumbraMainViewModel::OpenRecentSQLScript}});
}

bool IsShownInATab(const QString& fileName, const TViewModelList& tabs)
{
    return tabs.FindFirst([&](const TViewModel* tab) {
        const auto* script = qobject_cast<const TLumbraSQLViewModel*>(tab);
        return script && QFileInfo(script->GetStoredFileName()) == QFileInfo(fileName);
    });
}

void DropFile(TLumbraSQLViewModel& viewModel, TLumbraMainViewModel& main, const QString& fileName)
{
    if (IsShownInATab(fileName, *main.GetViewModels()))
        main.OpenRecentSQLScript(&viewModel, fileName);
    else if (IsDatabaseFile(fileName))
        main.DropFile(&viewModel, fileName);
    else
        viewModel.DropFile(&viewModel, fileName);
}

} // namespace

void TLumbraSQLViewFactory::Bind(TLumbraSQLViewModel& viewModel, TLumbraSQLView& view, TLumbraMainViewModel& main) const
{
    BindScript(viewModel, view);
    BindCommands(view, main);
    BindProperties(main.GetMetadataList(), &viewModel, {{"CurrentMetadata", "Metadata"}});
    BindProperties(&viewModel, &main,
                   {"SQL", "SelectedSQL", "CurrentSQLLine", "QueryStatus", "RecordNumberStatus", "RowsAffectedStatus"});
    BindRows(viewModel, view.Results(), main);
    BindEditor(view.SynMemo(), main);
    BindEvents(&GlobalHighlighters(), &view, {{"OnChange", "HighlightersChange"}});
    view.OnDropFile = {&viewModel,
                       [&viewModel, &main](QObject*, const QString& file) { DropFile(viewModel, main, file); }};
}
