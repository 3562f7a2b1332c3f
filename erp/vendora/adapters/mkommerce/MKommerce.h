#pragma once

// MKommerce: every operation is a POST of a form that carries the credentials, answered in JSON.

#include "erp/vendora/adapters/Orders.h"
#include "erp/vendora/adapters/Push.h"

namespace MKommerce {

extern const TShop Shop;

/// The four fields with which every form begins. Raises unless the token has its three parts.
QList<TFormField> CriaFormDataMKommerce(const TVOEcommerce& settings);
THttpRequest FormRequest(const TVOEcommerce& settings, const QString& operation, const QList<TFormField>& fields);

TOrderPage ListagemPedido(TShopSession& session, const TOrderFilter& filter, int next);
TVOPedido Pedido(TShopSession& session, int numero);

/// The shop's codes for the price lists ECO_PAT and ECO_PTA; 0 for one that it does not know.
struct TListCodes {
    int Standard = 0;
    int Auxiliary = 0;
};

/// A failure is logged, and neither list is known.
TListCodes BuscaTabelasPreco(TShopSession& session);
TTaken AtualizaEstoqueValor(TShopSession& session, TListCodes lists, const TStockPosition& position);

/// The steps; each gives its result text.
struct TMKommerceAtualizacao {
    static QString AtualizaStatus(TShopSession& session);
    static QString ImportaPedidos(TShopSession& session);
    static QString AtualizaEcommerce(TShopSession& session);
};

} // namespace MKommerce
