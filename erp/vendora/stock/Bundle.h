#pragma once

// Stock for shops that get it from the central web service, which takes it as one zipped bundle.

#include "erp/foundation/webservice/CentralService.h"
#include "erp/foundation/webservice/RecordJson.h"
#include "erp/vendora/adapters/Shop.h"

/// A client that gives up when the service is stopped. Raises when it is not to be asked any more in this pass.
std::unique_ptr<servicowebSoap> CentralService(const TShopSession& session);

/// The answer of `ask`, which gets such a client. A call without an answer is the last one of the pass.
template <std::invocable<servicowebSoap&> TAsk>
auto AskCentralService(const TShopSession& session, TAsk ask)
{
    const std::unique_ptr<servicowebSoap> central = CentralService(session);
    try {
        return ask(*central);
    } catch (const ENoAnswer&) {
        session.Row.NoteCentralSilence();
        throw;
    }
}

/// Adds the token and the session's branch to a bundle, and sends it. False when it was refused, which is logged.
bool EnviaMaloteEcommerce(const TShopSession& session, MaloteEcommerce malote,
                          TOptionalMembers optional = TOptionalMembers::Plain);

/// The step of the point of sale: sends all positions that are due, and moves the mark when they were accepted.
QString ManutencaoEcommerceAzure(TShopSession& session);

/// Selects the due positions of the integration :ECO up to the stamp :UPTO.
QString BundleSql();
