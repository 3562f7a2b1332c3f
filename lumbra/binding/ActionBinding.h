#pragma once

#include "lumbra/binding/Exceptions.h"
#include "platform/rtl/Rtti.h"

#include <map>
#include <memory>

/// Lets a published event of a source call published (Q_INVOKABLE) methods of targets, in the order in which
/// they were bound. Names ignore case. Any event can be bound, to methods without a result that have exactly
/// its parameter types; what one target writes to a reference, the next one sees.
/// A binding ends with its source or its target, also while the event fires. A refusal is an EBindingException
/// and changes nothing; a failure of a method reaches whoever fired the event. Main thread only.
class TActionBinding {
public:
    Q_DISABLE_COPY_MOVE(TActionBinding)

    TActionBinding();
    ~TActionBinding();

    void Add(QObject* source, const QString& sourceEventName, QObject* target, const QString& targetMethodName);
    /// The event is empty again after its last binding. One that doesn't exist is ignored.
    void Remove(QObject* source, const QString& sourceEventName, QObject* target, const QString& targetMethodName);
    void RemoveBindingsForObject(const QObject* object);

private:
    class TActionSourceInfo;
    using TEventKey = std::pair<const QObject*, QString>;

    static TEventKey KeyOf(const QObject* source, const QString& eventName);
    TActionSourceInfo& TakeOverEvent(QObject* source, const TPropertyInfo& event);
    /// Without a name, all methods of that target.
    void RemoveTargets(const TEventKey& key, const QObject* target, const QString& methodName = {});

    std::map<TEventKey, std::unique_ptr<TActionSourceInfo>> FSources;
};

/// The registry that serves the whole program.
TActionBinding& ActionBinding();
