#pragma once

// WooCommerce: JSON over REST, with the consumer key and secret as basic authentication.

#include "erp/vendora/adapters/Orders.h"

namespace WooCommerce {

extern const TShop Shop;

/// Of any listing; raises EConvertError when the answer does not say.
int TotalPages(const THttpResponse& response);

TOrderPage ListagemPedido(TShopSession& session, QDate since, int next);
TVOPedido Pedido(TShopSession& session, int numero);

/// The steps; each gives its result text.
struct TWooCommerceAtualizacao {
    static QString AtualizaStatus(TShopSession& session);
    static QString ImportaPedidos(TShopSession& session);
};

} // namespace WooCommerce
