#pragma once

// The maker's own store and Tray's partner interface have no address in a shop's row. They have one for each
// environment, which follows from the marker files and the network of this machine.

#include "erp/foundation/LanGroup.h"

namespace Setting {
/// The containers of the products' pictures, which no step reads.
inline const TSettingKey StoreImages{"Store", "Images"};
inline const TSettingKey StoreTestImages{"Store", "TestImages"};
} // namespace Setting

struct TUrl {
    QString url = {};
    QString urlAdmin = {};
    QString urlImageAzure = {};
    TAmbienteStore Ambiente = TAmbienteStore::asProducao;
    /// The LAN group, in upper case.
    QString Dominio = {};
};

/// All but the two addresses.
TUrl ChooseEnvironment(const TSettings& settings);

/// Without a "/" at its end. Raises when it is not set.
QString RequireAddress(const TSettings& settings, const TSettingKey& key);
