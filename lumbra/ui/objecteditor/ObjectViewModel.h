#pragma once

#include "lumbra/ui/objecteditor/Descriptors.h"

class TStartup;

/// Attributes by name, for values that a comma text can't be trusted with: translated captions.
using TAttributes = QList<std::pair<QString, QString>>;

/// Says how objects of one class are shown: which properties, in which order and with which buttons.
/// One is made for each form or list, and a derived class fills itself in its constructor:
///
///     Add<TStringProperty>("Where", "MultiLine=True", {{"Page", Localize("General")}});
///
/// Without descriptors it shows every published property of its class.
class TObjectViewModel {
public:
    explicit TObjectViewModel(TClass sourceClass = TClass::Of<TObject>()) : FSourceClass(sourceClass) {}
    virtual ~TObjectViewModel() = default;
    Q_DISABLE_COPY_MOVE(TObjectViewModel)

    QString Title;
    /// List and tabs count only with several pages, and one of them must stay on.
    bool ShowList = true;
    bool ShowTabs = true;
    /// Without an OK, a Cancel and an Apply button, edits reach the object at once.
    bool ShowOkButton = true;
    bool ShowCancelButton = true;
    bool ShowApplyButton = true;
    bool ShowResetButton = false;
    /// A form that is closed without OK asks first if something was changed.
    bool AskBeforeDiscarding = false;
    /// A descriptor has been added.
    TMethodOf<TObjectViewModel&, TProperty&> OnAttributeInit;

    TClass SourceClassType() const { return FSourceClass; }

    const std::vector<std::unique_ptr<TProperty>>& Properties() const { return FProperties; }
    /// Without regard to case; null when there is none.
    TProperty* PropertyByName(const QString& name) const;

    template <std::derived_from<TProperty> Descriptor = TProperty>
    Descriptor& Add(const QString& name, const QString& properties = {}, const TAttributes& captions = {})
    {
        auto descriptor = std::make_unique<Descriptor>();
        descriptor->Name = name;
        descriptor->SetProperties(properties);
        for (const auto& [attribute, value] : captions)
            descriptor->SetValue(attribute, value);
        return static_cast<Descriptor&>(Add(std::move(descriptor)));
    }
    TProperty& Add(std::unique_ptr<TProperty> descriptor);
    void Clear() { FProperties.clear(); }

private:
    TClass FSourceClass;
    std::vector<std::unique_ptr<TProperty>> FProperties;
};

using TObjectViewModelClass = std::unique_ptr<TObjectViewModel> (*)();

/// Until shutdown, objects of exactly that class are shown this way. Of several the earliest counts.
void RegisterObjectViewModel(TStartup& startup, TClass sourceClass, TObjectViewModelClass viewModelClass);

template <class Source, std::derived_from<TObjectViewModel> ViewModel>
void RegisterObjectViewModel(TStartup& startup)
{
    RegisterObjectViewModel(startup, TClass::Of<Source>(),
                            []() -> std::unique_ptr<TObjectViewModel> { return std::make_unique<ViewModel>(); });
}

/// Null when the class has none.
TObjectViewModelClass FindObjectViewModel(TClass sourceClass);
