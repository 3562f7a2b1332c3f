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

/// The head office's ERP offers these too. Their rows are selected so that the log says why nothing happens.
constexpr TEnumPlataforma PlatformsWithoutShop[] = {TEnumPlataforma::Mooving, TEnumPlataforma::Idealize};

} // namespace

const TShop* FindShop(int platform)
{
    for (const TShop* shop : Shops) {
        if (int(shop->Platform) == platform)
            return shop;
    }
    return nullptr;
}

QString SelectedPlatforms(TEdition edition)
{
    const bool atHeadOffice = edition == TEdition::Garment;
    QStringList numbers;
    for (const TShop* shop : Shops) {
        if (atHeadOffice || !shop->PointOfSale.empty())
            numbers << QString::number(int(shop->Platform));
    }
    if (atHeadOffice) {
        for (const TEnumPlataforma platform : PlatformsWithoutShop)
            numbers << QString::number(int(platform));
    }
    return numbers.join(',');
}
