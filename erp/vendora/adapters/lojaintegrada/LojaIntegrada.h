#pragma once

// Loja Integrada: JSON over REST, with the token in a header.

#include "erp/vendora/adapters/Orders.h"

namespace LojaIntegrada {

extern const TShop Shop;

TOrderPage ListagemPedido(TShopSession& session, QDate since, int next);
TVOPedido Pedido(TShopSession& session, int numero);

/// The steps; each gives its result text.
struct TLjIntegradaAtualizacao {
    static QString AtualizaStatus(TShopSession& session);
    static QString ImportaPedidos(TShopSession& session);
};

} // namespace LojaIntegrada
