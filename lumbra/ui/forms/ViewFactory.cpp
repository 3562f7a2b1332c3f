#include "lumbra/ui/forms/ViewFactory.h"

#include "lumbra/core/logging/Logging.h"
#include "lumbra/ui/forms/ViewForm.h"

std::unique_ptr<QObject> TViewFactoryVcl::CreateViewContainer(const TViewModel& viewModel) const
{
    auto form = std::make_unique<TViewForm>();
    if (!viewModel.IsSplashScreen() && !TForm::MainForm())
        form->MakeMainForm();
    form->SetPersistPlacement(true);
    form->SetName(viewModel.ClassName());
    return form;
}

void TViewFactories::RegisterViewFactoryClass(std::unique_ptr<TViewFactory> factory)
{
    if (GetViewFactoryClass(factory->ViewModelClass()))
        throw Exception("View factory already registered for " + factory->ViewModelClass().Name());
    FFactories.push_back(std::move(factory));
}

const TViewFactory* TViewFactories::GetViewFactoryClass(TClass viewModelClass) const
{
    for (const auto& factory : FFactories) {
        if (factory->ViewModelClass() == viewModelClass)
            return factory.get();
    }
    return nullptr;
}

TViewModelAndView TViewFactories::CreateServiceClasses(TClass viewModelClass)
{
    const auto trace = TLogging::BeginProc("CreateServiceClasses", viewModelClass.Name());
    std::unique_ptr<TViewModel> viewModel = viewModelClass.CreateAs<TViewModel>();
    std::unique_ptr<QObject> view = CreateView(*viewModel);
    return {std::move(viewModel), std::move(view)};
}

std::unique_ptr<QObject> TViewFactories::CreateView(TViewModel& viewModel)
{
    const auto trace = TLogging::BeginProc("TViewFactory.CreateView");
    std::unique_ptr<QObject> view = FactoryFor(viewModel).CreateViewContainer(viewModel);
    InitializeView(viewModel, *view);
    return view;
}

void TViewFactories::InitializeView(TViewModel& viewModel, QObject& view)
{
    const auto trace = TLogging::BeginProc("TViewFactory.InitializeView");
    const TViewFactory& factory = FactoryFor(viewModel);
    viewModel.SetViewContainer(&view);
    if (!FMainViewModel && viewModel.IsMainViewModel())
        FMainViewModel = &viewModel;
    factory.BindViewModelToView(viewModel, FMainViewModel, view);
}

const TViewFactory& TViewFactories::FactoryFor(const TViewModel& viewModel) const
{
    const TViewFactory* factory = GetViewFactoryClass(ClassOf(&viewModel));
    if (!factory)
        throw Exception("View factory class not found for " + viewModel.ClassName());
    return *factory;
}
