#pragma once

#include "tests/support/Testing.h"

#include <QSslSocket>

#include <mutex>
#include <thread>

/// Accepts connections on a loopback port and leaves every byte of them to a script, which runs on a thread of its
/// own for each: for peers that stall, break off, speak TLS or speak SMTP. The connection is closed when the script
/// returns. Destroying the server ends the scripts' reading and waits for them.
class TRawServer {
public:
    class TConnection {
    public:
        TConnection(const TRawServer& server, std::stop_token ending) : FServer(server), FEnding(std::move(ending)) {}

        void Send(const QByteArray& bytes);
        /// Without its line break; null once the client has gone.
        QByteArray ReadLine();
        /// The lines before that one.
        QByteArrayList ReadLinesUntil(const QByteArray& last);
        /// Fewer when the client has gone.
        QByteArray Read(qint64 size);
        /// False when the client refuses the certificate.
        bool StartTls();

        QSslSocket Socket;

    private:
        bool WaitForBytes();

        const TRawServer& FServer;
        std::stop_token FEnding;
    };

    explicit TRawServer(std::function<void(TConnection&)> script);

    int Port() const { return FPort; }
    QString Url(const QString& scheme = "http") const { return QString("%1://127.0.0.1:%2/").arg(scheme).arg(FPort); }
    /// Self-signed, for 127.0.0.1.
    QString CertificateFile() const;

private:
    TTempFolder FFolder;
    mutable std::once_flag FCertificateMade;
    int FPort = 0;
    std::jthread FThread;
};
