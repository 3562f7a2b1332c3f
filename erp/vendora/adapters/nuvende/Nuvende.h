#pragma once

// Nuvende: JSON over REST, with the token of a file. Its amounts are in cents.

#include "erp/vendora/adapters/Orders.h"

namespace Nuvende {

extern const TShop Shop;

TOrderPage ListagemPedido(TShopSession& session, QDate since, int next);
TVOPedido Pedido(TShopSession& session, int numero);

/// The steps; each gives its result text.
struct TNuvendeAtualizacao {
    static QString AtualizaStatus(TShopSession& session);
    static QString ImportaPedidos(TShopSession& session);
};

} // namespace Nuvende
