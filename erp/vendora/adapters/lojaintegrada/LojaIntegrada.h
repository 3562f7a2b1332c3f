#pragma once

// Loja Integrada: JSON over REST, with the token in a header.

#include "erp/vendora/adapters/Orders.h"
#include "erp/vendora/adapters/Push.h"

namespace LojaIntegrada {

extern const TShop Shop;

TOrderPage ListagemPedido(TShopSession& session, const TOrderFilter& filter, int next);
TVOPedido Pedido(TShopSession& session, int numero);
TTaken AtualizaEstoqueValor(TShopSession& session, const TStockPosition& position);

/// The steps; each gives its result text.
struct TLjIntegradaAtualizacao {
    static QString AtualizaStatus(TShopSession& session);
    static QString ImportaPedidos(TShopSession& session);
    static QString AtualizaEcommerce(TShopSession& session);
};

} // namespace LojaIntegrada
