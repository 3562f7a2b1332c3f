#include "lumbra/views/common/TabViewFactory.h"

#include "lumbra/schema/viewmodels/RowsViewModel.h"
#include "lumbra/ui/controls/Containers.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/editor/SynMemo.h"
#include "lumbra/ui/grid/StoppableWork.h"
#include "lumbra/ui/settings/Settings.h"
#include "lumbra/views/data/ResultsPanel.h"
#include "lumbra/views/data/SQLiteDBGrid.h"

void BindTab(TViewModel& viewModel, TViewPanel& view)
{
    FillParent(view);
    if (auto* tab = qobject_cast<TZentTabSheet*>(view.parentWidget()))
        BindProperties(&viewModel, tab, {{"Title", "Caption"}});
    BindProperties(&viewModel, &view, {"Selected"});
    BindProperties(&view, &viewModel, {"Selected"}, "OnSelectedChange");
}

void BindRows(TRowsViewModel& viewModel, TResultsPanel& results, TLumbraMainViewModel& main)
{
    TSQLiteDBGrid& grid = results.Grid();
    grid.MetadataList = main.GetMetadataList();
    viewModel.OnLongWork = {&grid, &TSQLiteDBGrid::RunLongWork};
    viewModel.OnUnaskedWork = [&viewModel](const std::function<void()>& work) {
        RunStoppable(&viewModel.Rows(), work, TWorkOrigin::Program);
    };
    BindProperties(&results, &viewModel, {"Shown"}, "OnShownChange");
    BindProperties(&main.Settings(), &results, {"ShowResults", "MaxTextSize"});
    BindProperties(&main.Settings(), &results.TextResults(), {{"EditorFont", "Font"}});
    BindProperties(&main.Settings(), &grid,
                   {"ShowFilter", "CellSelect", "CellAutoHeight", "ImmediateEditor", "EnterKey", "ShowCellHints",
                    "ShowImages", "ShowEditButtons", "ShowNullValues", "ShowHyperlinks", "HighlightSuspiciousValues"});
    BindProperties(
        &main.Settings(), &viewModel,
        {"ShowImages", "NumTimeType", "MaxBlobSize", "ShowRecordNumbers", {"ShowRecordCounts", "ShowRecordCount"}});
    BindEvents(main.GetMetadataList(), &viewModel, {{"OnChange", "MetadataChange"}});
    BindEvents(&main, &viewModel, {{"OnTypeMappingsChanged", "TypeMappingsChanged"}});
    BindEvents(&grid, &main, {{"OnDblClick", "GridDblClick"}});
}

void BindEditor(TZentSynMemo& editor, TLumbraMainViewModel& main)
{
    BindProperties(&main.Settings(), &editor, {{"EditorFont", "Font"}, "WordWrap", "TabWidth", "SmartTabs"});
}
