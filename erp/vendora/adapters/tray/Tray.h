#pragma once

// Tray: JSON over REST. Each run trades the row's code for an access token, which then stands in every address, so
// no address may be logged.

#include "erp/vendora/adapters/References.h"

namespace Tray {

extern const TShop Shop;

inline const QString StockSent = "OK";
inline const QString PedidosTrayImportados = "Importacao pedidos realizada com sucesso!";
inline const QString NotasIntegradas = "Notas fiscais integradas.";

/// The steps; each gives its result text. Status and stock serve both editions.
struct TTrayAtualizacao {
    static QString ImportaReferencias(TShopSession& session)
    {
        return ImportaReferencias(session, TReferences::OnlyNew);
    }
    /// One page of links with each call.
    static QString ImportaReferencias(TShopSession& session, TReferences wanted);
    static QString AtualizaStatusPedidos(TShopSession& session);
    static QString ImportaPedidos(TShopSession& session);
    static QString AtualizaEcommerce(TShopSession& session);
    static QString AtualizaNotasFiscais(TShopSession& session);
};

} // namespace Tray
