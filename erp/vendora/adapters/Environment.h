#pragma once

// The maker's own store and Tray's partner interface have no address in a shop's row. They have one for each
// environment, which follows from the marker files and the network of this machine.

#include "erp/foundation/Settings.h"

namespace Setting {
/// The containers of the products' pictures, which no step reads.
inline const TSettingKey StoreImages{"Store", "Images"};
inline const TSettingKey StoreTestImages{"Store", "TestImages"};
} // namespace Setting

enum class TAmbiente { asDesenvolvimento, asTeste, asProducao };

struct TUrl {
    QString url = {};
    QString urlAdmin = {};
    QString urlImageAzure = {};
    TAmbiente Ambiente = TAmbiente::asProducao;
    /// The LAN group, in upper case.
    QString Dominio = {};
};

/// All but the two addresses. `groupCase` says how the maker's own group is told from others.
TUrl ChooseEnvironment(const TSettings& settings, Qt::CaseSensitivity groupCase);

/// Without a "/" at its end. Raises when it is not set.
QString RequireAddress(const TSettings& settings, const TSettingKey& key);
