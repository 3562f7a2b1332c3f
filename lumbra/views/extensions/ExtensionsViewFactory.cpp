#include "lumbra/views/extensions/ExtensionsViewFactory.h"

#include "lumbra/ui/settings/Settings.h"
#include "lumbra/views/common/MenuBuilder.h"
#include "platform/ui/Form.h"

void TLumbraExtensionsViewFactory::Bind(TLumbraExtensionsViewModel& viewModel, TLumbraExtensionsView& view,
                                        TLumbraMainViewModel& main) const
{
    BindProperties(&viewModel, view.GetExtensionsDataSource(), {{"ExtensionsDataSet", "DataSet"}});
    BindProperties(&viewModel, view.GetFunctionsDataSource(), {{"FunctionsDataSet", "DataSet"}});
    BindProperties(&viewModel, view.GetCollationsDataSource(), {{"CollationsDataSet", "DataSet"}});
    BindProperties(&viewModel, &main, {"CurrentExtension"});
    BindProperties(main.GetMetadataList(), &viewModel, {{"CurrentMetadata", "Metadata"}});
    BindProperties(&main.Settings(), &view.ExtensionPopupMenu(), {{"MenuFont", "Font"}});
    InitPopupMenu(*main.GetExtensionPopupMenu(), view.ExtensionPopupMenu(), *TForm::Of(&view));
}
