#include "lumbra/ui/objecteditor/ObjectViewModel.h"

#include "lumbra/ui/objecteditor/Registry.h"
#include "platform/rtl/Text.h"

namespace {

std::vector<std::pair<TClass, TObjectViewModelClass>> ViewModelClasses;

} // namespace

TProperty* TObjectViewModel::PropertyByName(const QString& name) const
{
    for (const auto& descriptor : FProperties) {
        if (SameText(descriptor->Name, name))
            return descriptor.get();
    }
    return nullptr;
}

TProperty& TObjectViewModel::Add(std::unique_ptr<TProperty> descriptor)
{
    TProperty& added = *FProperties.emplace_back(std::move(descriptor));
    added.FOwner = this;
    OnAttributeInit(*this, added);
    return added;
}

void RegisterObjectViewModel(TStartup& startup, TClass sourceClass, TObjectViewModelClass viewModelClass)
{
    RegisterUntilShutdown(startup, ViewModelClasses, {sourceClass, viewModelClass});
}

TObjectViewModelClass FindObjectViewModel(TClass sourceClass)
{
    for (const auto& [described, viewModelClass] : ViewModelClasses) {
        if (described == sourceClass)
            return viewModelClass;
    }
    return nullptr;
}
