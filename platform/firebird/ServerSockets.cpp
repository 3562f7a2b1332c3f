#include "platform/firebird/ServerSockets.h"

#include "platform/system/Machine.h"

#include <QNetworkProxy>
#include <QTcpSocket>
#include <QtEndian>

#include <filesystem>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

namespace {

constexpr int ConnectLimitMs = 5000;
constexpr int PollMs = 100;

/// A request to connect that offers no version of the protocol. The server declines it without a login.
QByteArray Greeting()
{
    constexpr quint32 connect = 1, attach = 19, layout = 3, anyArchitecture = 1;
    constexpr quint32 words[] = {connect, attach, layout, anyArchitecture, 0, 0, 0};
    QByteArray bytes(sizeof words, Qt::Uninitialized);
    qToBigEndian<quint32>(words, std::size(words), bytes.data());
    return bytes;
}

/// The port is 0 for anything but an internet socket. Unlike getpeername, this also knows one that is still connecting.
std::pair<QHostAddress, quint16> PeerOf(int descriptor)
{
    sockaddr_in6 peer = {};
    for (socklen_t size : {sizeof(sockaddr_in6), sizeof(sockaddr_in)}) {
        if (getsockopt(descriptor, SOL_SOCKET, SO_PEERNAME, &peer, &size) == 0 &&
            (peer.sin6_family == AF_INET || peer.sin6_family == AF_INET6))
            return {QHostAddress(reinterpret_cast<const sockaddr*>(&peer)), qFromBigEndian(peer.sin6_port)};
    }
    return {};
}

} // namespace

TServerSockets::TServerSockets(const TFirebirdServer& server)
    : FAddresses(AddressesOfHost(server.EffectiveHost())), FPort(static_cast<quint16>(server.Port))
{}

bool TServerSockets::Answers(const std::function<bool()>& keepWaiting) const
{
    for (const QHostAddress& address : FAddresses) {
        QTcpSocket socket;
        socket.setProxy(QNetworkProxy::NoProxy);
        socket.connectToHost(address, FPort);
        if (!socket.waitForConnected(ConnectLimitMs))
            continue;
        socket.write(Greeting());
        while (socket.state() == QAbstractSocket::ConnectedState && keepWaiting())
            if (socket.waitForReadyRead(PollMs))
                return true;
    }
    return false;
}

void TServerSockets::KeepAsking() const
{
    constexpr int on = 1, idleSeconds = 60;
    for (const int descriptor : Descriptors()) {
        setsockopt(descriptor, SOL_SOCKET, SO_KEEPALIVE, &on, sizeof on);
        setsockopt(descriptor, IPPROTO_TCP, TCP_KEEPIDLE, &idleSeconds, sizeof idleSeconds);
    }
}

void TServerSockets::HangUp() const
{
    for (const int descriptor : Descriptors())
        shutdown(descriptor, SHUT_RDWR);
}

QList<int> TServerSockets::Descriptors() const
{
    QList<int> descriptors;
    std::error_code error;
    for (std::filesystem::directory_iterator entry("/proc/self/fd", error), end; entry != end; entry.increment(error)) {
        const int descriptor = std::atoi(entry->path().filename().c_str());
        const auto peer = PeerOf(descriptor);
        const auto isPeer = [&](const QHostAddress& address) { return address.isEqual(peer.first); };
        // When the name service has not told us the addresses, the port must do.
        if (peer.second == FPort && (FAddresses.isEmpty() || std::any_of(FAddresses.begin(), FAddresses.end(), isPeer)))
            descriptors << descriptor;
    }
    return descriptors;
}
