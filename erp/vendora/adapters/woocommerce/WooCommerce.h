#pragma once

// WooCommerce: JSON over REST, with the consumer key and secret as basic authentication.

#include "erp/vendora/adapters/Orders.h"
#include "erp/vendora/adapters/Push.h"
#include "erp/vendora/adapters/References.h"
#include "erp/vendora/adapters/Silence.h"

namespace WooCommerce {

extern const TShop Shop;

/// Of any listing; raises EConvertError when the answer does not say.
int TotalPages(const THttpResponse& response);

TOrderPage ListagemPedido(TShopSession& session, const TOrderFilter& filter, int next);
TVOPedido Pedido(TShopSession& session, int numero);
/// `silence` counts the products whose variations got no answer, over all pages.
TLinkPage ListagemProdutos(TShopSession& session, TSilenceRule& silence, int number);
TTaken AtualizaEstoqueValor(TShopSession& session, const TStockPosition& position);

/// The steps; each gives its result text.
struct TWooCommerceAtualizacao {
    static QString AtualizaStatus(TShopSession& session);
    static QString ImportaPedidos(TShopSession& session);
    static QString AtualizaEcommerce(TShopSession& session);
    static QString ImportaReferencias(TShopSession& session);
};

} // namespace WooCommerce
