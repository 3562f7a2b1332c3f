#pragma once

#include "lumbra/shell/tabs/QueryBuilderViewModel.h"
#include "lumbra/views/builder/QueryBuilderView.h"
#include "lumbra/views/common/TabViewFactory.h"

/// Ties the query builder to the current database and to the layout that is kept for it.
/// The main window's actions exist by then.
class TLumbraQueryBuilderViewFactory : public TTabViewFactory<TLumbraQueryBuilderViewModel, TLumbraQueryBuilderView> {
protected:
    void Bind(TLumbraQueryBuilderViewModel& viewModel, TLumbraQueryBuilderView& view,
              TLumbraMainViewModel& main) const override;
};
