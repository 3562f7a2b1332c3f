#pragma once

#include "lumbra/core/ServiceLocator.h"
#include "platform/rtl/StringList.h"

/// The service that keeps persisted bindings from one run to the next, as lines "key=value".
class IPersistedProperties {
public:
    virtual ~IPersistedProperties() = default;
    /// The list itself; bindings change it in place.
    virtual TStringList* GetStoredProperties() const = 0;
    /// Copies the lines.
    virtual void SetStoredProperties(TStringList* value) = 0;
};
Q_DECLARE_INTERFACE(IPersistedProperties, "{6DF9189A-F474-4132-B69C-AABDA03A3DBF}")

/// Null while nobody provides the service.
inline std::shared_ptr<IPersistedProperties> GetPersistedProperties()
{
    return TryGetService<IPersistedProperties>();
}
