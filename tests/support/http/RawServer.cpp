#include "tests/support/http/RawServer.h"

#include "tests/support/files/TestFiles.h"

#include <QSslConfiguration>
#include <QSslKey>
#include <QTcpServer>

#include <future>

namespace {

constexpr int PatienceMilliseconds = 30'000;
/// How often a waiting thread looks whether the server is ending.
constexpr int GlanceMilliseconds = 20;

class TListener : public QTcpServer {
public:
    std::function<void(qintptr)> OnConnection;

protected:
    void incomingConnection(qintptr descriptor) override { OnConnection(descriptor); }
};

} // namespace

TRawServer::TRawServer(std::function<void(TConnection&)> script)
{
    // Its first use loads the system's certificates, and no client should wait for that.
    QSslConfiguration::defaultConfiguration();
    const auto port = std::make_shared<std::promise<int>>();
    FThread = std::jthread([this, script, port](const std::stop_token& ending) {
        std::vector<std::jthread> scripts;
        TListener listener;
        listener.OnConnection = [&](qintptr descriptor) {
            scripts.emplace_back([&, descriptor] {
                TConnection connection(*this, ending);
                connection.Socket.setSocketDescriptor(descriptor);
                connection.Socket.setSocketOption(QAbstractSocket::LowDelayOption, 1);
                script(connection);
            });
        };
        listener.listen(QHostAddress::LocalHost);
        port->set_value(listener.serverPort());
        while (!ending.stop_requested())
            listener.waitForNewConnection(GlanceMilliseconds);
    });
    FPort = port->get_future().get();
}

QString TRawServer::CertificateFile() const
{
    std::call_once(FCertificateMade, [this] {
        RunTool("openssl",
                QString("req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -days 2 -subj /CN=test "
                        "-addext subjectAltName=IP:127.0.0.1 -keyout key.pem -out certificate.pem")
                    .split(' '),
                FFolder.Path());
    });
    return FFolder.Path("certificate.pem");
}

void TRawServer::TConnection::Send(const QByteArray& bytes)
{
    Socket.write(bytes);
    while (Socket.waitForBytesWritten(PatienceMilliseconds) && Socket.bytesToWrite() > 0) {
    }
}

QByteArray TRawServer::TConnection::ReadLine()
{
    while (!Socket.canReadLine())
        if (!WaitForBytes())
            return {};
    return Socket.readLine().chopped(2);
}

QByteArrayList TRawServer::TConnection::ReadLinesUntil(const QByteArray& last)
{
    QByteArrayList lines;
    for (QByteArray line; !(line = ReadLine()).isNull() && line != last;)
        lines.append(line);
    return lines;
}

QByteArray TRawServer::TConnection::Read(qint64 size)
{
    while (Socket.bytesAvailable() < size && WaitForBytes()) {
    }
    return Socket.read(size);
}

bool TRawServer::TConnection::StartTls()
{
    Socket.setLocalCertificate(FServer.CertificateFile());
    Socket.setPrivateKey(FServer.FFolder.Path("key.pem"), QSsl::Ec);
    Socket.setPeerVerifyMode(QSslSocket::VerifyNone);
    Socket.startServerEncryption();
    return Socket.waitForEncrypted(PatienceMilliseconds);
}

bool TRawServer::TConnection::WaitForBytes()
{
    while (!Socket.waitForReadyRead(GlanceMilliseconds))
        if (Socket.state() != QAbstractSocket::ConnectedState || FEnding.stop_requested())
            return false;
    return true;
}
