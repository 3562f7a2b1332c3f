#include "lumbra/views/database/DbPropertiesViewFactory.h"

#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/shell/commands/ActionStates.h"
#include "lumbra/shell/tools/repair/RepairPause.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/views/common/MenuBuilder.h"
#include "platform/ui/Form.h"

namespace {

void BindCommands(TLumbraDbPropertiesViewModel& viewModel, TLumbraDbPropertiesView& view, TLumbraMainViewModel& main)
{
    const auto bind = [&](TZentButton* button, const char* actionName, const char* method) {
        TZentAction* action = &main.ActionStates().Action(actionName);
        BindEvents(action, &viewModel, {{"OnExecute", method}});
        button->SetAction(FindAction(*TForm::Of(&view), actionName));
        return action;
    };
    bind(view.IntegrityCheckButton, "acIntegrityCheck", "IntegrityCheck");
    bind(view.VacuumButton, "acVacuum", "Vacuum");
    bind(view.ReindexButton, "acReindexAllTables", "Reindex");
    bind(view.RefreshButton, "acDatabaseRefresh", "Refresh");
    for (TZentAction* action : {bind(view.ApplyButton, "acApplyDbProperties", "Apply"),
                                bind(view.CancelButton, "acCancelDbProperties", "Cancel")})
        BindProperties(&viewModel, action, {{"Modified", "Enabled"}});
}

void BindRepairAndBackup(TLumbraDbPropertiesViewModel& viewModel, TLumbraDbPropertiesView& view,
                         TLumbraMainViewModel& main)
{
    BindEvents(view.BackupButton, &viewModel, {{"OnClick", "Backup"}});
    BindProperties(&viewModel, view.BackupButton, {{"CanBackup", "Enabled"}});
    BindEvents(view.RepairButton, &viewModel, {{"OnClick", "Repair"}});
    BindProperties(&viewModel, view.RepairButton, {{"CanRepair", "Enabled"}});
    BindEvents(&viewModel, &main, {"BeforeRepair", "AfterRepair"});
    viewModel.IsFileInUse = [&main](const QString& fileName) { return !DatabasesUsing(main, fileName).isEmpty(); };
}

} // namespace

void TLumbraDbPropertiesViewFactory::Bind(TLumbraDbPropertiesViewModel& viewModel, TLumbraDbPropertiesView& view,
                                          TLumbraMainViewModel& main) const
{
    BindEvents(&view, &viewModel,
               {{"OnEditDbProperties", "EditDbProperties"}, {"OnEditLibProperties", "EditLibProperties"}});
    BindProperties(&viewModel, view.DbDataSource, {{"DbDataSet", "DataSet"}});
    BindProperties(&viewModel, view.DbPropertiesDataSource, {{"DbPropertiesDataSet", "DataSet"}});
    BindProperties(&viewModel, view.LibPropertiesDataSource, {{"LibPropertiesDataSet", "DataSet"}});
    BindProperties(main.GetMetadataList(), &viewModel, {{"CurrentMetadata", "Metadata"}});
    BindEvents(main.GetMetadataList(), &viewModel,
               {{"OnChange", "MetadataChange"}, {"AfterExecute", "AfterExecuteSQL"}});
    BindCommands(viewModel, view, main);
    BindRepairAndBackup(viewModel, view, main);
    PropertyBinding().Persist(&view, "DbGridHeight", "DbPropertiesGridHeight", "OnDbGridResize");
}
