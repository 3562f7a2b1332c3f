#pragma once

#include "erp/foundation/json/JsonMessage.h"
#include "erp/services/tallyrun/StationRun.h"
#include "platform/net/Http.h"

namespace Setting {
inline const TSettingKey ReceivablesEmail{"Receivables", "Email"};
inline const TSettingKey ReceivablesPassword{"Receivables", "Password"};
} // namespace Setting

/// The login failed or the API is silent: the station's other senders would fare no better.
class EApiUnavailable : public ENetError {
public:
    using ENetError::ENetError;
};

struct TToken {
    QString token;

    JSON_MESSAGE(token)
};

struct TApiRequest {
    QByteArray Method;
    /// What follows the base address.
    QString Path;
    /// The text under which a failure is logged.
    QString Operation;
    QByteArray Body = {};
};

/// The operation's text of all that only read.
inline const QString ReadFailure = "Erro na busca da ocorrencia!";

/// The client of the receivables API. Each request begins with a login of its own. Any answer but 200 is a failure;
/// a failure is logged with what the API said, and raised.
class TStoreIdHTTP {
public:
    explicit TStoreIdHTTP(const TStationRun& run) : FRun(run) {}

    /// The body of the answer. SIGTERM may cut the login off, but never the request: the API may have acted on it.
    QByteArray Request(const TApiRequest& request) const;

private:
    QString Login(const QString& url) const;
    /// Runs `exchange`, which fills in the answer, and logs its failure without the password and the token.
    void Logged(const QString& operation, const QString& token,
                const std::function<void(THttpResponse&)>& exchange) const;

    const TStationRun& FRun;
};
