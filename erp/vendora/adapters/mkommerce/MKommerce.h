#pragma once

// MKommerce: every operation is a POST of a form that carries the credentials, answered in JSON.

#include "erp/vendora/adapters/Orders.h"

namespace MKommerce {

extern const TShop Shop;

/// The four fields with which every form begins. Raises unless the token has its three parts.
QList<TFormField> CriaFormDataMKommerce(const TVOEcommerce& settings);

TOrderPage ListagemPedido(TShopSession& session, QDate since, int next);
TVOPedido Pedido(TShopSession& session, int numero);

/// The steps; each gives its result text.
struct TMKommerceAtualizacao {
    static QString AtualizaStatus(TShopSession& session);
    static QString ImportaPedidos(TShopSession& session);
};

} // namespace MKommerce
