#pragma once

#include "lumbra/core/Startup.h"

#include <vector>

/// Appends to a registry until shutdown, which takes the entries out in reverse order.
template <class Entry>
void RegisterUntilShutdown(TStartup& startup, std::vector<Entry>& registry, std::type_identity_t<Entry> entry)
{
    registry.push_back(std::move(entry));
    startup.OnShutdown([&registry] { registry.pop_back(); });
}
