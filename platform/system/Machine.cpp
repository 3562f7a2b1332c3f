#include "platform/system/Machine.h"

#include "platform/system/Processes.h"
#include "platform/system/SystemError.h"

#include <QHostInfo>
#include <QNetworkInterface>
#include <QSysInfo>

#include <algorithm>
#include <netdb.h>
#include <pwd.h>
#include <unistd.h>

namespace {

/// Those that are up come first.
QList<QNetworkInterface> Adapters()
{
    QList<QNetworkInterface> adapters = QNetworkInterface::allInterfaces();
    std::stable_partition(adapters.begin(), adapters.end(), [](const QNetworkInterface& adapter) {
        return adapter.flags().testFlag(QNetworkInterface::IsRunning);
    });
    return adapters;
}

} // namespace

QString HostName()
{
    return QSysInfo::machineHostName();
}

QString CanonicalHostName()
{
    addrinfo hints = {};
    hints.ai_flags = AI_CANONNAME;
    addrinfo* found = nullptr;
    if (getaddrinfo(HostName().toUtf8().constData(), nullptr, &hints, &found) != 0)
        return HostName();
    const QString name = QString::fromUtf8(found->ai_canonname);
    freeaddrinfo(found);
    return name;
}

QString LocalIPv4Address()
{
    QList<QHostAddress> addresses = QHostInfo::fromName(HostName()).addresses() + QNetworkInterface::allAddresses();
    addresses.removeIf([](const QHostAddress& address) { return address.protocol() != QHostAddress::IPv4Protocol; });
    if (addresses.isEmpty())
        throw ESystemError("Cannot find an IPv4 address of " + HostName());
    std::stable_partition(addresses.begin(), addresses.end(),
                          [](const QHostAddress& address) { return !address.isLoopback(); });
    return addresses.first().toString();
}

QString HardwareAddress()
{
    const QString none = "00:00:00:00:00:00";
    for (const QNetworkInterface& adapter : Adapters()) {
        QString address = adapter.hardwareAddress();
        if (address.size() == none.size() && address != none)
            return address.replace(':', '-');
    }
    return {};
}

QList<QHostAddress> AddressesOfHost(QString host)
{
    host.remove('[').remove(']');
    // For an address, the name service would be asked for its name.
    const QHostAddress literal(host);
    return literal.isNull() ? QHostInfo::fromName(host).addresses() : QList{literal};
}

bool IsThisMachine(const QString& host)
{
    const QList<QHostAddress> own = QNetworkInterface::allAddresses();
    return host.compare(HostName(), Qt::CaseInsensitive) == 0 ||
           std::ranges::any_of(AddressesOfHost(host), [&](const QHostAddress& address) {
               return address.isLoopback() || own.contains(address);
           });
}

QString UserName()
{
    passwd entry = {};
    passwd* found = nullptr;
    char texts[4096];
    getpwuid_r(geteuid(), &entry, texts, sizeof texts, &found);
    // A container may run under a number that has no name.
    return found ? QString::fromUtf8(found->pw_name) : QString::number(geteuid());
}

QString UserDomain()
{
    const QString user = UserName();
    if (user.contains('\\'))
        return user.section('\\', 0, 0);
    return user.contains('@') ? user.section('@', -1) : HostName();
}

QString ExecutablePath()
{
    return ProgramOfProcess(getpid());
}
