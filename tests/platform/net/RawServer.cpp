#include "tests/platform/net/RawServer.h"

#include "tests/support/files/TestFiles.h"

#include <QSslKey>
#include <QTcpServer>

#include <future>

namespace {

constexpr int PatienceMilliseconds = 30'000;

class TListener : public QTcpServer {
public:
    qintptr Accepted = -1;

protected:
    void incomingConnection(qintptr descriptor) override { Accepted = descriptor; }
};

} // namespace

TRawServer::TRawServer(std::function<void(TConnection&)> script)
{
    RunTool("openssl",
            QString("req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -days 2 -subj /CN=test "
                    "-addext subjectAltName=IP:127.0.0.1 -keyout key.pem -out certificate.pem")
                .split(' '),
            FFolder.Path());

    const auto port = std::make_shared<std::promise<int>>();
    FThread = std::jthread([this, script, port] {
        TListener listener;
        listener.listen(QHostAddress::LocalHost);
        port->set_value(listener.serverPort());
        ASSERT_TRUE(listener.waitForNewConnection(PatienceMilliseconds));
        TConnection connection(*this);
        connection.Socket.setSocketDescriptor(listener.Accepted);
        script(connection);
    });
    FPort = port->get_future().get();
}

void TRawServer::TConnection::Send(const QByteArray& bytes)
{
    Socket.write(bytes);
    Socket.waitForBytesWritten(PatienceMilliseconds);
}

QByteArray TRawServer::TConnection::ReadLine()
{
    while (!Socket.canReadLine())
        if (!Socket.waitForReadyRead(PatienceMilliseconds))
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

bool TRawServer::TConnection::StartTls()
{
    Socket.setLocalCertificate(FServer.CertificateFile());
    Socket.setPrivateKey(FServer.FFolder.Path("key.pem"), QSsl::Ec);
    Socket.setPeerVerifyMode(QSslSocket::VerifyNone);
    Socket.startServerEncryption();
    return Socket.waitForEncrypted(PatienceMilliseconds);
}
