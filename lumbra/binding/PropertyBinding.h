#pragma once

#include "lumbra/binding/Converters.h"
#include "lumbra/binding/Exceptions.h"
#include "platform/rtl/StringList.h"

#include <map>
#include <memory>
#include <unordered_map>

/// Copies published properties from sources to targets: when a binding is made, and whenever the source
/// reports a change, the newest binding first. Names ignore case. A source reports through
/// INotifyPropertyChanged, or through a published TNotifyEvent that the registry takes over.
/// A binding ends with its source or its target, also in the middle of a change. A refusal is an
/// EBindingException and changes nothing; a failure of a setter reaches whoever changed the source.
/// Main thread only.
class TPropertyBinding {
public:
    Q_DISABLE_COPY_MOVE(TPropertyBinding)

    TPropertyBinding();
    ~TPropertyBinding();

    /// The change event updates all bindings of its source. An object that was copied into the target is
    /// replaced by null when it ends.
    void Add(QObject* source, const QString& sourcePropertyName, QObject* target, const QString& targetPropertyName,
             const QString& changeEvent = {});
    /// Restores the property from the text that IPersistedProperties has under the key, and stores it there
    /// after each change. A stored text that doesn't fit the property is logged and ignored.
    void Persist(QObject* source, const QString& sourcePropertyName, const QString& key,
                 const QString& changeEvent = {});
    /// The source's change events become free again with its last binding.
    void Remove(QObject* source, const QString& sourcePropertyName, QObject* target, const QString& targetPropertyName,
                const QString& changeEvent = {});
    void RemoveBindingsForObject(const QObject* object);

private:
    struct TBindInfo;
    struct TSourceInfo;

    /// An object that a binding has put into a target.
    struct TLoan {
        TEndWatch ObjectEnd;
        TEndWatch TargetEnd;
    };

    std::shared_ptr<TBindInfo> Attach(TBoundProperty source, const QString& changeEvent);
    TSourceInfo& SourceInfo(QObject* source);
    bool HoldsEvent(const QObject* source, const TMethod& handler) const;
    void RemoveWhere(const QObject* source, const std::function<bool(const TBindInfo&)>& matches);

    /// An empty name stands for all properties.
    void CheckChanged(const QObject* source, const QString& propertyName);
    void Update(const TBindInfo& binding);
    void WatchLoan(TBoundProperty target, QObject* object);
    QString GetPersistedValue(const QString& key) const;
    void SetPersistedValue(const QString& key, const QString& value);

    std::unordered_map<const QObject*, std::unique_ptr<TSourceInfo>> FSources;
    /// Kept apart from the bindings: a source that ends often frees what it has lent just afterwards.
    std::map<TBoundProperty, TLoan> FLoans;
    /// Stands in while there is no IPersistedProperties.
    TStringList FUnsavedValues;
};

/// The registry that serves the whole program.
TPropertyBinding& PropertyBinding();
