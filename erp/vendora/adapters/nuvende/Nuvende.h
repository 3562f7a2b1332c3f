#pragma once

// Nuvende: JSON over REST, with the token of a file. Its amounts are in cents.

#include "erp/vendora/adapters/Endpoint.h"
#include "erp/vendora/adapters/Orders.h"
#include "erp/vendora/adapters/Push.h"
#include "erp/vendora/adapters/References.h"

namespace Nuvende {

extern const TShop Shop;

/// The "items" of a listing; nothing for an empty one, which Nuvende reports as an error.
template <class TListing>
decltype(TListing::items) AskForPage(TShopSession& session, const QString& path, TSubject subject)
{
    const QByteArray noRecords = "No records found";
    try {
        const QByteArray body = AskShop(session, {"GET", session.Settings.URL + path}, subject).Body;
        const auto listing = FromJson<TListing>(body);
        if (!listing.items && body.contains(noRecords))
            return std::nullopt;
        return Required(listing.items, "items");
    } catch (const EHttpError& failure) {
        if (!failure.Body().contains(noRecords))
            throw;
        return std::nullopt;
    }
}

TOrderPage ListagemPedido(TShopSession& session, const TOrderFilter& filter, int next);
TVOPedido Pedido(TShopSession& session, int numero);
TLinkPage ListagemProdutos(TShopSession& session, int number);
TTaken AtualizaEstoqueValor(TShopSession& session, const TStockPosition& position);

/// The steps; each gives its result text.
struct TNuvendeAtualizacao {
    static QString AtualizaStatus(TShopSession& session);
    static QString ImportaPedidos(TShopSession& session);
    static QString AtualizaEcommerce(TShopSession& session);
    static QString ImportaReferencias(TShopSession& session);
};

} // namespace Nuvende
