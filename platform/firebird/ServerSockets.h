#pragma once

#include "platform/firebird/Server.h"

#include <QHostAddress>

#include <functional>

/// A server as the network sees it. The client library has no time limits and does not hand out its sockets, so a
/// call that hangs can only be ended from below. Creating this object asks the name service; one thread uses it.
class TServerSockets {
public:
    explicit TServerSockets(const TFirebirdServer& server);

    /// Whether the server itself answers a new connection. That one can be made proves nothing: the kernel accepts
    /// them for a process that is stopped.
    bool Answers(const std::function<bool()>& keepWaiting) const;
    /// A server that was switched off and on answers new connections, and tells of an old one's end only when asked.
    void KeepAsking() const;
    /// Ends all connections of this process to the server; the calls that wait on them fail.
    void HangUp() const;

private:
    QList<int> Descriptors() const;

    QList<QHostAddress> FAddresses;
    quint16 FPort;
};
