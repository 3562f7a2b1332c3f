#pragma once

// Nitro, which only the point of sale serves: SOAP, with the store's key in every call.

#include "erp/vendora/adapters/Shop.h"

namespace Setting {
inline const TSettingKey NitroHost{"Nitro", "Host"};
} // namespace Setting

namespace Nitro {

extern const TShop Shop;

} // namespace Nitro
