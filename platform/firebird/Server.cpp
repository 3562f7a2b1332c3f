#include "platform/firebird/Server.h"

QString TFirebirdServer::ConnectionText(const QString& path) const
{
    if (Protocol == TFirebirdProtocol::Embedded)
        return path;
    return EffectiveHost() + '/' + QString::number(Port) + ':' + path;
}
