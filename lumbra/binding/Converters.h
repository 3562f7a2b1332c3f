#pragma once

#include "platform/rtl/Rtti.h"

/// One published property of one object.
struct TBoundProperty {
    QObject* Object;
    const TPropertyInfo* Info;

    auto operator<=>(const TBoundProperty&) const = default;
};

/// One way to carry a value from one kind of property to another. Each writes the target only when its
/// value differs: that is what brings chains and two-way pairs of bindings to rest.
struct TPropertyConverter {
    /// As the log shows it.
    const char* Name;
    bool (*Handles)(const TPropertyInfo& source, const TPropertyInfo& target);
    void (*Copy)(TBoundProperty source, TBoundProperty target);

    /// The converter for the declared types; raises EBindingException when there is none.
    static const TPropertyConverter& Find(const TPropertyInfo& source, const TPropertyInfo& target);
    void UpdateProperty(TBoundProperty source, TBoundProperty target) const;
};

/// It is asked before all that were there earlier, also by the bindings that exist. Main thread only.
void RegisterPropertyConverter(const TPropertyConverter& converter);
