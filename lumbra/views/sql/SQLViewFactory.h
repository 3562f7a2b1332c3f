#pragma once

#include "lumbra/shell/sql/SQLViewModel.h"
#include "lumbra/views/common/TabViewFactory.h"
#include "lumbra/views/sql/SQLView.h"

/// Ties an SQL tab's view to its view model, the main view model and the settings.
/// The main window's actions and popup menus exist by then.
class TLumbraSQLViewFactory : public TTabViewFactory<TLumbraSQLViewModel, TLumbraSQLView> {
protected:
    void Bind(TLumbraSQLViewModel& viewModel, TLumbraSQLView& view, TLumbraMainViewModel& main) const override;
};
