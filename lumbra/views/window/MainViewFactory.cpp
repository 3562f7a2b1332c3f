#include "lumbra/views/window/MainViewFactory.h"

#include "lumbra/core/logging/Logging.h"
#include "lumbra/schema/model/MetadataList.h"
#include "lumbra/shell/databases/Confirmations.h"
#include "lumbra/ui/settings/Settings.h"
#include "lumbra/views/common/Bindings.h"
#include "lumbra/views/common/MenuBuilder.h"
#include "lumbra/views/window/MainViewPanel.h"
#include "platform/ui/Form.h"

namespace {

void FillPopupMenus(TLumbraMainViewModel& model, TLumbraMainViewPanel& panel, const TForm& form)
{
    InitPopupMenu(*model.GetTreePopupMenu(), panel.TreePopupMenu(), form);
    InitPopupMenu(*model.GetTextPopupMenu(), panel.TextPopupMenu(), form);
    InitPopupMenu(*model.GetMainDataPopupMenu(), panel.MainDataPopupMenu(), form);
    InitPopupMenu(*model.GetDataPopupMenu(), panel.DataPopupMenu(), form);
    InitPopupMenu(*model.GetSQLTabPopupMenu(), panel.SQLTabPopupMenu(), form);
    panel.RegisterRecentFileLists();
}

void BindCommands(TLumbraMainViewModel& model, TLumbraMainViewPanel& panel, TForm& form)
{
    BindEvents(&model, &form, {{"OnExecute", "Execute"}});
    BindEvents(&form, &model, {{"OnCloseQuery", "ViewCloseQuery"}});
    BindEvents(&model, &panel, {{"OnClose", "ViewModelClose"}, {"OnViewTreePanel", "ViewTreePanel"}});
    BindEvents(&model, &panel.Pages(), {{"OnShowTab", "ShowTab"}});
    BindEvents(model.GetMetadataList(), &model, {{"AfterExecute", "AfterExecuteSQL"}});
    BindEvents(&panel, &model,
               {{"OnViewClose", "ViewClose"},
                {"AfterInitialization", "MainViewAfterInitialization"},
                {"AfterLoadSettings", "MainViewAfterLoadSettings"},
                {"OnDropFile", "DropFile"},
                {"OnOpenRecentDatabase", "OpenRecentDatabase"},
                {"OnOpenRecentSQLScript", "OpenRecentSQLScript"}});
}

void BindTexts(TLumbraMainViewModel& model, TLumbraMainViewPanel& panel, TForm& form)
{
    BindProperties(&model, &form, {{"Title", "Caption"}});
    BindProperties(&model, &panel.Status(), {"QueryStatus", "RecordNumberStatus", "RowsAffectedStatus"});
    BindProperties(&model, &panel.Header(),
                   {{"DatabaseDescription", "DatabaseLabelCaption"},
                    {"ItemDescription", "ItemLabelCaption"},
                    {"DriverDescription", "DriverLabelCaption"},
                    "FileDescription"});
}

/// A row that is refused, half a record perhaps, stays on show with its table.
void LeaveItem(const TLumbraMainViewModel& model, TObjectTree& tree, bool& mayLeave)
{
    const TMetadataList& databases = *model.GetMetadataList();
    if (GetSchemaObject(tree.GetCurrentItem()) == databases.GetCurrentObject())
        return;
    const auto stayUnlessConfirmed = qScopeGuard([&] {
        if (!mayLeave)
            tree.SetCurrentItem(databases.GetCurrentItem());
    });
    mayLeave = false;
    mayLeave = ConfirmLeavingTable(*model.GetViewModels());
}

void BindTree(TLumbraMainViewModel& model, TObjectTree& tree)
{
    BindProperties(
        &model.Settings(), model.GetTreeViewAdapter(),
        {"ShowObjectDetails", "GroupObjectsByType", "ShowRecordCounts", "ShowSystemTables", "ShowShadowTables"});
    BindProperties(&model, &tree, {"TreeViewAdapter", {"DesignModified", "DisableUI"}});
    BindProperties(model.GetMetadataList(), &tree, {"CurrentItem"});
    tree.OnCurrentItemChanging = {&model, [&](bool& mayChange) { LeaveItem(model, tree, mayChange); }};
    BindProperties(&tree, model.GetMetadataList(), {"CurrentItem"}, "OnCurrentItemChange");
    BindProperties(&tree, &model, {"Selection"}, "OnCurrentItemChange");
    BindEvents(&tree, &model, {{"OnCopyObjects", "CopyObjects"}});
}

void BindTabsAndFocus(TLumbraMainViewModel& model, TLumbraMainViewPanel& panel)
{
    BindProperties(&model, &panel.Pages(), {{"DesignModified", "DisableUI"}});
    BindProperties(&panel.Pages(), &model, {"LastPopupTab"}, "OnPopupTabChange");
    BindProperties(&panel.Focus(), &model,
                   {"CurrentDataSet", "CurrentField", "CurrentGrid", "IsGridEditing", "ActiveControl"});
}

/// A binding copies at once, so of a pair the one from the settings comes first.
void BindSettings(TLumbraMainViewModel& model)
{
    BindProperties(&model.Settings(), &model,
                   {"QuoteChars", "Capitalization", "CellSelect", "SQLiteLibrary", "DblClickOpensRecordEditor",
                    "ShowImages", "ThumbTracking", "TabWidth", "MaxBlobSize", "TimeType", "NumTimeType", "GuidType"});
    BindProperties(&model, &model.Settings(), {"CellSelect"});
}

} // namespace

TClass TLumbraMainViewFactory::ViewModelClass() const
{
    return TClass::Of<TLumbraMainViewModel>();
}

void TLumbraMainViewFactory::BindViewModelToView(TViewModel& viewModel, TViewModel*, QObject& view) const
{
    const auto trace = TLogging::BeginProc("TLumbraMainViewFactory.BindViewModelToView", viewModel.ClassName());
    auto& model = *CheckedCast<TLumbraMainViewModel>(&viewModel);
    auto& form = *CheckedCast<TForm>(&view);

    CreateMainMenu(*model.GetActions(), *model.GetMainMenu(), *model.GetToolbarMenu(), form);
    auto& panel = *new TLumbraMainViewPanel(form, model.Settings(), model.Views(), FLook);
    model.SetWindow(&panel.Focus());
    QObject::connect(&panel, &QObject::destroyed, &model, [&model] { model.SetWindow(nullptr); });
    FillPopupMenus(model, panel, form);
    panel.Pages().Follow(*model.GetViewModels());

    BindCommands(model, panel, form);
    BindTexts(model, panel, form);
    BindTree(model, panel.Tree());
    BindTabsAndFocus(model, panel);
    BindSettings(model);
}
