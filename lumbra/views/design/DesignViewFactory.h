#pragma once

#include "lumbra/schema/viewmodels/DesignViewModel.h"
#include "lumbra/views/common/TabViewFactory.h"
#include "lumbra/views/design/DesignView.h"

/// Ties the Design tab to the selected object.
/// Its three designers are made by the factories below, which it finds in the registry.
class TLumbraDesignViewFactory : public TTabViewFactory<TLumbraDesignViewModel, TLumbraDesignView> {
public:
    explicit TLumbraDesignViewFactory(TViewFactories& views) : FViews(views) {}

protected:
    void Bind(TLumbraDesignViewModel& viewModel, TLumbraDesignView& view, TLumbraMainViewModel& main) const override;

private:
    TViewFactories& FViews;
};

/// Makes the designer of tables, the only one that shows names of constraints.
class TLumbraTableDesignViewFactory : public TTabViewFactory<TLumbraTableDesignViewModel, TLumbraObjectDesignView> {
protected:
    void Bind(TLumbraTableDesignViewModel& viewModel, TLumbraObjectDesignView& view,
              TLumbraMainViewModel& main) const override;
};

/// Makes the designer of views.
class TLumbraViewDesignViewFactory : public TTabViewFactory<TLumbraViewDesignViewModel, TLumbraObjectDesignView> {
protected:
    void Bind(TLumbraViewDesignViewModel& viewModel, TLumbraObjectDesignView& view,
              TLumbraMainViewModel& main) const override;
};

/// Makes the designer of virtual tables.
class TLumbraVirtualTableDesignViewFactory
    : public TTabViewFactory<TLumbraVirtualTableDesignViewModel, TLumbraObjectDesignView> {
protected:
    void Bind(TLumbraVirtualTableDesignViewModel& viewModel, TLumbraObjectDesignView& view,
              TLumbraMainViewModel& main) const override;
};
