#pragma once

#include "lumbra/ui/forms/ViewFactory.h"

class TLookAndFeel;

/// Builds the main window for the main view model and binds the two, the open databases and the settings to
/// each other by name. Afterwards window and view model never call one another.
class TLumbraMainViewFactory : public TViewFactoryVcl {
public:
    /// The look outlives the window.
    explicit TLumbraMainViewFactory(TLookAndFeel& look) : FLook(look) {}

    TClass ViewModelClass() const override;
    void BindViewModelToView(TViewModel& viewModel, TViewModel* mainViewModel, QObject& view) const override;

private:
    TLookAndFeel& FLook;
};
