#include "platform/firebird/Server.h"

QString TFirebirdServer::ConnectionText(const QString& path) const
{
    if (Protocol == TFirebirdProtocol::Embedded)
        return path;
    const QString host = Protocol == TFirebirdProtocol::Local ? QString("127.0.0.1") : Host;
    return host + '/' + QString::number(Port) + ':' + path;
}
