#pragma once

#include "platform/firebird/Server.h"

#include <atomic>
#include <chrono>
#include <functional>
#include <thread>

class TServerSockets;

/// How long the calls of this process wait for a server.
struct TFirebirdPatience {
    /// For a server that answers neither the call nor a second connection. One that answers may take any time.
    std::chrono::milliseconds Silence = std::chrono::minutes(3);
    /// For any server, from the moment at which IsEnding was first seen to be true.
    std::chrono::milliseconds AtTheEnd = std::chrono::seconds(10);
    /// Called on other threads.
    std::function<bool()> IsEnding = {};
};

/// Holds for open connections too. Any thread may call.
void SetFirebirdPatience(TFirebirdPatience patience);

/// Looks at the calls of one connection from a thread of its own, and hangs up when the patience is spent: the call
/// that waits then fails. The connection owns it, and tells it of each call through TStatus.
class TServerWatch {
public:
    explicit TServerWatch(const TFirebirdServer& server);

    /// Calls happen only between these two, which may nest.
    void BeginWaiting() { ++FWaits; }
    void EndWaiting() { --FWaits; }
    /// A new call shows that the one before it was answered.
    void CountCall() { FCalls.fetch_add(1, std::memory_order_relaxed); }

    /// Why it has hung up; null while it has not.
    const char* GetVerdict() const { return FVerdict; }

private:
    void Run(const std::stop_token& stop);
    /// Returns when the call that waits now has returned, or has been given up.
    void Follow(const TServerSockets& sockets, const std::stop_token& stop);

    const TFirebirdServer FServer;
    std::atomic<int> FWaits = 0;
    std::atomic<quint64> FCalls = 0;
    std::atomic<const char*> FVerdict = nullptr;
    std::jthread FThread;
};
