#pragma once

// The maker's own machines hold copies of customers' databases. They must not serve those customers' live shops.

#include "erp/foundation/frame/ServiceFrame.h"
#include "platform/net/Transfer.h"

namespace Setting {
/// The public addresses of the maker's offices, with commas between them.
inline const TSettingKey OfficeAddresses{"Office", "Addresses"};
/// The page that tells a caller its public address.
inline const TSettingKey PublicAddressPage{"Office", "PublicAddressPage"};
/// Shops under this domain are for trying things out.
inline const TSettingKey PartnerDomain{"Office", "PartnerDomain"};
/// Likewise the shops of this address.
inline const TSettingKey NitroDevelopmentAddress{"Nitro", "DevelopmentAddress"};
} // namespace Setting

/// Whether a shop's address contains the value of a setting; never when that is not set.
bool UrlContains(const QString& url, const TSettings& settings, const TSettingKey& key);
bool NaoEhDominioParceiro(const QString& url, const TSettings& settings);

/// This machine's address on the internet. Raises when the page is not set or does not answer.
QString BuscaIPInternet(TServiceFrame& frame);

/// Whether this machine stands in one of the maker's offices while the shop at `url` is a live one.
/// When the public address cannot be had, that is logged and the answer is false.
bool IsAmbienteTrabalho(TServiceFrame& frame, const QString& url);

/// For a request that the pass can do without: it waits only briefly, and not at all once the service is stopped.
TTransferOptions SideRequestOptions(TServiceFrame& frame);
