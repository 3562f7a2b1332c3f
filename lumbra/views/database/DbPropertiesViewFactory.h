#pragma once

#include "lumbra/shell/tools/properties/DbPropertiesViewModel.h"
#include "lumbra/views/common/TabViewFactory.h"
#include "lumbra/views/database/DbPropertiesView.h"

/// Ties the Database tab's view to its view model, which also answers the commands of the Database menu.
/// The main window's actions and popup menus exist by then.
class TLumbraDbPropertiesViewFactory : public TTabViewFactory<TLumbraDbPropertiesViewModel, TLumbraDbPropertiesView> {
protected:
    void Bind(TLumbraDbPropertiesViewModel& viewModel, TLumbraDbPropertiesView& view,
              TLumbraMainViewModel& main) const override;
};
