#pragma once

#include "platform/system/Machine.h"

/// The machine and the account, as the programs register and report them.
/// It holds nothing, and any thread may call. Only a machine without any IPv4 address makes it raise.
class TDadosComputador {
public:
    QString getDominio() const { return UserDomain().left(LongestDomain); }
    QString getIPMaquina() const { return LocalIPv4Address(); }
    QString getNomeMaquina() const { return CanonicalHostName(); }
    QString getNomeMaquinaGStack() const { return HostName(); }
    QString getUsuarioRede() const { return UserName().trimmed(); }
    QString getEnderecoMAC() const { return HardwareAddress(); }

private:
    static constexpr int LongestDomain = 32;
};
