#pragma once

#include "erp/vendora/adapters/Shop.h"
#include "erp/vendora/adapters/nitro/ServerNitro.h"

namespace Nitro {

/// A run with the client of its row's store.
struct TNitroSession : TShopSession {
    explicit TNitroSession(const TIntegrationRow& row);

    /// The steps get no other kind of session.
    static TNitroSession& Of(TShopSession& session) { return dynamic_cast<TNitroSession&>(session); }

    /// Nitro knows a product by its model and colour.
    std::optional<int> FindProduct(qint64 modelo, qint64 cor) const;

    NitroecomPortType Port;
    /// The company's number at the platform.
    const qint64 Company;
};

// The steps about orders.

QString AjustaNumeroPedidoNitro(TShopSession& session);
QString ImportaPedidosNitro(TShopSession& session);
QString AtualizaPedidosNitro(TShopSession& session);

} // namespace Nitro
