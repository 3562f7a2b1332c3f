#include "platform/rtl/Observers.h"

#include <QVarLengthArray>

#include <algorithm>

int TObserverListBase::Count() const
{
    return int(std::count_if(FSlots.begin(), FSlots.end(), [](const auto& slot) { return bool(*slot); }));
}

void TObserverListBase::Clear()
{
    for (const auto& slot : std::exchange(FSlots, {}))
        *slot = {};
}

void TObserverListBase::AddHandler(const TMethod& handler)
{
    if (!handler || ContainsHandler(handler))
        return;
    std::erase_if(FSlots, [](const auto& slot) { return !*slot; });
    FSlots.push_back(std::make_shared<TMethod>(handler));
}

void TObserverListBase::RemoveHandler(const TMethod& handler)
{
    for (const auto& slot : FSlots) {
        if (*slot == handler)
            *slot = {};
    }
    std::erase_if(FSlots, [](const auto& slot) { return !*slot; });
}

bool TObserverListBase::ContainsHandler(const TMethod& handler) const
{
    return handler && std::any_of(FSlots.begin(), FSlots.end(), [&](const auto& slot) { return *slot == handler; });
}

void TObserverListBase::NotifyHandlers(TMethod::TArguments arguments) const
{
    // Nothing of this list is touched after the first call: it may be gone.
    const QVarLengthArray<std::shared_ptr<TMethod>, 8> snapshot(FSlots.begin(), FSlots.end());
    for (const auto& slot : snapshot)
        slot->Invoke(arguments);
}
