#include "erp/vendora/adapters/lojaintegrada/LojaIntegrada.h"
#include "erp/vendora/adapters/magento/Magento.h"
#include "erp/vendora/adapters/mkommerce/MKommerce.h"
#include "erp/vendora/adapters/nitro/Nitro.h"
#include "erp/vendora/adapters/nuvende/Nuvende.h"
#include "erp/vendora/adapters/store/Store.h"
#include "erp/vendora/adapters/tray/Tray.h"
#include "erp/vendora/adapters/woocommerce/WooCommerce.h"

namespace {

const TShop* const Shops[] = {
    &Magento::Shop, &Nitro::Shop,         &Store::Shop,       &Tray::Shop,
    &Nuvende::Shop, &LojaIntegrada::Shop, &WooCommerce::Shop, &MKommerce::Shop,
};

} // namespace

const TShop* FindShop(int platform)
{
    for (const TShop* shop : Shops) {
        if (int(shop->Platform) == platform)
            return shop;
    }
    return nullptr;
}
