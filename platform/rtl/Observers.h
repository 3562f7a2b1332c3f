#pragma once

#include "platform/rtl/Method.h"

#include <memory>
#include <vector>

/// The untyped part of TObserverList.
class TObserverListBase {
public:
    Q_DISABLE_COPY_MOVE(TObserverListBase)

    TObserverListBase() = default;
    ~TObserverListBase() { Clear(); }

    bool IsEmpty() const { return Count() == 0; }
    /// The handlers whose objects still live.
    int Count() const;
    void Clear();

protected:
    void AddHandler(const TMethod& handler);
    void RemoveHandler(const TMethod& handler);
    bool ContainsHandler(const TMethod& handler) const;
    void NotifyHandlers(TMethod::TArguments arguments) const;

private:
    /// Shared with the notifications under way: emptying a slot takes its handler out of those too.
    std::vector<std::shared_ptr<TMethod>> FSlots;
};

template <class Event>
class TObserverList;

/// The observers of one subject, called in the order in which they were added: `TObserverList<TNotifyEvent>`.
/// A handler may add and remove observers, free other observers and free the subject: those that are gone
/// are skipped, new ones wait for the next notification. Observers that end need not remove themselves.
/// An exception of a handler ends the notification and reaches the caller.
template <class... Args>
class TObserverList<TMethodOf<Args...>> : public TObserverListBase {
public:
    using TEvent = TMethodOf<Args...>;

    /// A handler that is already there stays where it is.
    void Add(const TEvent& handler) { AddHandler(handler); }
    void Remove(const TEvent& handler) { RemoveHandler(handler); }
    bool Contains(const TEvent& handler) const { return ContainsHandler(handler); }

    void Notify(Args... args) const
    {
        void* const addresses[] = {const_cast<void*>(static_cast<const void*>(std::addressof(args)))..., nullptr};
        NotifyHandlers(addresses);
    }
};
