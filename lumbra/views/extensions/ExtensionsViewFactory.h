#pragma once

#include "lumbra/shell/tools/extensions/ExtensionsViewModel.h"
#include "lumbra/views/common/TabViewFactory.h"
#include "lumbra/views/extensions/ExtensionsView.h"

/// Ties the Extensions tab to the current database.
/// The extension that is selected there is the one that the main window's command unloads.
class TLumbraExtensionsViewFactory : public TTabViewFactory<TLumbraExtensionsViewModel, TLumbraExtensionsView> {
protected:
    void Bind(TLumbraExtensionsViewModel& viewModel, TLumbraExtensionsView& view,
              TLumbraMainViewModel& main) const override;
};
