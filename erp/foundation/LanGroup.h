#pragma once

#include "erp/foundation/Settings.h"

namespace Setting {
/// The workgroup of this computer. On the maker's own network programs talk to its test servers.
/// Empty means production.
inline const TSettingKey LanGroup{"Network", "LanGroup"};
} // namespace Setting

/// The name of the maker's own LAN group and domain, in upper case.
inline const QString MakersDomain = "TORVALE";

/// Whose servers this computer talks to.
enum class TAmbienteStore { asDesenvolvimento, asTeste, asProducao };

/// In upper case.
QString GrupoDaRede(const TSettings& settings);
/// Follows from the marker files and from the LAN group, which may hold the maker's name in any case.
TAmbienteStore AmbienteDaMaquina(const TSettings& settings);
