#pragma once

#include <QByteArray>
#include <QHash>

#include <atomic>
#include <chrono>
#include <memory>
#include <mutex>

/// What a server knows of one client between its calls, which may run side by side.
struct TRestSession {
    /// It stands for the password: never log it.
    const QByteArray Number;
    /// For the methods: whether one of them has let this client in.
    std::atomic<bool> Admitted = false;
};

/// The open sessions of a server. One that was not used for `lifetime` ends and is forgotten. Any thread may call.
class TRestSessions {
public:
    explicit TRestSessions(std::chrono::milliseconds lifetime) : FLifetime(lifetime) {}

    std::shared_ptr<TRestSession> Open();
    /// Counts as a use. Null for a session that is unknown or has ended.
    std::shared_ptr<TRestSession> Find(const QByteArray& number);

private:
    using TClock = std::chrono::steady_clock;

    struct TEntry {
        std::shared_ptr<TRestSession> Session;
        TClock::time_point End;
    };

    const std::chrono::milliseconds FLifetime;
    std::mutex FMutex;
    QHash<QByteArray, TEntry> FEntries;
    TClock::time_point FNextSweep;
};
