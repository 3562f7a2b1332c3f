#include "lumbra/views/data/DataViewFactory.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/settings/Settings.h"

void TLumbraDataViewFactory::Bind(TLumbraDataViewModel& viewModel, TLumbraDataView& view,
                                  TLumbraMainViewModel& main) const
{
    BindProperties(&viewModel, view.GetDataSource(), {"DataSet"});
    BindProperties(&main.Settings(), viewModel.GetDataSet(), {"ShowRowID"});
    BindRows(viewModel, view.Results(), main);
    BindProperties(main.GetMetadataList(), &viewModel, {"CurrentObject"});
    BindEvents(&view.RefreshButton(), &viewModel, {{"OnClick", "Refresh"}});
}
