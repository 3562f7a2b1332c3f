#include "lumbra/binding/ActionBinding.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Observers.h"
#include "platform/rtl/Text.h"

#include <list>

namespace {

const TPropertyInfo& EventOf(const QObject* source, const QString& name)
{
    const TPropertyInfo* event = ClassOf(source).FindProperty(name);
    if (!event || event->Kind() != TTypeKind::Event)
        throw EBindingException(Format("Method not found %s.%s", ClassOf(source).Name(), name));
    if (!event->IsWritable())
        throw EBindingException("Change event not found");
    return *event;
}

/// Arguments travel as bare addresses, so every target is checked, not only an event's first.
const TMethodInfo& MethodFor(const TPropertyInfo& event, const QObject* target, const QString& name)
{
    const TMethodInfo* method = ClassOf(target).FindMethod(name);
    if (!method)
        throw EBindingException(Format("Method %s not found in %s", name, ClassOf(target).Name()));
    const auto require = [&](bool matches, const char* what) {
        if (!matches)
            throw EBindingException(Format("%s do not match for %s and %s", what, name, event.TypeName()));
    };
    const QStringList parameters = event.EventParameterTypes();
    require(!method->ReturnsValue(), "Method types");
    require(method->ParameterTypes().size() == parameters.size(), "Number of parameters");
    require(method->ParameterTypes() == parameters, "Type of parameters");
    return *method;
}

} // namespace

/// The targets of one event. It owns the handler that the event holds, which becomes empty with it, so a
/// source is let go without being touched: it may be half destroyed by then.
class TActionBinding::TActionSourceInfo : public QObject, private TObserverListBase {
public:
    TActionSourceInfo(QObject* source, std::function<void()> onSourceEnd) : FSourceEnd(source, std::move(onSourceEnd))
    {}

    TMethod EventHandler()
    {
        return TMethod::FromFunction(this, [this](TMethod::TArguments arguments) { NotifyHandlers(arguments); });
    }

    void AddTarget(QObject* target, const TMethodInfo& method, std::function<void()> onTargetEnd)
    {
        const TMethod handler = method.Bind(target);
        if (ContainsHandler(handler))
            throw EBindingException("Action binding already exists");
        AddHandler(handler);
        TActionTargetInfo& added = FTargets.emplace_back();
        added.Target = target;
        added.MethodName = method.Name();
        added.Handler = handler;
        added.TargetEnd.Watch(target, std::move(onTargetEnd));
    }

    void RemoveTargets(const QObject* target, const QString& methodName)
    {
        FTargets.remove_if([&](const TActionTargetInfo& entry) {
            const bool matches =
                entry.Target == target && (methodName.isEmpty() || SameText(entry.MethodName, methodName));
            if (matches)
                RemoveHandler(entry.Handler);
            return matches;
        });
    }

    bool HasTargets() const { return !FTargets.empty(); }

private:
    struct TActionTargetInfo {
        const QObject* Target = nullptr;
        QString MethodName;
        TMethod Handler;
        TEndWatch TargetEnd;
    };

    std::list<TActionTargetInfo> FTargets;
    TEndWatch FSourceEnd;
};

TActionBinding::TActionBinding() = default;
TActionBinding::~TActionBinding() = default;

void TActionBinding::Add(QObject* source, const QString& sourceEventName, QObject* target,
                         const QString& targetMethodName)
{
    if (SameText(sourceEventName, u"OnDestroy"))
        throw EBindingException("OnDestroy cannot be bound");
    Assert(source && target, Format("Event %s cannot be bound without a source and a target", sourceEventName));
    const TPropertyInfo& event = EventOf(source, sourceEventName);
    const TMethodInfo& method = MethodFor(event, target, targetMethodName);
    const TEventKey key = KeyOf(source, event.Name());
    TakeOverEvent(source, event).AddTarget(target, method, [this, key, target] { RemoveTargets(key, target); });
}

void TActionBinding::Remove(QObject* source, const QString& sourceEventName, QObject* target,
                            const QString& targetMethodName)
{
    RemoveTargets(KeyOf(source, sourceEventName), target, targetMethodName);
}

void TActionBinding::RemoveBindingsForObject(const QObject* object)
{
    for (const auto& [key, info] : FSources)
        info->RemoveTargets(object, {});
    std::erase_if(FSources,
                  [object](const auto& entry) { return entry.first.first == object || !entry.second->HasTargets(); });
}

TActionBinding::TEventKey TActionBinding::KeyOf(const QObject* source, const QString& eventName)
{
    return {source, UpperCase(eventName)};
}

TActionBinding::TActionSourceInfo& TActionBinding::TakeOverEvent(QObject* source, const TPropertyInfo& event)
{
    const TEventKey key = KeyOf(source, event.Name());
    const auto found = FSources.find(key);
    const TMethod handler = event.GetEvent(source);
    if (handler && (found == FSources.end() || handler.Object() != found->second.get()))
        throw EBindingException("Source event handler already assigned");

    std::unique_ptr<TActionSourceInfo>& info = FSources[key];
    if (!info)
        info = std::make_unique<TActionSourceInfo>(source, [this, key] { FSources.erase(key); });
    if (!handler)
        event.SetEvent(source, info->EventHandler());
    return *info;
}

void TActionBinding::RemoveTargets(const TEventKey& key, const QObject* target, const QString& methodName)
{
    const auto found = FSources.find(key);
    if (found == FSources.end())
        return;
    found->second->RemoveTargets(target, methodName);
    if (!found->second->HasTargets())
        FSources.erase(found);
}

TActionBinding& ActionBinding()
{
    static TActionBinding registry;
    return registry;
}
