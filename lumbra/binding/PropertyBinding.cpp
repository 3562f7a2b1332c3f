#include "lumbra/binding/PropertyBinding.h"

#include "lumbra/binding/PersistedProperties.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/core/objects/NotifyProperty.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Text.h"
#include "platform/rtl/Variants.h"

#include <QScopeGuard>
#include <QVarLengthArray>

#include <vector>

struct TPropertyBinding::TBindInfo {
    TBoundProperty Source{};
    /// Without an object the binding persists its source under Key.
    TBoundProperty Target{};
    const TPropertyConverter* Converter = nullptr;
    QString Key;
    TEndWatch TargetEnd;
    /// A change under way may still hold the binding.
    bool Removed = false;
};

/// Owns the handlers that the source was given. They become empty with this object, so a source is let go
/// without being touched: it may be half destroyed by then.
struct TPropertyBinding::TSourceInfo : QObject {
    ~TSourceInfo() override
    {
        for (const auto& binding : Bindings)
            binding->Removed = true;
    }

    std::vector<std::shared_ptr<TBindInfo>> Bindings;
    TNotifyEvent ComponentChange;
    TEndWatch SourceEnd;
};

namespace {

TBoundProperty PropertyOf(QObject* object, const QString& name)
{
    Assert(object != nullptr, Format("Property %s cannot be bound without an object", name));
    const TPropertyInfo* property = ClassOf(object).FindProperty(name);
    if (!property)
        throw EBindingException(Format("Property %s does not exist in class %s", name, ClassOf(object).Name()));
    return {object, property};
}

const TPropertyInfo& ChangeEventOf(const QObject* source, const QString& name)
{
    const TPropertyInfo* event = ClassOf(source).FindProperty(name);
    if (!event)
        throw EBindingException(Format("%s.%s is not published", ClassOf(source).Name(), name));
    if (event->Type() != QMetaType::fromType<TNotifyEvent>())
        throw EBindingException(Format("%s.%s is not TNotifyEvent", ClassOf(source).Name(), name));
    if (!event->IsWritable())
        throw EBindingException(Format("Change event %s not found in class %s", name, ClassOf(source).Name()));
    return *event;
}

} // namespace

TPropertyBinding::TPropertyBinding() = default;
TPropertyBinding::~TPropertyBinding() = default;

void TPropertyBinding::Add(QObject* source, const QString& sourcePropertyName, QObject* target,
                           const QString& targetPropertyName, const QString& changeEvent)
{
    const TBoundProperty from = PropertyOf(source, sourcePropertyName);
    const TBoundProperty to = PropertyOf(target, targetPropertyName);
    const TPropertyConverter& converter = TPropertyConverter::Find(*from.Info, *to.Info);

    const std::shared_ptr<TBindInfo> binding = Attach(from, changeEvent);
    binding->Target = to;
    binding->Converter = &converter;
    binding->TargetEnd.Watch(target, [this, source, target] {
        RemoveWhere(source, [target](const TBindInfo& other) { return other.Target.Object == target; });
    });
    Update(*binding);
}

void TPropertyBinding::Persist(QObject* source, const QString& sourcePropertyName, const QString& key,
                               const QString& changeEvent)
{
    const TBoundProperty property = PropertyOf(source, sourcePropertyName);
    Attach(property, changeEvent)->Key = key;

    const auto trace = TLogging::BeginProc("TPropertyBinding.UpdateProperty");
    // A damaged settings file must not keep a window from opening.
    try {
        if (const QString stored = GetPersistedValue(key); !stored.isEmpty())
            property.Info->SetValue(source, stored);
    } catch (const EConvertError&) {
        TLogging::LogFailure(key, std::current_exception());
    } catch (const EPropertyError&) {
        TLogging::LogFailure(key, std::current_exception());
    }
}

void TPropertyBinding::Remove(QObject* source, const QString& sourcePropertyName, QObject* target,
                              const QString& targetPropertyName, const QString& changeEvent)
{
    if (!changeEvent.isEmpty()) {
        const TMethod handler = ChangeEventOf(source, changeEvent).GetEvent(source);
        if (!handler)
            throw EBindingException("Change event handler unassigned");
        if (!HoldsEvent(source, handler))
            throw EBindingException("Change event handler assigned to a different object");
    }
    RemoveWhere(source, [&](const TBindInfo& binding) {
        return target && binding.Target.Object == target && SameText(binding.Source.Info->Name(), sourcePropertyName) &&
               SameText(binding.Target.Info->Name(), targetPropertyName);
    });
}

void TPropertyBinding::RemoveBindingsForObject(const QObject* object)
{
    if (!object)
        return;
    FSources.erase(object);
    std::erase_if(FLoans, [object](const auto& loan) { return loan.first.Object == object; });
    std::vector<const QObject*> sources;
    for (const auto& [source, info] : FSources)
        sources.push_back(source);
    for (const QObject* source : sources)
        RemoveWhere(source, [object](const TBindInfo& binding) { return binding.Target.Object == object; });
}

std::shared_ptr<TPropertyBinding::TBindInfo> TPropertyBinding::Attach(TBoundProperty source, const QString& changeEvent)
{
    if (!changeEvent.isEmpty()) {
        const TPropertyInfo& event = ChangeEventOf(source.Object, changeEvent);
        const TMethod handler = event.GetEvent(source.Object);
        if (handler && !HoldsEvent(source.Object, handler))
            throw EBindingException("Change event handler already assigned");
        event.SetEvent(source.Object, SourceInfo(source.Object).ComponentChange);
    }
    auto binding = std::make_shared<TBindInfo>();
    binding->Source = source;
    SourceInfo(source.Object).Bindings.push_back(binding);
    return binding;
}

TPropertyBinding::TSourceInfo& TPropertyBinding::SourceInfo(QObject* source)
{
    std::unique_ptr<TSourceInfo>& info = FSources[source];
    if (info)
        return *info;
    info = std::make_unique<TSourceInfo>();
    info->SourceEnd.Watch(source, [this, source] { FSources.erase(source); });
    info->ComponentChange = {info.get(), [this, source](QObject*) { CheckChanged(source, {}); }};
    if (auto* notifying = dynamic_cast<INotifyPropertyChanged*>(source)) {
        notifying->AddObserver({info.get(), [this, source](QObject* sender, const QString& propertyName) {
                                    if (sender == source)
                                        CheckChanged(source, propertyName);
                                }});
    }
    return *info;
}

bool TPropertyBinding::HoldsEvent(const QObject* source, const TMethod& handler) const
{
    const auto found = FSources.find(source);
    return found != FSources.end() && handler.Object() == found->second.get();
}

void TPropertyBinding::RemoveWhere(const QObject* source, const std::function<bool(const TBindInfo&)>& matches)
{
    const auto found = FSources.find(source);
    if (found == FSources.end())
        return;
    auto& bindings = found->second->Bindings;
    for (const auto& binding : bindings)
        binding->Removed = matches(*binding);
    std::erase_if(bindings, [](const auto& binding) { return binding->Removed; });
    if (bindings.empty())
        FSources.erase(found);
}

void TPropertyBinding::CheckChanged(const QObject* source, const QString& propertyName)
{
    const auto trace = TLogging::BeginProc("TPropertyBinding.CheckChanged", propertyName);
    QVarLengthArray<std::shared_ptr<TBindInfo>, 8> affected;
    for (const auto& binding : FSources.at(source)->Bindings) {
        if (propertyName.isEmpty() || SameText(binding->Source.Info->Name(), propertyName))
            affected.append(binding);
    }
    for (auto binding = affected.rbegin(); binding != affected.rend(); ++binding) {
        if (!(*binding)->Removed)
            Update(**binding);
    }
}

void TPropertyBinding::Update(const TBindInfo& binding)
{
    const TBoundProperty source = binding.Source;
    const TBoundProperty target = binding.Target;
    if (!target.Object)
        return SetPersistedValue(binding.Key, VarToStr(source.Info->GetValue(source.Object)));
    if (IsDestroying(target.Object))
        return;
    if (!source.Info->ObjectClass() || !target.Info->ObjectClass())
        return binding.Converter->UpdateProperty(source, target);

    // The setter may free both, and one that fails may have stored the object all the same.
    const QPointer<QObject> object = source.Info->GetObject(source.Object);
    const QPointer<QObject> receiver = target.Object;
    const auto watch = qScopeGuard([&] {
        Guard([&] {
            if (receiver && target.Info->GetObject(receiver) == object)
                WatchLoan(target, object);
        });
    });
    binding.Converter->UpdateProperty(source, target);
}

void TPropertyBinding::WatchLoan(TBoundProperty target, QObject* object)
{
    if (!object) {
        FLoans.erase(target);
        return;
    }
    TLoan& loan = FLoans[target];
    loan.TargetEnd.Watch(target.Object, [this, target] { FLoans.erase(target); });
    loan.ObjectEnd.Watch(object, [this, target, object] {
        FLoans.erase(target);
        // Somebody may have given the target another object since.
        if (target.Info->GetObject(target.Object) == object)
            target.Info->SetObject(target.Object, nullptr);
    });
}

QString TPropertyBinding::GetPersistedValue(const QString& key) const
{
    const auto service = GetPersistedProperties();
    return (service ? *service->GetStoredProperties() : FUnsavedValues).GetValue(key);
}

void TPropertyBinding::SetPersistedValue(const QString& key, const QString& value)
{
    if (value == GetPersistedValue(key))
        return;
    const auto service = GetPersistedProperties();
    (service ? *service->GetStoredProperties() : FUnsavedValues).SetValue(key, value);
}

TPropertyBinding& PropertyBinding()
{
    static TPropertyBinding registry;
    return registry;
}
