#pragma once

#include "platform/rtl/Exceptions.h"

#include <QString>

/// A failure reported by the Firebird client library or by the server.
class EFirebirdError : public EDatabaseError {
public:
    explicit EFirebirdError(const QString& message, bool lockConflict = false)
        : EDatabaseError(message), FLockConflict(lockConflict)
    {}

    /// Another transaction held a row for longer than this one may wait.
    bool IsLockConflict() const { return FLockConflict; }

private:
    bool FLockConflict;
};

enum class TFirebirdProtocol {
    TcpIp,
    Local,   ///< the server of this machine, whatever the host says
    Embedded ///< the engine runs inside this process; no password is checked
};

/// Where a Firebird server is, and who we are to it.
struct TFirebirdServer {
    static constexpr int DefaultPort = 3050;

    TFirebirdProtocol Protocol = TFirebirdProtocol::TcpIp;
    QString Host = "127.0.0.1";
    int Port = DefaultPort;
    QString User = "SYSDBA";
    QString Password = {};

    /// For the server of this machine a name, not an address: as Debian ships it, it listens on [::1] alone.
    QString EffectiveHost() const
    {
        return Protocol == TFirebirdProtocol::Local || Host == "127.0.0.1" ? QString("localhost") : Host;
    }
    /// "host/port:path", or the path alone for the embedded engine.
    QString ConnectionText(const QString& path) const;
};
