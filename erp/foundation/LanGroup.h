#pragma once

#include "erp/foundation/Settings.h"

namespace Setting {
/// The workgroup of this computer. On the maker's own network, "TORVALE", programs talk to its test servers.
/// Empty means production.
inline const TSettingKey LanGroup{"Network", "LanGroup"};
} // namespace Setting
