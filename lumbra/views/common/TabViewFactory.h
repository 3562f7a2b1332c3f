#pragma once

#include "lumbra/core/logging/Logging.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/ui/controls/ViewPanel.h"
#include "lumbra/ui/forms/ViewFactory.h"
#include "lumbra/views/common/Bindings.h"

class TResultsPanel;
class TRowsViewModel;
class TZentSynMemo;

/// Makes the view fill its container. A tab shows the title, and view and view model are selected together.
void BindTab(TViewModel& viewModel, TViewPanel& view);

/// The base of the factories of the main window's tabs: creates the view in the tab, which owns it, and makes the
/// bindings that all tabs have. A descendant adds its own in Bind.
template <class ViewModel, class View>
class TTabViewFactory : public TViewFactoryVcl {
public:
    TClass ViewModelClass() const final { return TClass::Of<ViewModel>(); }

    void BindViewModelToView(TViewModel& viewModel, TViewModel* mainViewModel, QObject& container) const final
    {
        const auto trace = TLogging::BeginProc(TClass::Of<View>().Name() + "Factory.BindViewModelToView");
        Assert(mainViewModel != nullptr, "A tab needs the main view model");
        auto* view = new View(CheckedCast<QWidget>(&container));
        BindTab(viewModel, *view);
        Bind(*CheckedCast<ViewModel>(&viewModel), *view, *CheckedCast<TLumbraMainViewModel>(mainViewModel));
    }

protected:
    virtual void Bind(ViewModel& viewModel, View& view, TLumbraMainViewModel& main) const = 0;
};

/// Lets rows, grid and text follow the settings, the changes of the databases and the type mappings.
void BindRows(TRowsViewModel& viewModel, TResultsPanel& results, TLumbraMainViewModel& main);
/// Lets an editor follow the settings.
void BindEditor(TZentSynMemo& editor, TLumbraMainViewModel& main);
