#pragma once

// What the machine and the account are called. Any thread may call; the name service may take its time.

#include <QStringList>

class QHostAddress;

QString HostName();
/// The host name as the name service gives it, with its domain; the plain one when that does not know it.
QString CanonicalHostName();
/// The first IPv4 address under which other machines reach this one. Debian maps the machine's own name to
/// a loopback address, so that counts only when no adapter has another. Raises ESystemError without any.
QString LocalIPv4Address();
/// Of the first network adapter that has one, as "00-1A-2B-3C-4D-5E"; empty when none has.
QString HardwareAddress();

/// Of a name or an address, which may stand in brackets; none when the name service does not know it.
QList<QHostAddress> AddressesOfHost(QString host);
/// Whether a name or an address leads to this machine.
bool IsThisMachine(const QString& host);

QString UserName();
/// The domain in an account name such as "SHOP\ana" or "ana@shop". A local account belongs to the machine.
QString UserDomain();

/// The running program's file, also after an update has replaced it.
QString ExecutablePath();
