#pragma once

#include "lumbra/schema/viewmodels/DataViewModel.h"
#include "lumbra/views/common/TabViewFactory.h"
#include "lumbra/views/data/DataView.h"

/// Ties the Data tab's view to its view model, the selected object and the settings.
class TLumbraDataViewFactory : public TTabViewFactory<TLumbraDataViewModel, TLumbraDataView> {
protected:
    void Bind(TLumbraDataViewModel& viewModel, TLumbraDataView& view, TLumbraMainViewModel& main) const override;
};
