#pragma once

#include "erp/vendora/adapters/Endpoint.h"
#include "erp/vendora/adapters/Environment.h"

namespace Setting {
// The maker's application, as it is registered with Tray: one for all shops.
inline const TSettingKey TrayConsumerKey{"Tray", "Consumer.Key"};
inline const TSettingKey TrayConsumerSecret{"Tray", "ConsumerSecret.Key"};
inline const TSettingKey TrayPartnerCode{"Tray", "PartnerToken"};
/// Ends in "/web_api".
inline const TSettingKey TrayPartnerAddress{"Tray", "PartnerAddress"};
} // namespace Setting

namespace Tray {

/// The partner interface, whose address is the same in all environments. Raises when it is not set.
TUrl CanAcessTray(const TSettings& settings);

/// The access token for the row's authorization code. Raises when Tray gives none.
QString CriaToken(TShopSession& session);

/// Tells Tray's partner interface that a step begins. Nothing depends on it: a failure only goes into the shop's log.
void LogInAsPartner(TShopSession& session);

/// The address of a path in the shop, with the token. More of a query may follow with "&".
QString WithToken(const TShopSession& session, const QString& path);

/// Tray is loose about the case of its keys, and about commas.
template <class TMessage>
TMessage ReadAnswer(const THttpResponse& response)
{
    return FromJson<TMessage>(response.Body, {.Keys = TJsonKeyCase::Any, .Syntax = TJSONSyntax::TrailingCommas});
}

} // namespace Tray
