#pragma once

// Magento, which only the point of sale serves, and never directly: the central web service stands between.

#include "erp/vendora/adapters/Shop.h"

namespace Magento {

extern const TShop Shop;

} // namespace Magento
