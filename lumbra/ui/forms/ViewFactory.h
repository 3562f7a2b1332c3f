#pragma once

#include "lumbra/binding/ViewModel.h"
#include "platform/rtl/Rtti.h"

#include <QPointer>

#include <memory>
#include <vector>

/// Knows the view of one view-model class, so that view models never name a view. It has no state.
class TViewFactory {
public:
    virtual ~TViewFactory() = default;

    virtual TClass ViewModelClass() const = 0;
    virtual std::unique_ptr<QObject> CreateViewContainer(const TViewModel& viewModel) const = 0;
    /// Creates the view's content inside the container and ties it to the view model.
    /// The main view model is null while none is known.
    virtual void BindViewModelToView(TViewModel& viewModel, TViewModel* mainViewModel, QObject& view) const = 0;
};

/// The base of the program's factories. The container is a TViewForm that remembers its placement under the
/// view model's class name; the first one that is no splash screen becomes the main form.
class TViewFactoryVcl : public TViewFactory {
public:
    std::unique_ptr<QObject> CreateViewContainer(const TViewModel& viewModel) const override;
};

struct TViewModelAndView {
    std::unique_ptr<TViewModel> ViewModel;
    std::unique_ptr<QObject> View;
};

/// The factories of all views. A factory serves exactly its own class, not the classes derived from it.
/// Start-up creates the registry and fills it. Main thread only.
class TViewFactories {
public:
    /// Raises when the view-model class has a factory already.
    void RegisterViewFactoryClass(std::unique_ptr<TViewFactory> factory);
    /// Null when there is none.
    const TViewFactory* GetViewFactoryClass(TClass viewModelClass) const;

    TViewModelAndView CreateServiceClasses(TClass viewModelClass);
    std::unique_ptr<QObject> CreateView(TViewModel& viewModel);
    /// Binds the view model to a container that exists already, such as a tab.
    void InitializeView(TViewModel& viewModel, QObject& view);

private:
    const TViewFactory& FactoryFor(const TViewModel& viewModel) const;

    std::vector<std::unique_ptr<TViewFactory>> FFactories;
    QPointer<TViewModel> FMainViewModel;
};
