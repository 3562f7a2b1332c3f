#pragma once

#include "tests/support/Testing.h"

#include <QSslSocket>

#include <thread>

/// Accepts one connection on a loopback port and leaves every byte of it to a script, which runs on a thread of its
/// own: for peers that stall, break off, speak TLS or speak SMTP. Destroying it waits for the script.
class TRawServer {
public:
    class TConnection {
    public:
        explicit TConnection(const TRawServer& server) : FServer(server) {}

        void Send(const QByteArray& bytes);
        /// Without its line break; null once the client has gone.
        QByteArray ReadLine();
        /// The lines before that one.
        QByteArrayList ReadLinesUntil(const QByteArray& last);
        /// False when the client refuses the certificate.
        bool StartTls();

        QSslSocket Socket;

    private:
        const TRawServer& FServer;
    };

    explicit TRawServer(std::function<void(TConnection&)> script);

    int Port() const { return FPort; }
    QString Url(const QString& scheme = "http") const { return QString("%1://127.0.0.1:%2/").arg(scheme).arg(FPort); }
    /// Self-signed, for 127.0.0.1.
    QString CertificateFile() const { return FFolder.Path("certificate.pem"); }
    void Join() { FThread.join(); }

private:
    TTempFolder FFolder;
    int FPort = 0;
    std::jthread FThread;
};
