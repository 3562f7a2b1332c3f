#pragma once

#include "platform/net/Mail.h"
#include "tests/support/http/RawServer.h"

/// A message as it travelled.
struct TRelayedMail {
    QByteArrayList Lines;

    QString Subject() const;
    QString Body() const;
};

/// The least of a mail relay, which notes what it is told. It knows the account "robot" with the password "key",
/// and every recipient but those with "unknown" in their address.
class TMailRelay {
public:
    enum class TOffer { Tls, NoTls };
    static inline const QByteArray Login = QByteArray("\0robot\0key", 10).toBase64();

    explicit TMailRelay(TOffer offer = TOffer::Tls);

    TMailServer Server() const;

    /// The commands before and after STARTTLS.
    QByteArrayList InTheClear() const;
    QByteArrayList Encrypted() const;
    QList<TRelayedMail> Mails() const;

private:
    void Serve(TRawServer::TConnection& peer);
    QByteArray Reply(const QByteArray& line) const;

    const TOffer FOffer;
    mutable std::mutex FMutex;
    QByteArrayList FInTheClear;
    QByteArrayList FEncrypted;
    QList<TRelayedMail> FMails;
    TRawServer FServer;
};
